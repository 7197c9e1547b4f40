#pragma once

#include "engine/model/progress_bloc.h"

// What the disk holds of a download. The rest of this room looks at values alone.

// The finished or partial file of a stream; empty where there is none.
QString download_file(const TStreamState &stream);

// Whether the final file is there. It may have another extension that suits the container: final_fqpath then
// takes it over.
bool have_final_file(TProgressBloc &progress);
qint64 final_file_size(const TProgressBloc &progress);

// The working file as yt-dlp left it; empty where there is none. Merging may change its extension, which
// workfile_path then takes over.
QString obtain_temp(TProgressBloc &progress);
// The files to delete when a download is given up.
QStringList list_temp_file(const TProgressBloc &progress, bool include_workfile);

// A subtitle can be had from its address or from its file. `now` is a Unix time.
bool is_available(const TSubtitleFile &subtitle, qint64 now);
eydl_subtitle_state subtitle_state(const TSubtitleFile &subtitle, qint64 now);
// Those that are selected, or `all`.
QList<TSubtitleFile> subtitle_list_available(const TProgressBloc &progress, bool all, qint64 now);
