#pragma once

#include "gui/log/problem_report.h"
#include "update/report/report_starter.h"

#include <QFrame>
#include <QTimer>

class ElidedLabel;
class QLabel;
class QProgressBar;
class QPushButton;

// Saves a report, hands it to the report tool, and shows how far that has come. It is hidden without one.
class ReportBar : public QFrame {
public:
    // `service` is Services::report, and may be empty.
    ReportBar(QNetworkAccessManager &network, const QUrl &service, const QString &log_file_name);

    void report(const QString &question); // does nothing while another one is under way

protected:
    void changeEvent(QEvent *event) override;

private:
    bool is_under_way() const;
    void start_tool(const SavedReport &report);
    void take_state(EStarterState state);
    void show_state();
    void cancel_or_hide();

    QNetworkAccessManager &network_;
    const QUrl service_;
    const QString log_file_name_;

    QLabel *const status_;
    ElidedLabel *const place_;
    QProgressBar *const progress_;
    QPushButton *const show_files_;
    QPushButton *const cancel_;
    QTimer progress_timer_;

    bool is_saving_ = false;
    bool is_cancelled_ = false;
    QStringList files_;
    TZemRepStarter *starter_ = nullptr; // a child
};
