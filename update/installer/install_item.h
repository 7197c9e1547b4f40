#pragma once

#include <QString>

#include <boost/describe/class.hpp>

// One component of an update: a file, scripts, or both. The installer gets these, so the order of the fields
// is fixed.
struct TInstallItem {
    qint32 rr_version = 0;
    QString id = {}; // of the first in a list: the session with the service
    QString release_note = {};
    QString file_name = {};
    QString file_version = {};
    QString file_hash = {}; // SHA-1 in hexadecimal
    QString download_link = {};
    qint64 file_size = 0;   // 0 or less when it isn't told
    qint64 target_size = 0; // once installed
    QString target_path = {};
    QString pre_action = {}; // before any download
    QString ok_action = {};  // after all of them
    QString ko_action = {};  // after one has failed
    bool approx_size = false;
    double release_date = 0; // a day number
    QString release_flav = {};
};
BOOST_DESCRIBE_STRUCT(TInstallItem, (),
                      (rr_version, id, release_note, file_name, file_version, file_hash, download_link,
                       file_size, target_size, target_path, pre_action, ok_action, ko_action, approx_size,
                       release_date, release_flav))
