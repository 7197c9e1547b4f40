#pragma once

#include "gui/rows/title_model.h"

#include <QWidget>

class HeightGrip;
class QLabel;
class Switch;
class TitleList;
struct RowHost;

// The titles of a playlist, to choose from. It opens below the playlist's own row.
class TitlePanel : public QWidget {
public:
    TitlePanel(Tvideo_downloader &playlist, const RowHost &host, const RowViews &views);

    const TitleModel &model() const { return model_; }
    void refresh();
    void show_news(); // brings the titles into sight that the user hasn't seen yet, if any

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void choose_all(bool wanted);
    void follow_keys();
    void show_actions(const QModelIndex &index);

    Tvideo_downloader &playlist_;
    const RowHost &host_;
    TitleModel model_;
    Switch *const all_;
    QLabel *const header_;
    TitleList *const list_;
    HeightGrip *const grip_;
    bool is_choosing_ = false;   // all titles, or none
    QWidget *actions_ = nullptr; // of the title that the pointer or the keyboard is at
};
