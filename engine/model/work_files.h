#pragma once

#include "engine/model/media_reading.h"

#include <QJsonObject>

#include <boost/describe/enum.hpp>

#include <algorithm>

// What the working folder has of a download's media. The names stand in stored files.
enum class WorkMedia : quint8 {
    none,      // or what is left of something else, which the next run deletes
    part,      // what unfinished runs have left, to go on with
    whole,     // the file of a run that has ended well; it may have been moved to its place since
    recording, // of a live stream: under way, or cut off before anyone could look
    recorded,  // the same, ended and not delivered: it can't be had again
    cut,       // one that nobody could finish, so it has to be repacked
    cut_in_two // and its sound is in a file of its own
};
BOOST_DESCRIBE_ENUM(WorkMedia, none, part, whole, recording, recorded, cut, cut_in_two)

// What is known of the files in there, written down when it became true. A file that is merely
// there proves nothing: it may be half of one, of other streams, or somebody else's.
class WorkFiles {
public:
    // Of the streams "137+140". What is there of others counts for nothing.
    bool is_of(const QString &streams) const { return media_ != WorkMedia::none && streams_ == streams; }
    bool has_part_of(const QString &streams) const
    {
        return media_ == WorkMedia::part && streams_ == streams;
    }
    bool has_file_of(const QString &streams) const { return has_file() && streams_ == streams; }
    bool has_file() const;
    bool is_recording() const { return media_ >= WorkMedia::recording; } // and not delivered
    bool is_recorded() const { return media_ > WorkMedia::recording; }   // to its end, whatever that was
    bool is_cut() const { return media_ >= WorkMedia::cut; }
    bool has_sound_apart() const { return media_ == WorkMedia::cut_in_two; }
    bool broke_off() const { return broke_off_; } // the stream of the last recording went away without an end
    double lost() const { return lost_; }         // seconds of the film, which the site never sends
    const QString &extension() const { return extension_; }  // of the file
    const MediaReading &reading() const { return reading_; } // of the file
    // Whether a conversion with these choices has ended well.
    bool is_converted(const QString &choices) const
    {
        return !conversion_.isEmpty() && conversion_ == choices;
    }

    // A run begins. Only what it can go on with is there now.
    void begin(const QString &streams, bool is_live);
    void take_streams(const QString &streams); // in place of some that the site no longer has
    void finish(const QString &extension, const MediaReading &reading);
    void finish_cut(const QString &extension, bool has_sound_apart);
    void learn(const MediaReading &reading) { reading_ = reading; }
    void lose_stream() { broke_off_ = true; }
    void lose(double seconds) { lost_ = std::max(lost_, seconds); } // picture and sound may come apart
    void begin_conversion() { conversion_.clear(); }
    void finish_conversion(const QString &choices) { conversion_ = choices; }
    void deliver(); // the file, or what was made of it
    void forget();

    QJsonObject json_write() const;
    void json_read(const QJsonObject &json);

private:
    WorkMedia media_ = WorkMedia::none;
    QString streams_;
    QString extension_;
    MediaReading reading_;
    QString conversion_; // the choices of the last one
    bool broke_off_ = false;
    double lost_ = 0;
};
