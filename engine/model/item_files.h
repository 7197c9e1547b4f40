#pragma once

#include "engine/model/first_bytes.h"
#include "engine/model/progress_bloc.h"

class QFileInfo;

// What the disk holds of a download. The rest of this room looks at values alone.

// The target folder may lie behind a network or on a disk that sleeps, so only a worker asks it for files.
// What it has said is kept in the record: whether the delivered file is still there.
bool have_final_file(const TProgressBloc &progress);
qint64 final_file_size(const TProgressBloc &progress); // 0 without one
FileMarks marks_of(const QFileInfo &file);             // asks the disk, and so does this:
// What lies in its place. Its content is read only where the marks are new.
DeliveredFile look_at(DeliveredFile file);
// Whether that is the known one, whatever its name is by now. Older versions have noted no sample.
bool is_same_file(const DeliveredFile &known, const DeliveredFile &found);
// For first_bytes.h. Empty where it can't be read.
QByteArray start_of(const QString &path, qint64 size = telling_start);

// The finished or partial file of a stream; empty where there is none.
QString download_file(const TStreamState &stream);
bool has_all_streams(const TProgressBloc &progress); // each to its end
// What the disk has of a stream: its file, or the pieces that are to be joined.
qint64 kept_size(const TStreamState &stream);

// The working file, where a run for the chosen streams has ended well and it is still there; else empty.
QString obtain_temp(const TProgressBloc &progress);
// All that yt-dlp and ffmpeg have made of the media: streams, pieces, the working file, its conversion.
QStringList list_temp_file(const TProgressBloc &progress, bool include_workfile = true);

bool is_available(const TSubtitleFile &subtitle); // its file is there
eydl_subtitle_state subtitle_state(const TSubtitleFile &subtitle);
// Those that are selected, or `all`.
QList<TSubtitleFile> subtitle_list_available(const TProgressBloc &progress, bool all);
qsizetype subtitle_count_available(const TProgressBloc &progress, bool all);
