#pragma once

#include "engine/repository/download_repo.h"

#include <QPointer>
#include <QTimer>

#include <deque>

// Nobody has asked for it, and there is nothing to download.
bool is_false_alarm(const Tvideo_downloader &item);

// Radar finds both a stream and the page that plays it, in either order, and they get one row between them.
// A stream has its row at once, unless a row names it already. What may turn out to be the same medium is
// analysed without a row, and gets one if it is still there afterwards.
class RadarRows : public QObject {
public:
    using Call = std::function<void(Tvideo_downloader &item)>;
    RadarRows(TDownloadRepo &repo, const Call &give_row);

    // Starts its analysis.
    void add(Tvideo_downloader &item, bool is_page);
    // A stream of the list that is played once more.
    void note_again(const TFullRequest &request);
    void show_now(const Tvideo_downloader &item);
    void show_all();
    void drop_unshown();

private:
    struct Find {
        QPointer<Tvideo_downloader> item; // none once it has left the list
        bool is_page = false;
        bool has_row = false;
        QUrl page; // itself, or the one that played it
        std::chrono::steady_clock::time_point time = std::chrono::steady_clock::now();

        bool is_beside(const Find &stream) const;
        bool gives_way_to(const Find &stream) const;
    };
    void drop_superfluous_pages();
    void settle();

    TDownloadRepo &repo_;
    const Call give_row_;
    std::deque<Find> finds_;
    QTimer settle_soon_;
};
