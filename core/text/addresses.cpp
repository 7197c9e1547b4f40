#include "core/text/addresses.h"

#include <QRegularExpression>
#include <QUrl>

#include <map>

using namespace Qt::StringLiterals;

namespace {

// What nobody sees comes from where the text was copied, as does the backslash of Markdown.
const QRegularExpression invisible(uR"((?![\x{200C}\x{200D}])[\p{Cf}\x{FE0E}\x{FE0F}]|\\(?=[_*~]))"_s);

QStringList find_all(const QRegularExpression &pattern, const QString &text)
{
    QStringList found;
    for (const QRegularExpressionMatch &match : pattern.globalMatch(text))
        found += match.captured();
    return found;
}

// A sentence or a chat may put it behind an address. Beyond ASCII that is all but letters and digits: dots
// and quotes of other scripts, smileys, the number of a footnote.
bool may_follow(char32_t sign)
{
    return sign < 0x80 ? u".,:;!?'*|"_s.contains(QChar(sign))
                       : !QChar::isLetter(sign) && !QChar::isMark(sign) && !QChar::isDigit(sign);
}

// Without what follows it. A bracket at the end belongs to it if it was opened there.
QString address_alone(const QString &text)
{
    std::map<char32_t, int> open; // by the sign that closes them
    qsizetype end = 0;
    qsizetype place = 0;
    for (const char32_t sign : text.toUcs4()) {
        place += QChar::requiresSurrogates(sign) ? 2 : 1;
        const QChar::Category category = QChar::category(sign);
        if (category == QChar::Punctuation_Open)
            ++open[QChar::mirroredChar(sign)];
        else if (category == QChar::Punctuation_Close ? open[sign] > 0 && open[sign]-- : !may_follow(sign))
            end = place;
    }
    return text.first(end);
}

// What may stand behind the host, made of such letters. Square brackets come in pairs; "[/url]" and the "[1]"
// of a footnote are none of them.
QString path_pattern(const QString &letter)
{
    return uR"((?:[/?#](?:%1|\[(?!/|\d+\](?!\.?\w|[=&/%-]))%1*+\])*+)?)"_s.arg(letter);
}

QStringList addresses_within(const QString &text)
{
    // A script that does without blanks would run on from the address into the sentence.
    static const QString letter =
        uR"((?![\p{Han}\p{Hiragana}\p{Katakana}\p{Thai}\p{Lao}\p{Khmer}\p{Myanmar}])[\p{L}\p{M}\p{N}\x{200C}\x{200D}_-])"_s;
    static const QRegularExpression address(
        uR"((?i:https?)://(?:[\w.~!$&'*+,;=%:-]+@)?(?:(?:%1)++\.)+(?:%1)++(?::\d{1,5})?)"_s.arg(letter) +
        path_pattern(uR"((?:[.~:/?#@!$&'()*+,;=%{}|^’·–]|%1))"_s.arg(letter)));
    return find_all(address, text);
}

bool is_address(const QString &text)
{
    static const QRegularExpression address(
        uR"(^(?i:https?)://(?:[^\s/?#@]+@)?(?:[\p{L}\p{M}\p{N}_.-]++|\[[\da-fA-F:.]+\])(?::\d{1,5})?)"_s +
        path_pattern(uR"([^\s\p{Z}\p{Cc}"<>\[\]])"_s) + u'$');
    return text.contains(address);
}

} // namespace

bool is_web_address(const QString &url)
{
    return url.startsWith("https://"_L1) || url.startsWith("http://"_L1);
}

bool is_web_address(const QUrl &url)
{
    return url.scheme() == "https"_L1 || url.scheme() == "http"_L1;
}

QStringList extract_urls(const QString &text)
{
    static const QRegularExpression separators(uR"(
          \n
        | \[ (?: [^\[\]\n]++ | \[[^\[\]\n]*+\] )*+ \]\( (?=https?://)  # the label of a link in Markdown
        | [,;|()]+ (?=https?://)                                        # as in a table
        | (?<=[!-~]) [，。！？；：、]                                   # Chinese does without blanks
        )"_s,
                                               QRegularExpression::CaseInsensitiveOption |
                                                   QRegularExpression::ExtendedPatternSyntaxOption);
    // In italics or struck out; these signs may also belong to an address.
    static const QRegularExpression marked(uR"((?<![\w~])(_|~~)(https?://\S+?)\1(?=[\s.,;:!?)]|$))"_s,
                                           QRegularExpression::CaseInsensitiveOption);
    QStringList urls;
    for (const QString &part : QString(text).remove(invisible).replace(marked, u"\\2"_s).split(separators))
        if (const QString trimmed = part.trimmed(); is_address(trimmed))
            urls += trimmed;
        else
            urls += addresses_within(part);
    // A telephone begins every text with a capital, and some sites write their names with more.
    static const QRegularExpression server(uR"(^\w+(://[^/?#@]+(?=[/?#]|$))?)"_s);
    for (QString &url : urls) {
        url = address_alone(url);
        const QString written = server.match(url).captured();
        url.replace(0, written.size(), written.toLower());
    }
    urls.removeDuplicates(); // a link and what it is called
    return urls;
}

QStringList written_urls(const QString &text)
{
    QStringList urls;
    for (const QString &line : text.split(u'\n')) {
        const QStringList found = extract_urls(line);
        const QString whole = QString(line).remove(invisible).trimmed();
        const bool is_alone =
            found.size() == 1 && whole.startsWith(found.first(), Qt::CaseInsensitive) && is_address(whole);
        urls += is_alone ? QStringList{found.first() + whole.sliced(found.first().size())} : found;
    }
    urls.removeDuplicates();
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
        uR"(^(localhost|[\p{L}\p{M}\p{N}_-]+(\.[\p{L}\p{M}\p{N}_-]+)+)(:\d+)?(?=[/?#]|$))"_s);
    // A server at home mostly knows no https.
    static const QRegularExpression number(uR"([.:]\d+$)"_s);
    // What yt-dlp takes beside addresses: "ytsearch:cats", ":ytsubs" and the id of a film.
    static const QRegularExpression other_source(uR"(^([a-z][a-z\d+.-]*:\S|:[a-z]+$|[\w-]{11}$))"_s);
    QStringList words = text.split(separators, Qt::SkipEmptyParts);
    QStringList bare;
    bool is_sentence = false;
    for (QString &word : words) {
        if (const QRegularExpressionMatch server = bare_host.match(word); server.hasMatch()) {
            const bool is_at_home = server.captured().contains(number) || is_home_name(server.captured(1));
            bare += extract_urls(word.prepend(is_at_home ? "http://"_L1 : "https://"_L1));
        }
        const QStringList urls = extract_urls(word);
        if (urls.value(0).compare(word, Qt::CaseInsensitive) == 0)
            word = urls.first();
        is_sentence |= urls.isEmpty() ? !word.contains(other_source) : urls != QStringList{word};
    }
    words.removeDuplicates();
    if (!is_sentence)
        return words;
    if (const QStringList urls = written_urls(text); !urls.isEmpty())
        return urls;
    if (const QString whole = text.simplified(); bare.isEmpty() && whole.contains(other_source))
        return {whole};
    return bare;
}

bool is_home_name(const QString &host)
{
    static const QRegularExpression ending(
        uR"(\.(arpa|box|corp|home|internal|intranet|lan|local|localdomain|localhost|private)\.?$)"_s,
        QRegularExpression::CaseInsensitiveOption);
    return !host.contains(u'.') || host.contains(ending);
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

QString without_signature(const QString &url)
{
    constexpr qsizetype shortest = 8;
    QStringList parameters = url.section(u'?', 1).split(u'&');
    parameters.removeIf(
        [](const QString &parameter) { return parameter.section(u'=', 1).size() >= shortest; });
    const QString lasting = parameters.join(u'&');
    return strip_url_query(url) + (lasting.isEmpty() ? lasting : u'?' + lasting);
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
