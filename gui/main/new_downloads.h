#pragma once

#include "engine/repository/download_repo.h"
#include "gui/questions/notification_service.h"
#include "radar/finds/radar_finds.h"

class DownloadList;
class StatusLine;

// The way into the list for every new download, wherever its address comes from.
class NewDownloads : public QObject {
public:
    NewDownloads(TAppSettings &settings, TDownloadRepo &repo, TnotificationService &questions,
                 DownloadList &list, StatusLine &status);

    // Gives the download that is in the list now; null without an address.
    Tvideo_downloader *analyse_url(const QString &url, erequest_origin origin = request_origin_user);
    // In their order. The window goes on meanwhile, as they may be thousands.
    void analyse_urls(const QStringList &urls, erequest_origin origin = request_origin_user);
    RadarFinds &radar_finds() { return radar_finds_; }
    // One that the user has prepared in detail.
    void add_prepared(std::unique_ptr<Tvideo_downloader> item);
    // One that was there at the last end of the program.
    void add_stored(Tvideo_downloader &item);
    // The whole list, and what is on its way into it.
    void stop_all();
    void resume_all(); // what was stopped, now or before, and what has failed on its way

private:
    struct Address {
        QString url;
        erequest_origin origin;
        bool is_stopped = false; // by the user, before its turn has come
    };
    void for_all(const std::function<void(Tvideo_downloader *item)> &action);
    TDownloadRepo::Added create(const TFullRequest &request);
    void add_row(Tvideo_downloader &item);
    // Not what the user has stopped, and nothing once the program ends.
    bool begins_by_itself(const Tvideo_downloader &item) const;
    void doubt_end_of_address(Tvideo_downloader &item);
    void ask_playlist(Tvideo_downloader &item);
    void take_playlist_answer(Tvideo_downloader &item, const TAnswer &answer);
    void schedule_auto_delete(Tvideo_downloader &item);
    void start(Tvideo_downloader &item);
    void give_row(Tvideo_downloader &item);
    void show_found(Tvideo_downloader &item);
    void add_again(Tvideo_downloader &item);
    void look_for_news(Tvideo_downloader &item);
    void tell_without_list(const Tvideo_downloader &item);

    TAppSettings &settings_;
    TDownloadRepo &repo_;
    TnotificationService &questions_;
    DownloadList &list_;
    StatusLine &status_;
    RadarFinds radar_finds_;
    int added_count_ = 0;
    QList<Address> waiting_;
    std::function<void(Tvideo_downloader &item)> wish_for_stored_; // that are still to come back
    std::unique_ptr<QObject> for_all_; // the last wish that concerns the whole list, while it goes on
};
