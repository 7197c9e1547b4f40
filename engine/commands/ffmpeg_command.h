#pragma once

#include "engine/commands/stream_source.h"
#include "engine/model/progress_bloc.h"

// Command lines for ffmpeg, without the program itself.

// Records these into the working file until it is interrupted. Their addresses are plain HTTP.
QStringList record_arguments(const QList<StreamSource> &inputs, const TProgressBloc &progress);
// The same for streams that have an end, into copy_path().
QStringList copy_arguments(const QList<StreamSource> &inputs, const TProgressBloc &progress);
// Beside the working file: half a copy in its place would pass with yt-dlp for a finished download.
QString copy_path(const TProgressBloc &progress);
// Joins the pieces of a subtitle.
QStringList subtitle_arguments(const StreamSource &input, const QString &target);
