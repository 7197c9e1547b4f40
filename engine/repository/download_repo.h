#pragma once

#include "engine/cookies/cookie_imports.h"
#include "engine/item/video_downloader.h"
#include "engine/model/tv_providers.h"
#include "engine/repository/credential_list.h"
#include "engine/repository/drives.h"

#include <QCache>
#include <QFutureWatcher>
#include <QTimer>

// The list of downloads, and what they share. It is made in main, and lives on the main thread.
class TDownloadRepo : public QObject {
    Q_OBJECT

public:
    // Without a cipher, passwords and cookies are not stored.
    TDownloadRepo(Engines &engines, const TextCipher &encrypt, const TextCipher &decrypt);
    ~TDownloadRepo() override;

    // Folders, limits of the queues, and the questions to the user.
    ItemSurroundings &surroundings() { return surroundings_; }
    const CredentialList &credentials() const { return credentials_; }
    // What a site has refused for its login goes on by itself where that is another now.
    void set_credentials(const CredentialList &credentials);
    CookieImports &cookie_imports() { return cookie_imports_; }

    struct Added {
        Tvideo_downloader *item;
        bool is_new; // else it is one that was in the list
    };
    Added create_downloader(const TFullRequest &request);
    // One that can still be changed, until unreferenced_add() puts it into the list.
    std::unique_ptr<Tvideo_downloader> create_unreferenced_downloader(const QString &address);
    Added unreferenced_add(std::unique_ptr<Tvideo_downloader> item);

    // In the order in which they came; titles of playlists only in the flat list.
    QList<Tvideo_downloader *> getlist(bool flat = false) const;
    QList<Tvideo_downloader *> list_with_states(eydl_states states) const;
    Tvideo_downloader *find_id(const QString &download_id) const; // null where there is none
    // Another of the same medium, or null. The titles of a playlist are for the user to choose there, so they
    // neither are nor have one.
    Tvideo_downloader *have_duplicate_id(const Tvideo_downloader &item) const;

    // What is in the list stays in its working folder when that for new downloads changes.
    QStringList &former_folders() { return former_folders_; }
    // Brings back what the working folders hold. False where the present one is missing; otherwise
    // OnCachedBegin and OnCachedEnd follow.
    bool load_cache();
    // Removes all downloads, or the finished ones, and their working files. The answer is how many go.
    int cleanup_download_list(bool all);
    // For the end of the program: nothing starts any more, and what runs is killed. It resumes next time.
    // Recordings can't, so they are ended and delivered.
    void StopAllDownload();

    bool active() const { return is_active_; }
    bool busy() const; // something runs, or waits to
    bool is_saving_recording() const;
    int radar_pending_count() const; // found by the radar and not yet looked at

    // Pages that need no download of their own. One that failed with a credential fails without one too.
    // Beyond the limit, those that were met longest ago are forgotten.
    static constexpr qsizetype blacklist_characters = 20 << 20;
    int blacklist_urls(const QStringList &addresses, bool with_credentials); // how many are new
    bool url_is_blacklisted(const QString &address, bool with_credentials) const;

    void list_mso(EMSOSortStyle sort_by, const std::function<void(const QList<TMSO> &providers)> &done);

signals:
    void OnMediaMetaInformation(); // the list has changed, or what is known of a download
    // What the user has added was the same medium, and is gone.
    void duplicate_found(Tvideo_downloader *known);
    void OnCachedBegin(int count);
    void OnCachedMedia(int index, int count, Tvideo_downloader *item);
    void OnCachedEnd(int count);

private:
    Tvideo_downloader *add(Tvideo_downloader *item);
    void drop_duplicate(Tvideo_downloader &item);
    void ask_browser(const QString &browser, const QUrl &page, const CookieRule &rule,
                     const std::function<void(const QByteArray &cookies)> &answer);
    void look_for_files(const QSet<QString> &drives);
    bool is_own(const QString &download_id, const DeliveredFile &found) const;
    void clear_copies();
    void go_on_with_files();
    void take_loaded();
    void list_loaded(const ItemRecordPtr &record, int count);

    ItemSurroundings surroundings_;
    CredentialList credentials_;
    TCookiesDict cookies_;
    CookieImports cookie_imports_{cookies_};
    QList<Tvideo_downloader *> items_;
    QHash<QString, Tvideo_downloader *> by_id_;
    QCache<QString, bool> blacklist_{blacklist_characters}; // whether with credentials
    bool is_active_ = true;
    QStringList former_folders_;

    QFutureWatcher<ItemRecordPtr> loader_;
    int loaded_count_ = 0;
    bool is_taking_ = false;

    Drives drives_;
    QTimer loading_watch_;
    QFuture<void> clearing_; // of copies that were cut off
};
