#pragma once

#include "core/files/descriptor.h"
#include "engine/commands/ydl_command.h"
#include "engine/model/received_text.h"
#include "engine/model/site_secrets.h"

#include <QJsonObject>

#include <functional>
#include <memory>

class QTemporaryDir;

// A file for a program that we start, which no other user can read. It lies on no disk, so it needs no room
// there, and it is gone with its owner however the program ends.
class PrivateFile {
public:
    static std::shared_ptr<PrivateFile> make(const QByteArray &content = {}); // null where it can't

    QString path() const;
    QByteArray content() const;

private:
    Descriptor file_;
};
using PrivateFiles = QList<std::shared_ptr<const void>>; // whatever has to stay there

struct PrivateRequest {
    YdlRequest ydl = {};
    PrivateFiles files = {}; // keep them until yt-dlp has ended
    QMap<QString, QString> environment = {};
    std::shared_ptr<QTemporaryDir> plugins = {};
};

// Has yt-dlp load all `plugins`, from a folder that nobody else can write into. False where it can't be
// written. What one is to do and to know comes to it by the environment, which may name a private file.
bool add_plugins(PrivateRequest &request, PluginWay way);

// Answers the questions of a plugin, each a line, at the socket that the environment has under this name.
bool answer_plugin(PrivateRequest &request, const QString &name,
                   const std::function<QByteArray(const QByteArray &question)> &answer);

// What an extractor is about to read, for a plugin: its clear address, the server and host as they are
// written there, and the same page "elsewhere". Nothing of an id. The address may stand behind a word of the
// extractor's own, and is empty where others may read another host.
QJsonObject page_in(const QString &text);

// Has yt-dlp read these in place of what the sites would give now. False as above.
bool add_received(PrivateRequest &request, const ReceivedTexts &received);

// Makes a request ready for yt-dlp, which gets no secret for all sites: a plugin asks us what
// is for the one that it turns to. `cookies` is the text of a cookies file, or empty. Nothing where a file
// can't be written.
std::optional<PrivateRequest> private_request(YdlRequest ydl, const QByteArray &cookies,
                                              const SiteSecrets &secrets, const EngineAbilities &abilities);

// Where yt-dlp leaves all cookies that it has at the end. Null where there is no place for them.
std::shared_ptr<PrivateFile> add_cookie_jar(PrivateRequest &request);
