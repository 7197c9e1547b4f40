#include "core/log/secrets.h"

#include "core/text/primitives/fast_runtime.h"

#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

const QString hidden = u"********"_s;

// Each pattern is one way to write a secret: its first group stays, the rest is hidden. The words in capitals
// stand for the parts below.
constexpr const char *patterns[] = {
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
    R"((NAME\s*(?:=|%3D)\s*)(?:QUOTED|(?:(?!%26)[^\s&;,|~<>"'])++))",
    // ?key=abc and /sig/abc
    R"(([?&](?:key|l?sig|auth|sid|pass|pwd|pot|hash|md5|jwt|ticket)=)[^\s&<>"']++)",
    R"((/(?:signature|l?sig|token|pot)/)[^\s/?<>"']++)",
    // --password abc, also with one argument a line
    R"((OPTION["']?[ \t]*\r?\n)[^\r\n]+)",
    R"((OPTION(?:=|["']?,?\s+))(?:QUOTED|[^\s"']++))",
    // A line of a cookies file
    R"((\t(?:TRUE|FALSE)\t[^\t]*\t(?:TRUE|FALSE)\t\d+\t[^\t]*\t)\S+)",
};

constexpr const char *name = "(?:cookie2?|authori[sz]ation|passw(?:or)?d|passphrase|secret|token|api[-_]?key"
                             "|signature|credential|session[-_]?id|hmac)";
constexpr const char *header =
    "(?:cookie2?|authori[sz]ation|passw(?:or)?d|passphrase|secret|[-_]token|[-_]key|[-_]auth)";
// Options of yt-dlp and ffmpeg whose next argument is a secret.
constexpr const char *option = R"((?<![\w-])-(?:-?[\w-]*(?:password|passphrase|twofactor|token|secret|_key))"
                               R"(|cookies|key|(?-i:p)|2(?=\W+\d{4}))(?![\w-]))";
constexpr const char *quoted = R"((?:"[^"\\]*+(?:\\.[^"\\]*+)*+"?|'[^'\\]*+(?:\\.[^'\\]*+)*+'?))";

// Whatever the patterns find holds one of these, and most texts hold none: that is seen much faster.
constexpr QStringView signs[] = {
    u"@",    u"?",      u"\t",    u"-p",  u"-2",  u"twofactor",  u"cookie",  u"auth",
    u"pass", u"secret", u"token", u"key", u"sig", u"credential", u"session", u"hmac",
};

bool may_hold_secret(QStringView text)
{
    return std::ranges::any_of(signs, [&](QStringView sign) { return str_ifind_w(sign, text) != 0; });
}

QRegularExpression expression(QString pattern)
{
    pattern.replace(u"NAME"_s, QString::fromLatin1(name));
    pattern.replace(u"HEADER"_s, QString::fromLatin1(header));
    pattern.replace(u"OPTION"_s, QString::fromLatin1(option));
    pattern.replace(u"QUOTED"_s, QString::fromLatin1(quoted));
    return QRegularExpression(pattern, QRegularExpression::CaseInsensitiveOption);
}

QRegularExpression any_secret()
{
    QStringList alternatives;
    for (const char *pattern : patterns)
        alternatives += QString::fromLatin1(pattern);
    return expression(u"(?|"_s + alternatives.join(u'|') + u')');
}

} // namespace

QString without_secrets(const QString &text)
{
    if (!may_hold_secret(text))
        return text;
    if (!text.isValidUtf16())
        return without_secrets(QString::fromUtf8(text.toUtf8()));

    static const QRegularExpression secret = any_secret();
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

bool has_secret(const QString &text)
{
    return without_secrets(text) != text;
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
