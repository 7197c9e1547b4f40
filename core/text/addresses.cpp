#include "core/text/addresses.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

QStringList find_all(const QRegularExpression &pattern, const QString &text)
{
    QStringList found;
    for (const QRegularExpressionMatch &match : pattern.globalMatch(text))
        found += match.captured();
    return found;
}

// A bracket at the end belongs to the address only if it was opened there.
bool ends_behind_address(QStringView url)
{
    const QChar last = url.back();
    if (last == u')')
        return url.count(u'(') < url.count(u')');
    if (last == u']')
        return url.count(u'[') < url.count(u']');
    return u".,:;!?'"_s.contains(last);
}

} // namespace

QStringList extract_urls(const QString &text)
{
    static const QRegularExpression address(
        uR"(https?://(?:[A-Za-z0-9-]+\.)+[A-Za-z0-9-]+(?::\d{1,5})?(?:[/?#][\w.~:/?#\[\]@!$&'()*+,;=%-]*)?)"_s);
    QStringList urls = find_all(address, text);
    for (QString &url : urls)
        while (ends_behind_address(url))
            url.chop(1);
    return urls;
}

QString extract_first_url(const QString &text)
{
    return extract_urls(text).value(0);
}

QStringList typed_urls(const QString &text)
{
    static const QRegularExpression separators(uR"(\\n|[ \t\r\n])"_s);
    static const QRegularExpression bare_host(uR"(^(localhost|[\w-]+(\.[\w-]+)+)(:\d+)?([/?#]|$))"_s);
    QStringList urls = text.split(separators, Qt::SkipEmptyParts);
    for (QString &url : urls)
        if (url.contains(bare_host))
            url.prepend("http://"_L1);
    return urls;
}

QStringList extract_emails(const QString &text)
{
    static const QRegularExpression address(uR"(\b[A-Za-z0-9._%+-]+@[A-Za-z0-9.-]+\.[A-Za-z]{2,4}\b)"_s);
    return find_all(address, text);
}

QString strip_url_query(const QString &url)
{
    const qsizetype query = url.indexOf(u'?');
    return query > 0 ? url.first(query) : url;
}

QString without_login(QString text)
{
    static const QRegularExpression login(u"(?<=://)[^\\s/?#]*@"_s);
    return text.remove(login);
}
