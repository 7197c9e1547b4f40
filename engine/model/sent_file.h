#pragma once

#include <QStringList>

// How ffmpeg and ffprobe open a file that a site has sent. It may be a playlist or the like, which would have
// them read others on the user's disk, so only kinds are opened that hold their media themselves.
QStringList sent_file_options();
QStringList sent_file_input(const QString &path); // the same, and the file
