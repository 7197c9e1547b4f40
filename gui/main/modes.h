#pragma once

#include "core/settings/app_settings.h"
#include "core/settings/fetchora_settings.h"
#include "radar/clipboard/clipboard_capture.h"

#include <QFrame>

class NewDownloads;
class QButtonGroup;
class RadarMode;
class TDownloadRepo;
class TnotificationService;
class TRadarMediaClient;

// The ways in which addresses come in: a button for each, and what runs while one is chosen.
class Modes : public QFrame {
    Q_OBJECT

public:
    Modes(TAppSettings &settings, TDownloadRepo &repo, NewDownloads &downloads);

    // Before the start. Without it there are two modes.
    void offer_radar(TRadarMediaClient &radar, TnotificationService &questions);
    // Goes into the mode that the settings ask for.
    void start();
    void set_compact(bool compact); // icons without captions
    QString first_step() const;     // what to do in this mode, for an empty list

signals:
    void chosen(EGUIDownloadModeState mode);

private:
    void set_mode(EGUIDownloadModeState mode);

    TAppSettings &settings_;
    TDownloadRepo &repo_;
    NewDownloads &downloads_;
    RadarMode *radar_ = nullptr;
    TClipboardCapture clipboard_;
    QButtonGroup *const buttons_;
    EGUIDownloadModeState mode_ = EGUIDownloadModeState::Manual;
};
