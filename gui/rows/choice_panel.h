#pragma once

#include "gui/rows/choices.h"

#include <QWidget>

class QComboBox;
class TComboLang;
class Tvideo_downloader;
struct RowHost;

// What the user can choose for a download: its format, subtitles and container. Each choice counts at once.
class ChoicePanel : public QWidget {
public:
    ChoicePanel(Tvideo_downloader &item, const RowHost &host);

private:
    void fill_formats();
    void fill_subtitles();
    void show_container();
    void choose_container(int index);

    Tvideo_downloader &item_;
    const RowHost &host_;
    QComboBox *const formats_;
    TComboLang *const subtitles_;
    QComboBox *const containers_;
    bool is_fetching_subtitles_ = false;
};
