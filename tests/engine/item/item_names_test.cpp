/*
 * Checks how an item gets a readable name. suggest_reasonable_name() tidies and shortens a title,
 * name_from_page() finds the words for it and falls back on the address, and title_tag() goes the
 * other way, from a file's name to the fuller words of the page. The tests build their pages in
 * memory and need no files.
 */
#include "engine/item/item_names.h"
#include "tests/print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

TEST(ReasonableName, KeepsTheWordsThatMakeAName)
{
    const auto name = [](const QString &title) { return suggest_reasonable_name(title, 30); };
    EXPECT_EQ(name(u"  A  short\ntitle "_s), u"A short title"_s);
    EXPECT_EQ(name(u"Episode 2: The [long] way"_s), u"Episode 2 The long way"_s);
    EXPECT_EQ(name(u"Lecture 3.1 | Waves?"_s), u"Lecture 3.1 Waves"_s);
    EXPECT_EQ(name(u"I spent $1,000,000."_s), u"I spent $1,000,000"_s);
    EXPECT_EQ(name(u"[Official video] Waves"_s), u"Official video Waves"_s);
    EXPECT_EQ(name(u"\"Big Al\" sings"_s), u"Big Al sings"_s);
    EXPECT_EQ(name(u"[MV] Waves"_s), u"[MV] Waves"_s);
    EXPECT_EQ(name(QString(40, u'x')), QString(30, u'x'));
    EXPECT_EQ(name(u" \t "_s), QString());
    // The first five words fill the 30 characters exactly. The number at the end is added after
    // them, so the result has 32 and the limit is not a strict one.
    EXPECT_EQ(name(u"English for Beginners in Seven Weeks: Season 2"_s),
              u"English for Beginners in Seven 2"_s);
}

TEST(ReasonableName, IsFoundOnPagesWithoutATitle)
{
    Tydl_meta_information page;
    page.webpage_url = u"https://example.com/watch?v=abc&list="_s;
    EXPECT_EQ(name_from_page(page), u"abc"_s);
    page.webpage_url = u"https://example.com/"_s;
    EXPECT_EQ(name_from_page(page), u"Generic Playlist"_s);
}

TEST(ReasonableName, IsThatOfAFileWithoutItsEnding)
{
    // A media ending goes when it closes a name; after a space, as in the fourth row, it is a word
    // and loses just its dot. "v2", "net.au" and "3.1" stay.
    const std::pair<QString, QString> cases[] = {
        {u"Our holiday.mp4"_s, u"Our holiday"_s},
        {u"IMG_0123.MOV"_s, u"IMG_0123"_s},
        {u"Mr. Smith.v2.mkv"_s, u"Mr. Smith.v2"_s},
        {u"From .mov to .mp4"_s, u"From mov to mp4"_s},
        {u"Today on abc.net.au"_s, u"Today on abc.net.au"_s},
        {u"Chapter 3.1"_s, u"Chapter 3.1"_s},
    };
    for (const auto &[title, name] : cases) {
        Tydl_meta_information page;
        page.title = title;
        EXPECT_EQ(name_from_page(page), name);
    }
}

TEST(ReasonableName, IsTaggedInThePagesOwnWords)
{
    Tydl_meta_information page;
    page.title = page.fulltitle = u"Who are you?"_s;
    const QString in_list = u"Folge 7: Who?"_s;
    EXPECT_EQ(title_tag(page, in_list, u"Who are you"_s),
              u"Who are you?"_s); // a file's name can't have the mark
    EXPECT_EQ(title_tag(page, in_list, u"Folge 7 Who"_s), in_list);
    EXPECT_EQ(title_tag(page, in_list, u"Episode 7"_s), u"Episode 7"_s); // the user has named it
    // A track's name goes before the title as long as the file's name still matches the title.
    page.track = u"You"_s;
    EXPECT_EQ(title_tag(page, in_list, u"Who are you"_s), u"You"_s);
}

} // namespace
