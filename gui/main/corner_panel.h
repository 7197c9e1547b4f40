#pragma once

#include "core/settings/app_settings.h"

#include <QWidget>

// The buttons in the window's lower corner. They are small, and grow while the pointer is over them.
class CornerPanel : public QWidget {
    Q_OBJECT
    Q_PROPERTY(int icon_size READ icon_size WRITE set_icon_size)

public:
    CornerPanel(const TAppSettings &settings, const QWidgetList &buttons);

    int icon_size() const { return icon_size_; }
    void set_icon_size(int size);

protected:
    bool event(QEvent *event) override;

private:
    const TAppSettings &settings_;
    int icon_size_ = 0;
};
