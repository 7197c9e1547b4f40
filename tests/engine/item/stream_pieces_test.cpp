/*
 * Checks what forget_joined_pieces leaves in a working folder before a new run. Joined files of
 * the item go where they would hide what is missing, while pieces with the long numbers stay and
 * plain ones like Frag1 go.
 */
#include "core/files/file_content.h"
#include "engine/item/stream_pieces.h"
#include "tests/print.h"

#include <QDir>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

TEST(StreamPieces, ANewRunHasOnlyThosePiecesThatCanBeRecognised)
{
    const QString piece = u"id.f1.mp4.part-Frag105783164972015637"_s;
    const QString half = u"id.f1.mp4.part-Frag170021563705783164.part"_s;
    struct Case {
        QStringList before;
        bool has_all_streams;
        QStringList after;
    };
    // Without a piece of its own to join, id.mp4.part stays, and so do the files of another item.
    // Even with has_all_streams, a half piece means that the joined file goes.
    const Case cases[] = {
        {{u"id.f1.mp4"_s, piece}, false, {piece}},
        {{u"id.f1.mp4.part"_s, u"id.f1.mp4.ytdl"_s, piece, half}, false, {piece, half}},
        {{u"id.f1.mp4"_s, u"id.f2.m4a"_s, piece}, true, {u"id.f1.mp4"_s, piece, u"id.f2.m4a"_s}},
        {{u"id.f1.mp4"_s, piece, half}, true, {piece, half}}, // which may be a web page
        {{u"id.mp4.part-Frag1"_s, u"id.mp4.part-Frag2.part"_s, u"id.mp4.part"_s}, false, {}},
        {{u"id.mp4.part"_s, u"id.info"_s, u"other.mp4.part-Frag1"_s},
         false,
         {u"id.info"_s, u"id.mp4.part"_s, u"other.mp4.part-Frag1"_s}},
    };
    for (const auto &[before, has_all_streams, after] : cases) {
        const QTemporaryDir folder;
        for (const QString &name : before)
            ASSERT_TRUE(TFile::WriteBytes(folder.filePath(name), "x"));
        EXPECT_TRUE(forget_joined_pieces(folder.path(), u"id"_s, has_all_streams));
        // entryList sorts by name, so the expected names must be in that order.
        EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), after) << qPrintable(before.join(u' '));
    }
}

} // namespace
