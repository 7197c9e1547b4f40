#pragma once

#include "engine/commands/engine_abilities.h"
#include "engine/commands/stream_source.h"
#include "engine/model/media_information.h"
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

// Where the conversion puts its result: beside the working file, with the extension of the final one.
QString postprocess_path(const TProgressBloc &progress);

// Whether ffmpeg can read it, and the container of the final file can hold it.
bool can_embed(const TSubtitleFile &subtitle, const TProgressBloc &progress);

// What goes into the final file beside the working file, which must be there.
struct ConversionExtras {
    QList<TSubtitleFile> subtitles = {}; // their files are there
    QString cover = {};                  // the path of a PNG picture
    QString sound = {};                  // a file to take it from, in place of the working file
};

QStringList convert_arguments(const Tydl_meta_information &information, const TProgressBloc &progress,
                              const ConversionExtras &extras, const EngineAbilities &abilities);
