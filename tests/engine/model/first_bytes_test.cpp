/*
 * Checks what can be told from the first bytes of a file: whether it is a web page, an mp4 or a
 * photo, whether it belongs to a file with an end, and how long it plays.
 */
#include "engine/model/first_bytes.h"

#include <gtest/gtest.h>

namespace {

TEST(FirstBytes, TellWhatAFileIs)
{
    // The last byte, 0x01, starts a segment size of eight bytes, and the cases add the other
    // seven. Ending in 1 and 2 they give 258, a real size; all 0xFF means unknown, as in a live
    // stream.
    const QByteArray matroska("\x1A\x45\xDF\xA3....\x18\x53\x80\x67\x01", 13);
    const QByteArray tag("ID3\3\0\0\0\0\0\x0A", 10); // 10 bytes long
    // Four bytes of header and 32 of side information, after which a stereo MPEG-1 frame has its
    // Xing or Info mark. With the count flag set, 0x100 frames follow; with no flags, the length
    // stays open.
    const QByteArray frame("\xFF\xFB\x90\x64" + QByteArray(32, '\0'));
    const struct {
        const char *name;
        QByteArray start;
        bool is_page;
        bool is_mp4;
        bool is_whole; // and no stream that never ends
    } cases[] = {
        {"nothing", "", false, false, false},
        {"less than a name", "\0\0", false, false, false},
        {"a page", "\r\n <!DOCTYPE HTML><title>Log in", true, false, false},
        {"a page of XML", "<?xml version='1.0'?>\n<html xmlns=", true, false, false},
        {"a refusal for programs", R"({"error": "login"})", true, false, false},
        {"a manifest", "<?xml version='1.0'?><MPD type='static'>", false, false, false},
        {"a film",
         QByteArray("\0\0\0\x20"
                    "ftypisom",
                    12),
         false, true, true},
        {"a film in Matroska", matroska + QByteArray("\0\0\0\0\0\1\2", 7), false, false, true},
        {"a live one", matroska + QByteArray(7, '\xFF'), false, false, false},
        {"sound without loss", "fLaC", false, false, true},
        {"a song with a title", tag + "TIT2\0\0\0\1", false, false, true},
        {"a song that counts its frames",
         tag + QByteArray(10, '\0') + frame + "Xing" + QByteArray("\0\0\0\1\0\0\1\0", 8), false, false, true},
        {"a station", frame + "Info" + QByteArray(8, '\0'), false, false, false},
    };
    for (const auto &test : cases) {
        EXPECT_EQ(is_web_page(test.start), test.is_page) << test.name;
        EXPECT_EQ(is_mp4(test.start), test.is_mp4) << test.name;
        EXPECT_EQ(is_of_whole_file(test.start), test.is_whole) << test.name;
    }
}

TEST(FirstBytes, TellHowLongTheWholeFileIs)
{
    // Copies the bytes as they lie in memory. RIFF is little endian, so this needs a machine that
    // is, too.
    const auto number = [](quint32 value) {
        return QByteArray(reinterpret_cast<const char *>(&value), sizeof value);
    };
    // Mono with 16 bits at 44100 Hz takes 88200 bytes a second, so 882000 bytes last 10 seconds.
    const auto wav = [&](quint32 size) {
        return "RIFF" + number(0x7FFFFF00) + "WAVEfmt " + number(16) + number(0x10001) + number(44100) +
               number(88200) + number(0x100002) + "data" + number(size);
    };
    // 40000 microseconds for each of 250 frames make 10 seconds.
    const QByteArray avi = "RIFF" + number(9) + "AVI LIST" + number(9) + "hdrlavih" + number(56) +
                           number(40'000) + QByteArray(12, '\0') + number(250);
    EXPECT_EQ(told_length(wav(882'000)), 10);
    EXPECT_EQ(told_length(wav(0xFFFFFFFF)), 0) << "written before it had ended";
    EXPECT_EQ(told_length(avi), 10);
    // The wav is cut before its byte rate and the avi before its frame count. Both must give 0
    // rather than read past the end.
    for (const QByteArray &other : {QByteArray(), wav(882'000).first(20), avi.first(40), QByteArray("ID3\3")})
        EXPECT_EQ(told_length(other), 0) << other.toHex().data();
}

// In WebP, "VP8 " with a space is the lossy kind and counts as a photo; the lossless VP8L and the
// extended VP8X don't.
TEST(FirstBytes, TellAPhotoFromADrawing)
{
    EXPECT_TRUE(is_photo("\xFF\xD8\xFF\xE1"));
    EXPECT_TRUE(is_photo("RIFF\1\1\1\1WEBPVP8 "));
    for (const char *other : {"", "RIFF", "\x89PNG", "RIFF\1\1\1\1WEBPVP8L", "RIFF\1\1\1\1WEBPVP8X"})
        EXPECT_FALSE(is_photo(other)) << other;
}

} // namespace
