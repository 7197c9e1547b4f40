/*
 * Turns cookie records into lines of a Netscape cookies file and back, and tells whether a file on
 * disk is of that kind. The writer turns down what doesn't fit seven fields, while the reader is
 * more lenient: it adds a missing dot to a domain and joins surplus fields to the value. The test
 * of a file relies on the reader, so one line that decodes is enough.
 */
#include "engine/cookies/netscape_cookies.h"

#include "core/files/file_content.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr auto http_only_mark = "#HttpOnly_"_L1;

QString yes_or_no(bool value)
{
    return value ? u"TRUE"_s : u"FALSE"_s;
}

bool is_yes(QStringView field)
{
    return field.trimmed().compare("TRUE"_L1, Qt::CaseInsensitive) == 0;
}

} // namespace

QByteArray netscape_line(const TcookieRec &cookie)
{
    // Without an expiry above 0 the field becomes 0, which decode_netscape_line takes for a
    // session cookie again.
    const bool expires = !cookie.session && cookie.expires > 0;
    const QStringList fields{cookie.domain,
                             yes_or_no(cookie.domain.startsWith(u'.')),
                             cookie.path,
                             yes_or_no(cookie.secure),
                             QString::number(expires ? qint64(cookie.expires) : 0),
                             cookie.name,
                             cookie.value};
    const QString line = fields.join(u'\t');
    // Seven fields have six tabs between them; a tab within a name or a value makes a seventh, and
    // would shift what follows it.
    if (line.count(u'\t') != 6 || line.contains(u'\n') || line.contains(u'\r'))
        return {};
    return ((cookie.httpOnly ? http_only_mark : ""_L1) + line + u'\n').toUtf8();
}

std::optional<TcookieRec> decode_netscape_line(QStringView line)
{
    TcookieRec cookie;
    // The mark begins with '#', so it has to go before the test for comments below, or HttpOnly
    // cookies would be lost.
    if (line.startsWith(http_only_mark)) {
        cookie.httpOnly = true;
        line = line.sliced(http_only_mark.size());
    }
    const QList<QStringView> fields = line.split(u'\t');
    if (line.startsWith(u'#') || fields.size() < 7 || fields[5].isEmpty())
        return std::nullopt;

    cookie.domain = fields[0].trimmed().toString();
    if (is_yes(fields[1]) && !cookie.domain.startsWith(u'.'))
        cookie.domain.prepend(u'.');
    cookie.path = fields[2].toString();
    cookie.secure = is_yes(fields[3]);
    // Text that is no number gives 0, and so a session cookie.
    cookie.expires = fields[4].toDouble();
    cookie.session = cookie.expires == 0;
    cookie.name = fields[5].toString();
    cookie.value = fields[6].toString();
    // A value may hold tabs, and a comment may follow it.
    for (qsizetype next = 7; next < fields.size() && !fields[next].startsWith(u'#'); ++next)
        cookie.value.append(u'\t').append(fields[next]);
    return cookie;
}

bool is_netscape_cookies_file(const QString &path)
{
    const auto probe = TFile::ProbeTextFile(path, 4096);
    if (!probe || probe->encoding == TTextEncoding::tf_binary)
        return false;
    const QStringList lines = TFile::ReadTextFile(path, {}, 262'144);
    return std::ranges::any_of(lines,
                               [](const QString &line) { return decode_netscape_line(line).has_value(); });
}
