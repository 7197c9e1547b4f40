#include "engine/item/item_names.h"

#include "core/log/log.h"
#include "core/paths/path_parts.h"
#include "core/paths/valid_names.h"
#include "engine/model/media_reading.h"
#include "engine/model/secret_address.h"
#include "engine/sameness/medium.h"

#include <QJsonObject>
#include <QRegularExpression>
#include <QUrlQuery>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype longest_playlist_name = 64;
constexpr qsizetype longest_name = 200; // signs, of which a file system may take fewer

// The signs that file names replace; those inside a word keep its letters and digits apart.
QStringView without_outer_signs(QStringView word)
{
    const auto is_sign = [](QChar character) { return TPath::HomoglyphForFileName(character) != character; };
    while (!word.isEmpty() && is_sign(word.front()))
        word = word.sliced(1);
    while (!word.isEmpty() && is_sign(word.back()))
        word.chop(1);
    return word;
}

// Of "[Official video] Waves" the other bracket goes as an outer sign of "video]".
QStringView without_lone_opening(QStringView word)
{
    constexpr QStringView opening = u"[<\"";
    constexpr QStringView closing = u"]>\"";
    const qsizetype pair = opening.indexOf(word.front());
    const bool is_lone = pair >= 0 && word.size() > 1 && !word.sliced(1).contains(closing[pair]);
    return is_lone ? word.sliced(1) : word;
}

// Where films are kept as files, their titles are mostly the names of those. "From .mov to .mp4" is none.
QString without_file_ending(const QString &title)
{
    const QString ending = TPath::ExtractExtension(title, TPath::Dot::Last);
    const QString name = title.chopped(ending.size());
    const bool is_file = !name.isEmpty() && !name.back().isSpace() && ending.size() > 3 && // "abc.net.au"
                         is_media_extension(ending.sliced(1).toLower());
    return is_file ? name : title;
}

} // namespace

void choose_title(QJsonObject &json, const TFullRequest &request)
{
    static const QRegularExpression number_on_page(uR"(-\d+$)"_s);
    static const QRegularExpression time(uR"( \d{4}-\d\d-\d\d \d\d:\d\d$)"_s); // of a live stream
    const bool is_known = is_known_site(json["extractor_key"_L1].toString());
    if (!is_known && !request.title.isEmpty()) {
        json["title"_L1] = request.title + time.match(json["title"_L1].toString()).captured();
        json["fulltitle"_L1] = request.title;
        return;
    }
    const QString id = json["id"_L1].toString().remove(number_on_page);
    const QString title = json["title"_L1].toString().trimmed();
    const bool tells_query = !is_known && title.contains(id) && is_made_of_query(id, request);
    if (tells_query || (title.isEmpty() && request.origin == request_origin_radar))
        json["title"_L1] = json["fulltitle"_L1] = QUrl(request.url).host();
}

QString suggest_reasonable_name(const QString &full_name, qsizetype max_length)
{
    static const QRegularExpression blanks(u"[ \\r\\n\\t]+"_s);
    static const QRegularExpression digit(uR"(\d)"_s);
    const QStringList words = full_name.split(blanks, Qt::SkipEmptyParts);
    if (words.size() < 2)
        return TPath::ShortenStem(words.value(0), max_length);

    QString name = without_lone_opening(words.first()).toString();
    for (const QString &word : words.mid(1)) {
        const QStringView bare = without_outer_signs(word);
        if (name.size() + bare.size() >= max_length) { // the episode's number stays
            const QStringView last = without_outer_signs(words.last());
            return last.toString().contains(digit) ? name.append(u' ').append(last) : name;
        }
        if (!bare.isEmpty())
            name.append(u' ').append(bare);
    }
    return name;
}

QString name_from_page(const Tydl_meta_information &information)
{
    const qsizetype max_length = information.is_playlist() ? longest_playlist_name : longest_name;
    QStringList candidates{information.fulltitle, information.title, information.alt_title};
    if (information.is_live) // only there does it have the time, which tells its recordings apart
        candidates.move(1, 0);
    const auto query = QUrlQuery(QUrl(information.webpage_url)).queryItems(QUrl::FullyDecoded);
    for (const auto &item : query)
        candidates += item.second;
    for (const auto &item : query)
        candidates += item.first;
    if (!information.id.isEmpty())
        candidates += information.extractor_key + u'_' + information.id;
    for (const QString &candidate : candidates) {
        const QString name = suggest_reasonable_name(without_file_ending(candidate), max_length);
        if (!name.isEmpty())
            return name;
    }
    log_event(LK_WARNING, u"destination name can't be empty: setting 'Generic Playlist'"_s);
    return u"Generic Playlist"_s;
}

QString title_tag(const Tydl_meta_information &information, const QString &title_in_list, const QString &name)
{
    if (name == name_from_page(information))
        for (const QString &title : {information.track, information.fulltitle, information.title})
            if (!title.isEmpty())
                return without_file_ending(title);
    return name == suggest_reasonable_name(title_in_list, longest_name) ? title_in_list : name;
}

QString media_extension(const QString &from_page)
{
    return is_media_extension(from_page) ? from_page : u"unknown_video"_s;
}
