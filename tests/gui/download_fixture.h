#pragma once

#include "core/files/file_content.h"
#include "core/settings/fetchora_settings.h"
#include "engine/repository/download_repo.h"
#include "gui/questions/notification_service.h"
#include "tests/core/wait_for.h"
#include "tests/gui/children.h"
#include "tests/print.h"

#include <QApplication>
#include <QDialog>
#include <QPushButton>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

// A repository in a folder of its own, and the windows that ask about its downloads.
class DownloadWindows : public testing::Test {
protected:
    DownloadWindows()
    {
        repo_.surroundings().storage.working_folder = folder_.filePath(u"work"_s);
        repo_.surroundings().storage.target_folder = folder_.filePath(u"target"_s);
    }

    QString write(const QString &name, const QByteArray &content)
    {
        const QString path = folder_.filePath(name);
        QDir().mkpath(QFileInfo(path).path());
        EXPECT_TRUE(TFile::WriteBytes(path, content));
        return path;
    }
    static QByteArray read(const QString &path)
    {
        return TFile::ReadRawByteStringFile(path).value_or("none");
    }

    // Scripts that only tell who they are. The folder has to be the home.
    const QByteArray ydl_answer =
        R"([ -n "$FETCHORA_ANSWER" ] && echo '{"version": "2025.01.01"}' >"$FETCHORA_ANSWER" && exit
)";
    void install_engines()
    {
        const QString folder = u".Fetchora6/engine/"_s;
        for (const QString &script :
             {write(folder + u"yt-dlp"_s, "#!/bin/sh\n" + ydl_answer),
              write(folder + u"ffmpeg"_s, "#!/bin/sh\necho 'ffmpeg version 7.0 x'\n")})
            QFile::setPermissions(script, QFile::ReadOwner | QFile::ExeOwner);
    }

    // It isn't in the repository's list.
    Tvideo_downloader &make_download(const ItemRecord &record)
    {
        return *new Tvideo_downloader(repo_.surroundings(), std::make_shared<ItemRecord>(record), &repo_);
    }

    // The window on the screen, once there is one.
    template <class Window = QDialog>
    static Window *window()
    {
        Window *found = nullptr;
        wait_for([&] {
            for (QWidget *candidate : QApplication::topLevelWidgets())
                if (auto *dialog = dynamic_cast<Window *>(candidate); dialog && dialog->isVisible())
                    found = dialog;
            return found != nullptr;
        });
        return found;
    }
    static void click(const QWidget &window, const QString &caption)
    {
        auto *found = child<QPushButton>(window, [&](const QPushButton &candidate) {
            return candidate.text() == caption || candidate.accessibleName() == caption;
        });
        ASSERT_TRUE(found) << caption.toStdString();
        EXPECT_TRUE(found->isEnabled()) << caption.toStdString();
        found->click();
    }

    static std::optional<QString> encrypt(const QString &text) { return u'#' + text.toUpper(); }
    static std::optional<QString> decrypt(const QString &text)
    {
        return text.startsWith(u'#') ? std::optional(text.sliced(1).toLower()) : std::nullopt;
    }

    const QTemporaryDir folder_;
    Engines engines_;
    TDownloadRepo repo_{engines_, &encrypt, &decrypt};
    TAppSettings settings_{fetchora_settings(), folder_.filePath(u"settings.json"_s), [](int) {}};
    TnotificationService questions_{settings_, [] {}};
};
