#include "core/text/addresses.h"
#include "radar/clipboard/clipboard_capture.h"
#include "tests/core/wait_for.h"
#include "tests/files.h"
#include "tests/print.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>
#include <QTemporaryDir>
#include <QThread>
#include <QUrl>

#include <gtest/gtest.h>

#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

const QString a = u"https://a.example/1"_s;
const QString b = u"https://b.example/2"_s;
constexpr char heard_on_x11[] = "https://x11.example";

class ClipboardCapture : public testing::Test {
protected:
    static void copy(const QString &text) { QGuiApplication::clipboard()->setText(text); }
    static void let_a_moment_pass() { QThread::sleep(1); }

    QList<QStringList> reported_;
    TClipboardCapture capture_{&extract_urls, [this](const QStringList &found) { reported_ += found; }};
};

} // namespace

TEST_F(ClipboardCapture, ReportsWhatIsCopiedEachTime)
{
    capture_.set_enabled(true);
    for (const QString &text : {a, a, u"no address"_s, b, a + u' ' + b})
        copy(text);
    EXPECT_EQ(reported_, (QList<QStringList>{{a}, {b}, {a, b}})) << "GNOME tells of one copy twice";
    let_a_moment_pass();
    copy(a + u' ' + b);
    EXPECT_EQ(reported_.size(), 4);

    auto *picture = new QMimeData; // as browsers copy one
    picture->setUrls({QUrl(a)});
    QGuiApplication::clipboard()->setMimeData(picture);
    EXPECT_EQ(reported_.size(), 4);
}

TEST_F(ClipboardCapture, WhatTheDesktopBringsBackWasNotCopiedAgain)
{
    capture_.set_enabled(true);
    copy(a);
    let_a_moment_pass();
    QGuiApplication::clipboard()->clear(); // the program that it came from has ended
    copy(a);
    auto *kept_by_gnome = new QMimeData;
    kept_by_gnome->setData(u"text/plain;charset=utf-8"_s, a.toUtf8());
    QGuiApplication::clipboard()->setMimeData(kept_by_gnome);
    EXPECT_EQ(reported_.size(), 1);
    copy(a);
    EXPECT_EQ(reported_.size(), 2);
}

TEST_F(ClipboardCapture, OnlyWhatIsCopiedWhileItIsOnCounts)
{
    copy(a);
    capture_.set_enabled(true);
    EXPECT_EQ(QGuiApplication::clipboard()->text(), QString());
    EXPECT_TRUE(reported_.isEmpty());

    copy(a);
    capture_.set_enabled(false);
    copy(b);
    EXPECT_EQ(reported_, (QList<QStringList>{{a}}));

    capture_.set_enabled(true);
    copy(a);
    EXPECT_EQ(reported_.size(), 2) << "copied again after it was off";
}

TEST_F(ClipboardCapture, HearsWlPasteOrElseWhatX11Tells)
{
    const QTemporaryDir folder;
    const QString program = folder.filePath(u"wl-paste"_s);
    put(program, R"(#!/bin/sh
cd "${0%/*}"
[ "$1" = --list-types ] && exec cat types
shift 3
tell() { echo "$1" >types; printf "$2" | "$3" "$4" "$5"; }
tell text/plain https://old.example "$@"
tell text/plain https://a.example/1 "$@"
tell "text/plain application/x-kde-onlyReplaceEmpty" https://back.example "$@"
tell text/plain 'two lines\nhttps://b.example/2' "$@"
until [ -e end ]; do sleep 0.01; done
)");
    QFile::setPermissions(program, QFile::ReadOwner | QFile::ExeOwner);
    const QByteArray path = qgetenv("PATH");
    qputenv("PATH", QFile::encodeName(folder.path()) + ':' + path);
    qputenv("WAYLAND_DISPLAY", "wayland-test");
    capture_.set_enabled(true);
    qunsetenv("WAYLAND_DISPLAY");
    qputenv("PATH", path);

    EXPECT_TRUE(wait_for([this] { return reported_.size() >= 2; }));
    EXPECT_EQ(reported_, (QList<QStringList>{{a}, {b}}));
    copy(a);
    EXPECT_EQ(reported_.size(), 2) << "Qt may tell of the same copies";

    put(folder.filePath(u"end"_s), {});
    EXPECT_TRUE(wait_for([this] { return reported_.size() > 2; }));
    EXPECT_EQ(reported_.last(), QStringList{QString::fromLatin1(heard_on_x11)});
    EXPECT_TRUE(wait_for([this] {
        copy(a);
        return reported_.size() > 3;
    })) << "where neither runs, Qt tells";
}

int main(int argc, char **argv)
{
    if (argc > 1 && QLatin1StringView(argv[1]) == tell_copies_option) // as Fetchora would
        return int(std::fwrite(heard_on_x11, sizeof heard_on_x11, 1, stdout)) - 1;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}
