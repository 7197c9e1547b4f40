#pragma once

#include "gui/log/log_delegate.h"

#include <QElapsedTimer>
#include <QTableView>

// A log as a tree whose groups open and close. Rows can be copied, and the files that they name opened.
class TZemLogTreeview : public QTableView {
    Q_OBJECT

public:
    TZemLogTreeview();

    LogModel &log() { return model_; }
    LogEventPtr selected_event() const;          // null without one
    void select_event(const LogEventPtr &event); // wherever it is, and scrolls to it
    void set_animated(bool value);               // the outline of errors pulses

signals:
    void OnCopyButtonClick();

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;

private:
    QStyleOptionViewItem option_for(const QModelIndex &index) const;
    bool fit_row(int row);
    bool press_button(const QMouseEvent &press);
    void toggle(int row);
    void copy_selection();
    void open_file(const QString &path);

    LogModel model_;
    LogDelegate *const delegate_;
    bool is_animated_ = false;
    QElapsedTimer clock_;
    QTimer next_frame_;
    QRegion errors_; // on the screen
};
