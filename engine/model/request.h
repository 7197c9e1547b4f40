#pragma once

#include "core/settings/stored_types.h"

#include <QList>
#include <QStringList>

// Where an address came from. The names stand in stored files.
BOOST_DEFINE_FIXED_ENUM_CLASS(erequest_origin, quint8, request_origin_user, request_origin_radar,
                              request_origin_clipboard)
using enum erequest_origin;

QString request_origin_text(erequest_origin origin); // "radar"

// What a download is asked for.
struct TFullRequest {
    QString url = {};
    QString headers = {};            // "Name:value" lines, each ended by CR LF
    QStringList sent_elsewhere = {}; // "Authorization https://cdn.org": it got that header too
    TCredential credential = {};     // for this download alone; without one, the settings say what there is
    QString login_url = {};          // for whose server that was typed; empty for that of the download
    bool is_anonymous = false;       // nor shall it take one of those
    erequest_origin origin = request_origin_user;
    int playlist_index = 0; // above 0 for one of several media on its page; others may stand there by now
    // What the browser got there, where radar has found it: marks by which it is known under other addresses.
    QList<quint64> received = {};
    QString title = {};               // of the page that plays it, where radar knows that
    QStringList named_subtitles = {}; // by that page, beside the film: "de https://site.com/de.vtt"
    // That page, which may know where the film is once its address has run out, and how it is asked.
    QString page = {};
    QString page_headers = {};
    QList<quint64> ways = {}; // marks of addresses that have led to the film, and that the page may name
    // What stands at the address, where no site gives it: the browser got the playlist within something else.
    QString playlist = {};
    qint64 programme = 0;      // tells apart what radar has found at one live address, one after the other
    bool is_from_home = false; // radar has found it on a server of the home network, whatever its name
    bool leads_home = false;   // to others there, since its page was there, too

    // The identity of the download, which names its files. Empty without an address.
    QString build_url_hash() const;
    void move_to(const QString &address); // without what is not meant for that
    bool has_own_credential() const;
    bool has_login() const;                         // "https://user:password@host/"
    bool is_own_site(const QString &address) const; // for which the credential is meant
    // What goes along to an address that the page names: secrets only to the page's own server, and to those
    // that got them from the browser.
    QString headers_for(const QString &address) const;
};
// What is stored as it stands.
BOOST_DESCRIBE_STRUCT(TFullRequest, (),
                      (sent_elsewhere, login_url, origin, playlist_index, received, named_subtitles, playlist,
                       page, ways, programme, is_from_home, leads_home))

// Such an address reaches no command line, and no file in the clear. One that radar has overheard may hold a
// token anywhere.
bool has_secret_address(const TFullRequest &request);

// Whether other sites learn no more of the page than its host, as from a browser. A "Referer" that the user
// has typed for one that is no secret stays whole.
bool hides_page(const TFullRequest &request);

// A "Referer" line, with as much of the page as that server may know.
QString shown_referer(const QString &line, const QString &address, const TFullRequest &request);

// Of the headers for one server, those that any other may get.
QString headers_for_others(const QString &headers, const TFullRequest &request);

QString header_text(const QList<std::pair<QString, QString>> &headers);
QStringList header_lines(const QString &headers);
QString harmless_headers(const QString &headers);
QStringList secret_headers(const QString &headers); // the others, without cookies
bool have_cookie_in_headers(const QString &headers);
