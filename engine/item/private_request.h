#pragma once

#include "engine/commands/ydl_command.h"

#include <QTemporaryFile>

#include <memory>

// Files that nobody else can read, and that go with their last owner.
using PrivateFiles = QList<std::shared_ptr<QTemporaryFile>>;

struct PrivateRequest {
    YdlRequest ydl = {};
    PrivateFiles files = {}; // keep them until yt-dlp has ended
};

// Makes a request ready for yt-dlp: its credential comes as stored, and its secrets go into private files.
// `cookies` is the text of a cookies file, or empty. Nothing where a file can't be written.
std::optional<PrivateRequest> private_request(YdlRequest ydl, const QByteArray &cookies,
                                              const TextCipher &decrypt, const EngineAbilities &abilities);
