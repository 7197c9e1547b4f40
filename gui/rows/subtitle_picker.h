#pragma once

#include "gui/language/combo_lang.h"
#include "gui/rows/choices.h"

// The flag of a language as a page names it; a null icon where it names none that is known.
QIcon choice_flag(const RowChoice &choice);

// A subtitle in the language picker, which knows it by all the names that a download does.
TLangItem subtitle_item(const RowChoice &choice);
