#include "engine/sameness/listed_title.h"

#include "core/text/addresses.h"
#include "engine/sameness/medium.h"

#include <QJsonArray>
#include <QRegularExpression>
#include <QUrl>

#include <algorithm>
#include <ranges>
#include <vector>

using namespace Qt::StringLiterals;

namespace {

// What a list tells of a title. What it doesn't tell is empty or 0.
struct Marks {
    QString id;      // the site's own
    QString address; // of its own page
    QString guid;    // of its feed
    QString title;   // its own
    qint64 duration = 0;
    qint64 timestamp = 0;
    QStringList dates; // in its addresses; these lists are sorted
    QStringList files; // its addresses without host and signatures, where that tells them from others
    QStringList names; // what in them tells the film
    QStringList parts; // of its addresses, behind the host

    bool operator==(const Marks &) const = default;
};

bool is_signature(const QString &part)
{
    static const QRegularExpression digit(uR"(\d)"_s);
    static const QRegularExpression word(uR"((?<![[:alnum:]])[[:alpha:]]{3,}\d{0,3}(?![[:alnum:]]))"_s);
    return part.size() >= 10 && part.contains(digit) && !part.contains(word);
}

// Neither a signature nor what any film may be called.
bool tells_film(const QString &part)
{
    static const QRegularExpression general(
        uR"(^((\d{0,3}|1080|1440|2160|4320)p?|v|index|master|playlist|manifest|video|audio|stream|main|media)"
        uR"(|film|movie)(\.\w+)?$)"
        uR"(|^(chunklist|media|playlist|index)_\w+\.m3u8$)"_s,
        QRegularExpression::CaseInsensitiveOption);
    return !part.contains(general) && !is_signature(part.left(part.lastIndexOf(u'.')));
}

// Empty where it ends with a name that tells nothing: what looks like a signature may tell the film.
QString unsigned_path(QStringList path)
{
    if (!tells_film(path.last()))
        return {};
    for (QString &part : path)
        if (is_signature(part))
            part = u"*"_s;
    return path.join(u'/');
}

void add_address(const QString &address, Marks &marks)
{
    // A daily show keeps its title and the name of its file.
    static const QRegularExpression date(uR"((?<!\d)20\d\d([-_./]?)[01]\d\1[0-3]\d(?![\dT]))"_s);
    const QUrl url(address);
    const QStringList path = url.path().split(u'/', Qt::SkipEmptyParts);
    if (path.isEmpty())
        return;
    static const QRegularExpression script(uR"((^[^.]+|\.(php\d?|aspx?|ashx|cgi|jsp|do))$)"_s);
    const QString query = // which tells the film only there
        path.last().contains(script) ? u'?' + without_signature(address).section(u'?', 1) : QString();
    marks.files += path.join(u'/') + query;
    const auto name = std::ranges::find_if(path | std::views::reverse, tells_film);
    static const QRegularExpression number(uR"(^\d{1,3}\.\w+$)"_s); // of an episode, or a quality
    const QString own = (name == path.rend() ? QString() : *name) + number.match(path.last()).captured();
    if (const QString film = query.size() > 1 ? query : own; !film.isEmpty())
        marks.names += film;
    if (const QString file = unsigned_path(path); !file.isEmpty())
        marks.files += file + query;
    marks.parts += path;
    marks.parts += url.query().split(u'&');
    marks.parts += url.fragment();
    for (auto found = date.globalMatch(url.path()); found.hasNext();)
        marks.dates += found.next().captured();
}

// As yt-dlp notes it behind the address. One that is the address itself may be signed anew.
QString guid_in(const QString &address)
{
    static const QRegularExpression guid(uR"(#.*force_videoid%22%3A\+%22(.+?)%22)"_s);
    const QString told = QUrl::fromPercentEncoding(guid.match(address).captured(1).toLatin1());
    return address.startsWith(told) ? QString() : told;
}

Marks marks_of(const Tydl_playlist_entry &entry)
{
    const QString extractor =
        entry.ie_key.isEmpty() ? entry.document["extractor_key"_L1].toString() : entry.ie_key;
    const QString page = entry.document["playlist_id"_L1].toString();
    const bool is_numbered = // by its place, under the page's title
        extractor == "HTML5MediaEmbed"_L1 || (!page.isEmpty() && entry.id.startsWith(page + u'-'));
    Marks marks;
    if (is_known_site(extractor) && !is_numbered)
        marks.id = entry.id;
    if (entry._type.startsWith("url"_L1))
        marks.address = entry.url;
    marks.guid = guid_in(entry.url);
    if (entry.has_own_title && !is_numbered)
        marks.title = entry.title.sliced(entry.title_prefix.size());
    marks.duration = entry.duration;
    marks.timestamp = entry.timestamp;
    add_address(entry.url, marks);
    for (const auto &format : entry.document["formats"_L1].toArray())
        add_address(format["url"_L1].toString(), marks);
    for (QStringList *texts : {&marks.dates, &marks.files, &marks.names, &marks.parts}) {
        texts->sort();
        texts->removeDuplicates();
    }
    return marks;
}

qsizetype count_common(const QStringList &one, const QStringList &other)
{
    QStringList common;
    std::ranges::set_intersection(one, other, std::back_inserter(common));
    return common.size();
}

// Both are known.
template <class Mark>
bool can_compare(const Mark &one, const Mark &other)
{
    return one != Mark() && other != Mark();
}

// Grows with what speaks for it. 0 where too little does, or anything against it.
qsizetype likeness(const Marks &one, const Marks &other)
{
    const auto agree = [&](auto Marks::*mark) {
        return can_compare(one.*mark, other.*mark) && one.*mark == other.*mark;
    };
    const auto differ = [&](auto Marks::*mark) {
        return can_compare(one.*mark, other.*mark) && one.*mark != other.*mark;
    };
    const bool has_title = agree(&Marks::title);
    if (!agree(&Marks::id) && !agree(&Marks::address)) {
        const bool has_duration = can_compare(one.duration, other.duration);
        const bool is_as_long = std::abs(one.duration - other.duration) <= 1;
        const bool is_other_file =
            can_compare(one.names, other.names) && count_common(one.names, other.names) == 0;
        if (is_other_file || differ(&Marks::id) || differ(&Marks::guid) || differ(&Marks::title) ||
            differ(&Marks::timestamp) || differ(&Marks::dates) || (has_duration && !is_as_long))
            return 0;
        const bool is_that_episode = has_title && (has_duration || agree(&Marks::timestamp));
        if (!is_that_episode && count_common(one.files, other.files) == 0)
            return 0;
    }
    return 1 + has_title + count_common(one.parts, other.parts);
}

struct Match {
    qsizetype place = -1;
    qsizetype likeness = 0;

    // Several that are alike as much leave it open, unless the page has one medium twice.
    void take(const std::vector<Marks> &all, size_t other, qsizetype value)
    {
        if (value > likeness)
            *this = {qsizetype(other), value};
        else if (value == likeness && place >= 0 && all[size_t(place)] != all[other])
            place = -1;
    }
};

std::vector<Marks> marks_of_all(const QList<Tydl_playlist_entry> &entries)
{
    std::vector<Marks> all;
    std::ranges::transform(entries, std::back_inserter(all), marks_of);
    return all;
}

} // namespace

QList<qsizetype> find_titles(const QList<Tydl_playlist_entry> &titles,
                             const QList<Tydl_playlist_entry> &present)
{
    const std::vector<Marks> old_marks = marks_of_all(titles);
    const std::vector<Marks> new_marks = marks_of_all(present);
    std::vector<Match> old_matches(old_marks.size());
    std::vector<Match> new_matches(new_marks.size());
    for (size_t old = 0; old < old_marks.size(); ++old)
        for (size_t now = 0; now < new_marks.size(); ++now) {
            const qsizetype value = likeness(old_marks[old], new_marks[now]);
            old_matches[old].take(new_marks, now, value);
            new_matches[now].take(old_marks, old, value);
        }

    QList<qsizetype> places;
    const auto free_twin = [&](size_t place) {
        for (size_t twin = 0; twin < new_marks.size(); ++twin)
            if (new_marks[twin] == new_marks[place] && !places.contains(twin))
                return qsizetype(twin);
        return qsizetype(place);
    };
    for (size_t old = 0; old < old_marks.size(); ++old) {
        const qsizetype place = old_matches[old].place;
        const qsizetype back = place < 0 ? -1 : new_matches[size_t(place)].place;
        const bool is_sure = back >= 0 && old_marks[size_t(back)] == old_marks[old];
        places += is_sure ? free_twin(size_t(place)) : -1;
    }
    return places;
}
