#pragma once

#include <QByteArray>
#include <QByteArrayList>
#include <QByteArrayView>

#include <limits>
#include <optional>
#include <utility>

// What HTTP heads, certificate names and the output of tools need beyond QByteArray. Texts are compared
// whole, zeros included. Ignoring case means that of the 26 ASCII letters, a blank is any byte up to 0x20,
// and the empty text is found nowhere.
namespace TRawByteStringHelper {

bool StartsWith(QByteArrayView text, QByteArrayView prefix, Qt::CaseSensitivity = Qt::CaseSensitive);
bool EndWith(QByteArrayView text, QByteArrayView suffix, Qt::CaseSensitivity = Qt::CaseSensitive);
bool Contains(QByteArrayView text, QByteArrayView part, Qt::CaseSensitivity = Qt::CaseSensitive);
bool Same(QByteArrayView a, QByteArrayView b, Qt::CaseSensitivity = Qt::CaseSensitive);

// Indexes count from 0; -1 when there is none.
qsizetype IndexOf(QByteArrayView text, QByteArrayView part, qsizetype from = 0,
                  Qt::CaseSensitivity = Qt::CaseSensitive);
qsizetype IndexOfAny(QByteArrayView text, QByteArrayView set, qsizetype from = 0);

// The index of the first item that is the same.
std::optional<qsizetype> AnyOf(QByteArrayView text, const QByteArrayList &list,
                               Qt::CaseSensitivity = Qt::CaseSensitive);
// That of the last one. The empty text is never found.
std::optional<qsizetype> FindInArray(QByteArrayView text, const QByteArrayList &list,
                                     Qt::CaseSensitivity = Qt::CaseSensitive);

char getansichar(QByteArrayView text, qsizetype index); // 0 outside the text

QByteArray Trim(QByteArrayView text);
QByteArray TrimLeft(QByteArrayView text, char unwanted);
QByteArray EnsureEndWith(const QByteArray &text, char last);

// Every letter of the system's encoding, not only those of ASCII.
QByteArray tolower(QByteArrayView text);
QByteArray toupper(QByteArrayView text);

// The first `size` bytes; below 0, all but the last -size bytes.
QByteArray Cut(QByteArrayView text, qsizetype size);

// From the first `mark` on, or up to it, with the cut moved by `offset` bytes: up to the mark with offset -1,
// behind it with 1. The whole text where there is no mark.
QByteArray SubString(QByteArrayView text, char mark, bool right, qsizetype offset);

// What stands between the first opening quote and the next closing one.
QByteArray Extract(QByteArrayView text, char start_quote, char end_quote);

enum ESplitOpt { include_empty = 1, include_split_chars = 2, trim_result = 4 };
Q_DECLARE_FLAGS(ESplitOpts, ESplitOpt)
Q_DECLARE_OPERATORS_FOR_FLAGS(ESplitOpts)

// Cuts at each byte of `separators`, `max_split` times at most. What follows the last cut is always the last
// piece, even where trimming leaves nothing of it; a separator at the very end opens no further piece.
QByteArrayList Split(QByteArrayView text, QByteArrayView separators, ESplitOpts options = {},
                     qsizetype max_split = std::numeric_limits<qsizetype>::max());

// What stands before the index, and what follows once `skip_chars` bytes are skipped.
std::pair<QByteArray, QByteArray> Separate(QByteArrayView text, qsizetype index, qsizetype skip_chars,
                                           bool do_trimming);

struct NameValue {
    QByteArray name;
    QByteArray value; // the whole text where there is no separator
    bool found;
};
NameValue GetNameValue(QByteArrayView text, QByteArrayView separator, bool do_trimming);

// The number at the front of the text, as parse_int_ansi reads it, and the nearest value where it is too
// large. `hex` needs no "$" or "0x".
qint32 ToInt(QByteArrayView text);
qint64 ToInt64(QByteArrayView text, bool hex = false);

// Nothing when the number is too large, or when something else than a blank follows it. No text is a 0.
std::optional<qint32> TryInt(QByteArrayView text);
std::optional<qint64> TryInt64(QByteArrayView text, bool hex = false);

} // namespace TRawByteStringHelper

// The difference of the first bytes that differ, else that of the lengths. Without case, it is that of
// capitals.
int compare_ansi(QByteArrayView a, QByteArrayView b);
int compare_ansi_nocase(QByteArrayView a, QByteArrayView b);

// All digits, and at least `width` bytes.
QByteArray int_to_hex_ansi(quint64 value, int width = 0, bool lower_case = false,
                           bool pad_with_spaces = false);
