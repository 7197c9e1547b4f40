#pragma once

#include <QString>

#include <boost/describe.hpp>

// Types of the download engine and of the updater that the settings file holds. Their names and numbers
// stand in that file, so new values come last.

BOOST_DEFINE_FIXED_ENUM_CLASS(TAutoUpdateRules, quint8, UpdateRule_EachStart, UpdateRule_Daily,
                              UpdateRule_Weekly, UpdateRule_Monthly, UpdateRule_OnceAVersion,
                              UpdateRule_Never, UpdateRule_FullAuto)

BOOST_DEFINE_FIXED_ENUM_CLASS(eTargetResolution, quint8, video_best, video_fhd, video_hd, video_sd)

BOOST_DEFINE_FIXED_ENUM_CLASS(ECredentialType, quint8, ct_noauth, ct_cookies_from_browser,
                              ct_cookies_from_file, ct_videopass, ct_username_password, ct_client_certificate,
                              ct_twofactor, ct_ap_mso, ct_netrc)

// How to log in to the sites whose addresses match. Each type uses fields of its own.
struct TCredential {
    QString friendly_name = {};
    QString match_string = {}; // a regular expression
    ECredentialType credential_type = ECredentialType::ct_noauth;
    QString cookies_browser = {};
    QString browser_data_dir = {};
    QString cookies_file = {};
    QString username = {};
    QString password = {}; // this and the other secrets are enciphered before they get here
    QString twofactor = {};
    QString videopass = {};
    QString ap_mso = {};
    QString ap_username = {};
    QString ap_password = {};
    QString client_cert_pem = {}; // paths
    QString client_cert_pk = {};
    QString client_cert_pw = {};
    QString netrc_location = {};
    QString netrc_command = {};
};
BOOST_DESCRIBE_STRUCT(TCredential, (),
                      (friendly_name, match_string, credential_type, cookies_browser, browser_data_dir,
                       cookies_file, username, password, twofactor, videopass, ap_mso, ap_username,
                       ap_password, client_cert_pem, client_cert_pk, client_cert_pw, netrc_location,
                       netrc_command))
