#pragma once

#include "engine/item/item_record.h"

// What is still to be done for a download. Whether it is "done" follows from this alone, and so do its row,
// "Resume all", a playlist and the sweep.
enum class Left : quint8 {
    nothing,
    away,       // its file has gone, or its drive: only the user knows whether it is to come once more
    other_file, // to be made of a film that has arrived
    film        // to be fetched, or a recording to be delivered
};
Left what_is_left(const ItemRecord &record);
Left what_is_left(const QList<Left> &chosen_titles); // of a playlist

// Writes down in a download's WorkFiles what has become true, and answers from there.

// Whether the page shows another film than before. A title on its list's page was found there by what it is.
bool is_of_other_film(const ItemRecord &record, const Tydl_meta_information &page);
// Whether it does, while the film of the row has come: then that stays, and the page is of no use. Only who
// wants the film fetched once more gets what is there now.
bool keeps_film(const ItemRecord &record, const Tydl_meta_information &page);

// The chosen subtitles that the final file can hold, fetched or not.
QList<TSubtitleFile> subtitles_to_embed(const TProgressBloc &progress);
// Whether a video can't hold some that are chosen: TTML, or any in a container like avi.
bool has_unfit_subtitles(const TProgressBloc &progress);
bool needs_conversion(const TProgressBloc &progress);
// The result of a conversion with the present choices; empty where there is none.
QString converted_file(const TProgressBloc &progress);
// What is to become the final file; empty while it has still to be made.
QString file_to_deliver(const TProgressBloc &progress);
// Whether it was made as it is chosen now.
bool is_as_chosen(const DeliveredFile &file, const TProgressBloc &progress);
// Delivered films of which the chosen file can be made, so that nothing is fetched. Only a look tells whether
// they are still what they were. None where it is made, or the user wants it from the site.
QList<DeliveredFile> films_at_hand(const ItemRecord &record);
// One that has ended and is not delivered.
bool holds_recording(const TProgressBloc &progress);
// The sound that belongs to a cut recording and is not in its working file; mostly empty.
QString sound_apart(const TProgressBloc &progress);

// Deletes the media in the working folder and forgets them. False where there were none.
bool discard_work_files(TProgressBloc &progress);

// A run begins. It goes on with what an unfinished one for the same streams has left, and with nothing else.
// False where there is nothing.
bool note_download_begun(TProgressBloc &progress);
// Whether this file of a recording holds more than its head.
bool is_recorded(const QString &path);
// The path in the working folder of a file that an outside program has named; empty where it isn't the
// download's own, or not there.
QString own_file(const TProgressBloc &progress, const QString &named);
// The run has ended well and made this file, which gets a safe and fitting extension. False without the file.
bool note_download(TProgressBloc &progress, const QString &path, const MediaReading &reading);
// A recording has not ended well. False where it has left nothing worth keeping.
bool note_cut_recording(TProgressBloc &progress);
// All that decides what a conversion makes, for WorkFiles::conversion.
QString conversion_choices(const TProgressBloc &progress);

// The name follows the path, unless that stays as it was.
void choose_final_path(TProgressBloc &progress, const QString &path);
// final_fqpath is the download's own, as it was found there.
void note_final_file(TProgressBloc &progress, const DeliveredFile &found = {});
void note_delivery(TProgressBloc &progress, const DeliveredFile &arrived);
QString path_with_name(const QString &path, const QString &name); // in the same folder, of the same kind
// A delivered file has another name now.
void note_renaming(TProgressBloc &progress, const QString &old_path, const QString &path);
// After an end of the program during the move: it has either arrived or left no trace.
void settle_move(TProgressBloc &progress, const QString &item_id);
