#pragma once

#include <QFutureWatcher>
#include <QPixmap>
#include <QVariantAnimation>
#include <QWidget>

// The picture of a download, and what kind of medium it is.
class Thumbnail : public QWidget {
public:
    Thumbnail();

    void show_picture(const QString &path); // empty where there is none
    void show_icon(QLatin1StringView name);
    void show_loading(bool is_loading); // the place of the picture pulses

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    QString path_;
    QPixmap picture_;
    QFutureWatcher<QImage> reader_;
    QLatin1StringView icon_;
    QVariantAnimation pulse_;
};
