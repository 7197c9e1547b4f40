#pragma once

#include "core/settings/fetchora_settings.h"
#include "engine/model/speed_meter.h"
#include "gui/main/new_downloads.h"
#include "gui/main/side_bar.h"
#include "gui/main/status_line.h"
#include "gui/main/window_shape.h"
#include "gui/rows/download_list.h"

class AddressField;
class Modes;
class QBoxLayout;
class QLabel;
class QStackedWidget;
class QToolButton;

// What follows from the main window, outside it.
struct MainWindowActions {
    std::function<void()> open_settings;
    std::function<void()> add_in_detail;
    std::function<void()> closed;
};

class MainWindow : public QWidget {
public:
    MainWindow(TAppSettings &settings, const Services &services, TDownloadRepo &repo,
               TnotificationService &questions, const RowHost &rows, const MainWindowActions &actions);

    void post_init_start(); // once it is on the screen: goes into the mode that the settings ask for

    SideBar &side_bar() { return *side_bar_; }
    Modes &modes() { return *modes_; }
    StatusLine &status() { return *status_; }
    NewDownloads &downloads() { return downloads_; }

protected:
    bool event(QEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragLeaveEvent(QDragLeaveEvent *event) override;
    void dropEvent(QDropEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;

private:
    QBoxLayout *make_heading();
    QBoxLayout *make_foot();
    QToolButton *make_sort_button();

    void show_folder();
    void ask_purge();
    bool add_addresses(const QString &text); // false where there is none
    bool add_typed(const QString &text);
    void show_mode(EGUIDownloadModeState mode);
    void set_compact(bool compact);
    void place_focus();
    void toggle_maximised();
    void show_work();
    void show_what_can_be_removed();
    void offer_drop(bool is_offered);

    TAppSettings &settings_;
    TDownloadRepo &repo_;
    TnotificationService &questions_;
    const MainWindowActions actions_;

    SideBar *const side_bar_;
    StatusLine *const status_;
    DownloadList *const list_;
    QWidget *const ring_; // around the list
    NewDownloads downloads_;
    AddressField *const address_;
    QLabel *const explanation_;   // of a mode that needs no address field
    QStackedWidget *const input_; // shows one of the two, and is as high for either
    Modes *const modes_;
    QTimer refresh_;
    QWidget *const shade_; // over everything while another window waits for an answer

    WindowShape shape_;
    QHash<const Tvideo_downloader *, SpeedMeter> speeds_; // of those that are being downloaded

    QWidgetList hidden_when_compact_;
    QWidget *small_logo_;
    QToolButton *maximise_;
    QToolButton *sweep_;
    QToolButton *clear_;
    QBoxLayout *content_;
    QBoxLayout *heading_;
    QBoxLayout *entry_;
};
