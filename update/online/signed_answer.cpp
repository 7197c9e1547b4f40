#include "update/online/signed_answer.h"

#include "core/crypto/rsa.h"

#include <algorithm>
#include <vector>

using namespace Qt::StringLiterals;
using enum ESignatureStatus;

namespace {

constexpr QByteArrayView begin_marker = "-----BEGIN ZEM RESPONSE-----";
constexpr QByteArrayView end_marker = "------END ZEM RESPONSE------";
constexpr QStringView key_id = u"0"; // of the one key that we know

struct Line {
    qsizetype start;
    TPostParam param;
};

std::optional<QByteArray> body_of(const QByteArray &text)
{
    const qsizetype marker = text.indexOf(begin_marker);
    if (marker < 0)
        return text.isEmpty() ? std::nullopt : std::optional(text);
    const qsizetype begin = marker + begin_marker.size();
    const qsizetype end = text.indexOf(end_marker, begin);
    return end < 0 ? std::nullopt : std::optional(text.sliced(begin, end - begin));
}

bool begins_key(char byte)
{
    const char letter = char(byte | 0x20);
    return (letter >= 'a' && letter <= 'z') || (byte >= '0' && byte <= '9') ||
           QByteArrayView("_-. ").contains(byte);
}

bool ends_value(char byte)
{
    return byte == '\0' || byte == '\n' || byte == '\r';
}

bool ends_key(char byte)
{
    return byte == '=' || ends_value(byte);
}

std::vector<Line> read_lines(QByteArrayView body)
{
    std::vector<Line> lines;
    for (auto key = body.begin(); (key = std::find_if(key, body.end(), begins_key)) != body.end();) {
        const auto key_end = std::find_if(key, body.end(), ends_key);
        const auto value = key_end == body.end() ? key_end : key_end + 1;
        const auto value_end = std::find_if(value, body.end(), ends_value);

        TPostParam param{QByteArray(key, key_end - key), QByteArray(value, value_end - value)};
        if (const bool is_url = param.RawValue.startsWith("=?URL?=");
            is_url || param.RawValue.startsWith("=?B64?=")) {
            param.Encoding = is_url ? EEncodingFormat::EF_URL : EEncodingFormat::EF_BASE64;
            param.RawValue.remove(0, 7);
        }
        if (!QByteArrayView(key, value_end).trimmed().isEmpty())
            lines.push_back({key - body.begin(), param});
        key = value_end;
    }
    return lines;
}

} // namespace

std::optional<SignedAnswer> read_signed_answer(const QByteArray &text, const TRSAKey &key)
{
    const std::optional<QByteArray> body = body_of(text);
    if (!body)
        return std::nullopt;
    const std::vector<Line> lines = read_lines(*body);
    qsizetype signed_size = body->size();
    for (const Line &line : lines)
        if (line.param.Key == "signki")
            signed_size = line.start;

    SignedAnswer answer{.body = *body};
    TpostParams signature;
    int unsigned_lines = 0;
    for (const Line &line : lines) {
        (line.start < signed_size ? answer.values : signature).AddOrSetParam(line.param);
        unsigned_lines += line.start >= signed_size;
    }

    const std::optional<qint64> seconds = answer.values.number(u"signts"_s);
    if (!seconds)
        return answer;
    answer.time = QDateTime::fromSecsSinceEpoch(*seconds, Qt::UTC);
    if (signature.value(u"signki"_s) != key_id)
        return answer;
    // Anybody could have added a line beside "signki" and "signd".
    const std::optional<QByteArray> proof = signature.ReadB64Param(u"signd"_s);
    const bool is_signed = unsigned_lines == 2 && proof && key.check_sign(body->first(signed_size), *proof);
    answer.signature = is_signed ? SS_SIGNED : SS_INVALID;
    return answer;
}
