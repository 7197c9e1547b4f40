#pragma once

#include "engine/model/media_information.h"
#include "engine/model/progress_bloc.h"

// Most sites leave it to their page to tell which language a sound is in.

// As files have it: "deu" for a page's "de-AT". Empty where nobody knows it.
QString file_language(const QString &page_language);
QString chosen_language(const Tydl_meta_information &information, const TProgressBloc &progress);
// ffmpeg's options that write it into a file with one sound.
QStringList language_options(const QString &file_language);
