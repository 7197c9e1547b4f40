#pragma once

#include "gui/rows/title_model.h"

#include <QWidget>

class QLabel;
class QListView;
class Switch;
struct RowHost;

// The titles of a playlist, to choose from. It opens below the playlist's own row.
class TitlePanel : public QWidget {
public:
    TitlePanel(Tvideo_downloader &playlist, const RowHost &host, RowViews &views);

    void refresh();

private:
    void choose_all(bool wanted);
    void show_actions(const QModelIndex &index);

    Tvideo_downloader &playlist_;
    const RowHost &host_;
    TitleModel model_;
    Switch *const all_;
    QLabel *const header_;
    QListView *const list_;
    QWidget *actions_ = nullptr; // of the title that the pointer or the keyboard is at
};
