#pragma once

#include "engine/model/conversion.h"

#include <QList>
#include <QString>

#include <boost/describe/class.hpp>

// What a disk tells of a file, whatever that is called by now.
struct FileMarks {
    qint64 size = 0;
    qint64 modified = 0; // milliseconds since 1970; 0 where nobody has looked
    qint64 created = 0;  // the same, but 0 where the disk doesn't tell it, either

    bool operator==(const FileMarks &) const = default;
};
BOOST_DESCRIBE_STRUCT(FileMarks, (), (size, modified, created))

// A final file that a download brought to its place, or that the user named as its own.
struct DeliveredFile {
    QString path = {};
    QString streams = {};
    TConvertBloc conversion = {}; // what was made of them
    QString subtitles = {};       // the languages that were chosen and that its page had
    qint64 length = 0;            // with which it came: one of another length is another file
    FileMarks marks = {};         // with which it was last seen: people edit tags, and copy files back
    QString sample = {};          // a hash of some of its content, as it was then
    bool is_there = true;         // as the disk has said when it was last asked. Not stored.
};
BOOST_DESCRIBE_STRUCT(DeliveredFile, (), (path, streams, conversion, subtitles, length, marks, sample))

// The final files of a download, and the one on its way.
struct Deliveries {
    QString moving_to = {};
    qint64 moving_size = 0;
    QList<DeliveredFile> delivered = {};
    bool are_outdated = false; // the user wants the film fetched once more, though it is there

    void add(const DeliveredFile &file); // the wanted one, in place of what was known of that path
    void rename(const QString &old_path, const QString &path);
    void miss(const QString &path);
};
BOOST_DESCRIBE_STRUCT(Deliveries, (), (moving_to, moving_size, delivered, are_outdated))
