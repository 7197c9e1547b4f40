/*
 * Checks how the JSON that describes a page becomes a Tydl_meta_information and what can then be
 * asked of it. Recorded documents stand for whole pages, short literals for single rules. On the
 * way in, nested playlists are flattened, long texts cut, missing bit rates computed and members
 * of a wrong type tolerated. Further tests take the result on to duplicates, the kind of a stream,
 * its age, writing back and printing.
 */
#include "tests/engine/model/recorded.h"
#include "tests/print.h"

#include <QJsonArray>
#include <QRegularExpression>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::ElementsAre;

namespace {

QStringList titles(const Tydl_meta_information &information)
{
    QStringList all;
    for (const Tydl_playlist_entry &entry : information.entries)
        all += entry.title;
    return all;
}

Tydl_meta_information read(const QByteArray &json)
{
    // Text that does not parse, or holds no object, gives json_read an empty object, because that
    // is what QJsonDocument::object returns then. A slip in a literal therefore shows up as
    // missing members, not as a parse error.
    Tydl_meta_information information;
    information.json_read(QJsonDocument::fromJson(json).object());
    return information;
}

TEST(MediaInformation, ADirectLinkHasOneStreamOfUnknownKind)
{
    const Tydl_meta_information clip = recorded_information("plain.json");
    EXPECT_EQ(clip.id, u"clip"_s);
    EXPECT_EQ(clip.upload_date, u"20261226"_s);
    EXPECT_EQ(clip.preset_format_id, u"mp4"_s);
    EXPECT_FALSE(clip.is_playlist());
    ASSERT_EQ(clip.streams.size(), 1);
    const Tydl_stream_spec &stream = clip.streams.first();
    EXPECT_EQ(stream.url, u"http://127.0.0.1:8000/clip.mp4"_s);
    EXPECT_EQ(stream._format, u"mp4 - unknown"_s);
    EXPECT_TRUE(stream.http_headers.contains("\"Accept-Language\":"_L1)) << stream.http_headers.toStdString();
    // Where the kind is unknown, neither question may be answered with yes; stream_may_be_film,
    // tested below, is the looser one.
    EXPECT_FALSE(stream_has_video(stream) || stream_has_audio(stream));
}

TEST(MediaInformation, NestedPlaylistsBecomeOneList)
{
    const Tydl_meta_information playlist = recorded_information("nested.json");
    EXPECT_TRUE(playlist.is_playlist());
    EXPECT_THAT(titles(playlist), ElementsAre(u"First"_s, u"Mix - Trial and Error: 50% off (1)"_s,
                                              u"Mix - Trial and Error: 50% off (2)"_s));
    // The index counts from 0 through the flattened list, not within the inner playlist, so the
    // last of three entries has 2.
    EXPECT_EQ(playlist.entries.last().index, 2);

    // What is stored of an entry can be read as the information of its own download.
    const QJsonObject stored = playlist.entries.last().json_write();
    EXPECT_EQ(stored["title"_L1], u"Mix - Trial and Error: 50% off (2)"_s);
    Tydl_meta_information child;
    child.json_read(stored);
    EXPECT_EQ(child.streams.size(), 1);
}

TEST(MediaInformation, TextsOfAnyLengthAreCutButAddressesAreWholeOrNone)
{
    // A million characters is too long for a title and for the address of a page. The 50,000 of
    // the other address lie above the 20,000 that bound a cut text, so a cut made there by mistake
    // would be noticed.
    const QByteArray endless(1'000'000, 'x');
    const QByteArray address(50'000, 'x');
    const QByteArray format = R"({"format_id": "1", "url": ")" + address + R"(", "format": ")" + endless +
                              R"(", "http_headers": {"X": ")" + endless + R"("}})";
    const QByteArray entry = R"({"id": "e", "title": ")" + endless + R"(", "formats": [)" + format + "]}";
    const Tydl_meta_information page =
        read(R"({"id": "p", "webpage_url": ")" + endless + R"(", "title": ")" + endless + R"(", "tags": [")" +
             endless + R"("], "subtitles": {"en": [{"data": ")" + endless + R"("}]}, "formats": [)" + format +
             R"(], "entries": [)" + entry + "]}");
    const Tydl_stream_spec &stream = page.streams.first();
    for (const QString &text : {page.title, page.tags.first(), stream._format, page.entries.first().title})
        EXPECT_TRUE(!text.isEmpty() && text.size() < 20'000) << text.size();
    // An address that has been cut would lead elsewhere, so there are two outcomes only: 50,000
    // characters are kept whole, a million leave an empty string.
    EXPECT_EQ(stream.url.size(), address.size());
    EXPECT_EQ(page.webpage_url, QString());
    // Headers and the content of a subtitle are not shortened. The subtitle has data and no url
    // here, and its text is found in the field url.
    for (const QString &text : {stream.http_headers, page.subtitles.first().urls.first().url})
        EXPECT_GE(text.size(), 1'000'000);
}

TEST(MediaInformation, AChatIsNoSubtitle)
{
    const Tydl_meta_information page = read(
        R"({"id": "1", "subtitles": {"danmaku": [{"url": "a"}], "de": [{"url": "b"}], "live_chat": []}})");
    // The danmaku has an address just as the German subtitle does, so it is its name that excludes
    // it, not the lack of a file.
    ASSERT_EQ(page.subtitles.size(), 1);
    EXPECT_EQ(page.subtitles.first().lang, u"de"_s);
}

TEST(MediaInformation, TheOnlyEntryLendsItsStreamsToThePlaylist)
{
    const Tydl_meta_information playlist = recorded_information("single.json");
    EXPECT_EQ(playlist.preset_format_id, u"250"_s);
    ASSERT_EQ(playlist.streams.size(), 1);
    EXPECT_TRUE(stream_has_audio_video(playlist.streams.first()));
}

TEST(MediaInformation, AFilmInPartsIsAPlaylist)
{
    EXPECT_TRUE(read(R"({"_type": "multi_video", "id": "1", "entries": [{"id": "a"}]})").is_playlist());
}

TEST(MediaInformation, OnlyOneOfSeveralFilmsKeepsItsNumber)
{
    // The delimiter with the dash is needed because the title ends in a parenthesis followed by a
    // quotation mark, which would close a plain raw string too early.
    const char *alone = R"-({"extractor_key": "HTML5MediaEmbed", "title": "Film (1)"})-";
    EXPECT_EQ(read(alone).title, u"Film"_s);
    // The playlist_index says that there are further films on the page, and then the number is
    // what tells them apart.
    const char *first = R"-({"extractor_key": "HTML5MediaEmbed", "title": "Film (1)", "playlist_index": 1})-";
    EXPECT_EQ(read(first).title, u"Film (1)"_s);
}

TEST(MediaInformation, OnlyEntriesWithEqualIdsAreDuplicates)
{
    Tydl_meta_information flat = recorded_information("flat.json"); // its entries have no ids
    // Three missing ids are equal as strings, yet they prove nothing, so no entry may go.
    EXPECT_EQ(flat.delete_playlist_duplicates(), 0);
    EXPECT_EQ(flat.entry_count(), 3);

    Tydl_meta_information playlist =
        read(R"({"entries": [{"id": "a"}, {"id": "b"}, null, {"id": "a"}, {"id": "A"}]})");
    // A playlist without an id gets one from its first entry and the number of entries: the null
    // is not counted, which leaves 4 of 5.
    EXPECT_EQ(playlist.id, u"a#nb4"_s);
    EXPECT_EQ(playlist.delete_playlist_duplicates(), 1);
    // The second a is gone, while A stays because case matters. An entry without a title is called
    // by its id after an underscore.
    EXPECT_THAT(titles(playlist), ElementsAre(u"_a"_s, u"_b"_s, u"_A"_s));

    Tydl_meta_information alike = read(R"({"entries": [{"id": "a", "url": "http://x/1/a"},
        {"id": "a", "url": "http://x/2/a"}, {"id": "a", "url": "http://x/1/a"}]})");
    // Equal ids are not enough where the addresses differ: the second entry stays for its 2 in the
    // path, and only the third repeats both id and address of the first.
    EXPECT_EQ(alike.delete_playlist_duplicates(), 1);
}

TEST(MediaInformation, ReadsWhateverAPageMakesOfTheMembers)
{
    // The member formats comes twice, and the later one, the list, is what counts.
    const Tydl_meta_information odd = read(R"({"id": 7, "duration": null, "view_count": 12.0, "width": "x",
        "like_count": 9007199254740993, "tags": ["a", 5], "age_limit": 1e300, "subtitles": [], "formats": {},
        "chapters": [{"start_time": 1.5, "title": null}, 3], "entries": "none", "_type": ["video"],
        "formats": [{"format_id": null}, {"format_id": "1", "tbr": "fast", "preference": -10}, 5]})");
    EXPECT_EQ(odd.id, u"7"_s);
    EXPECT_EQ(odd.view_count, 12);
    // This is 2^53 + 1, which a double cannot hold; reading it by way of one would give ...992.
    EXPECT_EQ(odd.like_count, 9007199254740993);
    EXPECT_THAT(odd.tags, ElementsAre(u"a"_s, u"5"_s));
    // Even the bare number 3 yields a chapter, whereas a format needs to be an object with an id:
    // of the three formats only the second becomes a stream.
    ASSERT_EQ(odd.chapters.size(), 2);
    EXPECT_EQ(odd.chapters.first().start_time, 1.5);
    ASSERT_EQ(odd.streams.size(), 1);
    EXPECT_EQ(odd.streams.first().preference, u"-10"_s);

    // Unlike json_read, parse_json can refuse: it gives no value for a document that is no object
    // or for a playlist that tells nothing more.
    EXPECT_FALSE(Tydl_meta_information::parse_json("null"));
    EXPECT_FALSE(Tydl_meta_information::parse_json(R"({"_type": "playlist"})"));
    EXPECT_TRUE(Tydl_meta_information::parse_json(recorded("hls.json")));
}

TEST(MediaInformation, CompletesBitRatesAndCodecs)
{
    const Tydl_meta_information video = read(R"({"duration": 100, "formats": [
        {"format_id": "both", "vcodec": "avc1", "acodec": "mp4a", "abr": 128, "filesize": 10000000},
        {"format_id": "sound", "vcodec": "none", "acodec": "opus", "filesize": 1000000}]})");
    // 10,000,000 bytes in 100 seconds are 800 kbit/s, and the 128 of the sound are taken off. The
    // second format has no picture, so its whole rate, 1,000,000 * 8 / 100 = 80 kbit/s, is sound.
    EXPECT_EQ(video.streams.first().vbr, 672);
    EXPECT_EQ(video.streams.last().abr, 80);
}

TEST(MediaInformation, TellsFilmsAndSoundsApartWhateverTheirFormatsTell)
{
    // The expected ids are separated by blanks. A format that tells nothing is judged by its
    // neighbours: beside b with a picture and expressly no sound, a is taken for the sound; if b
    // leaves its sound open, a may be a film too. With both codecs "none" it is neither.
    const struct {
        QByteArray formats;
        QStringView sounds, films;
    } cases[] = {
        {R"({"format_id": "a", "vcodec": "none"}, {"format_id": "b", "acodec": "none"})", u"a", u"b"},
        {R"({"format_id": "a", "abr": 128}, {"format_id": "b", "height": 720})", u"a", u"b"},
        {R"({"format_id": "a"}, {"format_id": "b"})", u"", u"a b"},
        {R"({"format_id": "a"}, {"format_id": "b", "vcodec": "avc1"}, {"format_id": "c", "width": 640})", u"",
         u"a b c"},
        {R"({"format_id": "a"}, {"format_id": "b", "vcodec": "avc1", "acodec": "none"})", u"a", u"b"},
        {R"({"format_id": "a", "vcodec": "none", "acodec": "none"}, {"format_id": "b"})", u"", u"b"},
    };
    for (const auto &[formats, sounds, films] : cases) {
        const Tydl_meta_information page = read(R"({"formats": [)" + formats + "]}");
        const auto ids = [&](bool (*is_meant)(const Tydl_stream_spec &)) {
            QStringList found;
            for (const Tydl_stream_spec &stream : page.streams)
                if (is_meant(stream))
                    found += stream.format_id;
            return found.join(u' ');
        };
        EXPECT_EQ(ids(stream_has_audio), sounds.toString()) << formats.data();
        EXPECT_EQ(ids(stream_may_be_film), films.toString()) << formats.data();
    }
}

TEST(MediaInformation, AgesUntilItIsObsolete)
{
    constexpr qint64 now = 1'800'000'000;
    constexpr qint64 hour = 3600;
    Tydl_meta_information information = recorded_information("hls.json");
    EXPECT_TRUE(information.maybe_obsolete(now)) << "nobody knows how old it is";
    // The limit is 48 hours and belongs to the obsolete side: 47 hours are still fresh, one more
    // is not.
    information.creation_timestamp = now - 47 * hour;
    EXPECT_FALSE(information.maybe_obsolete(now));
    EXPECT_TRUE(information.maybe_obsolete(now + hour));

    information.creation_timestamp = now;
    // For a live stream the limit shrinks to one hour, again counted as obsolete when exactly
    // reached.
    information.is_live = true;
    EXPECT_FALSE(information.maybe_obsolete(now + hour - 1));
    EXPECT_TRUE(information.maybe_obsolete(now + hour));

    // The address expires at now + 1, which overrules the age: one second later the information is
    // obsolete, though the hour has hardly begun.
    information.streams.first().url = u"https://example.com/?expire=1800000001&id=1"_s;
    EXPECT_FALSE(information.maybe_obsolete(now));
    EXPECT_TRUE(information.maybe_obsolete(now + 1));
}

TEST(MediaInformation, WritesOnlyTheCaptionsBack)
{
    Tydl_meta_information captions;
    captions.automatic_captions = {{u"en"_s, {{u"vtt"_s, u"English"_s, u"https://example.com/en"_s}}}};

    QJsonObject document = recorded_document("hls.json");
    const QJsonObject before = document;
    // The recording has no member automatic_captions, and then none is added, even though there
    // are captions to write.
    captions.json_write_automatic_captions(document);
    EXPECT_EQ(document, before);

    document["automatic_captions"_L1] = QJsonObject{{u"fr"_s, QJsonArray()}};
    // An existing member is replaced as a whole, so fr disappears and is not merged with en.
    // Removing it afterwards shows that the rest of the document was left alone.
    captions.json_write_automatic_captions(document);
    const QJsonObject file{
        {u"ext"_s, u"vtt"_s}, {u"name"_s, u"English"_s}, {u"url"_s, u"https://example.com/en"_s}};
    EXPECT_EQ(document["automatic_captions"_L1].toObject(), (QJsonObject{{u"en"_s, QJsonArray{file}}}));
    document.remove("automatic_captions"_L1);
    EXPECT_EQ(document, before);
}

TEST(MediaInformation, APlaylistHackAsksForThePlaylist)
{
    const auto address = [](const char *json) { return read(json).webpage_url; };
    // The parameter is joined with a question mark, or with an ampersand if the address already
    // has a query. A playlist parameter that is there stays as it is, even with the value 2.
    EXPECT_EQ(address(R"({"_type": "playlisthack", "webpage_url": "http://a/b"})"),
              u"http://a/b?playlist=1"_s);
    EXPECT_EQ(address(R"({"_type": "playlisthack", "webpage_url": "http://a/?b"})"),
              u"http://a/?b&playlist=1"_s);
    EXPECT_EQ(address(R"({"_type": "playlisthack", "webpage_url": "http://a/?playlist=2"})"),
              u"http://a/?playlist=2"_s);
    EXPECT_EQ(address(R"({"_type": "video", "webpage_url": "http://a/b"})"), u"http://a/b"_s);
}

TEST(MediaInformation, ItsLinesTellOfFormatsAndEntriesToo)
{
    const auto page = Tydl_meta_information::parse_json(
        R"({"_type":"playlist","id":"list","formats":[{"format_id":"137"}],"entries":[{"id":"first"}]})");
    const QStringList lines = all_infos(page.value(), 1);
    // The blanks before id keep the pattern from matching format_id, and .* allows for padding.
    // Exactly one hit means that a line is neither missing nor printed twice.
    for (const QString &wanted : {u"   id: .*list"_s, u"   format_id: .*137"_s, u"   id: .*first"_s})
        EXPECT_EQ(lines.filter(QRegularExpression(wanted)).size(), 1) << qPrintable(wanted);
}

} // namespace
