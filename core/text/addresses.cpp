#include "core/text/addresses.h"

#include <QRegularExpression>
#include <QUrl>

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
    for (const QStringView pair : {u"()", u"[]", u"{}"})
        if (last == pair[1])
            return url.count(pair[0]) < url.count(pair[1]);
    return u".,:;!?'’|–"_s.contains(last);
}

QStringList addresses_within(const QString &text)
{
    // A script that does without blanks would run on from the address into the sentence.
    static const QString letter =
        uR"((?![\p{Han}\p{Hiragana}\p{Katakana}\p{Thai}\p{Lao}\p{Khmer}\p{Myanmar}])[\p{L}\p{M}\p{N}\x{200C}\x{200D}_-])"_s;
    static const QRegularExpression address(
        uR"((?i:https?)://(?:[\w.~!$&'*+,;=%:-]+@)?(?:(?:%1)++\.)+(?:%1)++(?::\d{1,5})?(?:[/?#](?:[.~:/?#\[\]@!$&'()*+,;=%{}|^’·–]|%1)*+)?)"_s
            .arg(letter));
    QStringList urls = find_all(address, text);
    for (QString &url : urls)
        while (ends_behind_address(url))
            url.chop(1);
    return urls;
}

// A comma at the end parts it from the next line, and an invisible mark comes from where it was copied.
bool is_address(const QString &line)
{
    static const QRegularExpression address(
        uR"(^(?i:https?)://(?:[^\s/?#@]+@)?(?:[\p{L}\p{M}\p{N}_.-]++|\[[\da-fA-F:.]+\])(?::\d{1,5})?(?:[/?#][^\s\p{Cc}"<>]*+)?(?<![,;\p{Cf}])$)"_s);
    return line.contains(address);
}

// Signatures, tokens and times are long, while a film may have a number.
QString without_signature(const QString &url)
{
    constexpr qsizetype shortest = 8;
    QStringList parameters = url.section(u'?', 1).split(u'&');
    parameters.removeIf(
        [](const QString &parameter) { return parameter.section(u'=', 1).size() >= shortest; });
    const QString lasting = parameters.join(u'&');
    return strip_url_query(url) + (lasting.isEmpty() ? lasting : u'?' + lasting);
}

} // namespace

QStringList extract_urls(const QString &text)
{
    // A table may have nothing but a comma between its addresses.
    static const QRegularExpression separators(u"\n|[,;|](?=https?://)"_s,
                                               QRegularExpression::CaseInsensitiveOption);
    QStringList urls;
    for (const QString &line : text.split(separators))
        if (const QString trimmed = line.trimmed(); is_address(trimmed))
            urls += trimmed;
        else
            urls += addresses_within(line);
    for (QString &url : urls) { // a telephone begins every text with a capital
        const qsizetype end = url.indexOf(u':');
        url.replace(0, end, url.first(end).toLower());
    }
    return urls;
}

QString extract_first_url(const QString &text)
{
    return extract_urls(text).value(0);
}

QStringList typed_urls(const QString &text)
{
    static const QRegularExpression separators(uR"(\\n|[ \t\r\n])"_s);
    static const QRegularExpression bare_host(
        uR"(^(localhost|[\p{L}\p{M}\p{N}_-]+(\.[\p{L}\p{M}\p{N}_-]+)+)(:\d+)?([/?#]|$))"_s);
    static const QRegularExpression any_scheme(u"^[a-z][a-z\\d+.-]*:."_s);
    QStringList words = text.split(separators, Qt::SkipEmptyParts);
    QStringList bare;
    bool is_sentence = false;
    for (QString &word : words) {
        if (word.contains(bare_host))
            bare += extract_urls(word.prepend("http://"_L1));
        const QStringList urls = extract_urls(word);
        is_sentence |= urls.isEmpty() ? !word.contains(any_scheme) : urls != QStringList{word};
    }
    if (!is_sentence)
        return words;
    if (const QStringList urls = extract_urls(text); !urls.isEmpty())
        return urls;
    return bare.isEmpty() ? QStringList{text.simplified()} : bare;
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

QString address_key(const QString &url)
{
    QUrl address(url);
    if (!address.isValid())
        return url;
    if (address.port() == (address.scheme() == "https"_L1 ? 443 : 80))
        address.setPort(-1);
    // With these a player asks for the next state of a live playlist.
    QStringList parameters = address.query(QUrl::FullyEncoded).split(u'&');
    if (parameters.removeIf([](const QString &parameter) { return parameter.startsWith("_HLS_"_L1); }) > 0)
        address.setQuery(parameters.isEmpty() ? QString() : parameters.join(u'&'));
    return address.adjusted(QUrl::RemoveFragment).toString(QUrl::FullyEncoded);
}

// The upper half is that of what stays when the address is signed anew.
quint64 address_mark(const QString &url)
{
    if (url.isEmpty())
        return 0;
    const QString key = address_key(url);
    return quint64(qHash(without_signature(key))) << 32 | quint32(qHash(key));
}

bool differ_in_signature(quint64 one_mark, quint64 other_mark)
{
    return one_mark >> 32 == other_mark >> 32;
}
