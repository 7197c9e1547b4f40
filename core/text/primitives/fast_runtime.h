#pragma once

#include <QByteArray>
#include <QByteArrayView>
#include <QString>
#include <QStringView>

// Searching, comparing and folding text, as fast as the processor can. Names that end in _a take bytes of any
// code page, those in _w take UTF-16; a unit is one of either. A text is what its view spans: a zero inside
// it is a unit like any other, and null is the empty text. Case means that of the 26 ASCII letters, whatever
// the locale.

// Units before the terminating zero; 0 for null.
qsizetype str_len_a(const char *text);
qsizetype str_len_w(const char16_t *text);

// Characters of a UTF-8 text. Nothing is checked: every byte counts that continues no other.
qsizetype raw_utf8_len(QByteArrayView text);

// 0 for equal texts, else a[i] - b[i] at the first difference, where the end of a text counts as 0. A text
// that goes on after the other's end is never equal to it. str_icomp compares in upper case.
int str_comp_a(QByteArrayView a, QByteArrayView b);
int str_comp_w(QStringView a, QStringView b);
int str_comp_aw(QByteArrayView a, QStringView b);
int str_icomp_a(QByteArrayView a, QByteArrayView b);
int str_icomp_w(QStringView a, QStringView b);
int str_icomp_aw(QByteArrayView a, QStringView b);

// An empty prefix starts every text. str_istarts ignores case.
bool str_starts_a(QByteArrayView text, QByteArrayView prefix);
bool str_starts_w(QStringView text, QStringView prefix);
bool str_istarts_a(QByteArrayView text, QByteArrayView prefix);
bool str_istarts_w(QStringView text, QStringView prefix);

// The position, counted from 1, of the first occurrence that begins at `start` or later. 0 when there is
// none, as for an empty pattern. str_ifind ignores case.
qsizetype str_find_a(QByteArrayView pattern, QByteArrayView text, qsizetype start = 1);
qsizetype str_find_w(QStringView pattern, QStringView text, qsizetype start = 1);
qsizetype str_find_a_in_w(QByteArrayView pattern, QStringView text, qsizetype start = 1);
qsizetype str_find_w_in_a(QStringView pattern, QByteArrayView text, qsizetype start = 1);
qsizetype str_ifind_a(QByteArrayView pattern, QByteArrayView text, qsizetype start = 1);
qsizetype str_ifind_w(QStringView pattern, QStringView text, qsizetype start = 1);

// The index, counted from 0, of the first such unit at `start` or later; -1 when there is none.
qsizetype str_index_of_char_a(char unit, QByteArrayView text, qsizetype start = 0);
qsizetype str_index_of_char_w(char16_t unit, QStringView text, qsizetype start = 0);

// The position, counted from 1, of the last such unit; 0 when there is none.
qsizetype str_last_index_of_char_a(char unit, QByteArrayView text);
qsizetype str_last_index_of_char_w(char16_t unit, QStringView text);

// The index, counted from 0, of the first unit that is in the set; -1 when there is none.
qsizetype str_index_of_any_a(QByteArrayView text, QByteArrayView set);
qsizetype str_index_of_any_w(QStringView text, QStringView set);

// How many units at the front of the text are in the set (span), or are not (cspan).
qsizetype str_span_a(QByteArrayView text, QByteArrayView set);
qsizetype str_span_w(QStringView text, QStringView set);
qsizetype str_cspan_a(QByteArrayView text, QByteArrayView set);
qsizetype str_cspan_w(QStringView text, QStringView set);

// The text in the other case, up to its first zero; what follows that stays as it is.
QByteArray str_upper_a(QByteArray text);
QByteArray str_lower_a(QByteArray text);
QString str_upper_w(QString text);
QString str_lower_w(QString text);

// A number at the front of a text, and the index behind its last digit.
template <class Integer>
struct NumberAtFront {
    Integer value = 0;
    qsizetype end = 0;
};

// Skips blanks, reads a sign and the digits of the base. Base 16 may be marked by 0x or $, and
// base 0 takes its base from the text: 0x or $ for 16, 0 for 8, else 10. What exceeds the type becomes its
// nearest value.
NumberAtFront<qint32> str_to_int_w(QStringView text, int base);
NumberAtFront<qint64> str_to_int64_w(QStringView text, int base);
