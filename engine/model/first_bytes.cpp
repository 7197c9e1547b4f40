/*
 * Judges from the first bytes of a file what it is, whether it is complete in itself and how long
 * it plays. The functions work on the same piece of the start but don't call for any order. What
 * lies beyond that piece can't be seen, so a missing mark means "not found here". Short or empty
 * input is allowed: it gives false, or a length of 0.
 */
#include "engine/model/first_bytes.h"

#include <QtEndian>

#include <algorithm>

namespace {

bool is_matroska(const QByteArray &start)
{
    return start.startsWith("\x1A\x45\xDF\xA3");
}

// It has a title, or its first frame tells how many there are. What a station sends has neither.
bool is_whole_mp3(const QByteArray &start)
{
    constexpr qsizetype head_of_tag = 10;
    constexpr qsizetype most_before_count = 64;
    qsizetype frame = 0;
    if (start.startsWith("ID3") && start.size() >= head_of_tag) {
        if (start.contains("TIT2") || start.contains("TT2"))
            return true;
        // The size of the tag has seven bits in each of four bytes, the highest first: 0, 0, 2, 1
        // make 2 * 128 + 1 = 257.
        for (const char byte : start.sliced(6, 4))
            frame = frame << 7 | byte;
        // That size leaves out the head itself, so the first frame begins at 267 in this example.
        frame += head_of_tag;
    }
    for (const char *name : {"Xing", "Info"}) {
        const qsizetype place = start.indexOf(name, frame);
        // Behind the name come four bytes of flags, then the count. The lowest bit of the last
        // flag byte tells that there is a count, and one of zero tells nothing. The size check
        // keeps both reads inside the data.
        if (place >= 0 && place < frame + most_before_count && start.size() >= place + 12)
            return (start[place + 7] & 1) && start.sliced(place + 8, 4) != QByteArray(4, '\0');
    }
    return false;
}

} // namespace

bool is_web_page(const QByteArray &start)
{
    // Blanks in front and capitals make no difference. JSON that begins with an object's first
    // name counts as a page, too.
    const QByteArray text = start.trimmed().toLower();
    return text.startsWith("<!doctype html") || text.startsWith("<html") || text.startsWith("<head") ||
           (text.startsWith('<') && text.contains("<html")) || text.startsWith("{\"");
}

bool is_mp4(const QByteArray &start)
{
    // The name stands behind four bytes of size. qMin keeps the cut within a shorter start, where
    // sliced() may not go beyond the end.
    return start.sliced(qMin(start.size(), 4)).startsWith("ftyp");
}

bool is_photo(const QByteArray &start)
{
    // The blank belongs to the name: WebP files with another first chunk, such as "VP8X", don't
    // count.
    return start.startsWith("\xFF\xD8\xFF") || (start.startsWith("RIFF") && start.mid(8, 8) == "WEBPVP8 ");
}

bool is_of_whole_file(const QByteArray &start)
{
    // This matters for Matroska alone; the other formats are not asked for it.
    const bool has_open_end = start.contains("\x18\x53\x80\x67\x01\xFF\xFF\xFF\xFF\xFF\xFF\xFF");
    return is_mp4(start) || start.startsWith("RIFF") || start.startsWith("fLaC") ||
           (is_matroska(start) && !has_open_end) || is_whole_mp3(start);
}

double told_length(const QByteArray &start)
{
    constexpr double least_of_open_end = 0x7FFF0000; // programs write 2 or 4 GB where they can't know
    // A missing name gives the end of the data, from where number() finds no four bytes and
    // returns 0. So the sums below need no checks of their own.
    const auto place_of = [&](const QByteArray &name) {
        const qsizetype place = start.indexOf(name);
        return place < 0 ? start.size() : place;
    };
    const auto number = [&](qsizetype place) {
        return place + 4 > start.size() ? 0. : qFromLittleEndian<quint32>(start.constData() + place);
    };
    if (start.startsWith("RIFF") && start.mid(8, 4) == "AVI ") {
        const qsizetype head = place_of("avih");
        // Microseconds for each picture: 40,000 and 250 pictures make 0.04 * 250 = 10 seconds.
        return number(head + 8) / 1e6 * number(head + 24); // of a picture, and how many there are
    }
    if (start.startsWith("RIFF") && start.mid(8, 4) == "WAVE") {
        // Bytes per second, so 1,764,000 bytes at 176,400 last 10 seconds. A rate of 0 must not
        // get to the division.
        const double rate = number(place_of("fmt ") + 16);
        const double size = number(place_of("data") + 4); // of the sound alone
        return rate > 0 && size < least_of_open_end ? size / rate : 0;
    }
    const qsizetype asf = place_of("\xA1\xDC\xAB\x8C\x47\xA9\xCF\x11\x8E\xE4"); // its properties
    // The playing time is a 64-bit number in two halves, in units of 100 nanoseconds, and includes
    // the milliseconds of buffering before it: 130,000,000 and 3000 give 13 - 3 = 10 seconds.
    // Where only the buffering is told, the result would be negative and becomes 0.
    return std::max(0., (number(asf + 64) + number(asf + 68) * 0x1p32) / 1e7 - number(asf + 80) / 1e3);
}

bool holds_media(const QByteArray &start)
{
    constexpr qsizetype smallest_recording = 4096;
    const bool has_cluster =
        start.contains("\x1F\x43\xB6\x75"); // that begins with the first picture or sound
    // Matroska can have a long head without any media, so it has to show a cluster. For other
    // content the size alone decides, whatever kind it is.
    return start.size() >= smallest_recording && (has_cluster || !is_matroska(start));
}
