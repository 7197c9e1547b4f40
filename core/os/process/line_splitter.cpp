/*
 * Puts output that arrives in arbitrary pieces together into whole lines. Between calls rest_
 * holds the unfinished line, and last_ the line end that stood at the very end of a piece, so that
 * a pair cut in two is still seen as one. After the final piece, take_rest hands out what is left.
 */
#include "core/os/process/line_splitter.h"

#include <algorithm>
#include <utility>

namespace {

bool ends_line(char character)
{
    return character == '\n' || character == '\r';
}

} // namespace

QByteArrayList LineSplitter::add(QByteArrayView piece)
{
    QByteArrayList lines;
    const char *from = piece.begin();
    const char *const end = piece.end();
    // A pair that was cut in two is one line end, and its line is already handed out.
    if (from != end && last_ && ends_line(*from) && *from != last_)
        ++from;
    // An empty piece leaves last_ alone, as the other half of a pair may still come.
    if (!piece.isEmpty())
        last_ = 0;

    for (;;) {
        const char *stop = std::find_if(from, end, ends_line);
        if (stop == end)
            break;
        const char *next = stop + 1;
        // After "a\r" the next piece may begin with the "\n" that belongs to it. Two equal
        // characters, as in "a\n\n", are two line ends, and the second line is blank.
        if (next == end)
            last_ = *stop;
        else if (ends_line(*next) && *next != *stop)
            ++next;
        rest_.append(from, next - from);
        lines.append(std::exchange(rest_, {}));
        from = next;
    }
    rest_.append(from, end - from);
    return lines;
}

QByteArray LineSplitter::take_rest()
{
    last_ = 0;
    return std::exchange(rest_, {});
}
