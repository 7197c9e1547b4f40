/*
 * Checks how original texts get from source code into the table of originals. scan_source finds
 * the literals with their places and comments, and add_source_original turns each into an item or
 * a further reference to one. Items are then saved as JSON and loaded again. The last test
 * compares the table that lies beside the built program with the one inside it.
 */
#include "core/localisation/own_originals.h"
#include "core/types/enum_names.h"
#include "tests/core/localisation/software.h"
#include "tests/print.h"

#include <QCoreApplication>
#include <QFile>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

TEST(SourceScan, FindsTheTextsOfCallsAndNothingElse)
{
    // The quote character, the digit separator and the call inside a string would each derail a
    // scanner that merely looks for quotes. Adjacent literals are joined, both branches of a
    // condition count, and later arguments such as u"role" don't. A literal inside another call,
    // such as the key of table.value, is left out too.
    const QList<TCapturedEntity> found = scan_source(R"code(
        // translate(u"in a comment"_s)
        const char quote = '"'; const int many = 1'000; const char *code = "translate(u\"in a text\"_s)";
        label(translate(u"One"_s), u"role"_s);
        translate_fmt(
            u"Two %s, \"split\"\n"
            "over lines"_s, {translate(is_on ? u"on"_s : u"off"_s), u"an argument"_s});
        translate(table.value(u"a key"_s));
        { translatable(u"Caf\u00e9 …"), translatable(uR"x(<a href="b">)</a>)x") }
        log_.AddLog(kind(1, 2), u"Logged %d"_s, u"an argument"_s);
    )code");
    QStringList texts;
    for (const TCapturedEntity &text : found)
        texts += text.content;
    EXPECT_EQ(texts, (QStringList{u"One"_s, u"Two %s, \"split\"\nover lines"_s, u"on"_s, u"off"_s,
                                  u"Café …"_s, u"<a href=\"b\">)</a>"_s, u"Logged %d"_s}));
    EXPECT_EQ(found.value(1).line, 6);
}

TEST(Originals, ShowWhatKindOfTextTheyAre)
{
    // A line break at the end doesn't make a text multiline, and a text with markup is html even
    // if it has several lines.
    const std::pair<QString, QString> cases[] = {
        {u"Close\n"_s, u""_s},
        {u"%.1f of it"_s, u"tf_var_printf"_s},
        {u"in %HOME% or $dir"_s, u"tf_var_environment,tf_var_dollar"_s},
        {u"two\nlines"_s, u"tf_multiline"_s},
        {u"<b>two</b>\nlines"_s, u"tf_html"_s},
        {u"see https://www.example.org"_s, u"tf_sensitive"_s},
    };
    for (const auto &[text, flags] : cases)
        EXPECT_EQ(set_to_text(AnalyseFlags(text), true), flags) << text.toStdString();
}

TEST(Originals, FollowTheCommentsBesideThem)
{
    TNakedOriginalProvider originals;
    // Gives the message for a refused text and an empty string for an accepted one.
    const auto add = [&](const QByteArray &code) {
        return originals.add_source_original(scan_source(code).first(), u"gui/a.cpp"_s, 1)
            .value_or(QString());
    };
    EXPECT_EQ(add(R"(translate(/* flags: Important, -html */ /* id = "verb" */ u"<Open>"_s))"), QString());
    // The same text again, without comments, becomes a second reference to the first item.
    EXPECT_EQ(add("\n\ntranslate(u\"<Open>\"_s)"), QString());
    // The id already belongs to "<Open>". Column 28 is the S of "Shut", the first character after
    // the opening quote.
    EXPECT_EQ(add(R"(translate(/* id: verb */ u"Shut"_s))"),
              u"Conflicting ID \"verb\" in gui/a.cpp (1:28)"_s);
    EXPECT_TRUE(add(R"(translate(/* flags: loud */ u"Shut"_s))").startsWith(u"Translation Flag \"loud\""_s));

    // The two refused texts have left nothing behind.
    ASSERT_EQ(originals.original_count(), 1);
    const auto item = TOriginalItem::CreateFromJSON(originals.ByID(u"verb"_s)->build_json(true));
    EXPECT_TRUE(item->custom_id());
    EXPECT_TRUE(item->flags.contains(ETranslationFlag::tf_important));
    ASSERT_EQ(item->references.size(), 2);
    EXPECT_EQ(item->references[0].infos.first(), u"flags: Important, -html"_s);
    EXPECT_EQ(item->references[1].key(), u"a.cpp (3,13)"_s);
}

TEST(SourceScan, FindsEveryLineOfALogEvent)
{
    QStringList texts;
    // A log event takes its text in the constructor or in calls chained to it. Arguments are not
    // texts to translate, and a copied event has no literal.
    for (const TCapturedEntity &text : scan_source(R"(TLogEvent event(LK_INFO, u"One %s"_s, u"no"_s);
        event.AddLogText(u"Two"_s).AddLogTextArray(u"Three"_s, list); TLogEvent other(copy);)"))
        texts += text.content;
    EXPECT_EQ(texts, (QStringList{u"One %s"_s, u"Two"_s, u"Three"_s}));
}

TEST(Originals, ThoseUsedNowhereCanBeCleared)
{
    TNakedOriginalProvider originals;
    for (const TCapturedEntity &text : scan_source(R"(translate("A"); translate("B"); translate("C");)"))
        originals.add_source_original(text, u"a.cpp"_s, 1);
    for (const QString &text : {u"A"_s, u"B"_s}) {
        // A copy, because removing the reference changes the list it comes from.
        const TOriginalReference use = originals.ByString(text)->references.first();
        EXPECT_TRUE(originals.TryRemoveReference(use));
        EXPECT_FALSE(originals.TryRemoveReference(use));
    }
    // The first call counts, the second also removes: A is gone after it, and C alone is saved.
    EXPECT_EQ(originals.count_orphan(false), 2);
    EXPECT_EQ(originals.count_orphan(true), 2);
    EXPECT_FALSE(originals.ByString(u"A"_s));

    TNakedOriginalProvider loaded;
    EXPECT_EQ(loaded.load_originals_json(originals.save_originals_json()), 1);
    EXPECT_EQ(loaded.ByString(u"C"_s)->references.size(), 1);
}

TEST(Originals, ACorruptTableChangesNothing)
{
    TNakedOriginalProvider originals = *software_with({u"Close"_s}).originals;
    // The first entry is good, but the number after it spoils the whole table, so not even the
    // good one is taken over.
    EXPECT_FALSE(originals.load_originals_json(json_of(R"({"originals": [{"text": ["A"]}, 7]})")));
    EXPECT_FALSE(originals.load_originals_json(json_of(R"({"originals": [{"flags": "tf_loud"}]})")));
    EXPECT_FALSE(originals.load_originals(u"/dev/null"_s));
    EXPECT_TRUE(originals.ByString(u"Close"_s));
}

TEST(Originals, TheBuildPutsTheSameTextsBesideTheProgramAndIntoIt)
{
    QFile file(QCoreApplication::applicationDirPath() + u"/Fetchora 6_originals.json"_s);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray bytes = file.readAll();
    // Other characters are escaped in the file. The byte is taken as unsigned, since a signed char
    // above 127 would be negative and pass the comparison.
    EXPECT_TRUE(std::ranges::all_of(bytes, [](uchar byte) { return byte < 128; }));

    TNakedOriginalProvider beside;
    ASSERT_TRUE(beside.load_originals(file.fileName()));
    EXPECT_GT(beside.reference_count(), beside.original_count()); // some texts are used twice
    const auto inside = load_own_originals();
    EXPECT_EQ(inside->original_count(), beside.original_count());
    // Text and id of an item from the file have to lead to the same item in the program's own
    // table.
    for (const TOriginalItem &item : beside.original_items()) {
        EXPECT_FALSE(item.references.isEmpty());
        EXPECT_EQ(inside->ByString(item.as_string()), inside->ByID(item.id));
    }
    // printf Close | md5sum
    EXPECT_EQ(inside->ByString(u"Close"_s)->id, u"d3d2e617335f08df83599665eef8a418"_s);
}

} // namespace
