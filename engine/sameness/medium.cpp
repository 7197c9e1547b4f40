#include "engine/sameness/medium.h"

#include "core/text/addresses.h"

#include <QRegularExpression>
#include <QUrlQuery>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr QStringView extractors_of_any_site[] = {u"Generic",
                                                  u"HTML5MediaEmbed",
                                                  u"QuotedHTML",
                                                  u"Camtasia",
                                                  u"Mms",
                                                  u"Rtmp",
                                                  u"SaveFrom",
                                                  u"TelegramEmbed",
                                                  u"WordpressMiniAudioPlayerEmbed",
                                                  u"WordpressPlaylistEmbed"};

// A player that the browser slows down, or that is opened again, misses some pieces of a live stream. Where
// they are numbered, it is known by those near by, though not by what it shows hours later.
MediumMarks marks_of_number(const QString &place, const QString &before, const QString &piece)
{
    constexpr quint64 near_by = 128;
    const auto is_digit = [](QChar sign) { return sign.isDigit(); };
    qsizetype start = std::ranges::mismatch(before, piece).in2 - piece.begin();
    while (start > 0 && is_digit(piece[start - 1]))
        --start;
    const auto end_in = [&](const QString &name) {
        return std::find_if_not(name.begin() + start, name.end(), is_digit) - name.begin();
    };
    const QString rest = piece.sliced(end_in(piece));
    const quint64 number = piece.sliced(start, end_in(piece) - start).toULongLong();
    const quint64 number_before = before.sliced(start, end_in(before) - start).toULongLong();
    if (number != number_before + 1 || before.sliced(end_in(before)) != rest)
        return {};
    const QString series = place + piece.first(start) + u'\n' + rest + u'\n';
    const auto span = [&](quint64 shift) { return QString::number((number + shift) / (2 * near_by)); };
    return {qHash(QString(series + span(0))), qHash(QString(series + span(near_by)))}; // they overlap
}

// A title may count what is new, or tell the time. Its words are a stronger sign.
int difference(const QString &one_title, const QString &other_title)
{
    static const QRegularExpression no_letters(uR"(\P{L}+)"_s);
    if (one_title == other_title)
        return -1;
    const bool has_same_words =
        QString(one_title).remove(no_letters) == QString(other_title).remove(no_letters);
    return has_same_words ? 1 : 2;
}

// Small numbers are given anew on each of a service's hosts and channels.
bool is_small_number(const QString &id)
{
    return id.size() < 6 && std::ranges::all_of(id, [](QChar sign) { return sign.isDigit(); });
}

// The parameters with which an address asks for a part of a list alone.
QString part_of_list(const QString &address)
{
    QString part;
    const QUrlQuery query{QUrl(address)};
    for (const auto &name : {u"page"_s, u"offset"_s, u"filter"_s})
        if (query.hasQueryItem(name))
            part += u' ' + name + u'=' + query.queryItemValue(name);
    return part;
}

// By their names, as a film may be told by a token.
QString without_signatures(QString addresses)
{
    static const QRegularExpression signature(
        uR"((?<=[?&/~;,])(?:sig|sign|signature|hmac|hdnts|hdnea|token|exp|expires|expiry|policy|key-pair-id)"
        uR"(|x-(?:amz|goog)-\w+)=[^&/~;,\n]*+)"_s,
        QRegularExpression::CaseInsensitiveOption);
    return addresses.remove(signature);
}

} // namespace

bool is_known_site(const QString &extractor_key)
{
    return !extractor_key.isEmpty() && std::ranges::count(extractors_of_any_site, extractor_key) == 0;
}

QString medium_id(const Tydl_meta_information &page)
{
    static const QRegularExpression plain_http(u"^http://"_s);
    if (page.creation_timestamp < 1)
        return {};
    if (!is_known_site(page.extractor_key) || is_small_number(page.id))
        return address_key(page.webpage_url).replace(plain_http, u"https://"_s); // either may be typed
    // All lists of a channel have its id: its videos, its shorts, what it likes.
    const QString list =
        page.is_playlist() ? u" list "_s + page.title + part_of_list(page.webpage_url) : QString();
    return page.extractor_key + u' ' + page.id + list;
}

bool shows_another_film(const Tydl_meta_information &before, const Tydl_meta_information &now)
{
    if (before.is_live || before.is_playlist() || now.is_playlist())
        return false;
    if (now.is_live)
        return before.duration > 0;
    if (is_known_site(now.extractor_key) && now.extractor_key == before.extractor_key)
        return now.id != before.id;
    const bool has_same_file = std::ranges::any_of(now.streams, [&](const Tydl_stream_spec &stream) {
        return std::ranges::any_of(before.streams, [&](const Tydl_stream_spec &earlier) {
            return differ_in_signature(stream.source, earlier.source);
        });
    });
    int differences = difference(now.title, before.title) + (has_same_file ? -1 : 1);
    if (now.duration > 0 && before.duration > 0)
        differences += std::abs(now.duration - before.duration) <= 1 ? -1 : 1;
    return differences > 0;
}

// The exact length of a film is nearly a proof by itself, so it is one together with the place.
MediumMarks marks_of_file(const QString &address, qint64 size, const QString &validator)
{
    const QString who = validator.isEmpty() ? strip_url_query(address_key(address)) : validator;
    return {qHash(u"%1 %2"_s.arg(size).arg(who))};
}

// Names are addresses in full, so all pieces together tell a film, wherever its playlist is. But the patterns
// of a manifest may serve several films, and two live channels show the same advertisement.
MediumMarks marks_of_playlist(const QString &address, const QStringList &media, bool is_live)
{
    constexpr qsizetype longest_window = 20;
    const QString place = strip_url_query(address_key(address)) + u'\n';
    const QString names = media.join(u'\n');
    if (names.isEmpty())
        return {};
    if (!is_live)
        return {qHash(without_signatures(names.contains(u'$') ? place + names : names))};
    MediumMarks marks;
    for (const QString &piece : media.last(std::min(longest_window, media.size())))
        marks += qHash(QString(place + piece));
    if (media.size() > 1)
        marks += marks_of_number(place, media[media.size() - 2], media.last());
    return marks;
}

quint64 content_of_playlist(const QStringList &media, bool is_live)
{
    static const QRegularExpression host_or_session(
        uR"(^\w+://[^/\n]+|\b[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}\b)"_s,
        QRegularExpression::MultilineOption | QRegularExpression::CaseInsensitiveOption);
    const QString names = media.join(u'\n');
    return is_live || names.isEmpty() ? 0 : qHash(without_signatures(names).remove(host_or_session));
}

// Behind a script's name a parameter may as well tell which film is meant.
QStringList names_of_part(QString address)
{
    static const QRegularExpression file(uR"(\.(m3u8?|ts|mp[34]|m4[asv]|cmf[av]|aac)$)"_s,
                                         QRegularExpression::CaseInsensitiveOption);
    constexpr int most_added = 20; // of the thousands that an address may have
    QStringList names{address};
    for (int count = 0;; ++count) {
        const qsizetype end = count < most_added
                                  ? std::max(address.lastIndexOf(u'?'), address.lastIndexOf(u'&'))
                                  : address.indexOf(u'?');
        if (end < 0)
            return names;
        const bool leaves_parameters = address[end] == u'&';
        address.truncate(end);
        if (leaves_parameters || address.contains(file))
            names += address;
    }
}

bool share_a_mark(const MediumMarks &one, const MediumMarks &other)
{
    return std::ranges::find_first_of(one, other) != one.end();
}
