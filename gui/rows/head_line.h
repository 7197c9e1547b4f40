#pragma once

#include "gui/rows/row_view.h"

#include <QWidget>

class ElidedLabel;
class TitleEdit;

// The first line of a row: the title, and at the right the state. Where room is short, they share it.
class HeadLine : public QWidget {
public:
    explicit HeadLine(const std::function<void(const QString &title)> &rename);

    void show_view(const RowView &view);

    QSize sizeHint() const override;

protected:
    void resizeEvent(QResizeEvent *event) override;

private:
    void share_room();

    TitleEdit *const title_;
    QWidget *const done_mark_;
    ElidedLabel *const status_;
};
