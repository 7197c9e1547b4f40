/*
 * Collects named values and writes them out as a multipart body. Texts become bytes when they are
 * added, so the signature and the body use the same stored bytes. Header and body share the
 * boundary made in the constructor and must therefore come from the same object. With a secret
 * set, build_stream signs the fields as they are at that moment and appends the result to a copy,
 * so items_ never contains it.
 */
#include "core/net/form_fields.h"

#include "core/text/url_form.h"

#include <QMessageAuthenticationCode>
#include <QStringEncoder>
#include <QUuid>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// Reserved by AddBinValue, so that a caller's field can't collide with the appended signature.
constexpr auto signature_name = "sign"_L1;

QByteArray encode(const QString &text, EValueFormat format)
{
    using enum EValueFormat;
    switch (format) {
    case vfmt_default:
    case vfmt_utf8:
        return text.toUtf8();
    case vfmt_ansi:
        return text.toLocal8Bit();
    case vfmt_url:
        return url_form_encode(text);
    case vfmt_b64:
        return text.toUtf8().toBase64();
    case vfmt_bin:
        return QStringEncoder(QStringEncoder::Utf16LE).encode(text);
    }
    return {};
}

} // namespace

// The 16 bytes of the UUID give 24 Base64 characters, the last two of them "=".
TNameValueDict::TNameValueDict()
    : boundary_("-------ZEM-Boundary--" + QUuid::createUuid().toRfc4122().toBase64())
{
}

int TNameValueDict::AddNameValue(const QString &name, const QString &text, EValueFormat fmt)
{
    return AddBinValue(name, encode(text, fmt), fmt);
}

int TNameValueDict::AddBinValue(const QString &name, const QByteArray &bytes, EValueFormat fmt)
{
    if (name == signature_name)
        return -1;
    const qsizetype index = std::ranges::find(items_, name, &TNameValue::name) - items_.begin();
    // An unknown name gives the index just past the end, and the new empty item makes it valid:
    // with three fields that is 3.
    if (index == items_.size())
        items_.emplace_back();
    items_[index] = {name, fmt, bytes};
    return int(index);
}

std::optional<TNameValue> TNameValueDict::FindValue(const QString &name) const
{
    const auto found = std::ranges::find(items_, name, &TNameValue::name);
    return found == items_.end() ? std::nullopt : std::optional(*found);
}

TNameValue TNameValueDict::GenerateSignature() const
{
    QMessageAuthenticationCode code(QCryptographicHash::Sha256, secret_.value_or(QString()).toUtf8());
    // Order counts: the same fields added in another order give another signature.
    for (const TNameValue &field : items_) {
        code.addData(field.name.toUtf8());
        code.addData(field.value);
    }
    return {signature_name, EValueFormat::vfmt_b64, code.result().toBase64()};
}

QByteArray TNameValueDict::GetmimeTypeHeader(bool utf8_charset) const
{
    // In quotes, because "/" and "=" may not stand bare in a parameter.
    return "multipart/form-data; "_ba + (utf8_charset ? "charset=utf-8; " : "") + "boundary=\"" + boundary_ +
           '"';
}

QByteArray TNameValueDict::build_stream() const
{
    QList<TNameValue> fields = items_;
    if (secret_)
        fields.append(GenerateSignature());
    QByteArray body;
    for (const TNameValue &field : std::as_const(fields)) {
        // A quote in a name is doubled, so it doesn't end the parameter early. The signature
        // covers the name as it was before that.
        body += "--" + boundary_ + "\r\nContent-Disposition: form-data; name=\"" +
                field.name.toUtf8().replace('"', "\"\"") + "\"\r\n\r\n" + field.value + "\r\n";
    }
    return body + "--" + boundary_ + "--\r\n";
}
