#include "engine/sameness/medium.h"

#include "core/text/addresses.h"

#include <QRegularExpression>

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

// Small numbers are given anew on each of a service's hosts and channels.
bool is_small_number(const QString &id)
{
    return id.size() < 6 && std::ranges::all_of(id, [](QChar sign) { return sign.isDigit(); });
}

} // namespace

bool is_known_site(const QString &extractor_key)
{
    return !extractor_key.isEmpty() && std::ranges::count(extractors_of_any_site, extractor_key) == 0;
}

QString medium_id(const Tydl_meta_information &page)
{
    if (page.creation_timestamp < 1)
        return {};
    if (!is_known_site(page.extractor_key) || is_small_number(page.id))
        return address_key(page.webpage_url);
    // All lists of a channel have its id: its videos, its shorts, what it likes.
    const QString list = page.is_playlist() ? u" list "_s + page.title : QString();
    return page.extractor_key + u' ' + page.id + list;
}

// The exact length of a film is nearly a proof by itself, so it is one together with the place.
MediumMarks marks_of_file(const QString &address, qint64 size, const QString &validator)
{
    const QString who = validator.isEmpty() ? strip_url_query(address_key(address)) : validator;
    return {qHash(u"%1 %2"_s.arg(size).arg(who))};
}

// Names are addresses in full, so only the playlist's own query is of no account.
MediumMarks marks_of_playlist(const QString &address, const QStringList &media, bool is_live)
{
    constexpr qsizetype longest_window = 20;
    const QString place = strip_url_query(address_key(address)) + u'\n';
    if (!is_live)
        return media.isEmpty() ? MediumMarks() : MediumMarks{qHash(QString(place + media.join(u'\n')))};
    MediumMarks marks;
    for (const QString &piece : media.last(std::min(longest_window, media.size())))
        marks += qHash(QString(place + piece));
    return marks;
}

// Behind a script's name a parameter may as well tell which film is meant.
QStringList names_of_part(QString address)
{
    static const QRegularExpression file(uR"(\.(m3u8?|ts|mp[34]|m4[asv]|cmf[av]|aac)$)"_s,
                                         QRegularExpression::CaseInsensitiveOption);
    QStringList names{address};
    for (;;) {
        const qsizetype end = std::max(address.lastIndexOf(u'?'), address.lastIndexOf(u'&'));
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
