#pragma once

#include "tests/end_to_end/engine/engine_test.h"

#include <QElapsedTimer>
#include <QJsonArray>

using namespace Qt::StringLiterals;

// A site with pages as large ones have them: several formats, playlists of addresses, live streams. A plug-in
// makes yt-dlp take what the server holds for a page.
class SiteTest : public EngineTest {
protected:
    static void SetUpTestSuite();

    // The page is "pages/<name>"; unless it has its own, its id and title are the name.
    void serve(const QString &name, QJsonObject page);
    Tvideo_downloader &open(const QString &name) { return add(u"pages/"_s + name); }
    Tvideo_downloader &analysed(const QString &name);

    // The id of a format is its file: "small.mp4" (120 lines), "clip.mp4", "clip.webm", "clip.m3u8", and
    // "video.mp4" and "sound.m4a", which belong together. Each has `clip_frames`.
    QJsonArray formats(const QStringList &files) const;
    static constexpr int clip_frames = 75;
    // Each list grows by some pieces each second.
    QJsonArray live_formats(const QStringList &lists = {u"air.m3u8"_s});

    QString target(const QString &name = {}) const { return folder.filePath(u"target/"_s + name); }
    static QStringList all_in(const QString &folder); // hidden ones too
    static bool is_same(const QString &path, const QString &served_file);

    // The engine as a program of its own, which ends when the page is downloaded or has failed.
    std::unique_ptr<QProcess> start_driver(const QString &name, const QStringList &options = {});
    QString runtime_folder() const { return folder.filePath(u"run"_s); } // also for its temporary files
    static bool ends(const QProcess &program);

private:
    QElapsedTimer on_air_;
};

void run_ffmpeg(const QString &folder, const QString &arguments);
int count_frames(const QString &path); // that can be decoded
QString container_of(const QString &path);
