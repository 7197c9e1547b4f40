#pragma once

#include "core/os/ipc/process_lock.h"

#include <QByteArray>
#include <QUuid>

#include <functional>
#include <optional>

// A block of bytes that one program publishes for others of the same user, who know its name. They always see
// a whole state, the last one written, and none of a program that has ended.
class TSharedMemory {
public:
    // Without a name it gets a new one. The tag is for its readers.
    TSharedMemory(const QString &name, qint64 maximum_size, QUuid tag = {});
    ~TSharedMemory(); // takes the block away

    const QString &name() const { return name_; }

    // Both give 0 or the number of the error.
    int open(); // EAGAIN while another program publishes this block
    int write_data(QByteArrayView data);

    struct Content {
        int creator_pid;
        int last_modified_pid;
        QUuid tag;
        QByteArray data;
    };
    static std::optional<Content> read_data(const QString &name); // nothing until the first is written

    // Lets any program change the data, also in size, while all other writers wait. 0 or the number of the
    // error: ENOENT where there is nothing to read.
    static int change_data(const QString &name, const std::function<void(QByteArray &data)> &change);

private:
    QString name_;
    qint64 total_size_;
    QUuid tag_;
    double creation_time_ = 0;
    ProcessLock lock_;
};
