#pragma once

#include "core/settings/app_settings.h"
#include "engine/model/media_information.h"
#include "engine/model/progress_bloc.h"

// What the user can choose for a download, as its row lists it.

struct RowChoice {
    QString value; // as the download takes it
    QString text;
    QString hint = {};
    std::optional<eydl_subtitle_state> state = {}; // of a subtitle that a page has
    QString language = {};                         // its code

    bool is_offered() const { return state != ysubs_unavailable; } // else it is listed, but can't be had
};
using RowChoices = QList<RowChoice>;

class TLocaleItem;
const TLocaleItem *find_language(const QString &code); // as a page writes it

// The formats of a page, the best first, for a download that has `format` now. For an MP3 those are of sound.
RowChoices format_choices(const Tydl_meta_information &page, const QString &format, etarget_container target);
// Which of them a format text means; -1 where there is none.
int chosen_format(const RowChoices &choices, const Tydl_meta_information &page, const QString &format,
                  etarget_container target);

// The titles of a playlist take a resolution instead.
RowChoices resolution_choices(const TAppSettings &settings);
RowChoices container_choices(const TAppSettings &settings);

RowChoices subtitle_choices(const Tydl_meta_information &page, const TProgressBloc &progress,
                            bool with_automatic, bool is_fetching = false);
RowChoices subtitle_choices_of_playlists();
QString subtitle_picker_hint(const RowChoices &choices);
