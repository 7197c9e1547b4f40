#include "core/text/addresses.h"
#include "radar/clipboard/clipboard_capture.h"
#include "tests/print.h"

#include <QClipboard>
#include <QGuiApplication>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

const QString a = u"https://a.example/1"_s;
const QString b = u"https://b.example/2"_s;

class ClipboardCapture : public testing::Test {
protected:
    static void copy(const QString &text) { QGuiApplication::clipboard()->setText(text); }

    QList<QStringList> reported_;
    TClipboardCapture capture_{&extract_urls, [this](const QStringList &found) { reported_ += found; }};
};

} // namespace

TEST_F(ClipboardCapture, ReportsWhatIsCopiedEachTime)
{
    capture_.set_enabled(true);
    for (const QString &text : {a, a, u"no address"_s, b, a + u' ' + b})
        copy(text);
    EXPECT_EQ(reported_, (QList<QStringList>{{a}, {a}, {b}, {a, b}}));
}

TEST_F(ClipboardCapture, WhatTheDesktopBringsBackWasNotCopiedAgain)
{
    capture_.set_enabled(true);
    copy(a);
    QGuiApplication::clipboard()->clear(); // the program that it came from has ended
    copy(a);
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

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}
