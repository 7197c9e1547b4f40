#pragma once

#include "core/types/enum_set.h"

#include <boost/describe/enum.hpp>

BOOST_DEFINE_FIXED_ENUM_CLASS(TVersionStatus, quint8, version_internal, version_alpha, version_beta,
                              version_rc, version_release)
using TVersionSet = EnumSet<TVersionStatus>;

// The numbers stand in the record of the last check.
enum class EOnlineBundleStatus : quint8 {
    obs_ready,
    obs_checking_update,
    obs_net_error,
    obs_update_available = 4,
    obs_preupdating,
    obs_downloading,
    obs_postupdating,
    obs_updating_failed,
    obs_updating_success,
    obs_updating_shutdown, // the program ends, so that the update can go on
    obs_uptodate,
    obs_updatecheck_ignored
};
BOOST_DESCRIBE_ENUM(EOnlineBundleStatus, obs_ready, obs_checking_update, obs_net_error, obs_update_available,
                    obs_preupdating, obs_downloading, obs_postupdating, obs_updating_failed,
                    obs_updating_success, obs_updating_shutdown, obs_uptodate, obs_updatecheck_ignored)

constexpr bool is_installing(EOnlineBundleStatus status)
{
    return status >= EOnlineBundleStatus::obs_preupdating && status <= EOnlineBundleStatus::obs_postupdating;
}

BOOST_DEFINE_FIXED_ENUM_CLASS(EUpdateCheckFlavor, quint8, updatecheck_automatic, updatecheck_lang_pack,
                              updatecheck_engine, updatecheck_software)

BOOST_DEFINE_FIXED_ENUM_CLASS(EUpdateFlavor, quint8, update_langpack, update_enginepack, update_new_version)
using EUpdateFlavors = EnumSet<EUpdateFlavor>;
