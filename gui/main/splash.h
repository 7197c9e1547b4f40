#pragma once

#include <QFrame>
#include <QTimer>

#include <functional>

class QProgressBar;
class QPushButton;
class TCSSLookupHtLabel;
class Tvideo_downloader;

// The first window: it tells what the start is at, until the main window takes its place. Closing it ends the
// program.
class TSplashForm : public QFrame {
public:
    explicit TSplashForm(bool is_animated); // shows itself on the screen that has the pointer

    // Both take HTML. An empty text leaves the line as it is.
    void update_current_step(const QString &html);
    void update_status_caption(const QString &html);
    void show_progress(int position, int maximum);
    void offer_cancel(const std::function<void()> &cancel); // a button for it, until an empty one is given

    // Shows the window in its own place, ready for use while the one still fades into the other.
    void give_way_to(QWidget &window);

private:
    const bool fades_;
    QTimer fade_in_;
    TCSSLookupHtLabel *const step_;
    TCSSLookupHtLabel *const status_;
    QProgressBar *const progress_;
    QPushButton *const cancel_;
};

// The status line for a download of the last run that comes back.
QString loading_caption(const Tvideo_downloader &item);
