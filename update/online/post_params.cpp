#include "update/online/post_params.h"

#include "core/crypto/rsa.h"
#include "core/streams/lookup3.h"
#include "core/text/base64.h"
#include "core/text/url_form.h"

#include <QStringList>

#include <stdexcept>

using enum EEncodingFormat;

namespace {

QString utf8_or_latin1(const QByteArray &bytes)
{
    return bytes.isValidUtf8() ? QString::fromUtf8(bytes) : QString::fromLatin1(bytes);
}

} // namespace

TPostParam TPostParam::from_text(const QString &key, const QString &value, bool cache_key,
                                 EEncodingFormat encoding)
{
    switch (encoding) {
    case EF_URL:
        return {key.toUtf8(), url_form_encode(value), encoding, cache_key};
    case EF_BASE64:
        return {key.toUtf8(), value.toUtf8().toBase64(), encoding, cache_key};
    case EF_BINARY:
        return {key.toUtf8(), value.toUtf8(), encoding, cache_key};
    case EF_UNSPECIFIED:
        break;
    }
    throw std::invalid_argument("[POST PARAMETER] Invalid encoding.");
}

QString TPostParam::text() const
{
    if (Encoding == EF_URL)
        return url_form_decode(RawValue);
    if (Encoding == EF_BASE64)
        return utf8_or_latin1(base64_decode(RawValue).value_or(QByteArray()));
    return utf8_or_latin1(RawValue);
}

QByteArray TPostParam::Encode() const
{
    if (Encoding != EF_BINARY)
        return Key + '=' + RawValue;
    const QByteArray length = RawValue.isEmpty() ? QByteArray() : QByteArray::number(RawValue.size(), 16);
    return Key + "=[bin+" + length + ']' + RawValue;
}

const TPostParam *TpostParams::find(const QString &key) const
{
    const auto found = params_.find(key.toUtf8());
    return found == params_.end() ? nullptr : &found->second;
}

bool TpostParams::AddOrSetParam(const TPostParam &param)
{
    return params_.insert_or_assign(param.Key, param).second;
}

void TpostParams::RemoveParam(const QString &key)
{
    params_.erase(key.toUtf8());
}

std::optional<QString> TpostParams::ReadStrParam(const QString &key) const
{
    const TPostParam *param = find(key);
    return param ? std::optional(param->text()) : std::nullopt;
}

std::optional<qint64> TpostParams::number(const QString &key) const
{
    bool is_number = false;
    const qint64 result = value(key).toLongLong(&is_number);
    return is_number ? std::optional(result) : std::nullopt;
}

std::optional<QByteArray> TpostParams::ReadB64Param(const QString &key) const
{
    const TPostParam *param = find(key);
    if (!param)
        return std::nullopt;
    return base64_decode(param->Encoding == EF_URL ? param->text().toLatin1() : param->RawValue);
}

QStringList TpostParams::lines() const
{
    QStringList lines;
    for (const auto &[_, param] : params_)
        lines += QString::fromUtf8(param.Key) + u'=' + param.text();
    return lines;
}

QByteArray TpostParams::Encode(const TRSAKey &sign_key) const
{
    QByteArrayList pairs;
    TUTF8NameValueList texts;
    for (const auto &[_, param] : params_) {
        pairs += param.Encode();
        texts.append({param.Key, param.text()});
    }
    if (!sign_key.have_private_key())
        return pairs.join('&');
    const QByteArray signature = sign_key.sign(form_lines(texts), u"sha1").toBase64();
    return pairs.join('&') + "&sign=" + url_form_encode(QString::fromLatin1(signature));
}

quint32 TpostParams::KVHash() const
{
    quint32 hash = 0;
    for (const auto &[_, param] : params_)
        hash ^= param.CacheKey ? hashlittle(param.Encode()) : 0;
    return hash;
}
