#pragma once

#include "core/os/machine/exe_version.h"
#include "update/online/post_params.h"

// A service may allow its answer to be kept, and says in it for how long and for whom.

enum class CacheVerdict {
    not_allowed,
    void_copy, // out of date, or made for another program or machine
    rotten,    // good enough while the service can't be reached
    fresh
};

struct CacheReader {
    qint64 now; // in Unix seconds
    std::optional<TExeVersion> program;
    quint64 machine_id;
};

CacheVerdict judge_cached(const TpostParams &answer, const CacheReader &reader);

// A file among those that are kept about the services.
QString online_path(const QString &file_name);
