#pragma once

#include <QLabel>

// One line of text from outside: it shows as it stands, markup and all, and is cut where its room ends.
class ElidedLabel : public QLabel {
public:
    explicit ElidedLabel(const QString &role = {}); // in the style sheet

    QSize minimumSizeHint() const override { return {0, QLabel::minimumSizeHint().height()}; }

protected:
    bool event(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
};
