#include "gui/main/shutdown.h"

#include <QCoreApplication>
#include <QDeadlineTimer>

#include <algorithm>

void shut_down(TDownloadRepo &repo, bool remove_finished)
{
    constexpr auto longest_wait = std::chrono::seconds(5);
    constexpr int pause_ms = 20;

    if (remove_finished)
        repo.cleanup_download_list(false);
    repo.StopAllDownload();
    const auto is_at_work = [&] {
        return repo.busy() || (remove_finished &&
                               std::ranges::count(repo.getlist(), yst_done, &Tvideo_downloader::state) > 0);
    };
    const QDeadlineTimer deadline(longest_wait);
    while (is_at_work() && !deadline.hasExpired())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, pause_ms);
}
