#pragma once

#include <QLineEdit>

// A field that shows by "…" where its text is too long for it, as long as the user isn't in it.
class ElidedEdit : public QLineEdit {
public:
    explicit ElidedEdit(Qt::TextElideMode mode) : mode_(mode) {}

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    const Qt::TextElideMode mode_;
};
