#pragma once

#include "core/files/descriptor.h"

#include <QString>

// A name, or a file, that one process of the user can hold at a time. It is free again when that process
// ends, however it ends.
class ProcessLock {
public:
    // 0, or the number of the error: EAGAIN while another process holds the name.
    int take(const QString &name);
    int wait_for(const QString &name);  // as long as another holds it
    int take_file(const QString &path); // which is made if it isn't there
    void release() { file_ = Descriptor(); }
    bool is_held() const { return bool(file_); }

    static bool is_taken(const QString &name);

private:
    int lock(const QString &path, int command);

    Descriptor file_;
};
