#pragma once

#include "engine/item/item_context.h"

// What a choice makes of a download's record: its streams, its subtitles, the name and place of its file.
// Whether the choice is allowed now, and what follows from it, is the download's own business.

// Chooses among the formats of a page that has arrived, perhaps in place of an earlier one. True where nobody
// had chosen, so that the preset holds.
bool choose_format_of_page(ItemContext &context, const Tydl_meta_information *earlier);

// Perhaps with a number, as another row or file may have the same title; and perhaps as a file can be called.
bool is_named_after(const QString &name, const QString &title);

// For a page that shows another film now. If there is half of the earlier one, the next run recognises that.
void forget_film(TProgressBloc &progress, const QString &name_from_page);

// For a format that the page names in vain: another of the same quality. Empty where there is none.
QString twin_of_missing_format(const ItemRecord &record);
void take_twin_of_missing_format(ItemContext &context);

// Chooses the same quality out of a film that was delivered. False where there is none.
bool take_delivered_twin(ItemContext &context);

void choose_subtitles(ItemContext &context);           // those of the wanted languages
void include_automatic_captions(ItemContext &context); // where the settings want them
QString fetched_languages(const TProgressBloc &progress);

QString time_of_recording(const QString &name); // " 2026-05-01 20:15" of "News 2026-05-01 20:15(1)"
// A recording has the time of its beginning in its name, unless the user gave the row a name for its first.
void name_recording(ItemRecord &record, const QDateTime &now);
void return_to_made_file(TProgressBloc &progress); // where what is chosen is there under another name
void choose_last_file(TProgressBloc &progress);    // as it was made, in place of what was chosen since
