/*
 * Turns enumerators and sets of them into text and back. Single names must match whole, apart from
 * case, while text_to_set also takes a part of a name and adds what it finds to the set it is
 * given.
 */
#include "core/types/enum_names.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// One name is the beginning of another that is declared before it, and the jump to 40 leaves
// values such as 7 without a name.
enum class Kind { lk_info_details, lk_info, lk_warning = 40 };
BOOST_DESCRIBE_ENUM(Kind, lk_info_details, lk_info, lk_warning)

TEST(EnumNames, GoBothWays)
{
    EXPECT_EQ(enum_value_to_name(Kind::lk_warning), "lk_warning"_L1);
    EXPECT_EQ(enum_value_to_name(Kind(7)), ""_L1);
    EXPECT_EQ(enum_name_to_value<Kind>(u"LK_Warning"), Kind::lk_warning);
    EXPECT_EQ(enum_name_to_value<Kind>(u"warning"), std::nullopt);
    EXPECT_EQ(enum_name_to_value<bool>(u"true"), true);
}

TEST(SetToText, ListsTheMembersInOrder)
{
    // Members come in the order of their values, whatever order they were given in.
    EXPECT_EQ(set_to_text(EnumSet<Kind>{Kind::lk_warning, Kind::lk_info}), u"[lk_info,lk_warning]"_s);
    EXPECT_EQ(set_to_text(EnumSet<Kind>{}), u"[]"_s);
    EXPECT_EQ(set_to_text(EnumSet<Kind>{}, true), u""_s);
}

TEST(TextToSet, AddsTheNamedMembers)
{
    struct Case {
        QString text;
        bool all_known;
        EnumSet<Kind> added;
    };
    const Case cases[] = {
        {u" [lk_info, lk_warning] "_s, true, {Kind::lk_info, Kind::lk_warning}},
        {u"warn"_s, true, {Kind::lk_warning}},
        {u"lk_info"_s, true, {Kind::lk_info}}, // not the first that contains it
        {u"unheard-of\twarning\n"_s, false, {Kind::lk_warning}},
        {u"[]"_s, true, {}},
    };
    for (const Case &c : cases) {
        // The set starts with a member to show that reading adds and does not replace. An unknown
        // word makes the result false, yet the known words beside it are still added.
        EnumSet<Kind> set{Kind::lk_info_details};
        EXPECT_EQ(text_to_set(set, c.text), c.all_known) << qPrintable(c.text);
        EXPECT_EQ(set, c.added | EnumSet<Kind>{Kind::lk_info_details}) << qPrintable(c.text);
    }
}

} // namespace
