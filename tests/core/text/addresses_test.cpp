#include "core/text/addresses.h"
#include "tests/print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(ExtractUrls, FindsWholeAddressesInRunningText)
{
    const struct {
        QString text;
        QStringList urls;
    } cases[] = {
        {u"Look at https://video.example/watch?v=a_b-c&t=5s, and at http://x.com/b."_s,
         {u"https://video.example/watch?v=a_b-c&t=5s"_s, u"http://x.com/b"_s}},
        {u"https://video.example/@user/video/123"_s, {u"https://video.example/@user/video/123"_s}},
        {u"https://x.com/a%20b/c?next=/d/e#part:2"_s, {u"https://x.com/a%20b/c?next=/d/e#part:2"_s}},
        {u"http://127.0.0.1:8080/clip.mp4"_s, {u"http://127.0.0.1:8080/clip.mp4"_s}},
        {u"(see https://x.com/Go_(game)) [https://x.com/?a[]=1]"_s,
         {u"https://x.com/Go_(game)"_s, u"https://x.com/?a[]=1"_s}},
        {u"<a href='https://x.com/'>"_s, {u"https://x.com/"_s}},
        {u"https://x.com https://x.com"_s, {u"https://x.com"_s}},
        {u"« http://bücher.example/l’été.mp4 » – “https://jo:pw@x.com/a|b^{c}”…"_s,
         {u"http://bücher.example/l’été.mp4"_s, u"https://jo:pw@x.com/a|b^{c}"_s}},
        {u"看https://x.com/a。再看https://x.com/b吧, {https://x.com/हिन्दी}"_s,
         {u"https://x.com/a"_s, u"https://x.com/b"_s, u"https://x.com/हिन्दी"_s}},
        {u"ftp://x.com --exec https:// file:///etc/passwd"_s, {}},
        {u"Https://x.com/A,HTTP://X.com/b;https://x.com/c,d HTTPS://Jo:Pw@x.com"_s,
         {u"https://x.com/A"_s, u"http://x.com/b"_s, u"https://x.com/c,d"_s, u"https://Jo:Pw@x.com"_s}},
    };
    for (const auto &[text, urls] : cases) {
        EXPECT_EQ(extract_urls(text), urls) << text.toStdString();
        EXPECT_EQ(extract_first_url(text), urls.value(0));
    }
}

TEST(ExtractUrls, TakesAnAddressThatStandsAloneAsItIs)
{
    for (const QString &url :
         {u"https://x.com/视频/第1集（完）.mp4"_s, u"https://x.com/?v=a|b"_s, u"http://例え.jp:8080/(a"_s,
          u"http://[::1]:8080/a"_s, u"http://nas/b"_s, u"https://jo:p|w@x.com/a"_s})
        EXPECT_EQ(extract_urls(u"One:\r\n %1 "_s.arg(url)), QStringList{url});
    EXPECT_EQ(extract_urls(u"https://x.com/a,\nhttps://x.com/b,"_s),
              (QStringList{u"https://x.com/a"_s, u"https://x.com/b"_s}));
}

TEST(ExtractUrls, KnowsWhatChatsAndMarkupPutAroundAnAddress)
{
    const QStringList texts = // of Markdown, BBCode, a wiki, mails, a page; of sentences, notes and chats
        (u"[%1](%1)   ![](%1)   [Film [2] at https://x.com/…](%1 'Film'), [a]   "
         "[![](https://x.com/…)](%1)   **%1**   _%1_   see _%1_, now   ~~%1~~   "
         "- `%1`   > %1   [url]%1[/url]   %1[/url]   [URL=%1]a film[/URL]   "
         "[%1 a film]   <%1>   a film<%1>   %1<%1>   <a href=\"%1\">%1</a>   "
         "%1</a>   %1.   %1!   %1)   %1*   %1:   %1?!   %1...   %1…   %1”   "
         "%1[1]   %1.[2][3]   a film: %1[4], and   %1[note 5]   %1¹   %1😂   "
         "%1❤️👍🏽   %1👨‍👩‍👧!   %1\u00A0look   "
         "%1\u3000看   %1。   %1，看   （%1）   "
         "%1）   %1\u200B   \u2068%1\u2069"_s)
            .split("   "_L1);
    for (const QString &text : texts)
        for (const QString &url :
             {u"https://x.com/16"_s, u"https://x.com/Go_(game)"_s, u"https://x.com/?v=a_b-"_s})
            EXPECT_EQ(extract_urls(QString(text).replace("%1"_L1, url)), QStringList{url})
                << text.toStdString();
}

TEST(ExtractUrls, KeepsSignsThatBelongToAnAddress)
{
    for (const QString &url :
         {u"https://x.com/clip[1].mp4"_s, u"https://x.com/1)_Intro.mp4"_s, u"https://x.com/?a[0]=b&c[d]=e"_s,
          u"https://x.com/Film_(2020)_(part_2)"_s, u"https://x.com/a/https://y.com/b"_s,
          u"https://x.com/?to=https://y.com/b"_s, u"https://x.com/a.b,c;d!e'f*g:h"_s})
        for (const QString &text : {u"%1"_s, u"look: %1, and"_s})
            EXPECT_EQ(extract_urls(QString(text).replace("%1"_L1, url)), QStringList{url})
                << text.toStdString();
    EXPECT_EQ(extract_urls(u"https://x.com/a\\_b"_s), QStringList{u"https://x.com/a_b"_s});
    EXPECT_EQ(extract_urls(u"(https://x.com/a)(https://x.com/b)"_s),
              (QStringList{u"https://x.com/a"_s, u"https://x.com/b"_s}));
}

TEST(WrittenUrls, KeepTheEndOfAnAddressThatStandsAlone)
{
    for (const QString &url :
         {u"https://x.com/Yahoo!"_s, u"https://x.com/S.H.E."_s, u"https://x.com/视频/E01：开始.mp4"_s})
        EXPECT_EQ(written_urls(u"One:\r\n %1 \u200B"_s.arg(url)), QStringList{url});
    EXPECT_EQ(written_urls(
                  u"see https://x.com/a!\n[url]https://x.com/b[/url]\nhttps://x.com/c.,https://x.com/d."_s),
              (QStringList{u"https://x.com/a"_s, u"https://x.com/b"_s, u"https://x.com/c"_s,
                           u"https://x.com/d"_s}));
}

TEST(ExtractUrls, AnAddressMayBeVeryLong)
{
    const QString url = u"https://x.com/?"_s + QString(1'000'000, u'a');
    EXPECT_EQ(extract_first_url(url + u" b"_s), url);
}

TEST(TypedUrls, NeedNoScheme)
{
    EXPECT_EQ(
        typed_urls(u" x.com/a\nbücher.example 127.0.0.1:80/b localhost:8080/c http://x.com ytsearch:cats"_s),
        (QStringList{u"https://x.com/a"_s, u"https://bücher.example"_s, u"http://127.0.0.1:80/b"_s,
                     u"http://localhost:8080/c"_s, u"http://x.com"_s, u"ytsearch:cats"_s}));
    EXPECT_EQ(
        typed_urls(u"192.168.0.2/a NAS.local/A nas.home.arpa x.com:8080/a local.x.com x.local.com/a.local"_s),
        (QStringList{u"http://192.168.0.2/a"_s, u"http://nas.local/A"_s, u"http://nas.home.arpa"_s,
                     u"http://x.com:8080/a"_s, u"https://local.x.com"_s, u"https://x.local.com/a.local"_s}))
        << "only what is public has https for certain";
}

TEST(TypedUrls, OfASentenceAreItsAddresses)
{
    const std::pair<QString, QStringList> cases[] = {
        {u"look at this: http://x.com/a."_s, {u"http://x.com/a"_s}},
        {u"Version 2.5 (https://x.com/a)\nand Link:https://x.com/b"_s,
         {u"https://x.com/a"_s, u"https://x.com/b"_s}},
        {u"look at x.com/a, please"_s, {u"https://x.com/a"_s}},
        {u"funny\ncats "_s, {}},
        {u"note: cats"_s, {}},
        {u"cats"_s, {}},
        {u":ytsubs"_s, {u":ytsubs"_s}},
        {u"ytsearch:cats and dogs"_s, {u"ytsearch:cats and dogs"_s}},
        {u"https://x.com/Yahoo!"_s, {u"https://x.com/Yahoo!"_s}},
    };
    for (const auto &[text, urls] : cases)
        EXPECT_EQ(typed_urls(text), urls) << text.toStdString();
}

TEST(ExtractEmails, FindsEach)
{
    EXPECT_EQ(extract_emails(u"a.b+c@mail.example.com; nobody@nowhere, d@e.org"_s),
              (QStringList{u"a.b+c@mail.example.com"_s, u"d@e.org"_s}));
}

TEST(StripUrlQuery, CutsAtTheFirstQuestionMarkBehindSomething)
{
    EXPECT_EQ(strip_url_query(u"https://x.com/a?b?c"_s), u"https://x.com/a"_s);
    EXPECT_EQ(strip_url_query(u"https://x.com/a"_s), u"https://x.com/a"_s);
    EXPECT_EQ(strip_url_query(u"?a"_s), u"?a"_s);
}

TEST(AddressKey, IsOneForAllWaysToWriteAnAddress)
{
    for (const auto &written :
         {u"https://x.com:443/a?b#c"_s, u"HTTPS://X.com/a?b"_s, u"https://x.com/a?b&_HLS_msn=4"_s})
        EXPECT_EQ(address_key(written), u"https://x.com/a?b"_s);
    EXPECT_NE(address_key(u"https://x.com/a?b=1"_s), address_key(u"https://x.com/a?b=2"_s));
    EXPECT_EQ(address_key(u"http://["_s), u"http://["_s);
}

TEST(AddressMark, TellsTheSignatureApartFromTheRest)
{
    const quint64 mark = address_mark(u"https://x.com/a?b=1&until=1798335551"_s);
    EXPECT_EQ(mark, address_mark(u"https://x.com:443/a?b=1&until=1798335551"_s));
    const quint64 signed_anew = address_mark(u"https://x.com/a?b=1&until=1798339999"_s);
    EXPECT_NE(mark, signed_anew);
    EXPECT_TRUE(differ_in_signature(mark, signed_anew));
    EXPECT_FALSE(differ_in_signature(mark, address_mark(u"https://x.com/a?b=2&until=1798335551"_s)));
    EXPECT_FALSE(differ_in_signature(mark, address_mark(u"https://x.com/b?b=1&until=1798335551"_s)));
}

TEST(WithoutLogin, LeavesAllButNameAndPassword)
{
    EXPECT_EQ(without_login(u"see https://jo:p@ss@x.com/a@b, ftp://t@y.org"_s),
              u"see https://x.com/a@b, ftp://y.org"_s);
    EXPECT_EQ(without_login(u"https://x.com?to=a@b.org"_s), u"https://x.com?to=a@b.org"_s);
}
