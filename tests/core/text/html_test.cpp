/*
 * Checks HTML decoding and encoding helpers, from single character references up to a whole page
 * turned into text. The decoder has three modes for a reference it cannot read: two return text
 * and one throws. Good input must give the same text in all three, while bad input is compared
 * mode by mode. Later tests cover the building of elements and the counts and flags handed back
 * through pointers.
 */
#include "core/text/html.h"
#include "core/text/html_entities.h"
#include "tests/print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using enum EHTmlEntityErrorHandling;

TEST(HtmlDecode, ReadsReferencesEscapesAndLineBreaks)
{
    const struct {
        QString html;
        QString text;
    } cases[] = {
        {u"a&lt;b&gt;&amp;&#65;&#x42;&#X43;"_s, u"a<b>&ABC"_s},
        {u"&thetasym;&apos;&AElig;&zwnj;"_s, u"\u03D1'\u00C6\u200C"_s},
        {u"&#x1F600;&#128512;"_s, u"😀😀"_s},
        {u"a\r\nb\rc\n\rd"_s, u"a\nb\nc\nd"_s},
        {u"\\u00e9\\x\\ud83d\\uDE00"_s, u"é\\x😀"_s},
        {u"\\u00g9\\u00e"_s, u"\\u00g9\\u00e"_s},
    };
    for (const auto &c : cases) {
        for (const auto mode : {ENTERROR_skip, ENTERROR_ignore, ENTERROR_raise})
            EXPECT_EQ(html_decode(c.html, mode), c.text);
    }
}

TEST(HtmlDecode, WhatCannotBeReadStaysOrRaises)
{
    // The message belongs to the first bad reference, so "&foo;&lt" reports the unknown name. A
    // name one letter longer than "thetasym" counts as unterminated although a semicolon follows.
    // "&#6A;" is the case where skip and ignore differ: skip keeps the 6 read before the bad
    // digit. 55296 is 0xD800, the first surrogate, and 0x110000 lies just past the last code
    // point.
    const struct {
        QString html;
        QString skipped;
        std::string message;
    } cases[] = {
        {u"AT&T rocks"_s, u"AT&T rocks"_s, "unterminated entity. \";\" expected"},
        {u"x&thetasymm;"_s, u"x&thetasymm;"_s, "unterminated entity. \";\" expected"},
        {u"x&foo;&lt"_s, u"x&foo;&lt"_s, "unknown entity"},
        {u"&;"_s, u"&;"_s, "unknown entity"},
        {u"&#xZZ;"_s, u"&#xZZ;"_s, "invalid character in hex entity"},
        {u"&#6A;"_s, u"\u0006"_s, "invalid character in decimal entity"},
        {u"&#x110000;&#0;"_s, u"&#x110000;&#0;"_s, "unreachable codepoint in hex entity"},
        {u"&#55296;"_s, u"&#55296;"_s, "unreachable codepoint in decimal entity"},
    };
    for (const auto &c : cases) {
        EXPECT_EQ(html_decode(c.html, ENTERROR_ignore), c.html);
        EXPECT_EQ(html_decode(c.html, ENTERROR_skip), c.skipped);
        try {
            html_decode(c.html, ENTERROR_raise);
            // Reached when nothing was thrown, which would otherwise pass unnoticed.
            ADD_FAILURE() << c.html.toStdString();
        } catch (const EHtmlException &error) {
            EXPECT_EQ(error.what(), c.message);
        }
    }
}

TEST(HtmlEntity, KnowsItsStandard)
{
    using enum EXHTMLStandard;
    // A name that is not known gives HTML_NONSTANDARD and no error.
    const std::pair<QStringView, EXHTMLStandard> cases[] = {
        {u"apos", XML_1},     {u"amp", HTML_2_0},    {u"yuml", HTML_2_0},
        {u"nbsp", HTML_3_2},  {u"micro", HTML_3_2},  {u"times", HTML_3_2},
        {u"OElig", HTML_4_0}, {u"vellip", HTML_5_0}, {u"foo", HTML_NONSTANDARD},
    };
    for (const auto &[name, standard] : cases)
        EXPECT_EQ(html_entity_standard(name), standard) << name.toString().toStdString();
}

TEST(HtmlDecode, JsonEscapesLeaveTheRestAlone)
{
    EXPECT_EQ(json_unescape_unicode(u"\\u00e9&amp;\\n\\u12"), u"é&amp;\\n\\u12"_s);
}

TEST(HtmlToText, KeepsWhatThePageSays)
{
    // The script contains "<" so that a plain search for tags would trip over it. The links have
    // double, single and no other attributes around the address, and the last one has no text.
    const QString page = u"<head><meta charset=\"utf-8\"><title>Not found</title>\n"
                         "<style>\np { color: red }\n</style><script src=\"a.js\"></script>"
                         "<script>\nif (a < b) alert(1)\n</script></head>"
                         "<a href=\"/p\">Home</a> or <a class=x href='/q' target=_blank>R&amp;D</a><br />"
                         "<a href=\"/r\"></a><br>end "_s;
    // Line breaks of the source stay as they are, while each br becomes the given ending. A link
    // without text leaves its bare address, and the blank at the end is cut off.
    EXPECT_EQ(html_to_text(page, u"\r\n"_s), u"<head>Not found\n</head>Home(/p) or R&D(/q)\r\n/r\r\nend"_s);
    EXPECT_EQ(html_replace_links(u"<a href=/p>Home</a>"_s, false), u"/p"_s);
}

TEST(HtmlElement, ClosesWithItsNameAndQuotesItsAttributes)
{
    // The closing tag takes the first word, so attributes written into the name are not repeated
    // there.
    EXPECT_EQ(html_element(u"span class=big"_s, u"x"_s), u"<span class=big>x</span>"_s);
    EXPECT_EQ(html_element(u"p"_s, u"x"_s, {{u"title"_s, u"a \"b\""_s}, {u"id"_s, u"1"_s}}),
              u"<p title=\"a &quot;b&quot;\" id=\"1\">x</p>"_s);
    // Without a name the content comes back bare.
    EXPECT_EQ(html_element(QString(), u"x"_s), u"x"_s);
    EXPECT_EQ(html_div(u"x"_s), u"<div>x</div>"_s);
    EXPECT_EQ(html_div(u"x"_s, u"a"_s), u"<div id=\"a\">x</div>"_s);
}

TEST(Html, TellsWhatItHasDone)
{
    int count = 0;
    html_replace_links(u"<a href=/a></a> <a href=/b>b</a>"_s, true, &count);
    EXPECT_EQ(count, 2);
    // The count is set anew by each call, going from 2 to 1. The pair of tags counts once, and
    // "br" is not taken for "b".
    html_replace_tag(u"<b>x</b><br>"_s, u"b"_s, true, &count);
    EXPECT_EQ(count, 1);

    for (const auto &[text, is_read] : {std::pair(u"&lt;\\u00e9\\x"_s, true), std::pair(u"x&foo;y"_s, false),
                                        std::pair(u"\\u00"_s, false)}) {
        // Starts as the opposite of what is expected, so a flag that is not written fails the
        // test.
        bool ok = !is_read;
        html_decode(text, EHTmlEntityErrorHandling::ENTERROR_skip, &ok);
        EXPECT_EQ(ok, is_read) << qPrintable(text);
    }
}
