/*
 * Finds out which title belongs to which medium address. Readers of answers, pages, redirections
 * and advertisements each fill a small Titles, which take() merges into a lasting one. Titles are
 * stored under marks, which are hashes of addresses or of a site with an id, in three grades:
 * certain, by id and guessed. A further table leads from an address to an id, whose title may
 * become known later. A lookup gathers the marks of an address and asks the grades in that order.
 */
#include "radar/analysis/titles.h"

#include "core/net/site.h"
#include "core/text/addresses.h"
#include "core/text/html.h"
#include "engine/sameness/medium.h"
#include "radar/analysis/page_content.h"

#include <QJsonDocument>
#include <QRegularExpression>
#include <QUrl>
#include <QUrlQuery>

#include <algorithm>
#include <limits>
#include <utility>

using namespace Qt::StringLiterals;

namespace {

constexpr auto any_case = QRegularExpression::CaseInsensitiveOption;

// "master", "hls_720p" or "index-v1-a1" say how a film is played, and not which.
bool is_common_name(const QString &name)
{
    // The whole name has to consist of such words, with signs between them or without: "hls_720p"
    // is "hls", "_" and "720p". The atomic groups keep a long name that fails from being tried in
    // countless ways.
    static const QRegularExpression common(
        uR"(^(?>(?>master|index|playlist|manifest|chunklist|prog|media|main|streams?|videos?|audio|player|play)"
        uR"(|get|hls|dash|vod|live|default|output|out|sources?|files?|low|medium|high|auto|[hsu]+d|mp4|webm)"
        uR"(|\d+[pk]\d*|[va]?\d+)[\W_]*+)++$)"_s,
        any_case);
    static const QRegularExpression number(uR"(^\d+$)"_s);
    // A bare number such as "1917" may be an id or a title.
    return name.contains(common) && !name.contains(number);
}

bool is_id_name(const QString &name)
{
    static const QRegularExpression id(
        uR"(^(?:(?:video|film|movie|media|track|song|clip|episode)?_?(?:id|uuid|guid|slug))"
        uR"(|v|video|film|movie|track|song|clip|episode)$)"_s,
        any_case);
    return name.contains(id);
}

// "videoFiles", or "cdns.west" in an object of several. What stands there is a way to a film, not the film.
bool is_way_name(const QString &name)
{
    // What stands before the words matters: "resource", "profile" and "livestream" are no ways.
    static const QRegularExpression way(
        uR"((?:(?<!re)source|(?<!pro)file|(?<!live)stream|server|mirror|hoster|cdn|playback|player|format|rendition)"
        uR"(|variant|version|qualit(?:y|ie)|language|dub|translation|audio_?track)(?:s\.\w+|s?)$)"
        uR"(|\.(?:hls|dash|[fu]?hd|sd|\d+p)$)"_s,
        any_case);
    return name.contains(way);
}

// "adBreaks" or "pre_roll"
bool is_advertising_name(const QString &name)
{
    // Upper and lower case tell where a word begins and ends, so this one must heed them:
    // "videoAds" fits, but "address" and "loads" don't.
    static const QRegularExpression advertising(
        uR"((?:(?<![A-Za-z])a|A)ds?(?![a-z])|[Aa]dvert|[Cc]reative|(?:[Pp]re|[Mm]id|[Pp]ost)[-_]?[Rr]oll)"_s);
    return name.contains(advertising);
}

// "next" or "upNext": another film, of whose title nothing is told there.
bool is_neighbour_name(const QString &name)
{
    static const QRegularExpression neighbour(
        uR"((?:(?<![A-Za-z])(?:next|prev|previous|following|related|recommended))"
        uR"(|(?:Next|Prev|Previous|Following|Related|Recommended))(?![a-z]))"_s);
    return name.contains(neighbour);
}

QString without_ending(const QString &file)
{
    static const QRegularExpression ending(uR"(\.\w{2,5}$)"_s);
    return QString(file).remove(ending);
}

QStringList ids_in_query(const QUrl &address)
{
    QStringList ids;
    for (const auto &[name, value] : QUrlQuery(address).queryItems(QUrl::FullyDecoded))
        if (is_id_name(name) && !value.isEmpty())
            ids += value;
    return ids;
}

QStringList ids_in(const QUrl &address)
{
    const QString part = telling_part(address);
    return (part.isEmpty() ? QStringList() : QStringList{part}) + ids_in_query(address);
}

// Of the one thing that a request was for. An id in the query stands behind the name of a script.
QString only_id_in(const QUrl &address)
{
    // "/ajax/player.php?id=7" gives "7", as the query goes before "player". With two ids it is
    // unclear which was meant, so the result is empty.
    const QStringList in_query = ids_in_query(address);
    const QStringList ids = in_query.isEmpty() ? ids_in(address) : in_query;
    return ids.size() == 1 ? ids.first() : QString();
}

quint64 id_mark(const QString &site, const QString &id)
{
    // The same number means different films on different sites. The newline keeps the end of the
    // site apart from the start of the id.
    return qHash(QString(site + u'\n' + id));
}

void insert_id(QHash<quint64, QString> &titles, quint64 mark, const QString &title)
{
    // An id with two different titles tells nothing. Its entry stays, but empty, so that a third
    // title can't take the place.
    if (const auto known = titles.find(mark); known == titles.end())
        titles.insert(mark, title);
    else if (*known != title)
        known->clear();
}

void insert_new(QHash<quint64, QString> &titles, quint64 mark, const QString &title)
{
    if (!titles.contains(mark))
        titles.insert(mark, title);
}

QString first_title(const QHash<quint64, QString> &titles, const QList<quint64> &marks)
{
    // The marks come in order of preference. An emptied title counts as none.
    for (const quint64 mark : marks)
        if (const QString title = titles.value(mark); !title.isEmpty())
            return title;
    return {};
}

bool is_medium_address(const QString &text)
{
    // The ending has to close the text or stand before the query, so "/waves.mp4?a=1" fits and
    // "/waves.mp4/info" doesn't.
    static const QRegularExpression medium(
        uR"(\.(?:m3u8|mpd|mp[34]|m4[av]|webm|ogg|opus|aac|flac)(?:\?|$))"_s, any_case);
    return text.contains(medium);
}

} // namespace

QList<quint64> marks_of_named(const QUrl &address)
{
    QList<quint64> marks;
    for (const QString &name : names_of_part(address.toString(QUrl::FullyEncoded)))
        marks += address_mark(name);
    return marks;
}

// Reads the objects of a script or of JSON, which both write alike, and takes no notice of all else there.
class ObjectReader {
public:
    // The first object stands for the whole text and is never closed, so there is a last one at
    // any time. The titles have to outlive the reader.
    ObjectReader(const QUrl &address, Titles &titles, bool is_advertising = false)
        : address_(address),
          site_(site_of(address)),
          asked_for_(ids_in(address)),
          titles_(titles),
          open_{{.is_advertising = is_advertising}}
    {
    }

    void read(QStringView text);
    void end_answer();

private:
    struct Object {
        QString name = {}; // under which it stands
        int as_title = 0;  // the rank of that name
        bool is_advertising = false;
        bool is_listed = false; // as one of several
        bool has_trait = false; // that only films have
        bool has_medium = false;
        QString title = {};
        int rank = 0; // of its title's name
        QList<quint64> pages = {};
        QList<quint64> media = {};
        QStringList ids = {};
    };

    int title_rank() const; // of the value that comes. 0 where that is no title
    // An object within an advertisement belongs to it, whatever its own name.
    bool is_advertising() const { return open_.last().is_advertising || is_advertising_name(name_); }
    void take(const QString &value);
    void take_address(const QString &value);
    void close();
    bool is_asked_for(const QStringList &ids) const
    {
        return std::ranges::any_of(ids, [this](const QString &id) { return asked_for_.contains(id); });
    }

    const QUrl address_;
    const QString site_;
    const QStringList asked_for_; // ids
    Titles &titles_;
    QList<Object> open_;     // the first is the whole text
    QString name_;           // of the value that comes
    bool is_listed_ = false; // so is that
    // Of the objects with a title, those that lie in no other one.
    qsizetype depth_ = std::numeric_limits<qsizetype>::max();
    QStringList outermost_;
};

void ObjectReader::read(QStringView text)
{
    // At this depth the reading stops, and what is open gets closed as if the text had ended.
    constexpr qsizetype deepest = 100;
    constexpr qsizetype longest = 4000;
    static const QRegularExpression trait(uR"(^(?:length|artist)|duration|runtime|thumbnail)"_s, any_case);
    const auto is_letter = [](QChar sign) { return sign.isLetterOrNumber() || sign == u'_' || sign == u'$'; };
    // Moves the position on to the next sign that is no space, and gives a null character at the
    // end of the text.
    const auto sign_after = [text](qsizetype &at) {
        while (++at < text.size() && text[at].isSpace())
            ;
        return at < text.size() ? text[at] : QChar();
    };
    for (qsizetype at = 0; at < text.size(); ++at) {
        const QChar sign = text[at];
        if (sign == u'{') {
            if (open_.size() == deepest)
                break;
            // The rank and the advertising depend on the object around and on the name before the
            // brace, so they are taken before this one becomes the last.
            open_.append({.name = name_,
                          .as_title = title_rank(),
                          .is_advertising = is_advertising(),
                          .is_listed = std::exchange(is_listed_, false)});
        } else if (sign == u'[' || sign == u']') {
            // The mark goes over to the next object and is restored when that closes, so the
            // second object of a list counts as listed, too.
            is_listed_ = sign == u'[';
        } else if (sign == u'}' && open_.size() > 1) {
            // A brace too many, as of a function's body, must not close the whole text.
            close();
        } else if (sign == u';') {
            name_.clear();
        }
        // Outside of objects an apostrophe or a quote starts no value.
        const bool is_quoted = open_.size() > 1 && (sign == u'"' || sign == u'\'');
        if (!is_quoted && !is_letter(sign))
            continue;
        const qsizetype start = is_quoted ? at + 1 : at;
        qsizetype end = start;
        // A backslash takes the next sign along, so an escaped quote ends nothing. That may step
        // past the end of the text, hence the limit below. A newline ends a string that lacks its
        // quote.
        while (end < text.size() &&
               (is_quoted ? text[end] != sign && text[end] != u'\n' : is_letter(text[end])))
            end += text[end] == u'\\' ? 2 : 1;
        end = std::min(end, text.size());
        at = is_quoted ? end : end - 1;
        if (end - start > longest)
            continue;
        const QString word = text.sliced(start, end - start).toString();
        qsizetype next = at;
        const QChar follows = sign_after(next);
        // A name stands before a colon, or before "=" with an object or a list behind it, as in
        // "film = {". In "a = 5" it is none.
        if (follows == u':' || (follows == u'=' && u"[{"_s.contains(sign_after(next)))) {
            name_ = word;
            is_listed_ = false;
            open_.last().has_trait |= word.contains(trait);
        } else if (open_.size() > 1 && (is_quoted || word[0].isDigit())) {
            // Bare words such as true or null aren't values here, but bare numbers are, as they
            // may be ids.
            take(word);
        }
    }
    while (open_.size() > 1)
        close();
}

// {"title": {"text": "Waves"}}, or {"title": {"en": "Waves"}}
int ObjectReader::title_rank() const
{
    // Ordered by how surely they name a film: "name" gives 1, "headline" 2 and "title" 3.
    constexpr QStringView title_names[] = {u"name", u"headline", u"title"};
    static const QRegularExpression text(
        uR"(^(?:\w*text|runs|rendered|raw|plain|value|content|default|main|(?!id$)[a-z]{2}(?:[-_]\w{2,4})?)$)"_s,
        any_case);
    const auto known = std::ranges::find(title_names, name_);
    if (known != std::end(title_names))
        return int(known - title_names) + 1;
    // Within an object that itself stands for a title, such names take over its rank. "id" is kept
    // out, as it would pass for the code of a language.
    const int around = open_.last().as_title;
    return around > 0 && name_.contains(text) ? around : 0;
}

void ObjectReader::take(const QString &value)
{
    static const QRegularExpression letter(uR"(\pL)"_s, QRegularExpression::UseUnicodePropertiesOption);
    constexpr qsizetype longest_title = 300;
    QString text = value;
    // JSON's own parser undoes the escapes. It knows no escaped apostrophe, which scripts write,
    // so that is undone before. What it can't read becomes empty.
    if (text.contains(u'\\'))
        text = QJsonDocument::fromJson("[\"" + text.replace("\\'"_L1, "'"_L1).toUtf8() + "\"]")[0].toString();
    Object &object = open_.last();
    const int rank = title_rank();
    const bool is_title = !is_common_name(text) && (rank == 3 || text.contains(letter)); // "1917"
    // A better name replaces a worse one, and of equal names the first stays: with "name": "Ann"
    // and "title": "Waves" the object is called "Waves".
    if (rank > object.rank && text.size() <= longest_title && is_title) {
        object.title = html_decode(text, EHTmlEntityErrorHandling::ENTERROR_ignore).simplified();
        object.rank = rank;
    } else if (rank == 0 && is_id_name(name_)) {
        object.ids += text;
    }
    take_address(text);
}

void ObjectReader::take_address(const QString &value)
{
    static const QRegularExpression picture(uR"(\.(?:jpe?g|png|webp|gif|svg|avif|css|js)(?:\?|$))"_s,
                                            any_case);
    static const QRegularExpression link(uR"(^(?:url|link|href|permalink|path|canonical)$)"_s, any_case);
    const bool is_medium = is_medium_address(value);
    if (value.contains(picture) || !(is_medium || value.startsWith(u'/') || is_web_address(value)))
        return;
    const QUrl address = address_.resolved(QUrl(value));
    // The bare start page of a host tells nothing about a film.
    if (!address.isValid() || (address.path().size() <= 1 && !address.hasQuery()))
        return;
    Object &object = open_.last();
    object.has_medium |= is_medium;
    const quint64 mark = address_mark(address.toString(QUrl::FullyEncoded));
    if (is_advertising() && is_medium) // so it isn't called after its page, nor after the film around it
        titles_.certain_.insert(mark, address.host());
    // An address whose own name speaks of advertising or of another film isn't this object's.
    // Links count as pages, which get the title of this object but normally don't pass to the one
    // around; media may.
    if (is_advertising() == open_.last().is_advertising && !is_neighbour_name(name_))
        (is_medium || !name_.contains(link) ? object.media : object.pages) += mark;
}

// A film may be described by several objects within its own.
void ObjectReader::close()
{
    Object object = open_.takeLast();
    name_ = object.name; // which the next one of a list has, too
    is_listed_ = object.is_listed;
    Object &around = open_.last();
    // In {"title": {"text": "Waves"}} the inner object has "Waves" and stands under rank 3, so the
    // outer one, with rank 0 so far, gets the title at rank 3.
    if (!object.title.isEmpty() && object.as_title > around.rank) {
        around.title = object.title;
        around.rank = object.as_title;
    }
    // One of several ways is called after what tells it from the others, but a file has a name of its own.
    const bool is_way = !object.has_trait && is_way_name(around.name + u'.' + object.name) &&
                        !is_medium_address(object.title);
    // In "servers": [{"name": "West", "url": "/e/12"}] the title "West" is dropped, and "/e/12"
    // becomes a medium, so that it can go to the film around.
    if (is_way && (object.is_listed || object.rank < 2)) {
        object.title.clear();
        object.media += object.pages;
    }
    // A user, a country and a player have a name, too. If that is all, what is around knows better.
    const bool is_film = !is_way && (object.has_trait || object.rank > 1);
    // Whether the title is good enough for the object's own addresses. If not, its media go to the
    // object around, below.
    const bool has_more = is_film || (!is_way && (object.is_listed || !object.ids.isEmpty()));
    const bool is_meant =
        is_film || object.has_medium || (!is_way && (open_.size() == 1 || is_asked_for(object.ids)));
    // Advertisements and neighbours keep theirs, or the film around would lend them its title.
    if ((object.title.isEmpty() || !has_more) && object.is_advertising == around.is_advertising &&
        !is_neighbour_name(object.name)) {
        around.media += std::exchange(object.media, {});
        around.has_medium |= object.has_medium;
    }
    if (object.title.isEmpty())
        return;
    if (!object.is_advertising) {
        // Inner objects close first. When one further out has a title, too, those gathered from
        // deeper ones are dropped, even if its own title isn't meant.
        if (open_.size() < std::exchange(depth_, std::min(depth_, open_.size())))
            outermost_.clear();
        if (open_.size() == depth_ && is_meant)
            outermost_ += object.title;
    }
    for (const quint64 mark : object.pages + object.media)
        titles_.certain_.insert(mark, object.title);
    // A genre or a user may have the number of a film, and mostly a name.
    static const QRegularExpression small_number(uR"(^\d{1,5}$)"_s);
    for (const QString &id : object.ids) {
        // The reader's own site counts here, not the host of the media.
        const quint64 mark = id_mark(site_, id);
        if (asked_for_.contains(id)) // a mere name may be that of who comments on it
            (object.rank > 1 ? titles_.certain_ : titles_.guessed_).insert(mark, object.title);
        // With a mere name, 42 is passed over and 1234567 is kept.
        if (object.rank > 1 || !id.contains(small_number))
            insert_id(titles_.by_id_, mark, object.title);
    }
}

// It is about one thing, so that has what else it names. Mostly that is what it was asked for, but it may be
// the only comment on a film.
void ObjectReader::end_answer()
{
    // No title here, but another answer may tell that of the id. So the media are tied to the id,
    // and the lookup follows that later.
    if (const QString id = only_id_in(address_); outermost_.isEmpty() && !id.isEmpty())
        for (const quint64 mark : std::as_const(open_.first().media)) // of what has a title in a list
            titles_.ids_.insert(mark, id_mark(site_, id));
    // With several titles it is a list, and what is left over could belong to any of them.
    if (outermost_.size() != 1)
        return;
    // Media that no object with a title has kept have risen to the first object by now.
    for (const quint64 mark : std::as_const(open_.first().media))
        titles_.certain_.insert(mark, outermost_.first());
    for (const QString &id : asked_for_)
        insert_new(titles_.guessed_, id_mark(site_, id), outermost_.first());
}

Titles Titles::in_answer(const QUrl &address, const QString &json)
{
    static const QRegularExpression advertising(uR"((?:^ads|/ads?)(?:[./]|$))"_s); // "ads.net" or "/api/ads"
    Titles titles;
    // If the address itself is one of advertising, the whole answer counts as such.
    ObjectReader reader(address, titles, (address.host() + address.path()).contains(advertising));
    reader.read(json);
    reader.end_answer();
    return titles;
}

Titles Titles::in_page(const QUrl &address, const QString &html)
{
    static const QRegularExpression script(uR"(<script\b[^>]*+>(.*?)</script)"_s,
                                           any_case | QRegularExpression::DotMatchesEverythingOption);
    Titles titles;
    // Each script gets a reader of its own, so names and open braces don't reach into the next.
    // The end of an answer isn't called, so leftover media get no title.
    for (const QRegularExpressionMatch &match : script.globalMatch(html))
        ObjectReader(address, titles).read(match.capturedView(1));
    return titles;
}

// Its script may show it as the next page, and begin to play before anything else tells so. One with several
// films is a list.
Titles Titles::of_fetched_page(const QUrl &address, const QString &html, const QString &title)
{
    // Both quotes have to be the same, with neither blanks nor angle brackets between them.
    static const QRegularExpression quoted(uR"((["'])([^"'<>\s]++)\1)"_s);
    Titles titles;
    if (title.isEmpty())
        return titles;
    QList<quint64> marks{address_mark(address.toString(QUrl::FullyEncoded))};
    for (const QString &id : ids_in(address))
        marks += id_mark(site_of(address), id);
    QList<quint64> media;
    QString film;
    for (const QRegularExpressionMatch &match : quoted.globalMatch(html)) {
        const QString text = unescaped_address(match.captured(2));
        if (!is_medium_address(text))
            continue;
        const QUrl medium = address.resolved(QUrl(text));
        // "/waves/720p.mp4" and "/waves/1080p.mp4" both give "waves" and are one film. With
        // "/storm/720p.mp4" there are two, so no medium gets the title, while the page and its ids
        // still do.
        const QString earlier = std::exchange(film, telling_part(medium));
        if (!media.isEmpty() && film != earlier) {
            media.clear();
            break;
        }
        media += address_mark(medium.toString(QUrl::FullyEncoded));
    }
    // Just a guess, so whatever is known for certain or by an id goes before it.
    for (const quint64 mark : marks + media)
        titles.guessed_.insert(mark, title);
    return titles;
}

Titles Titles::in_redirection(const QUrl &from, const QUrl &to)
{
    Titles titles;
    // Stores no title, just that the target belongs to the id that the first address has.
    if (const QString id = only_id_in(from); !id.isEmpty())
        titles.ids_.insert(address_mark(to.toString(QUrl::FullyEncoded)), id_mark(site_of(from), id));
    return titles;
}

Titles Titles::in_advertisement(const QString &xml)
{
    static const QRegularExpression title(uR"(<AdTitle>\s*(?:<!\[CDATA\[)?([^<\]]+))"_s);
    static const QRegularExpression file(uR"(<MediaFile\b[^>]*+>\s*(?:<!\[CDATA\[)?\s*([^<\]\s]+))"_s);
    const QString told = title.match(xml).captured(1).simplified();
    Titles titles;
    for (const QRegularExpressionMatch &match : file.globalMatch(xml)) {
        // In XML an address has its ampersands escaped, and would get another mark so.
        const QString address = html_decode(match.captured(1), EHTmlEntityErrorHandling::ENTERROR_ignore);
        titles.certain_.insert(address_mark(address), told.isEmpty() ? QUrl(address).host() : told);
    }
    return titles;
}

void Titles::take(const Titles &news)
{
    constexpr qsizetype most = 50'000;
    // Forgets everything at once rather than the oldest. The check comes before the merge, so one
    // batch may go beyond the limit.
    if (size() > most)
        *this = {};
    // For certain titles and ties to ids the latest wins. Titles by id empty each other when they
    // differ, across answers as well.
    certain_.insert(news.certain_);
    ids_.insert(news.ids_);
    for (const auto &[mark, title] : news.by_id_.asKeyValueRange())
        insert_id(by_id_, mark, title);
    for (const auto &[mark, title] : news.guessed_.asKeyValueRange())
        insert_new(guessed_, mark, title); // a page asks for the film first
}

QString Titles::title_of(const QUrl &address, const QString &site) const
{
    QList<quint64> marks = marks_of_named(address);
    // Goes through a copy, as the loop appends to the marks.
    for (const quint64 mark : QList(marks))
        if (const auto id = ids_.constFind(mark); id != ids_.cend())
            marks += *id;
    // The site is the caller's, since media often lie on another host than the pages that tell
    // their ids.
    for (const QString &id : ids_in(address))
        marks += id_mark(site, id);
    // A certain title under the last mark still goes before a guessed one under the first.
    for (const auto &titles : {certain_, by_id_, guessed_})
        if (const QString title = first_title(titles, marks); !title.isEmpty())
            return title;
    return {};
}

QString Titles::title_at(const QUrl &address) const
{
    return first_title(certain_, marks_of_named(address));
}

QString telling_part(const QUrl &address)
{
    constexpr qsizetype longest = 100;
    // Of "/films/waves/hls/master.m3u8" the parts "master" and "hls" are dropped from the end, and
    // "waves" remains.
    QStringList parts = address.path().split(u'/', Qt::SkipEmptyParts);
    if (!parts.isEmpty())
        parts.last() = without_ending(parts.last());
    while (!parts.isEmpty() && (is_common_name(parts.last()) || parts.last().size() > longest))
        parts.removeLast();
    // Without a part left the index is -1, which gives an empty string.
    return parts.value(parts.size() - 1);
}

bool has_telling_file_name(const QUrl &address)
{
    // True for "1917.mp4", false for "720p.mp4".
    return !is_common_name(without_ending(address.fileName()));
}
