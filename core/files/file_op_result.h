#pragma once

#include "core/paths/file_information.h"

// What was done with a folder's content, and what was not.
struct TFileOpResult {
    int error_code = 0; // the last system error
    int files_processed = 0;
    int files_skipped = 0;
    qint64 size_processed = 0;
    qint64 size_skipped = 0;
    int directories_processed = 0;
    int directories_skipped = 0;
    int links_processed = 0;
    int links_skipped = 0;

    struct Period {
        QDateTime oldest; // invalid before the first time
        QDateTime newest;

        void add(const QDateTime &time);
    };
    Period CreationTime = {};
    Period LastAccessTime = {};
    Period LastWriteTime = {};
    Period LastChangeTime = {};

    bool successful() const;
    void DirProc(int error);
    void LnkProc(int error);
    void FilProc(int error, qint64 size);
    void DateProc(const TPathInformation &entry);

private:
    void count(int error, int &processed, int &skipped);
};
