/*
 * Downloads films and feeds from the local server and reads the finished files back with ffprobe
 * and ffmpeg, to check their tags, subtitles and names against what the page offered. A test first
 * puts its page and files on the server, then has the item analysed, chooses languages or a
 * container, and turns on autostart. The choices come before autostart, and the result is read
 * only once the item is at rest in yst_done. For covers, the server's list of requests shows what
 * was asked for and in which order.
 */
#include "tests/end_to_end/engine/site_test.h"

// What goes with a film, as the file in the folder has it.

namespace {

class Extras : public SiteTest {
protected:
    // One language of a page's subtitles.
    QJsonArray texts(const QString &file) const
    {
        // yt-dlp lists each language as an array of formats. The ext is what follows the last dot,
        // so "fr.ttml" gives "ttml".
        return {QJsonObject{{u"ext"_s, file.section(u'.', -1)}, {u"url"_s, address(file)}}};
    }

    // "Hello|Bonjour"
    QString lines_of(const QString &path)
    {
        QStringList lines;
        for (int index = 0; const auto &stream : probe(path)["streams"_L1].toArray()) {
            // Skipped streams must not raise the index, since 0:s:N counts subtitle streams only:
            // after one picture and one sound stream, the first subtitle is still 0:s:0.
            if (stream["codec_type"_L1] != "subtitle"_L1)
                continue;
            run_ffmpeg(folder.path(), u"-y -copyts -i %1 -map 0:s:%2 text.srt"_s.arg(path).arg(index++));
            const QString text = QString::fromUtf8(content(folder.filePath(u"text.srt"_s)));
            // The first line is the number of the cue and is dropped; simplified() turns line
            // breaks into spaces. "1", "00:00:01,000 --> 00:00:02,000", "Bonjour", "Paul" becomes
            // "00:00:01,000 --> 00:00:02,000 Bonjour Paul".
            lines += text.section(u'\n', 1).simplified();
        }
        return lines.join(u'|');
    }
};

TEST_F(Extras, AnEpisodeIsTaggedWithTheTitleOfItsRow)
{
    // One file without tags and one with its own: the row's title may fill a gap, but must not
    // replace "Jazz".
    run_ffmpeg(media(), u"-y -i clip.mp4 -vn -map_metadata -1 long7.mp3"_s);
    run_ffmpeg(media(), u"-y -i clip.mp4 -vn -metadata title=Jazz -metadata artist=Ann long8.mp3"_s);
    const auto feed_of = [this](const HttpRequest &) {
        QByteArray items;
        for (const char *number : {"7", "8"})
            items += QByteArray("<item><title>Folge ") + number +
                     "</title><enclosure type='audio/mpeg' url='" +
                     address(u"long%1.mp3"_s.arg(QLatin1StringView(number))).toUtf8() + "'/></item>";
        return http_ok("<?xml version='1.0'?><rss version='2.0'><channel><title>Radio</title>" + items +
                       "</channel></rss>");
    };
    for (const auto &[target, extension] :
         {std::pair{tgc_mp3, u"mp3"_s}, {tgc_mp4, u"mp4"_s}, {tgc_mkv, u"mkv"_s}}) {
        Tvideo_downloader &feed = add(extension + ".xml"_L1);
        server.special['/' + extension.toLatin1() + ".xml"] = feed_of;
        feed.start_get_infos();
        ASSERT_TRUE(reaches(feed, yst_info_avail));
        feed.set_target_container(target);
        feed.set_audio_normalize(true);
        for (Tvideo_downloader *title : feed.list_children())
            title->set_user_wanted(true);
        feed.set_autostart(true);
        ASSERT_TRUE(reaches(feed, yst_done)) << story(feed);
        QStringList tags;
        for (const Tvideo_downloader *title : feed.list_children()) {
            const QJsonObject own = probe(title->final_path())["format"_L1]["tags"_L1].toObject();
            // Matroska gives the artist back as "ARTIST", the others as "artist". A missing key
            // yields an empty string, so adding both is the same as taking the one that is there.
            tags += own["title"_L1].toString() + own["artist"_L1].toString() + own["ARTIST"_L1].toString();
        }
        EXPECT_EQ(tags.join(u' '), u"Folge 7 JazzAnn"_s) << extension.toStdString();
    }
}

TEST_F(Extras, ASubtitleInTtmlIsInTheFilm)
{
    // Times inside the div count from its begin, and a p without a begin starts with it: 1 s + 0 s
    // to 1 s + 1 s, which is the 00:00:01,000 --> 00:00:02,000 expected below.
    server.special["/fr.dfxp"] = server.special["/fr.ttml"] = [](const HttpRequest &) {
        return http_ok("<?xml version='1.0' encoding='UTF-8'?>\n<tt xmlns='http://www.w3.org/ns/ttml'><body>"
                       "<div begin='1s'><p end='00:00:01.000'>Bonjour<br/>Paul</p></div></body></tt>");
    };
    for (const auto &[file, target] : {std::pair{u"fr.ttml"_s, tgc_mp4}, {u"fr.dfxp"_s, tgc_mov}}) {
        serve(file, {{u"formats"_s, formats({u"clip.mp4"_s})},
                     {u"subtitles"_s, QJsonObject{{u"fr"_s, texts(file)}}}});
        Tvideo_downloader &item = open(file);
        item.set_target_container(target);
        item.set_subtitle_languages(u"fr"_s);
        item.set_autostart(true);
        ASSERT_TRUE(reaches(item, yst_done)) << story(item);
        EXPECT_EQ(lines_of(item.final_path()), u"00:00:01,000 --> 00:00:02,000 Bonjour Paul"_s);
        EXPECT_EQ(item.fault(), MediaFault::none);
    }
}

TEST_F(Extras, AutomaticSubtitlesComeWherePeopleHaveMadeNone)
{
    const QJsonObject english{{u"en"_s, texts(u"en.vtt"_s)}};
    // The automatic English points to the French text: were it taken although people have made an
    // English one, "Bonjour" would turn up in place of "Hello" or next to it.
    const QJsonObject heard{{u"en"_s, texts(u"fr.vtt"_s)}, {u"fr-FR"_s, texts(u"fr.vtt"_s)}};
    serve(u"Film"_s, {{u"formats"_s, formats({u"clip.mp4"_s})},
                      {u"subtitles"_s, english},
                      {u"automatic_captions"_s, heard}});
    const QJsonObject entry{{u"_type"_s, u"url"_s}, {u"url"_s, address(u"pages/Film"_s)}};
    for (const bool is_wanted : {false, true}) {
        const QString name = is_wanted ? u"With"_s : u"Without"_s;
        serve(name, {{u"_type"_s, u"playlist"_s}, {u"entries"_s, QJsonArray{entry}}});
        repo.surroundings().automatic_subtitles = is_wanted;
        Tvideo_downloader &list = analysed(name);
        list.set_subtitle_languages(u"en fr"_s);
        Tvideo_downloader &title = *list.list_children().first();
        title.set_user_wanted(true);
        list.set_autostart(true);
        ASSERT_TRUE(reaches(list, yst_done)) << story(title);
        // A language that isn't found stays in the list as it was asked for; what is taken instead
        // is added as "auto-" with the page's own code, fr-FR for fr.
        EXPECT_EQ(title.subtitle_languages(), is_wanted ? u"en fr auto-fr-FR"_s : u"en fr"_s);
        const QString hello = u"00:00:00,000 --> 00:00:02,000 Hello"_s;
        EXPECT_EQ(lines_of(title.final_path()),
                  is_wanted ? hello + u"|00:00:00,000 --> 00:00:02,000 Bonjour"_s : hello);
    }
}

// As TikTok has it: only who has read the page gets them.
TEST_F(Extras, ASubtitleIsAskedForWithTheCookiesOfItsPage)
{
    serve(u"Film"_s, {{u"formats"_s, formats({u"clip.mp4"_s})},
                      {u"webpage_url"_s, address(u"pages/Film"_s)},
                      {u"subtitles"_s, QJsonObject{{u"fr"_s, texts(u"guarded.vtt"_s)}}}});
    // A copy of the page's answer is needed first, because the entry it comes from is replaced by
    // one that calls it.
    const MediaServer::Answer page = server.special["/pages/Film"];
    server.special["/pages/Film"] = [page](const HttpRequest &request) {
        HttpAnswer answer = page(request);
        answer.bytes.replace("\r\n\r\n", "\r\nSet-Cookie: reader=1; Path=/\r\n\r\n");
        return answer;
    };
    server.special["/guarded.vtt"] = [french = server.file_at("/fr.vtt")](const HttpRequest &request) {
        // The cookie has to match whole, the referer only as far as the port, which is left open.
        const bool is_known = request.headers.value("cookie") == "reader=1" &&
                              request.headers.value("referer").startsWith("http://127.0.0.1:");
        return is_known ? french(request) : refusal("403 Forbidden");
    };
    Tvideo_downloader &item = open(u"Film"_s);
    item.set_subtitle_languages(u"fr"_s);
    item.set_autostart(true);
    ASSERT_TRUE(reaches(item, yst_done)) << story(item);
    EXPECT_EQ(lines_of(item.final_path()), u"00:00:00,000 --> 00:00:02,000 Bonjour"_s);
}

// Some pages are only guessed to have the larger ones.
TEST_F(Extras, TheLargestCoverThatIsThereIsTaken)
{
    run_ffmpeg(media(), u"-y -i clip.mp4 -frames:v 1 cover.png"_s);
    // Answers 200 with a page instead of a picture, so the status alone can't tell that it is no
    // cover.
    server.special["/text.png"] = [](const HttpRequest &) { return http_ok("<html>Not found</html>"); };
    const auto asked_for = [this](const QStringList &files) {
        QJsonArray pictures;
        for (qsizetype place = 0; place < files.size(); ++place)
            pictures += QJsonObject{{u"url"_s, address(files[place])}, {u"preference"_s, int(place)}};
        const QString name = u"Film%1"_s.arg(files.size());
        serve(name, {{u"formats"_s, formats({u"clip.mp4"_s})}, {u"thumbnails"_s, pictures}});
        Tvideo_downloader &item = analysed(name);
        EXPECT_TRUE(eventually([&] { return !item.busy(); }));
        QStringList asked;
        // Taking the list out of the server leaves it empty, so the next call sees its own
        // requests only.
        for (const HttpRequest &request : std::exchange(server.requests, {}))
            if (request.path.endsWith(".png"))
                asked += QString::fromUtf8(request.path.sliced(1));
        return asked.join(u' ') + (item.thumbnail_path().isEmpty() ? u" -"_s : QString());
    };
    EXPECT_EQ(asked_for({u"other.png"_s, u"cover.png"_s, u"text.png"_s, u"missing.png"_s}),
              u"missing.png text.png cover.png"_s);
    // Forty covers that are missing stand before the one that exists. The search must give up
    // after fewer than twelve of them, even though it then has no picture.
    const QString in_vain = asked_for(QStringList{u"cover.png"_s} + QStringList(40, u"missing.png"_s));
    EXPECT_TRUE(in_vain.endsWith(" -"_L1) && in_vain.count("missing"_L1) < 12) << qPrintable(in_vain);
    // A refusal for too many requests ends the search at once: cover.png, next in line, isn't
    // asked for.
    server.special["/busy.png"] = [](const HttpRequest &) { return refusal("429 Too Many Requests"); };
    EXPECT_EQ(asked_for({u"cover.png"_s, u"busy.png"_s}), u"busy.png -"_s);
}

// Its stream has neither, and the title was not known when that was found.
TEST_F(Extras, AFilmOfRadarsHasTheSubtitlesAndTheTitleOfItsPage)
{
    const QString french = u"fr "_s + address(u"fr.vtt"_s);
    Tvideo_downloader &item = *repo.create_downloader({.url = address(u"clip.m3u8"_s),
                                                       .origin = request_origin_radar,
                                                       .title = u"site.com - clip"_s,
                                                       .named_subtitles = {french}})
                                   .item;
    item.start_get_infos();
    ASSERT_TRUE(reaches(item, yst_info_avail));
    item.take_title(u"Waves"_s); // the page of the film before
    // The second argument names the title to be replaced. Further down, "Ebb" comes without it and
    // changes nothing once the film is done.
    item.take_title(u"Tide"_s, u"Waves"_s);
    item.set_subtitle_languages(u"fr"_s);
    item.set_autostart(true);
    ASSERT_TRUE(reaches(item, yst_done)) << story(item);
    item.take_title(u"Ebb"_s);
    EXPECT_EQ(item.final_path(), target(u"Tide.mp4"_s));
    EXPECT_EQ(lines_of(target(u"Tide.mp4"_s)), u"00:00:00,000 --> 00:00:02,000 Bonjour"_s);

    item.take_title(u"Tide - spot"_s, u"Tide"_s, true);
    EXPECT_TRUE(wait_for([&] { return item.final_path() == target(u"Tide - spot.mp4"_s); }));
    EXPECT_FALSE(QFile::exists(target(u"Tide.mp4"_s)));
    item.set_final_name(u"Mine"_s);
    ASSERT_TRUE(wait_for([&] { return item.final_path() == target(u"Mine.mp4"_s); }));
    item.take_title(u"Ebb - spot"_s, u"Tide - spot"_s, true);
    EXPECT_EQ(item.title(), u"Mine"_s);
}

} // namespace
