#pragma once

#include "core/settings/app_settings.h"

#include <QRect>

class QWidget;

// How large the main window is: as the user made it, as the screen, or a small bar; and how it goes away.
class WindowShape : public QObject {
public:
    WindowShape(QWidget &window, const TAppSettings &settings);

    void toggle_maximised();
    bool is_compact() const { return is_compact_; }
    void set_compact(bool compact);

    // For a window that is being closed. False when it has to fade first: it is then closed once more.
    bool fade_out();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    bool is_animated() const;
    QRect on_screen(const QRect &place) const;
    void limit_size();

    QWidget &window_;
    const TAppSettings &settings_;
    bool is_compact_ = false;
    QSize full_size_;      // while it is compact
    QRect before_growing_; // the window manager only knows where the window had grown to
    bool is_moving_ = false;
    bool has_faded_ = false;
};
