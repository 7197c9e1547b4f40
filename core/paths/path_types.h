#pragma once

#include "core/types/enum_set.h"

#include <boost/describe/enum.hpp>

// The words that path and file code share. Sets are stored and passed on as bits, so the order stands.

enum class TPathType : quint8 { pptRelative, pptAbsolute };

// Whose rules a name must keep: this file system's, or those of a disc.
enum class TPathCharset : quint8 { pcsFileSystem, pcsDOS, pcsISO9960_1, pcsISO9960_2, pcsJOLIET };

enum class ESimplePathAttribute : quint8 { spaNotAPath, spaFile, spaDirectory, spaOther };

// What can be asked of a path. Linux has no ninf_shortname.
BOOST_DEFINE_FIXED_ENUM_CLASS(ENodeInfo, quint8, ninf_path, ninf_name, ninf_size, ninf_attribs, ninf_access,
                              ninf_fileid, ninf_volumeid, ninf_shortname, ninf_target, ninf_allocsize,
                              ninf_nblink, ninf_userid, ninf_groupid, ninf_creationtime, ninf_lastaccesstime,
                              ninf_lastwritetime, ninf_lastchangetime)
using ENodeInfos = EnumSet<ENodeInfo>;

// Which folders a walk enters.
BOOST_DEFINE_FIXED_ENUM_CLASS(EWalkThroughRecurseOption, quint8, recurse_dir, recurse_hidden,
                              recurse_symlinks_unsafe, recurse_symlinks_safe)
using EWalkThroughRecurseOptions = EnumSet<EWalkThroughRecurseOption>;

// Which entries a walk reports.
BOOST_DEFINE_FIXED_ENUM_CLASS(EWalkThroughParsingOption, quint8, include_normal, include_symlink,
                              include_hidden)
using EWalkThroughParsingOptions = EnumSet<EWalkThroughParsingOption>;

// What a callback answers to a walk.
BOOST_DEFINE_FIXED_ENUM_CLASS(EWalkThroughBehavior, quint8, use_entry, break_parsing, signal_failure)
using EWalkThroughResponse = EnumSet<EWalkThroughBehavior>;

enum class EFileAccess : quint8 {
    no_access,
    read_attr_access,
    read_access,
    write_attr_access,
    write_access,
    rw_attr_access,
    rw_access,
    all_access
};

enum class EFileShareMode : quint8 {
    share_deny,
    share_allow_read,
    share_allow_write,
    share_allow_readwrite,
    share_allow_all
};

enum class EFileOpenMode : quint8 {
    fom_create_always,
    fom_create_new,
    fom_open_always,
    fom_open_existing,
    fom_truncate_existing
};

BOOST_DEFINE_FIXED_ENUM_CLASS(EFileFlags, quint8, attr_archive, attr_encrypted, attr_hidden, attr_normal,
                              attr_offline, attr_readonly, attr_system, attr_temporary,
                              flag_force_directories, flag_backup_semantics, flag_delete_on_close,
                              flag_no_buffering, flag_open_reparse_point, flag_overlapped,
                              flag_posix_semantics, flag_random_access, flag_sequential_scan,
                              flag_write_through)
using EFileFlagSet = EnumSet<EFileFlags>;

// How an attempt to write somewhere ended.
enum class ETouchResult : quint8 {
    TOUCH_OK,
    TOUCH_DRIVE_NOT_MOUNTED,
    TOUCH_ACCESS_DENIED,
    TOUCH_WRITE_ERROR,
    TOUCH_INSUFFICIENT_SPACE,
    TOUCH_NEED_ELEVATION,
    TOUCH_FILE_BUSY,
    TOUCH_DIR_OBSTRUCTION
};
