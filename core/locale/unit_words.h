#pragma once

#include <QList>
#include <QString>

enum class EDurationType { dt_sec, dt_min, dt_hour, dt_day, dt_month, dt_year };
enum class EComputerSizeType { cst_unit, cst_kilo, cst_mega, cst_giga, cst_tera, cst_peta };

// How a language writes durations and sizes: a text for each unit, in the order above, with blanks between.
struct TLocaleDataStrings {
    QStringView language;
    QStringView durations_short;
    QStringView durations_one;
    QStringView durations_many;
    QStringView size_bits;
    QStringView size_bytes;
    QStringView per_second; // follows a size to make a speed
    QStringView gap;        // between a number and what is short

    static QString word(QStringView words, int unit) { return words.split(u' ').at(unit).toString(); }
};

// The words of "fr", "zh" or "zh_Hant"; the English ones where a language has none.
const TLocaleDataStrings &unit_words(QStringView language);
