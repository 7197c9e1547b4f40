#pragma once

#include "core/log/log_event.h"
#include "core/settings/app_settings.h"

#include <QDialog>
#include <QPointer>

class Note;
class QNetworkAccessManager;
class QUrl;
class ReportBar;
class Tvideo_downloader;
class TZemLogTreeview;

// Shows the program's log as it grows, or a log file that is dropped on it, and makes reports of problems.
// Closing it only hides it.
class TLogVisForm : public QDialog {
public:
    // `report_service` is Services::report; reports are saved beside `log_file_name`.
    TLogVisForm(const TAppSettings &settings, QNetworkAccessManager &network, const QUrl &report_service,
                const QString &log_file_name, QWidget *parent = nullptr);

    void show_program_log();
    void LoadLogFile(const QString &filename);
    void DoInvokeTechSupport(Tvideo_downloader *download); // which may be null

protected:
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dropEvent(QDropEvent *event) override;

private:
    QLayout *make_tools();
    void display(const LogGroupPtr &log);
    void highlight_error(QWidget &button);
    void report();

    const TAppSettings &settings_;
    TZemLogTreeview *const tree_;
    Note *const file_note_;
    ReportBar *const report_bar_;
    QPointer<Tvideo_downloader> download_; // of the last request for support
    int display_count_ = 0;                // a file that is read too late is not shown
};
