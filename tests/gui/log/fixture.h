#pragma once

#include "gui/log/log_view.h"
#include "gui/log/log_window.h"
#include "tests/core/files/fixture.h"
#include "tests/gui/download_fixture.h"

#include <QDesktopServices>
#include <QLabel>

// Takes the place of the desktop, and notes what it is asked to open.
class Desktop : public QObject {
    Q_OBJECT

public:
    // The method is called by its name, which is why it is invokable. The handler has to be unset
    // before this object goes.
    Desktop() { QDesktopServices::setUrlHandler(u"file"_s, this, "open"); }
    ~Desktop() override { QDesktopServices::unsetUrlHandler(u"file"_s); }

    Q_INVOKABLE void open(const QUrl &url) { opened += url.toLocalFile(); }
    QStringList opened;
};

// The log window, with an empty program log and a home of its own.
class LogWindowTest : public DownloadWindows {
protected:
    LogWindowTest()
    {
        // With no session bus at this address, the window can't reach the real desktop that way.
        qputenv("DBUS_SESSION_BUS_ADDRESS", "disabled:");
        program_log().clear();
    }

    void open(const QUrl &report_service = {})
    {
        // A second call replaces the window, and the old tree goes with it, so tree_ is looked up
        // again.
        window_.emplace(settings_, repo_.surroundings().network, report_service, log_name_);
        window_->show_program_log();
        tree_ = window_->findChild<TZemLogTreeview *>();
    }

    bool says(const QString &text) const
    {
        return wait_for([&] {
            return child<QLabel>(*window_, [&](const QLabel &label) {
                return label.isVisible() && label.text().contains(text);
            });
        });
    }

    const QString log_name_ = folder_.filePath(u"logs/Test.20260102.030405.678.log"_s);
    // Members are initialised in this order, so this copy of the environment is taken before home_
    // is set up.
    const QProcessEnvironment real_environment_ = QProcessEnvironment::systemEnvironment();
    const Home home_{folder_.path()};
    Desktop desktop_;
    std::optional<TLogVisForm> window_;
    TZemLogTreeview *tree_ = nullptr;
};
