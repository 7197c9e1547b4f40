#pragma once

#include <QByteArray>
#include <QList>
#include <QString>

#include <optional>

// How a text becomes the bytes of a field.
enum class EValueFormat {
    vfmt_default, // UTF-8
    vfmt_ansi,    // the system's 8-bit encoding
    vfmt_utf8,
    vfmt_url,
    vfmt_b64,
    vfmt_bin // UTF-16, the low byte first
};

struct TNameValue {
    QString name;
    EValueFormat value_fmt = EValueFormat::vfmt_default;
    QByteArray value;
};

// The fields of a form that is posted as multipart/form-data, in the order they were added.
class TNameValueDict {
public:
    TNameValueDict();

    // The field's index. A field of that name is replaced where it stands; the name "sign" is refused: -1.
    int AddNameValue(const QString &name, const QString &text, EValueFormat fmt = EValueFormat::vfmt_utf8);
    int AddBinValue(const QString &name, const QByteArray &bytes, EValueFormat fmt = EValueFormat::vfmt_bin);
    std::optional<TNameValue> FindValue(const QString &name) const;
    const QList<TNameValue> &items() const { return items_; }
    void clear() { items_.clear(); }

    // From now on a last field, "sign", vouches for the others.
    void sign_with(const QString &secret) { secret_ = secret; }
    TNameValue GenerateSignature() const;

    const QByteArray &boundary() const { return boundary_; }
    QByteArray GetmimeTypeHeader(bool utf8_charset) const;
    QByteArray build_stream() const;

private:
    QList<TNameValue> items_;
    std::optional<QString> secret_;
    QByteArray boundary_;
};
