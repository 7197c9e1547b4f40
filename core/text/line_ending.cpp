#include "core/text/line_ending.h"

#include "core/text/text_encoding.h"

#include <algorithm>
#include <array>

TLineEnding find_ending(QByteArrayView text, int enough)
{
    static constexpr std::array endings = {TLineEnding::Windows_crlf, TLineEnding::Unix_lf,
                                           TLineEnding::Mac_cr};
    std::array<int, endings.size()> counts{};
    for (qsizetype at = 0; at < text.size(); ++at) {
        if (text[at] != '\r' && text[at] != '\n')
            continue;
        const bool pair = text.sliced(at).startsWith("\r\n");
        const std::size_t found = pair ? 0 : text[at] == '\n' ? 1 : 2;
        if (++counts[found] >= enough)
            return endings[found];
        at += pair;
    }
    const auto *most = std::max_element(counts.begin(), counts.end());
    return *most > 0 ? endings[std::size_t(most - counts.begin())] : TLineEnding::Unknown_ending;
}

std::optional<QByteArray> convert_line_ending(const QByteArray &text, TLineEnding wanted,
                                              LineEndingCounts *counts)
{
    // A byte order mark doesn't vouch for what follows it.
    const DetectedEncoding marked = detect_text_encoding(text);
    const TTextEncoding encoding = marked.encoding == TTextEncoding::tf_utf8 && marked.bom_length > 0
                                       ? detect_text_encoding(text.sliced(marked.bom_length)).encoding
                                       : marked.encoding;
    if (encoding == TTextEncoding::tf_binary || encoding == TTextEncoding::tf_utf16be ||
        encoding == TTextEncoding::tf_utf16le)
        return std::nullopt;
    if (wanted == TLineEnding::Unknown_ending)
        wanted = find_ending(text, 3);

    if (counts) {
        const qsizetype pairs = text.count("\r\n");
        const qsizetype cr = text.count('\r') - pairs;
        const qsizetype lf = text.count('\n') - pairs;
        const qsizetype kept = wanted == TLineEnding::Windows_crlf ? pairs
                               : wanted == TLineEnding::Mac_cr     ? cr
                                                                   : lf;
        *counts = {pairs, cr, lf, pairs + cr + lf - kept};
    }

    QByteArray converted = text;
    converted.replace("\r\n", "\n").replace('\r', '\n');
    if (wanted == TLineEnding::Windows_crlf)
        converted.replace("\n", "\r\n");
    if (wanted == TLineEnding::Mac_cr)
        converted.replace('\n', '\r');
    return converted;
}
