#include "radar/desktop/system_proxy.h"
#include "tests/print.h"
#include "tests/radar/desktop/scratch_desktop.h"

using namespace Qt::StringLiterals;

namespace {

using SystemProxy = ScratchDesktop;

const TListenSlot ours{u"127.0.0.1"_s, 8120};
constexpr char record[] = ".Fetchora6/proxy/system_proxy.json";
constexpr char login_entry[] = ".config/autostart/fetchora-proxy.desktop";

TEST_F(SystemProxy, TheUsersOwnComesBackAlsoAfterTwoSwitches)
{
    EXPECT_FALSE(has_own_system_proxy(ours));
    set_company_proxy();
    const QByteArray before = gnome_setting();

    ASSERT_TRUE(switch_system_proxy(ours));
    ASSERT_TRUE(switch_system_proxy({ours.addr, 8121}));
    EXPECT_EQ(shell("for key in host port; do gsettings get org.gnome.system.proxy.https $key; done"),
              "'127.0.0.1'\n8121");
    EXPECT_TRUE(has_own_system_proxy(ours));
    EXPECT_FALSE(QFile::exists(path(".config/kioslaverc")));
    EXPECT_TRUE(read(login_entry).contains("tarnel\" -restore\n")); // for after a power cut

    EXPECT_TRUE(restore_system_proxy());
    EXPECT_EQ(gnome_setting(), before);
    EXPECT_FALSE(QFile::exists(path(record)));
    EXPECT_FALSE(QFile::exists(path(login_entry)));
    EXPECT_TRUE(restore_system_proxy());
    EXPECT_EQ(gnome_setting(), before);
}

TEST_F(SystemProxy, OnKdeBothStoresChangeAndOtherLinesStay)
{
    qputenv("XDG_CURRENT_DESKTOP", "KDE");
    const QByteArray before = "ProxyType=7\n\n[Proxy Settings]\nNoProxyFor=a,b\nProxyType=2\n"
                              "httpProxy=http://old 1\n\n[Other]\nhttpsProxy=x\n";
    write(".config/kioslaverc", before);

    ASSERT_TRUE(switch_system_proxy(ours));
    EXPECT_EQ(read(".config/kioslaverc"),
              "ProxyType=7\n\n[Proxy Settings]\nhttpsProxy=http://127.0.0.1 8120\nNoProxyFor=a,b\n"
              "ProxyType=1\nhttpProxy=http://127.0.0.1 8120\n\n[Other]\nhttpsProxy=x\n");
    EXPECT_EQ(gnome_mode(), "'manual'");

    qputenv("XDG_CURRENT_DESKTOP", "GNOME"); // the next session, after a crash
    EXPECT_TRUE(reset_stale_system_proxy(ours));
    EXPECT_EQ(read(".config/kioslaverc"), before);
    EXPECT_EQ(gnome_mode(), "'none'");
}

TEST_F(SystemProxy, WhatTheUserEntersMeanwhileStays)
{
    ASSERT_TRUE(switch_system_proxy(ours));
    set_company_proxy();
    EXPECT_TRUE(restore_system_proxy());
    EXPECT_EQ(gnome_mode(), "'manual'");
    EXPECT_TRUE(gnome_setting().contains("proxy.example"));
    EXPECT_FALSE(gnome_setting().contains("'127.0.0.1'"));
}

TEST_F(SystemProxy, OursIsSwitchedOffWhereTheRecordIsLost)
{
    for (const bool at_start : {true, false}) {
        ASSERT_TRUE(switch_system_proxy(ours));
        write(record, "damaged");
        EXPECT_FALSE(has_own_system_proxy(ours));
        EXPECT_TRUE(at_start ? reset_stale_system_proxy(ours)
                             : switch_system_proxy(ours) && restore_system_proxy());
        EXPECT_EQ(gnome_mode(), "'none'");
    }
    set_company_proxy();
    EXPECT_FALSE(reset_stale_system_proxy(ours));
    EXPECT_EQ(gnome_mode(), "'manual'");
}

TEST_F(SystemProxy, NothingChangesWithoutARecordAndAWriteWithoutEffectFails)
{
    const QByteArray before = gnome_setting();
    QDir().mkpath(path(record));
    EXPECT_FALSE(switch_system_proxy(ours));
    EXPECT_EQ(gnome_setting(), before);
    QDir().rmdir(path(record));

    qputenv("GSETTINGS_BACKEND", "memory");
    EXPECT_FALSE(switch_system_proxy(ours));
    EXPECT_FALSE(QFile::exists(path(record)));
}

TEST_F(SystemProxy, ARestoreThatFailsIsTriedAgain)
{
    ASSERT_TRUE(switch_system_proxy(ours));
    const QByteArray search_path = qgetenv("PATH");
    qputenv("PATH", "/nowhere");
    EXPECT_FALSE(restore_system_proxy());
    qputenv("PATH", search_path);
    EXPECT_TRUE(restore_system_proxy());
    EXPECT_EQ(gnome_mode(), "'none'");
}

TEST_F(SystemProxy, ChromiumFollowsOnSomeDesktopsOnly)
{
    for (const auto &[desktop, follows] :
         {std::pair{"ubuntu:GNOME", true}, {"KDE", true}, {"XFCE", false}, {"", false}}) {
        qputenv("XDG_CURRENT_DESKTOP", desktop);
        EXPECT_EQ(browsers_following().chromium, follows) << desktop;
    }
}

} // namespace
