#pragma once

#include "gui/rows/title_model.h"

#include <QListView>
#include <QTimer>

// Shows the titles of a playlist: a tick, the name, and an area with the state and the progress. A click
// ticks a title. The left edge of that area can be dragged; with the Shift key that goes for all titles.
class TitleList : public QListView {
public:
    static constexpr int title_height = 30;
    static constexpr int actions_width = 96; // at the right end of a title, left free

    explicit TitleList(TitleModel &model);

    int height_for(int titles) const;
    QRect state_area(const QModelIndex &index) const;
    bool is_glowing(const QModelIndex &index) const { return glow_time_.isActive() && index == glowing_; }

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    void follow_titles();
    void glow(); // the title that sends this
    bool is_at_handle(const QPoint &place) const;

    TitleModel &model_;
    std::optional<int> common_width_;                  // of the areas; else a share of the list
    QHash<const Tvideo_downloader *, int> own_widths_; // of those that were dragged alone
    QPersistentModelIndex dragged_;
    QPersistentModelIndex glowing_;
    QTimer glow_time_;
};
