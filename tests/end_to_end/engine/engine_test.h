#pragma once

#include "engine/repository/download_repo.h"
#include "tests/core/wait_for.h"
#include "tests/end_to_end/engine/media_server.h"
#include "tests/files.h"
#include "tests/print.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QProcess>
#include <QTemporaryDir>

#include <gtest/gtest.h>

// The engine with the real yt-dlp and ffmpeg, against a web server on this machine.
class EngineTest : public testing::Test {
protected:
    // Made once, as they cost some time.
    static void SetUpTestSuite();
    static Engines &engines();
    static QString media();

    EngineTest();

    void use_folder(const QString &path); // for working and target files
    QString address(const QString &file) const { return server.url(u'/' + file).toString(); }
    Tvideo_downloader &add(const QString &file);
    // Whether it comes to rest in that state.
    static bool reaches(const Tvideo_downloader &item, eydl_state state);

    QTemporaryDir folder;
    MediaServer server{media()};
    std::optional<TargetProblem> problem; // the last that the user was asked about
    TDownloadRepo repo;
};

// Waits as long as a loaded machine may need.
template <class Condition>
bool eventually(Condition condition)
{
    return wait_for(condition, std::chrono::seconds(120));
}

std::string story(const Tvideo_downloader &item); // for a test that fails
QByteArray all_command_lines();                   // of this machine, now
QJsonObject probe(const QString &path);           // what ffprobe says of it
