#include "core/log/secrets.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

// The command lines, requests and messages are those of yt-dlp and ffmpeg, with secrets of our own.
TEST(WithoutSecrets, HidesWhatIsLoggedOfOutsidePrograms)
{
    const struct {
        QString text;
        QString clean;
    } cases[] = {
        {u"[debug] Command-line config: ['--username', 'PRIVATE', '--password', 'sesame', '-2', '424242', "
         "'--add-header', 'Authorization: Bearer tok.en', '--add-header', 'Cookie:a=b; c=d', '-o', 'x']"_s,
         u"[debug] Command-line config: ['--username', 'PRIVATE', '--password', ********, '-2', ********, "
         "'--add-header', 'Authorization:********', '--add-header', 'Cookie:********', '-o', 'x']"_s},
        {u"[debug] Proxy map: {'http': 'http://user:p4ss@127.0.0.1:1', 'no': 'localhost'}"_s,
         u"[debug] Proxy map: {'http': 'http://********@127.0.0.1:1', 'no': 'localhost'}"_s},
        {u"send: b'GET /a.mp4?token=abc HTTP/1.1\\r\\nHost: a.b\\r\\nAuthorization:  Bearer tok.en\\r\\n"
         "Cookie: a=b; c=d\\r\\nConnection: close\\r\\n\\r\\n'"_s,
         u"send: b'GET /a.mp4?token=******** HTTP/1.1\\r\\nHost: a.b\\r\\nAuthorization:********\\r\\n"
         "Cookie:********\\r\\nConnection: close\\r\\n\\r\\n'"_s},
        {u"ffmpeg -y -headers 'Accept: */*\nAuthorization:  Bearer tok.en\nCookie: a=b\n' -i 'http://a.b/c' x"_s,
         u"ffmpeg -y -headers 'Accept: */*\nAuthorization:********\nCookie:********\n' -i 'http://a.b/c' x"_s},
        {u"ffmpeg -cookies 'a=b; path=/' -decryption_key 0a1b -i https://a.b/c.m3u8 -c copy x.mp4"_s,
         u"ffmpeg -cookies ******** -decryption_key ******** -i https://a.b/c.m3u8 -c copy x.mp4"_s},
        {u"yt-dlp --password \"open \\\" sesame\" --video-password=x -p y -P home --cookies c.txt -- u"_s,
         u"yt-dlp --password ******** --video-password=******** -p ******** -P home --cookies c.txt -- u"_s},
        {u"yt-dlp\n--password\nopen sesame\n--quiet"_s, u"yt-dlp\n--password\n********\n--quiet"_s},
        {u"--extractor-args youtube:po_token=web.gvs+XYZ;player_client=web"_s,
         u"--extractor-args youtube:po_token=********;player_client=web"_s},
        {u"header: Set-Cookie: SID=abc; Path=/; Secure"_s, u"header: Set-Cookie:********"_s},
        {uR"({"http_headers": {"Cookie": "a=\"b\"; c=d", "Accept": "x"}})"_s,
         uR"({"http_headers": {"Cookie": ********, "Accept": "x"}})"_s},
        {u"https://r1.a.b/videoplayback?expire=1&sig=AOq0&lsig=AG3&keepalive=yes"_s,
         u"https://r1.a.b/videoplayback?expire=1&sig=********&lsig=********&keepalive=********"_s},
        {u"https://a.b/hls/expire/1/sig/AOq0/playlist/index.m3u8?hdnts=exp=1~acl=/*~hmac=0a1b"_s,
         u"https://a.b/hls/expire/1/sig/********/playlist/index.m3u8?hdnts=********"_s},
        {u"https://a.b/login?next=https%3A%2F%2Fc.d%3Fauth_token%3Dabc%26v%3D1"_s,
         u"https://a.b/login?next=********"_s},
        {u"HTTP_PROXY=user:p@ss@proxy.lan:3128"_s, u"HTTP_PROXY=********@proxy.lan:3128"_s},
        {u".a.b\tTRUE\t/\tFALSE\t1700000000\tSID\tabc"_s,
         u".a.b\tTRUE\t/\tFALSE\t1700000000\tSID\t********"_s},
        {u"Password = hunter2"_s, u"Password = ********"_s},
        {u"token=exp=1~acl=/*|a,b~data=c;d"_s, u"token=********;d"_s},
        {u"https://a.b/?v=1&amp;film=2&t=3 {\"url\": \"https://a.b/c?x=d\\u0026code=e\"}"_s,
         u"https://a.b/?v=1&amp;film=********&t=3 {\"url\": \"https://a.b/c?x=********\"}"_s},
        {u"https://a.b/c#code=d"_s, u"https://a.b/c#code=********"_s},
        {u"https://a.b/c.m3u8?t=uT0Wq4hXbCkRZr3m9pLs2A&start=1:02"_s,
         u"https://a.b/c.m3u8?t=********&start=1:02"_s},
        {u"GET /a.mp4?eyJhbGciOiJIUzI1NiJ9.e30 HTTP/1.1"_s, u"GET /a.mp4?******** HTTP/1.1"_s},
    };
    for (const auto &[text, clean] : cases)
        EXPECT_EQ(without_secrets(text).toStdString(), clean.toStdString());
}

// Whatever a site calls them.
TEST(WithoutSecrets, HidesTheSecretsOfAddresses)
{
    for (const QString &name : {u"pw"_s, u"PHPSESSID"_s, u"session"_s, u"authkey"_s, u"otp"_s, u"code"_s,
                                u"Policy"_s, u"Key-Pair-Id"_s, u"st"_s, u"e"_s, u"user[pass]"_s,
                                u"X-Amz-Credential"_s, u"u%5Bp%5D"_s, u"verify"_s}) {
        const QString address = u"https://a.b/c?v=1&%1=%2&t=1"_s;
        EXPECT_EQ(without_secrets(address.arg(name, u"d~e|f,g"_s)), address.arg(name, u"********"_s));
    }
}

TEST(WithoutKnownSecrets, ShowsThePageThatAnAddressIsOf)
{
    EXPECT_EQ(without_known_secrets(u"https://a.b/c?film=d&PHPSESSID=e&otp=1"_s),
              u"https://a.b/c?film=d&PHPSESSID=********&otp=********"_s);
}

TEST(WithoutSecrets, LeavesOtherTextsAsTheyAre)
{
    for (const QString &text : {
             u"Cookies from firefox: 12 imported"_s,
             u"Expected signature: da39a3ee5e6b4b0d"_s,
             u"cipher test success. Password will be stored encrypted."_s,
             u"https://www.youtube.com/@someone/videos?v=1&list=2#t=3"_s,
             u"[download]  12.3% of ~ 123.45MiB at  3.21MiB/s ETA 00:12 (frag 12/300)"_s,
             u"https://a.b/c.m3u8?id=12&quality=720p&start=10&utm_source=d"_s,
             u"This video is protected by a password, use the --video-password option"_s,
             u"ERROR: [site] 12: Wrong password: it was changed 2 days ago."_s,
             u"ERROR: [site] our-little-secret: It was taken down."_s,
             u"Use --cookies, --cookies-from-browser, --username and --password or --netrc"_s,
             u"Use --cookies-from-browser or --cookies for the authentication."_s,
             u"/home/jo/Rock&Roll all night? Yes.mp4"_s,
             u"process ended with -2 after 10 seconds"_s,
         })
        EXPECT_EQ(without_secrets(text), text);
}

// Texts that the search itself can't cope with must not pass unsearched.
TEST(WithoutSecrets, HidesTheSecretsOfDamagedAndOfHugeTexts)
{
    const QString damaged = QString(QChar(0xD800)) + u" Cookie: a=b"_s;
    EXPECT_FALSE(without_secrets(damaged).contains(u"a=b"_s));

    const QString huge = u"-headers \"Cookie: "_s + u"secret\\\" "_s.repeated(100'000) + u"\" -i x"_s;
    EXPECT_EQ(without_secrets(huge), u"-headers \"Cookie:********\" -i x"_s);
}

TEST(HideSecrets, KnowsSecretsThatAreSpreadOverTexts)
{
    TLogEvent event(LK_ERROR, u"Full Command line"_s);
    event.AddLogTextArray({}, {u"yt-dlp"_s, u"--password"_s, u"open sesame"_s, u"--quiet"_s}, u" |"_s);
    event.AddLogText(u"%s: %s"_s, u"Cookie"_s, u"a=b"_s);
    event.AddLogText(u"%d items"_s, 3);
    hide_secrets(event.texts);
    EXPECT_EQ(event.text(), u"Full Command line\n |yt-dlp\n |--password\n********\n |--quiet\n"
                            "Cookie:********\n3 items"_s);
    EXPECT_TRUE(event.texts[5].params.isEmpty());
    EXPECT_EQ(event.texts[6].params.size(), 1);
}
