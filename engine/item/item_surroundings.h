#pragma once

#include "core/os/process/run_queue.h"
#include "engine/item/item_storage.h"
#include "engine/item/item_trash.h"
#include "engine/item/outage.h"
#include "engine/item/placement.h"
#include "engine/item/sites_in_use.h"
#include "engine/model/site_secrets.h"
#include "engine/programs/engines.h"

#include <QNetworkAccessManager>
#include <QThreadPool>

#include <map>

class Tvideo_downloader;

// The finished file has no place: something stands there, or the folder refuses it.
struct TargetProblem {
    QString source; // where the file is
    QString target;
    int error_code;                            // of the system; EEXIST where the target is taken
    QString free_path = {};                    // beside it
    std::optional<StandingFile> standing = {}; // there, which the answer may give up
};

// What downloads need from around them. The repository fills it in; windows add the questions.
struct ItemSurroundings {
    explicit ItemSurroundings(Engines &with) : engines(with) { document_worker.setMaxThreadCount(1); }

    Engines &engines;
    ItemStorage storage;
    bool automatic_subtitles = false; // ask for captions that a site makes itself
    bool starts_titles = false;       // of a playlist, once they are chosen
    QString preset_format;            // the format text of a download for which nobody has chosen one
    // That yt-dlp may take for a page, in bytes. A list of 100,000 titles needs 0.8 GB.
    quint64 analysis_memory = 2ULL << 30;

    TRunQueue info_queue{QStringLiteral("info"), 4};
    TRunQueue download_queue{QStringLiteral("download"), 1};
    TRunQueue convert_queue{QStringLiteral("convert"), 1};
    SitesInUse sites;
    // Each queue finds out for itself, of each host. A limit is one of requests.
    std::map<std::pair<const TRunQueue *, QString>, Outage> outages, limits;
    QSet<QString> moved_hosts; // of pages that were at home: see rule_for_home_page()
    QNetworkAccessManager network;
    // What pages said is stored and deleted by one thread, in the order in which that was asked for.
    QThreadPool document_worker;
    ItemTrash trash{document_worker};
    // Who waits for the disk of the target folder holds up only others that do.
    QThreadPool target_worker;

    // The login that the settings have at this moment for an address; for any site where that is empty.
    // `typed` is what the user has typed for the download; empty where a page may have written it.
    std::function<TCredential(const QString &address, const QString &typed)> find_credential;
    std::function<bool(const QString &download_id)> is_listed;
    ItemStorage::InUse is_in_use; // or was removed so lately that its files are still there
    // Whether another download of the list has, or will have, its final file there, or a playlist its folder.
    std::function<bool(const QString &path, const Tvideo_downloader &item)> is_taken;
    // Whether what lies in the place of a download's file is that, and not another's.
    std::function<bool(const QString &download_id, const DeliveredFile &found)> is_own;
    // A download has that place now, so any other that had its file there may lack it.
    std::function<void(const QString &download_id, const QString &path)> file_placed;
    bool is_loading = false; // some downloads are not in the list yet
    // Where a page refuses the cookies that yt-dlp finds in a browser's files, this asks the browser itself,
    // and it the user. The answer is the text of a cookies file with those that the rule allows, or empty.
    std::function<void(const QString &browser, const QUrl &page, const CookieRule &rule,
                       const std::function<void(const QByteArray &cookies)> &answer)>
        ask_browser;
    // A finished download is started again: go on? Without anyone to ask it does.
    std::function<void(Tvideo_downloader &item, const std::function<void(bool yes)> &answer)> ask_redownload;
    // The answer is deliver_to() or give_up_target(). Until then the download stays as it is.
    std::function<void(Tvideo_downloader &item, const TargetProblem &problem)> ask_target;
};
