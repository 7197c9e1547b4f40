#pragma once

#include "core/os/ipc/process_lock.h"

#include <QByteArray>

#include <optional>

// A block of bytes that one program publishes for others of the same user, who know its name. They always see
// a whole state, the last one written, and none of a program that has ended.
class TSharedMemory {
public:
    TSharedMemory(const QString &name, qint64 maximum_size);
    ~TSharedMemory(); // takes the block away

    // Both give 0 or the number of the error.
    int open(); // EAGAIN while another program publishes this block
    int write_data(QByteArrayView data);

    struct Content {
        int creator_pid;
        QByteArray data;
    };
    static std::optional<Content> read_data(const QString &name); // nothing until the first is written

private:
    QString name_;
    qint64 total_size_;
    double creation_time_ = 0;
    ProcessLock lock_;
};
