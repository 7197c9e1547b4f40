#pragma once

#include <QLineEdit>

// A field that shows by "…" where its text is too long for it, as long as the user isn't in it.
class ElidedEdit : public QLineEdit {
public:
    explicit ElidedEdit(Qt::TextElideMode mode) : mode_(mode) {}

protected:
    bool event(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    QRect text_place() const;

    const Qt::TextElideMode mode_;
};
