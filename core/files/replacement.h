#pragma once

#include "core/files/descriptor.h"

#include <QByteArray>
#include <QStringView>

#include <sys/types.h>

#include <optional>

// A new version of a file, or a new file. It is written beside its place and takes it at commit(), whole;
// whatever happens before leaves the old version as it was. That one stays locked meanwhile: a file that
// somebody else has locked can't be replaced.
//
// The first error is kept: later calls do nothing more, and commit() answers with its number.
class Replacement {
public:
    // What becomes of an old version that can't be written to, being read-only or running.
    enum class Unwritable { Stays, GivesWay };

    // Without permissions the new version gets those of the old one.
    explicit Replacement(QStringView path, std::optional<mode_t> permissions = {},
                         Unwritable unwritable = Unwritable::Stays);
    ~Replacement();

    int descriptor() const { return file_.get(); }
    int error() const { return error_; }
    void fail(int error);
    void write(QByteArrayView bytes);

    // OnDisk waits for the disk, so that not even a power failure leaves half a file.
    enum class Until { Renamed, OnDisk };
    int commit(Until until);

private:
    int begin(QStringView path, std::optional<mode_t> permissions, Unwritable unwritable);

    Descriptor old_;
    Descriptor file_;
    QByteArray place_;
    QByteArray name_; // until it is in its place
    int error_ = 0;
};

// Waits until the disk knows a new or changed name in the folder of this file. An error of the system, or 0.
int write_name_to_disk(const QByteArray &path);
