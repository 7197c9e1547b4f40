#include "engine/model/secret_address.h"

#include <QRegularExpression>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace {

const QString hidden = u"********"_s;

QString decoded(const QString &text)
{
    return QUrl::fromPercentEncoding(text.toUtf8());
}

// Words and small numbers are what messages are made of, and the diagnosis needs those.
bool may_be_token(const QString &value)
{
    static const QRegularExpression word(uR"(^(?:.{0,5}|[A-Za-z][a-z]{0,14})$)"_s);
    return !value.contains(word);
}

// Those of the query and of the cookies.
QStringList tokens_of(const TFullRequest &request)
{
    constexpr auto cookies = "Cookie:"_L1;
    QStringList pairs = request.url.section(u'?', 1).split(u'&');
    for (const QString &line : header_lines(request.headers))
        if (line.startsWith(cookies, Qt::CaseInsensitive))
            pairs += line.sliced(cookies.size()).split(u';');
    QStringList tokens;
    for (const QString &pair : std::as_const(pairs))
        if (const QString value = pair.sliced(pair.indexOf(u'=') + 1).trimmed(); may_be_token(value))
            tokens << value << decoded(value);
    return tokens;
}

} // namespace

bool is_made_of_query(const QString &id, const TFullRequest &request)
{
    const QString path = request.url.section(u'?', 0, 0);
    return request.origin == request_origin_radar && decoded(request.url).contains(id) &&
           !decoded(path).contains(id);
}

QString without_overheard(QString text, const TFullRequest &request)
{
    if (request.origin != request_origin_radar)
        return text;
    // "[generic] id: message"
    static const QRegularExpression with_id(uR"(\[[\w:]+\] (.+?): )"_s);
    if (const QRegularExpressionMatch match = with_id.match(text);
        match.hasMatch() && is_made_of_query(match.captured(1), request))
        text.replace(match.capturedStart(1), match.capturedLength(1), hidden);

    // yt-dlp cuts the middle out of a long address, and with it perhaps the "?".
    static const QRegularExpression behind_host(uR"((://[^\s/?#]*+[/?#]|\?)\S+)"_s);
    text.replace(behind_host, u"\\1"_s + hidden);
    for (const QString &token : tokens_of(request))
        text.replace(token, hidden);
    return text;
}
