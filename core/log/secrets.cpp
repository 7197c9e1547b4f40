#include "core/log/secrets.h"

#include "core/text/primitives/fast_runtime.h"

#include <QRegularExpression>

#include <algorithm>
#include <span>

using namespace Qt::StringLiterals;

namespace {

const QString hidden = u"********"_s;

// Each pattern is one way to write a secret: its first group stays, the rest is hidden. The words in capitals
// stand for the parts below.
constexpr const char *patterns[] = {
    // What yt-dlp puts before a message is a film's id, and stays: [site] how-i-lost-my-password: Not found
    R"(\[[\w:.+-]+\] [^\s:=@]+(?=: )(*SKIP)(*FAIL))",
    // https://user:password@host, and the same without https://
    R"((://)[^\s/?#"'<>]*(?=@))",
    R"((^|[\s"'=])[^\s/:@"'=<>]+:[^\s/"'<>]{1,200}(?=@\w))",
    // "cookie": "a=b"
    R"((NAME["']\s*[:=]\s*)QUOTED)",
    // "Cookie: a=b" as an argument, and Cookie: a=b up to the end of the line, which may be written as \r\n
    R"(("[\w-]*HEADER\s*:)[^"\\]*+(?:\\.[^"\\]*+)*+)",
    R"(('[\w-]*HEADER\s*:)[^'\\]*+(?:\\.[^'\\]*+)*+)",
    R"((HEADER\s*:)[^\r\n\\]*+(?:\\(?![rn])[^\r\n\\]*+)*+)",
    // token=abc, also inside another address
    R"((NAME\s*(?:=|%3D)\s*)(?:QUOTED|(?:(?!%26)[^\s&;<>"'])++))",
    // ?key=abc and /sig/abc
    R"(([?&](?:key|l?sig|auth|sid|(?:php)?sess(?:id|ion)?|pass|pwd?|otp|pot|hash|md5|jwt|ticket|hdnt[sl]|policy)=)[^\s&<>"']++)",
    R"((/(?:signature|l?sig|token|pot)/)[^\s/?<>"']++)",
    // --password abc, also with one argument a line
    R"((OPTION["']?[ \t]*\r?\n)[^\r\n]+)",
    R"((OPTION(?:=|["'],?\s+|\s+))(?:QUOTED|(?!ADVICE)[^\s"']++))",
    // A line of a cookies file
    R"((\t(?:TRUE|FALSE)\t[^\t]*\t(?:TRUE|FALSE)\t\d+\t[^\t]*\t)\S+)",
};

// Nobody can list all names of secrets in addresses. So of a query the log shows only what is known to be
// none: what a page is about, how a medium is built, and which part of it was asked for.
constexpr const char *unknown_in_queries[] = {
    R"(((?:[?&#]|&amp;|\\u0026)(?!HARMLESS)[\w.~%$\[\]-]++=)[^\s&<>"']++)",
    R"(((?<=[\w/])\?)[\w.~%+/-]{16,}+(?![:=]))",
};

// A time or a form is short: what is long under such a name is a token.
constexpr const char *harmless =
    "(?:(?:v|id|vid|(?:video|clip|media|content|channel|episode|season|track|album|playlist)(?:_?id)?"
    "|list|index|title|q|query|search(?:_query)?|category|sort|order|page"
    "|lang(?:uage)?|hl|gl|locale|country|region|autoplay|loop|muted?|controls|feature|app|utm_\\w+)="
    "|(?:t|start|end|begin|time(?:_continue)?|duration|dur|from|to|expires?"
    "|range|bytes|byte(?:start|end)|sq|seg(?:ment)?|frag(?:ment)?|chunk|part"
    "|format|fmt|type|mime(?:_?type)?|ext|codecs?|quality|res(?:olution)?|width|height|w|h|size|fps"
    "|bitrate|bandwidth|itag|clen|lmt)=[\\w.:,%-]{0,20}(?![\\w.:,%-]))";

constexpr const char *name = "(?:cookie2?|authori[sz]ation|passw(?:or)?d|passphrase|secret|token|api[-_]?key"
                             "|signature|credential|session[-_]?id|hmac)";
// Behind "Wrong password:" a site gives its reason.
constexpr const char *header =
    "(?:cookie2?|authori[sz]ation|(?<!wrong )(?<!invalid )(?<!incorrect )passw(?:or)?d"
    "|passphrase|secret|[-_]token|[-_]key|[-_]auth)";
// Options of yt-dlp and ffmpeg whose next argument is a secret.
constexpr const char *option = R"((?<![\w-])-(?:-?[\w-]*(?:password|passphrase|twofactor|token|secret|_key))"
                               R"(|cookies|key|(?-i:p)|2(?=\W+\d{4}))(?![\w-]))";
// How yt-dlp's own sentences go on behind such an option.
constexpr const char *advice = R"((?:options?|or|and|for|to)\b|<)";
constexpr const char *quoted = R"((?:"[^"\\]*+(?:\\.[^"\\]*+)*+"?|'[^'\\]*+(?:\\.[^'\\]*+)*+'?))";

// Whatever the patterns find holds one of these, and most texts hold none: that is seen much faster.
constexpr QStringView signs[] = {
    u"@",    u"?",    u"&",      u"#",     u"\t",  u"-p",  u"-2",         u"twofactor", u"cookie",
    u"auth", u"pass", u"secret", u"token", u"key", u"sig", u"credential", u"session",   u"hmac",
};

bool may_hold_secret(QStringView text)
{
    return std::ranges::any_of(signs, [&](QStringView sign) { return str_ifind_w(sign, text) != 0; });
}

QRegularExpression expression(QString pattern)
{
    pattern.replace(u"NAME"_s, QString::fromLatin1(name));
    pattern.replace(u"HEADER"_s, QString::fromLatin1(header));
    pattern.replace(u"HARMLESS"_s, QString::fromLatin1(harmless));
    pattern.replace(u"OPTION"_s, QString::fromLatin1(option));
    pattern.replace(u"ADVICE"_s, QString::fromLatin1(advice));
    pattern.replace(u"QUOTED"_s, QString::fromLatin1(quoted));
    return QRegularExpression(pattern, QRegularExpression::CaseInsensitiveOption);
}

QRegularExpression any_of(std::span<const char *const> alternatives)
{
    QStringList texts;
    for (const char *pattern : alternatives)
        texts += QString::fromLatin1(pattern);
    return expression(u"(?|"_s + texts.join(u'|') + u')');
}

QString without(const QRegularExpression &secret, const QString &text)
{
    if (!may_hold_secret(text))
        return text;
    if (!text.isValidUtf16())
        return without(secret, QString::fromUtf8(text.toUtf8()));

    QString clean;
    qsizetype done = 0;
    for (;;) {
        const QRegularExpressionMatch match =
            secret.match(text, done, QRegularExpression::NormalMatch,
                         QRegularExpression::DontCheckSubjectStringMatchOption);
        if (!match.isValid()) // too large to be searched
            return hidden;
        if (!match.hasMatch())
            return done == 0 ? text : clean += QStringView(text).sliced(done);
        clean += QStringView(text).sliced(done, match.capturedEnd(1) - done);
        clean += hidden;
        done = match.capturedEnd();
    }
}

} // namespace

QString without_secrets(const QString &text)
{
    static const QRegularExpression unknown = any_of(unknown_in_queries);
    return without(unknown, without_known_secrets(text));
}

QString without_known_secrets(const QString &text)
{
    static const QRegularExpression known = any_of(patterns);
    return without(known, text);
}

bool has_secret(const QString &text)
{
    return without_known_secrets(text) != text;
}

bool is_harmless_header(const QString &line)
{
    static const QRegularExpression harmless(
        u"^(accept(-(charset|encoding|language))?|cache-control|connection|content-type|dnt|host|origin|"
        u"pragma"
        "|range|referer|sec-(ch-ua[a-z-]*|fetch-[a-z]+)|upgrade-insecure-requests|user-agent):"_s,
        QRegularExpression::CaseInsensitiveOption);
    return line.contains(harmless) && !has_secret(line);
}

void hide_secrets(LogTexts &texts)
{
    static const QRegularExpression option_at_end = expression(uR"(OPTION["']?$)"_s);
    bool is_secret = false;
    for (TLogTextFormatEntry &entry : texts) {
        const QString text = entry.text;
        const QString clean = is_secret ? hidden : without_secrets(text);
        if (clean != text)
            entry = {clean, {}, entry.checked};
        is_secret = texts.size() > 1 && option_at_end.match(text).hasMatch();
    }
}
