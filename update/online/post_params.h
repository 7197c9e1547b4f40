#pragma once

#include <QByteArray>
#include <QString>

#include <map>
#include <optional>

class TRSAKey;

enum class EEncodingFormat {
    EF_UNSPECIFIED, // in answers only
    EF_URL,
    EF_BASE64,
    EF_BINARY
};

// A value of a request or of an answer, as it goes over the line.
struct TPostParam {
    QByteArray Key;
    QByteArray RawValue = {};
    EEncodingFormat Encoding = EEncodingFormat::EF_UNSPECIFIED;
    bool CacheKey = false; // requests that differ in it don't share a stored answer

    // Throws std::invalid_argument for EF_UNSPECIFIED.
    static TPostParam from_text(const QString &key, const QString &value, bool cache_key,
                                EEncodingFormat encoding);

    QString text() const;
    QByteArray Encode() const; // "key=value"
};

// One value for each key, in the order of the keys' bytes.
class TpostParams {
public:
    bool AddOrSetParam(const TPostParam &param); // true when the key is new
    void RemoveParam(const QString &key);

    bool HaveParam(const QString &key) const { return find(key); }
    std::optional<QString> ReadStrParam(const QString &key) const;
    QString value(const QString &key) const { return ReadStrParam(key).value_or(QString()); }
    std::optional<qint64> number(const QString &key) const;
    std::optional<QByteArray> ReadB64Param(const QString &key) const;
    QStringList lines() const; // "key=value", as text
    qsizetype count() const { return qsizetype(params_.size()); }

    // The body of a request; signed, if the key has its private half.
    QByteArray Encode(const TRSAKey &sign_key) const;
    quint32 KVHash() const; // of those that are a CacheKey

private:
    const TPostParam *find(const QString &key) const;

    std::map<QByteArray, TPostParam> params_;
};
