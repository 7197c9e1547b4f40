#pragma once

#include "core/locale/language_table.h"

#include <deque>

// Finds languages: those of the table, and others that were added.
class TIso639Dictionary {
public:
    // By a code of two or three letters, or else by the English name, in any case; an added one also by a
    // `win_id` of two or three digits. Null when unknown.
    const tiso639_codes *lang_code(QStringView language) const;
    QString lang_iso(QStringView language, bool three_letters) const; // empty when unknown
    // -1 when unknown.
    int oem_codepage(QStringView language) const { return number(language, &tiso639_codes::oem_cp); }
    int win_codepage(QStringView language) const { return number(language, &tiso639_codes::win_cp); }
    int mac_codepage(QStringView language) const { return number(language, &tiso639_codes::mac_cp); }

    // Hides older ones of the same name. It needs a code, a name or a `win_id`.
    bool add_code(const tiso639_codes &code);
    bool update_code(const tiso639_codes &code); // only where the language is known

    // The added languages as the source text of a table, oldest first; with `strict_iso` only those with a
    // code of two letters.
    QString gen_static_table(bool strict_iso) const;

private:
    int number(QStringView language, int tiso639_codes::*field) const;

    std::deque<tiso639_codes> added_; // newest first
};

// The languages of the table and of every locale.
const TIso639Dictionary &get_iso639_dictionary();
