#pragma once

#include "engine/commands/engine_abilities.h"
#include "engine/model/media_information.h"
#include "engine/model/progress_bloc.h"

// The command line that makes the final file of the working file, whose reading decides.

// Where the conversion puts its result: beside the working file, with the extension of the final one.
QString postprocess_path(const TProgressBloc &progress);

// Whether it has something to show that we can read, and the container of the final file can hold it.
bool can_embed(const TSubtitleFile &subtitle, const TProgressBloc &progress);

// What goes into the final file beside the working file, which must be there.
struct ConversionExtras {
    QList<TSubtitleFile> subtitles = {}; // their files are there, in UTF-8
    QString cover = {};                  // the path of a PNG or JPEG picture
    QString sound = {};                  // a file to take it from, in place of the working file
    MediaReading sound_reading = {};     // of that file
    QString film = {};                   // a delivered file, in place of the working file
    MediaReading film_reading = {};
    QString title = {}; // for players, unless the working file tells one
};

// Of the file that the picture comes from.
const MediaReading &source_reading(const TProgressBloc &progress, const ConversionExtras &extras);

// Why there can't be such a file, in English; mostly empty.
QString conversion_obstacle(const TProgressBloc &progress, const ConversionExtras &extras);
QStringList convert_arguments(const Tydl_meta_information &information, const TProgressBloc &progress,
                              const ConversionExtras &extras, const EngineAbilities &abilities);
