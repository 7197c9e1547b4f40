#pragma once

#include "engine/item/video_downloader.h"
#include "gui/questions/notification_service.h"

#include <QDialog>

// Asks whether a file that is there already is to be downloaded again. Accepted for yes.
class TFrmRedownload : public QDialog {
public:
    TFrmRedownload(Tvideo_downloader &item, QWidget *parent);
};

// For ItemSurroundings::ask_redownload.
void ask_redownload(TnotificationService &questions, Tvideo_downloader &item,
                    const std::function<void(bool yes)> &answer);
