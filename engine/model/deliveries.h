#pragma once

#include "engine/model/conversion.h"

#include <QList>
#include <QString>

#include <boost/describe/class.hpp>

#include <optional>

// A final file that a download brought to its place, or that the user named as its own.
struct DeliveredFile {
    QString path = {};
    QString streams = {};
    TConvertBloc conversion = {}; // what was made of them
    QString subtitles = {};       // the languages that were chosen and that its page had
    qint64 length = 0;            // with which it came: one of another length is another file
    // As the disk had it when it was last asked; none where the file was gone. Not stored.
    std::optional<qint64> size = 0;

    bool is_there() const { return size.has_value(); }
};
BOOST_DESCRIBE_STRUCT(DeliveredFile, (), (path, streams, conversion, subtitles, length))

// The final files of a download, and the one on its way.
struct Deliveries {
    QString moving_to = {};
    qint64 moving_size = 0;
    QList<DeliveredFile> delivered = {};
    bool are_outdated = false; // the user wants the film fetched once more, though it is there

    void add(const DeliveredFile &file); // the wanted one, in place of what was known of that path
    void forget(const QString &path);
    void rename(const QString &old_path, const QString &path);
    void take_size(const QString &path, std::optional<qint64> size);
};
BOOST_DESCRIBE_STRUCT(Deliveries, (), (moving_to, moving_size, delivered, are_outdated))
