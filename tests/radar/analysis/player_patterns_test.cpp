/*
 * Feeds small pieces of HTML and script to embedded_player() and compares the player name it
 * returns, where an empty name means that no player was recognised. The samples come from a table
 * in the code and from a text file whose path the build supplies as EMBED_CODES. The last test
 * measures processor time on long repetitive pages against that of ordinary markup.
 */
#include "radar/analysis/player_patterns.h"

#include <gtest/gtest.h>

#include <ctime>
#include <fstream>

namespace {

TEST(PlayerPatterns, KnowEmbedCodeFromAMention)
{
    // The rows work as contrasts: an address counts as the src of an iframe, but not in a link or
    // in plain text. A '>' inside a quoted title must not end the tag, and the apostrophe in
    // title=it's must not open a quotation.
    const std::pair<const char *, std::string> cases[] = {
        {"<IFRAME width=5\n src='https://www.youtube-nocookie.com/embed/abc'>", "YouTube"},
        {"<a href='https://www.youtube.com/embed/abc'>", ""},
        {"<div class=x>https://player.vimeo.com/video/1</div>", ""},
        {"\xff\xd8<iframe src=//player.vimeo.com/video/1>", "Vimeo"},
        {"<iframe title='Home > Clips' src='https://vid.me/e/1'>", "Vidme"},
        {"<iframe title=it's src=https://vid.me/e/1>", "Vidme"},
        {"<video controls src=\"a.mp4\">", "HTML5 element"},
        {"<amp-audio src=a.mp3>", "HTML5 element"},
        {"<video>\n<track src=a.vtt>\n<source src=a.mp4></video>", "HTML5 sources"},
        {"<video muted></video><img src=a.png>", ""},
        {"jwplayer('box').setup({file: 'a.mp4'})", "JW Player"},
        {"var p = videojs('box');\np.src({src: 'a.m3u8'})", "Video.js"},
    };
    for (const auto &[page, player] : cases)
        EXPECT_EQ(QString(embedded_player(page)).toStdString(), player) << page;
}

// Each line is a player, " | " and its embed code.
TEST(PlayerPatterns, EachPlayerIsKnownByItsEmbedCode)
{
    std::ifstream samples(EMBED_CODES);
    // Without this a file that can't be opened would give the loop no rounds, and the test would
    // pass.
    ASSERT_TRUE(samples);
    // Splitting at '|' leaves the space before it on the name, so "Vimeo | <iframe>" gives "Vimeo
    // ", hence the ' ' added to the result. The code runs to the end of the line and may itself
    // contain '|'.
    for (std::string player, code; std::getline(samples, player, '|') && std::getline(samples, code);)
        EXPECT_EQ(QString(embedded_player(code.c_str())).toStdString() + ' ', player) << code;
}

// A pattern that looks far ahead from each of these would take hours.
TEST(PlayerPatterns, AHostilePageCostsAboutAsMuchAsAnother)
{
    const auto cost = [](const QByteArray &start, const QByteArray &piece) {
        // Each page has about 4 MiB whatever the piece: "<video " has 7 bytes and is repeated
        // 4194304 / 7 = 599186 times.
        const QByteArray page = start + piece.repeated((4 << 20) / piece.size());
        const std::clock_t before = std::clock();
        // The page must hold no player, as an early match would end the search and make the
        // measured time meaningless.
        EXPECT_TRUE(embedded_player(page).isEmpty());
        return std::clock() - before;
    };
    // The limit is relative to this run, so it holds on slow and fast machines alike. A factor of
    // 50 leaves room for noise, while time that grows with the square of the length would go far
    // beyond it.
    const auto usual = cost("", "<div class='line'>Some <a href='https://a.org/page'>text</a></div>\n");
    for (const char *piece : {"<", "<video ", "<video>", "videojs(", "jwplayer(", "//", "//a.a",
                              "class=", "//player.", "//livestream.com/a", " "}) {
        EXPECT_LT(cost("<div ", piece), 50 * usual) << piece;
        EXPECT_LT(cost("<video ", piece), 50 * usual) << piece;
    }
}

} // namespace
