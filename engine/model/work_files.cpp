/*
 * Keeps one state for the media in the working folder, along with the streams it belongs to.
 * begin() wipes the record and chooses between a live and an ordinary run; finish() reads that
 * choice to settle the outcome, and deliver() ends it. The JSON functions carry the record between
 * sessions, also from the older form with several flags.
 */
#include "engine/model/work_files.h"

#include "core/types/enum_names.h"
#include "core/types/plain_json.h"

using namespace Qt::StringLiterals;

namespace {

// As it was stored when several members told it.
WorkMedia media_of_older(const QJsonObject &json)
{
    const bool has_file = !json["extension"_L1].toString().isEmpty();
    const QString streams = json["streams"_L1].toString();
    if (json["is_cut"_L1].toBool())
        return json["has_sound_apart"_L1].toBool() ? WorkMedia::cut_in_two : WorkMedia::cut;
    if (json["is_recording"_L1].toBool())
        return has_file ? WorkMedia::recorded : WorkMedia::recording;
    if (has_file)
        return WorkMedia::whole;
    return streams.isEmpty() || streams == "(given up)"_L1 ? WorkMedia::none : WorkMedia::part;
}

} // namespace

bool WorkFiles::has_file() const
{
    return media_ == WorkMedia::whole || is_recorded();
}

void WorkFiles::begin(const QString &streams, bool is_live)
{
    *this = {};
    media_ = is_live ? WorkMedia::recording : WorkMedia::part;
    streams_ = streams;
}

void WorkFiles::take_streams(const QString &streams)
{
    streams_ = streams;
}

void WorkFiles::finish(const QString &extension, const MediaReading &reading)
{
    // The old state decides here, so begin() must have run before: recording becomes recorded,
    // part becomes whole.
    media_ = is_recording() ? WorkMedia::recorded : WorkMedia::whole;
    extension_ = extension;
    reading_ = reading;
}

void WorkFiles::finish_cut(const QString &extension, bool has_sound_apart)
{
    // This also empties the reading; the state it sets is replaced on the next line.
    finish(extension, {});
    media_ = has_sound_apart ? WorkMedia::cut_in_two : WorkMedia::cut;
}

void WorkFiles::deliver()
{
    // A recorded or cut file becomes whole as well, so is_recording() is false from here on.
    // Without a file the state stays.
    if (has_file())
        media_ = WorkMedia::whole;
    conversion_.clear();
}

void WorkFiles::forget()
{
    const bool broke_off = broke_off_;
    *this = {};
    broke_off_ = broke_off;
}

QJsonObject WorkFiles::json_write() const
{
    return {
        {u"media"_s, enum_value_to_name(media_)}, {u"streams"_s, streams_},     {u"extension"_s, extension_},
        {u"conversion"_s, conversion_},           {u"broke_off"_s, broke_off_}, {u"lost"_s, lost_},
        {u"reading"_s, fields_as_json(reading_)}};
}

void WorkFiles::json_read(const QJsonObject &json)
{
    // A name that the enum doesn't have counts as none.
    media_ = json.contains("media"_L1)
                 ? enum_name_to_value<WorkMedia>(json["media"_L1].toString()).value_or(WorkMedia::none)
                 : media_of_older(json);
    streams_ = json["streams"_L1].toString();
    extension_ = json["extension"_L1].toString();
    conversion_ = json["conversion"_L1].toString();
    broke_off_ = json["broke_off"_L1].toBool();
    lost_ = json["lost"_L1].toDouble();
    read_fields(json["reading"_L1].toObject(), reading_);
}
