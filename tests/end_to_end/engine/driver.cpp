// The engine without a window: it starts and ends as the program does, and downloads one address.
//
//     engine_driver WORKING_FOLDER TARGET_FOLDER ADDRESS [mp3] [cookie] [wait] [kill_in_move] [end_in_move]
//
// It prints "done", or why the download has come to a halt. With `wait` it starts nothing itself.

#include "core/os/process/end_signals.h"
#include "core/types/enum_names.h"
#include "engine/repository/shutdown.h"

#include <QCoreApplication>
#include <QDir>

#include <sys/resource.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

void end_with(const QString &word)
{
    std::puts(qPrintable(word));
    QCoreApplication::quit();
}

// The system sends a signal when the copy has grown to that size.
void interrupt_the_copy(bool kills)
{
    std::signal(
        SIGXFSZ,
        kills ? +[](int) { ::kill(::getpid(), SIGKILL); } : +[](int) { ::kill(::getpid(), SIGTERM); });
    const rlimit limit{100'000, RLIM_INFINITY};
    ::setrlimit(RLIMIT_FSIZE, &limit);
}

void download(TDownloadRepo &repo, const QStringList &arguments)
{
    const QString headers = arguments.contains("cookie"_L1) ? u"Cookie: id=1\r\n"_s : QString();
    Tvideo_downloader &item = *repo.create_downloader({.url = arguments.at(3), .headers = headers}).item;
    const auto follow = [&item, arguments](eydl_state state) {
        if (state == yst_finishing && !arguments.filter(u"_in_move"_s).isEmpty())
            interrupt_the_copy(arguments.contains("kill_in_move"_L1));
        if (state == yst_done)
            end_with(u"done"_s);
        else if (in_error_state(state))
            end_with(enum_value_to_name(item.download_stop_reason()));
    };
    QObject::connect(&item, &Tvideo_downloader::OnYdlOperation, &item, follow);
    if (arguments.contains("mp3"_L1))
        item.set_target_container(tgc_mp3);
    if (item.state() == yst_done)
        follow(yst_done);
    else if (!arguments.contains("wait"_L1))
        item.set_autostart(true);
}

} // namespace

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    exit_on_end_signals();
    const QStringList arguments = QCoreApplication::arguments();
    const TextCipher plain = [](const QString &text) { return text; };
    Engines engines;
    TDownloadRepo repo(engines, plain, plain);
    repo.surroundings().storage.working_folder = arguments.at(1);
    repo.surroundings().storage.target_folder = arguments.at(2);
    repo.surroundings().ask_target = [](Tvideo_downloader &item, const TargetProblem &) {
        end_with(enum_value_to_name(item.download_stop_reason()));
    };
    engines.find_engines(false);
    QObject::connect(&repo, &TDownloadRepo::OnCachedEnd, &repo, [&] { download(repo, arguments); });
    if (!QDir().mkpath(arguments.at(1)) || !repo.load_cache())
        return 1;
    QCoreApplication::exec();
    shut_down(repo, false);
    return 0;
}
