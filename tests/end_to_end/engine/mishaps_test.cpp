// Whatever happens in whichever phase, a new start gives the file of an undisturbed run, and nothing else.

#include "core/files/file_content.h"
#include "tests/end_to_end/engine/site_test.h"

#include <QStandardPaths>

#include <sched.h>
#include <sys/mount.h>

#include <csignal>
#include <cstdio>

namespace {

// Disks of the test's own, which nobody else sees.
bool enter_own_mounts()
{
    // Maps user 0 in the new namespace to the present user, as in "0 1000 1". Both ids are read
    // before unshare(), after which they would no longer be the real ones.
    const QByteArray user = "0 " + QByteArray::number(::getuid()) + " 1";
    const QByteArray group = "0 " + QByteArray::number(::getgid()) + " 1";
    // The kernel takes such a map in a single write, so the file is unbuffered and a short write
    // counts as a failure.
    const auto write = [](const QString &name, const QByteArray &text) {
        QFile file(u"/proc/self/"_s + name);
        return file.open(QIODevice::WriteOnly | QIODevice::Unbuffered) && file.write(text) == text.size();
    };
    // The order counts: the files belong to the new namespace, and an ordinary user may write
    // gid_map only after setgroups is denied. The first step that fails ends the chain.
    return ::unshare(CLONE_NEWUSER | CLONE_NEWNS) == 0 && write(u"setgroups"_s, "deny") &&
           write(u"uid_map"_s, user) && write(u"gid_map"_s, group);
}

// Stands before ffmpeg, and lets the mishap happen once in the run that writes the named file.
constexpr auto trap = R"(#!/bin/sh
for output; do :; done
output=${output#file:} here=${0%/*} folder=${output%/*}
[ -e "$here/armed" ] && read -r mishap ending < "$here/armed"
case $mishap:$output in
:*) exec "$here/real" "$@" ;;
*"$ending") rm "$here/armed" ;;
*) exec "$here/real" "$@" ;;
esac
"$here/real" "$@" 2> /dev/null
size=$(stat -c %s "$output")
case $mishap in
hang) truncate -s $((size / 2)) "$output"; touch "$here/reached"; exec sleep 600 ;;
half) truncate -s $((size / 2)) "$output" ;;
end) truncate -s $((size - 5000)) "$output" ;;
esac
cat /dev/zero > "$folder/filler" 2> /dev/null
exec "$here/real" "$@"
)";

enum class Phase : quint8 { analysing, downloading, merging, repacking, converting, moving };
enum class Mishap : quint8 { killed, terminated, disk_full, disk_full_at_the_end };
using Case = std::tuple<Mishap, Phase>;

// The names stand in the order of the enums, whose values are the indices. Disk_full and merging,
// for example, give "disk_full_merging".
std::string case_name(const testing::TestParamInfo<Case> &info)
{
    const char *mishaps[] = {"killed", "terminated", "disk_full", "disk_full_at_the_end"};
    const char *phases[] = {"analysing", "downloading", "merging", "repacking", "converting", "moving"};
    return std::string(mishaps[int(std::get<0>(info.param))]) + '_' + phases[int(std::get<1>(info.param))];
}

// Gives the working folder and the target a small disk each, so that either can be filled without
// the other. The downloads run in a driver process, which can be ended without ending the test.
class SmallDisks : public SiteTest {
protected:
    void SetUp() override
    {
        for (const QString &disk : {work, target()}) {
            ASSERT_TRUE(QDir().mkpath(disk));
            ASSERT_EQ(::mount("tmpfs", qPrintable(disk), "tmpfs", 0, "size=8m"), 0);
        }
    }

    void TearDown() override
    {
        // Detached even if something still has a file open there.
        for (const QString &disk : {work, target()})
            ::umount2(qPrintable(disk), MNT_DETACH);
    }

    // Waits for the driver to end and returns the first line it printed: "done", or the name of
    // the reason why it stopped.
    QByteArray outcome(const QString &page, const QStringList &options)
    {
        const auto driver = start_driver(page, options);
        EXPECT_TRUE(ends(*driver));
        return driver->readLine().trimmed();
    }

    const QString work = folder.filePath(u"work"_s);
};

TEST_F(SmallDisks, ARecordingThatFillsOneIsKeptUntilThereIsRoom)
{
    serve(u"live"_s, {{u"is_live"_s, true}, {u"formats"_s, live_formats()}});
    // Both rounds use the same disks, one after the other.
    for (const QStringList &options : {QStringList(), QStringList{u"cookie"_s}}) {
        const QString filler = work + "/filler"_L1;
        // Leaves 3 of the 8 MiB, which the recording has to use up.
        ASSERT_TRUE(TFile::WriteBytes(filler, QByteArray(5 << 20, 'x')));
        EXPECT_EQ(outcome(u"live"_s, options), "ydsr_disk_full");
        ASSERT_TRUE(QFile::remove(filler));

        ASSERT_EQ(outcome(u"live"_s, options + QStringList{u"wait"_s}), "done");
        ASSERT_EQ(all_in(target()).size(), 1);
        const QString recording = target(all_in(target()).first());
        EXPECT_EQ(container_of(recording), u"matroska"_s);
        EXPECT_GE(count_frames(recording), 2 * clip_frames);
        // The next round has to begin with empty disks, and finds exactly one file in the target
        // only then.
        for (const QString &disk : {work, target()})
            for (const QString &name : all_in(disk))
                ASSERT_TRUE(QDir(disk).remove(name));
    }
}

class Mishaps : public SmallDisks, public testing::WithParamInterface<Case> {
protected:
    // Puts a folder with the trap, named ffmpeg, at the head of PATH. The real program lies beside
    // it as "real", which is the name the trap calls; ffprobe keeps its own name.
    void SetUp() override
    {
        // Mounts the disks first, so that what follows is not hidden below them.
        SmallDisks::SetUp();
        serve(u"plain"_s, {{u"formats"_s, formats({u"clip.mp4"_s})}});
        serve(u"merged"_s, {{u"formats"_s, formats({u"sound.m4a"_s, u"video.mp4"_s})}});
        serve(u"pieces"_s, {{u"formats"_s, formats({u"clip.m3u8"_s})}});
        for (const QString &tool : {u"ffmpeg"_s, u"ffprobe"_s})
            QFile::link(QStandardPaths::findExecutable(tool),
                        tools.filePath(tool == "ffmpeg"_L1 ? u"real"_s : tool));
        ASSERT_TRUE(TFile::WriteBytes(tools.filePath(u"ffmpeg"_s), trap, 0700));
        qputenv("PATH", tools.path().toLocal8Bit() + ':' + path);
    }

    void TearDown() override
    {
        qputenv("PATH", path);
        SmallDisks::TearDown();
    }

    QByteArray run(const QStringList &more = {}) { return outcome(page, options + more); }

    // Makes the file once for each page and name and keeps it for the later cases of this process.
    // It runs in a folder of its own, without the small disks, so nothing of it is left where the
    // mishap will happen.
    QByteArray undisturbed_file()
    {
        static QMap<QString, QByteArray> files;
        QByteArray &file = files[page + name];
        if (file.isEmpty()) {
            const QTemporaryDir elsewhere;
            use_folder(elsewhere.path());
            EXPECT_EQ(run(), "done");
            file = content(elsewhere.filePath(u"target/"_s + name));
            // Has to be set back before the temporary folder goes at the end of this block.
            use_folder(folder.path());
        }
        return file;
    }

    // Writes a line such as "hang .temp.mp4", from which the trap reads what to do and at which
    // output. The trap removes the file when it strikes, so the next start runs undisturbed.
    void arm(const QByteArray &what) const
    {
        const QByteArray ending = phase == Phase::converting ? "_postprocess.mp3" : ".temp.mp4";
        ASSERT_TRUE(TFile::WriteBytes(tools.filePath(u"armed"_s), what + ' ' + ending + '\n'));
    }

    // Brings the driver into the wanted phase, holds it there and sends the signal. The phase is
    // held by a page without an answer, by a film that breaks off, or by an ffmpeg that hangs.
    void interrupt(int signal)
    {
        // No signal is sent from here for this phase: an option tells the driver to end during the
        // move.
        if (phase == Phase::moving) {
            EXPECT_NE(run({signal == SIGKILL ? u"kill_in_move"_s : u"end_in_move"_s}), "done");
            return;
        }
        // Kept so that the next start finds the server as it was.
        const auto served = server.special;
        bool is_asked = false;
        if (phase == Phase::analysing)
            server.special["/pages/plain"] = [&](const HttpRequest &) {
                is_asked = true;
                return HttpAnswer{{}, false};
            };
        else if (phase == Phase::downloading)
            server.special["/clip.mp4"] = [this](const HttpRequest &request) {
                return HttpAnswer{server.file(request).bytes.first(500'000), false};
            };
        else
            arm("hang");
        const auto driver = start_driver(page, options);
        // Each phase has a sign of its own: the page was asked for, the partial file has passed
        // 100,000 of the at most 500,000 bytes, or the trap has left its "reached" file. Without a
        // partial file the size is 0.
        EXPECT_TRUE(eventually([&] {
            const bool has_part = QDir(work).entryInfoList({u"*.part"_s}).value(0).size() > 100'000;
            return is_asked || (phase == Phase::downloading && has_part) ||
                   QFile::exists(tools.filePath(u"reached"_s));
        }));
        ::kill(pid_t(driver->processId()), signal);
        EXPECT_TRUE(ends(*driver));
        // SIGKILL shows as a crash, while after SIGTERM the driver has to come to an orderly end.
        EXPECT_EQ(driver->exitStatus(), signal == SIGKILL ? QProcess::CrashExit : QProcess::NormalExit);
        server.special = served;
    }

    void fill_the_disk()
    {
        QFile filler(QDir(phase == Phase::moving ? target() : work).filePath(u"filler"_s));
        // The trap fills the disk in the midst of the ffmpeg run. It cuts the finished output to
        // half, or by 5000 bytes, fills the rest with zeros and runs ffmpeg again, which then has
        // room for only that much.
        if (phase == Phase::merging || phase == Phase::repacking || phase == Phase::converting) {
            arm(mishap == Mishap::disk_full ? "half" : "end");
        } else {
            ASSERT_TRUE(filler.open(QIODevice::WriteOnly));
            // For the analysis the filler is as big as the disk, 8,388,608 bytes. Otherwise it is
            // 512,000 less, so that the work can begin but not end.
            filler.write(QByteArray((8 << 20) - (phase == Phase::analysing ? 0 : 500 << 10), 'x'));
            filler.close();
        }
        EXPECT_EQ(run(), "ydsr_disk_full");
        // The trap uses the same name in the working folder, so this makes room again in either
        // case.
        EXPECT_TRUE(filler.remove());
    }

    // The order of these members counts, as each is made from those above it: the page from the
    // phase, the name from the page.
    const Mishap mishap = std::get<0>(GetParam());
    const Phase phase = std::get<1>(GetParam());
    const QString page = phase == Phase::merging     ? u"merged"_s
                         : phase == Phase::repacking ? u"pieces"_s
                                                     : u"plain"_s;
    const QStringList options = phase == Phase::converting ? QStringList{u"mp3"_s} : QStringList();
    const QString name = page + (phase == Phase::converting ? ".mp3"_L1 : ".mp4"_L1);
    // Read before SetUp() changes it, for TearDown() to put back.
    const QByteArray path = qgetenv("PATH");
    const QTemporaryDir tools;
};

TEST_P(Mishaps, ChangeNothingOfTheFile)
{
    // Made before the mishap, while the trap is not armed.
    const QByteArray expected = undisturbed_file();
    if (mishap == Mishap::killed || mishap == Mishap::terminated)
        interrupt(mishap == Mishap::killed ? SIGKILL : SIGTERM);
    else
        fill_the_disk();
    // After the mishap there must be nothing under the final name, not even a part.
    EXPECT_FALSE(QFile::exists(target(name)));

    ASSERT_EQ(run(), "done");
    // The whole folder is compared, so leftovers beside the file count as a failure.
    EXPECT_EQ(all_in(target()), QStringList{name});
    EXPECT_TRUE(content(target(name)) == expected);
    EXPECT_EQ(container_of(target(name)), phase == Phase::converting ? u"mp3"_s : u"mov"_s);
    // An mp3 has no pictures to count.
    EXPECT_EQ(count_frames(target(name)), phase == Phase::converting ? 0 : clip_frames);
}

using enum Phase;
using testing::Values;
// Three mishaps in six phases make 18 cases; the suite below adds three.
INSTANTIATE_TEST_SUITE_P(InEveryPhase, Mishaps,
                         testing::Combine(Values(Mishap::killed, Mishap::terminated, Mishap::disk_full),
                                          Values(analysing, downloading, merging, repacking, converting,
                                                 moving)),
                         case_name);
// There ffmpeg claims success.
INSTANTIATE_TEST_SUITE_P(InFfmpeg, Mishaps,
                         testing::Combine(Values(Mishap::disk_full_at_the_end),
                                          Values(merging, repacking, converting)),
                         case_name);

} // namespace

int main(int argc, char **argv)
{
    if (!enter_own_mounts()) { // before there are threads
        std::puts("These tests need user namespaces.");
        return 77; // for ctest, which then lists them as skipped
    }
    const QCoreApplication application(argc, argv);
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}
