#pragma once

#include <QByteArray>
#include <QByteArrayView>

#include <optional>

enum class TLineEnding { Unknown_ending, Windows_crlf, Unix_lf, Mac_cr };

// The ending that is first found `enough` times, else the one found most often.
TLineEnding find_ending(QByteArrayView text, int enough = 1);

struct LineEndingCounts {
    qsizetype nb_crlf = 0;
    qsizetype nb_cr = 0; // alone
    qsizetype nb_lf = 0; // alone
    qsizetype nb_changed = 0;

    bool operator==(const LineEndingCounts &) const = default;
};

// The text with this ending everywhere; Unknown_ending takes the one that the text uses most. Nothing for
// UTF-16 and for what is no text.
std::optional<QByteArray> convert_line_ending(const QByteArray &text, TLineEnding wanted,
                                              LineEndingCounts *counts = nullptr);
