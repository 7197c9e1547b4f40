#pragma once

#include <QProgressBar>
#include <QVariantAnimation>

// A progress bar that can also show that something is at work without saying how far it is.
class ProgressLine : public QProgressBar {
public:
    ProgressLine();

    void show_percent(float percent);
    void show_busy(); // one piece moves to and fro

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    QVariantAnimation sweep_;
};
