#pragma once

#include <QDialog>

// What this program is, which programs it works with, and whose work it stands on.
class TAboutForm : public QDialog {
public:
    // The versions that the check at the start has read.
    TAboutForm(const QString &yt_dlp_version, const QString &ffmpeg_version, QWidget *parent);
};
