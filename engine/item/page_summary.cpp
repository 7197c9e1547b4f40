/*
 * Turns what is known of a page into a small JSON object and back. summarise() keeps the form of a
 * yt-dlp document so that read_summary() can use the page's own json_read(), and then set
 * expiration, source and host itself.
 */
#include "engine/item/page_summary.h"

#include "core/types/plain_json.h"

#include <QJsonArray>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// Most fields of a record are empty, and read the same without a member.
template <class Record>
void write_given_fields(QJsonObject &json, const Record &record)
{
    const QJsonObject all = fields_as_json(record);
    const QJsonObject empty = fields_as_json(Record());
    for (auto member = all.constBegin(); member != all.constEnd(); ++member)
        if (member.value() != empty.value(member.key()))
            json[member.key()] = member.value();
}

QJsonObject write_languages(QList<Tydl_subtitle> subtitles, const QList<TSubtitleFile> &chosen)
{
    // The list is a copy, so the page keeps its addresses. With de, en and fr on the page and en
    // chosen, de and fr go on without theirs.
    for (Tydl_subtitle &subtitle : subtitles)
        if (std::ranges::count(chosen, subtitle.lang, &TSubtitleFile::lang_code) == 0)
            subtitle.urls.clear();
    return write_subtitles(subtitles);
}

} // namespace

// It has the form of a document.
QJsonObject summarise(const Tydl_meta_information &page, QStringView languages)
{
    Tydl_meta_information shown = page;
    shown.shorten();
    QJsonArray formats;
    for (const Tydl_stream_spec &stream : std::as_const(shown.streams)) {
        QJsonObject format{
            {u"format"_s, stream._format}, {u"source"_s, qint64(stream.source)}, {u"host"_s, stream.host}};
        write_given_fields(format, stream);
        formats += format;
    }
    // Chosen from the full page, not from the shortened copy.
    const QList<TSubtitleFile> chosen = wanted_subtitles(page, languages, {}, {});
    QJsonObject summary{{u"format"_s, page.format_description},
                        {u"format_id"_s, page.preset_format_id},
                        {u"formats"_s, formats},
                        {u"expiration"_s, shown.expiration},
                        {u"subtitles"_s, write_languages(page.subtitles, chosen)},
                        {u"automatic_captions"_s, write_languages(page.automatic_captions, chosen)}};
    write_given_fields<Tydl_work_details>(summary, page);
    write_given_fields(summary, page);
    return summary;
}

Tydl_meta_information read_summary(const QJsonObject &summary)
{
    Tydl_meta_information page;
    page.json_read(summary);
    page.expiration = summary["expiration"_L1].toInteger();
    const QJsonValue formats = summary["formats"_L1];
    // Streams and formats are paired by index, so json_read() must yield one stream for each
    // member of formats, in order. A source beyond the range of qint64 was written as a negative
    // number, and the cast to quint64 restores it.
    for (qsizetype index = 0; index < page.streams.size(); ++index) {
        page.streams[index].source = quint64(formats[index]["source"_L1].toInteger());
        page.streams[index].host = formats[index]["host"_L1].toString();
    }
    return page;
}
