#pragma once

#include "gui/theme/theme.h"

#include <QVariantAnimation>
#include <QWidget>

// A coloured dot with a sign or a number, in the upper right corner of a button.
class RadarBadge : public QWidget {
public:
    explicit RadarBadge(QWidget *button);

    void set_look(const QString &text, QPalette::ColorRole color);
    void pulse(); // a few rings spread from it

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    QString text_;
    QPalette::ColorRole color_ = ThemeRole::faint;
    QVariantAnimation ring_;
};
