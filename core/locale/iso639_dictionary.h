#pragma once

#include "core/locale/language_table.h"

#include <deque>

// Finds languages: those of the table, and others that were added.
class TIso639Dictionary {
public:
    // By a code of two or three letters, or else by the English name, in any case. Null when unknown.
    const tiso639_codes *lang_code(QStringView language) const;

    bool add_code(const tiso639_codes &code); // hides older ones of the same name; it needs a code or a name
    bool update_code(const tiso639_codes &code); // only where the language is known

    // The added languages as rows for the table; with `strict_iso` only those with a code of two letters.
    QString gen_static_table(bool strict_iso) const;

private:
    std::deque<tiso639_codes> added_; // newest first
};

// The languages of the table and of every locale.
const TIso639Dictionary &get_iso639_dictionary();
