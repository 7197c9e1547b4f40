#pragma once

#include "tests/core/wait_for.h"
#include "tests/print.h"
#include "tests/update/fake_host.h"
#include "tests/update/update_service.h"
#include "update/bundle/online_bundle.h"

#include <gmock/gmock.h>

using enum EOnlineBundleStatus;
using enum EUpdateCheckFlavor;

class Bundle : public testing::Test {
protected:
    Bundle() { start_anew(); }

    // As at the program's next start.
    void start_anew(std::chrono::milliseconds patience = std::chrono::seconds(60))
    {
        bundle.emplace(service.services(), host, patience);
        ObjectLog(QStringLiteral("auto_update")).clear();
        statuses.clear();
        QObject::connect(&*bundle, &TOnlineBundle::status_changed,
                         [this](EOnlineBundleStatus status) { statuses += status; });
    }

    EOnlineBundleStatus outcome()
    {
        EXPECT_TRUE(wait_for(
            [&] { return bundle->Status() != obs_checking_update && !is_installing(bundle->Status()); },
            std::chrono::minutes(2)));
        return bundle->Status();
    }
    EOnlineBundleStatus check(EUpdateCheckFlavor flavor = updatecheck_software)
    {
        EXPECT_TRUE(bundle->reset());
        bundle->start_check_update_avail(flavor);
        return outcome();
    }
    void begin_update()
    {
        EXPECT_EQ(check(), obs_update_available) << log();
        EXPECT_TRUE(bundle->start_update());
    }
    EOnlineBundleStatus update()
    {
        begin_update();
        return outcome();
    }

    std::string log() const { return bundle->log_generate_report(false).toStdString(); }
    QString home(const char *name) const { return host.home.filePath(QString::fromUtf8(name)); }

    UpdateService &service = UpdateService::fresh();
    FakeHost host;
    std::optional<TOnlineBundle> bundle;
    QList<EOnlineBundleStatus> statuses;
};
