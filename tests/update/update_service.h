/*
 * Runs a small update service in Python for the tests and tells it what to answer. The two talk
 * through files in one temporary folder: the tests write the answer, a fault and the files on
 * offer, and read back the searches. The process starts at the first call of fresh() and lasts
 * until the program ends, so a test gets the service through fresh(), which drops what the test
 * before it had set.
 */
#pragma once

#include "core/net/services.h"
#include "tests/files.h"

#include <QDir>
#include <QJsonDocument>
#include <QJsonObject>
#include <QProcess>
#include <QTemporaryDir>

// It can be run, too.
inline void write_file(const QString &path, const QByteArray &content)
{
    QDir().mkpath(QFileInfo(path).path());
    put(path, content);
    QFile::setPermissions(path, QFile::permissions(path) | QFile::ExeOwner);
}

// update_service.py, for as long as a test program runs: making keys takes a while.
class UpdateService {
public:
    static UpdateService &fresh()
    {
        // Files added by earlier tests stay; only the searches, the fault and the answer are set
        // back.
        static UpdateService service;
        QFile::remove(service.path("searches"));
        service.set_fault({});
        service.set_answer("status=no_update");
        return service;
    }

    Services services() const
    {
        Services services;
        services.update = url_;
        services.answer_key = content(path("public.pem"));
        return services;
    }

    void set_answer(const QByteArray &lines) { write_file(path("answer"), lines); }
    void set_fault(const QByteArray &fault) { write_file(path("fault"), fault); }
    void add_file(const QByteArray &name, const QByteArray &content)
    {
        write_file(path("files/" + name), content);
    }

    // Made by GNU tar, which picks the compression by the name.
    void add_archive(const QByteArray &name, const QMap<QByteArray, QByteArray> &files)
    {
        const QTemporaryDir content;
        for (const auto &[file, bytes] : files.asKeyValueRange())
            write_file(content.filePath(QString::fromUtf8(file)), bytes);
        // This makes the folder for the archive, which tar wouldn't do; tar then writes over the
        // empty file.
        add_file(name, {});
        ASSERT_EQ(QProcess::execute(QStringLiteral("tar"),
                                    {QStringLiteral("-caf"), path("files/" + name), QStringLiteral("-C"),
                                     content.path(), QStringLiteral(".")}),
                  0);
    }

    // One of its files as the only component. Later lines take the place of earlier ones.
    void offer(const QByteArray &name, const QByteArray &target, const QByteArray &more_lines = {})
    {
        // The words in braces go into the answer as they stand; no address, hash or size is worked
        // out here.
        set_answer("status=have_update\nupdate_flavor=engine\ndl_count=1\ndownload_link_0={url}/" + name +
                   "\nfile_hash_0={sha1:" + name + "}\nfile_size_0={size:" + name +
                   "}\ntarget_path_0=" + target + '\n' + more_lines);
    }

    QList<QJsonObject> searches() const
    {
        QList<QJsonObject> all;
        // The piece after the last line break is empty, and the test for a brace skips it.
        for (const QByteArray &line : content(path("searches")).split('\n'))
            if (line.startsWith('{'))
                all += QJsonDocument::fromJson(line).object();
        return all;
    }

private:
    UpdateService()
    {
        process_.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        process_.start(QStringLiteral("python3"),
                       {QStringLiteral(STAND_INS "/update_service.py"), folder_.path()});
        // Ends at a whole line, or when the process ends or stays silent for two minutes.
        while (!process_.canReadLine() && process_.waitForReadyRead(120'000)) {
        }
        url_ = QUrl(QString::fromLatin1(process_.readLine().trimmed()));
    }
    ~UpdateService()
    {
        process_.kill();
        // The process has to be gone before folder_, which is destroyed after process_, is
        // deleted.
        process_.waitForFinished();
    }

    QString path(const QByteArray &name) const { return folder_.filePath(QString::fromUtf8(name)); }

    const QTemporaryDir folder_;
    QProcess process_;
    QUrl url_;
};
