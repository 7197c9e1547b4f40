#pragma once

#include <QList>
#include <QString>

struct tiso639_codes {
    QString iso639_2; // three letters
    QString iso639_1; // two letters, where the language has them
    QString eng_name;
    int win_id = 0; // Windows' identifier of its main locale
    // Code pages for the console, for windows and of the Mac; 1, 0 and 2 when it has none of 8 bits.
    int oem_cp = 1;
    int win_cp = 0;
    int mac_cp = 2;
    // Thousands of people who speak it as their first and as a later language; 0 when not counted.
    int L1 = 0;
    int L2 = 0;

    bool operator==(const tiso639_codes &) const = default;
};

const QList<tiso639_codes> &iso639_conversion_table();

// A code page of 8 bits, as a system describes it.
struct TCodePageInfo {
    quint32 CodePage = 0;
    quint32 MaxCharSize = 1;
    QByteArray DefaultChar = {};
    QByteArray LeadByte = {};
    QChar UnicodeDefaultChar = {};
    QString CodePageFullName = {}; // "1252  (ANSI - Latin I)"

    QString CodePageNameOnly() const; // "ANSI - Latin I"
};
