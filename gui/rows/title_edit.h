#pragma once

#include "gui/controls/elided_edit.h"

#include <functional>

// The name of a download. It looks like a text until the user changes it.
class TitleEdit : public ElidedEdit {
public:
    static constexpr int indent = 5; // of the text

    explicit TitleEdit(const std::function<void(const QString &title)> &rename);

    // Leaves alone what the user is writing.
    void show_title(const QString &title);

protected:
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    QString title_;
};
