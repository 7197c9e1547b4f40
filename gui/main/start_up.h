#pragma once

#include <QObject>

#include <functional>

class TDownloadRepo;
class TnotificationService;
class TSplashForm;
class Windows;

// One step of the start. It calls `go_on` when the next may follow, now or later; only the first call counts.
// A step after which the program can't go on calls QCoreApplication::exit() instead.
using StartStep = std::function<void(const std::function<void()> &go_on)>;

// The way from the splash window to the main window.
class StartUp : public QObject {
public:
    StartUp(TSplashForm &splash, Windows &windows, TDownloadRepo &repo, TnotificationService &questions);

    // Runs these steps, one after the other, and then its own: the downloads of the last run begin to come
    // back, yt-dlp and ffmpeg are looked for, and the main window opens as soon as they have answered.
    void run(const QList<StartStep> &first_steps, const std::function<void()> &done = {});

private:
    void next_step();
    void show_loading(); // of the downloads, on the splash window
    void launch_engine_check(const std::function<void()> &go_on);
    void ask_about_engines(const std::function<void()> &go_on);
    void switch_to_mainform();

    TSplashForm &splash_;
    Windows &windows_;
    TDownloadRepo &repo_;
    TnotificationService &questions_;
    QList<StartStep> steps_; // still to come
    std::function<void()> done_;
};
