#pragma once

#include <QIcon>
#include <QWidget>

// Draws an icon in the colours that the theme has now.
class IconLabel : public QWidget {
public:
    explicit IconLabel(const QIcon &icon, int size = 18);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    const QIcon icon_;
};
