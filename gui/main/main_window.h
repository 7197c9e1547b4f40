#pragma once

#include "core/settings/fetchora_settings.h"
#include "gui/main/new_downloads.h"
#include "gui/main/side_bar.h"
#include "gui/main/status_line.h"
#include "gui/rows/download_list.h"

class AddressField;
class Modes;
class QBoxLayout;
class QToolButton;

// The windows that open from here; main makes them.
struct MainWindowActions {
    std::function<void()> open_settings;
    std::function<void()> add_in_detail;
};

class MainWindow : public QWidget {
public:
    MainWindow(TAppSettings &settings, const Services &services, TDownloadRepo &repo,
               TnotificationService &questions, const RowHost &rows, const MainWindowActions &actions);

    void post_init_start(); // once it is on the screen: goes into the mode that the settings ask for

    SideBar &side_bar() { return *side_bar_; }
    StatusLine &status() { return *status_; }
    NewDownloads &downloads() { return downloads_; }

protected:
    bool event(QEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dropEvent(QDropEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;

private:
    QBoxLayout *make_heading();
    QWidget *make_foot();
    QToolButton *make_sort_button();

    void ask_purge();
    void add_addresses(const QString &text);
    void show_mode(EGUIDownloadModeState mode);
    void set_compact(bool compact);
    void toggle_maximised();
    void show_work();

    TAppSettings &settings_;
    TDownloadRepo &repo_;
    TnotificationService &questions_;
    const MainWindowActions actions_;

    SideBar *const side_bar_;
    StatusLine *const status_;
    DownloadList *const list_;
    NewDownloads downloads_;
    AddressField *const address_;
    Modes *const modes_;
    QTimer refresh_;
    QWidget *const shade_; // over everything while another window waits for an answer

    bool is_compact_ = false;
    QSize full_size_;
    QWidgetList hidden_when_compact_;
    QBoxLayout *heading_;
    QBoxLayout *entry_;
};
