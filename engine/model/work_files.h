#pragma once

#include "engine/model/media_reading.h"

#include <QList>
#include <QString>

#include <boost/describe/class.hpp>

#include <optional>

// A final file that a download brought to its place, or that the user named as its own.
struct DeliveredFile {
    QString path = {};
    QString streams = {};
    // As the disk had it when it was last asked; none where the file was gone. Not stored.
    std::optional<qint64> size = 0;
};
BOOST_DESCRIBE_STRUCT(DeliveredFile, (), (path, streams))

// What is known of the files of a download, each fact written down when it became true. A file that is merely
// there proves nothing: it may be half of one, of other streams, or somebody else's.
struct WorkFiles {
    QString streams = {};         // that the working files are of: "137+140"
    QString extension = {};       // of the file that a run made and ended well; empty until one has
    bool is_recording = false;    // of a live stream, and not delivered: it can't be had again
    bool is_cut = false;          // a recording that nobody could finish, so it has to be repacked
    bool has_sound_apart = false; // of such a one, in the file of its stream
    bool broke_off = false;       // the stream of the last recording went away without an end
    MediaReading reading = {};    // of that file
    QString conversion = {};      // the choices with which one ended well
    QString moving_to = {};       // while the finished file is on its way
    qint64 moving_size = 0;
    QList<DeliveredFile> delivered = {};
};
BOOST_DESCRIBE_STRUCT(WorkFiles, (),
                      (streams, extension, reading, is_recording, is_cut, has_sound_apart, broke_off,
                       conversion, moving_to, moving_size, delivered))
