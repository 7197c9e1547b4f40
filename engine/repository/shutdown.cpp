/*
 * Ends the downloads in two waits, up to 60 seconds for recordings and then 5 for the rest, while
 * events are still handled.
 */
#include "engine/repository/shutdown.h"

#include <QCoreApplication>
#include <QDeadlineTimer>

#include <algorithm>

using namespace std::chrono_literals;

namespace {

void wait_while(const std::function<bool()> &goes_on, std::chrono::seconds limit)
{
    const QDeadlineTimer deadline(limit);
    QTimer tick;
    // Wakes the loop below, which could otherwise sleep past the deadline when no event comes.
    tick.start(20ms);
    while (goes_on() && !deadline.hasExpired())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

} // namespace

void shut_down(TDownloadRepo &repo, bool remove_finished)
{
    repo.StopAllDownload();
    // What takes longer is written down, and is delivered at the next start.
    wait_while([&] { return repo.is_saving_recording(); }, 60s);
    if (remove_finished)
        repo.cleanup_download_list(false);
    const auto is_at_work = [&] {
        // Finished items count only if they are to be removed; otherwise they stay listed and
        // would use up the whole limit.
        return repo.busy() ||
               (remove_finished && std::ranges::any_of(repo.getlist(), &Tvideo_downloader::is_over));
    };
    wait_while(is_at_work, 5s);
}
