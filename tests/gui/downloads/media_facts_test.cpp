#include "engine/item/item_names.h"
#include "engine/item/work_state.h"
#include "gui/downloads/media_facts.h"
#include "tests/gui/download_fixture.h"

namespace {

class MediaFactsTest : public DownloadWindows {
protected:
    // "Size: 1.00 Mo"
    static QStringList lines(const QList<MediaFacts> &groups)
    {
        QStringList lines;
        for (const MediaFacts &group : groups)
            for (const MediaFact &fact : group.facts)
                lines += group.title + u": "_s + fact.name + u' ' + fact.value;
        return lines;
    }

    ItemRecord record(const QList<Tydl_stream_spec> &streams)
    {
        ItemRecord record{.id = u"abc"_s, .state = yst_info_avail};
        record.progress.request.url = u"https://video.example/"_s;
        record.information.id = u"abc"_s;
        record.information._type = u"video"_s;
        record.information.title = u"A <b>clip</b>"_s;
        record.information.creation_timestamp = 1;
        record.information.duration = 90'061;
        record.information.streams = streams;
        record.information.preset_format_id = u"1+2"_s;
        repo_.surroundings().storage.prepare(record, {});
        return record;
    }
};

TEST_F(MediaFactsTest, ATitleKeepsTheSignsThatItsFileNameLeavesOut)
{
    ItemRecord title = record({});
    title.information.title = u"Lesson 1: The plane - Learn"_s;
    title.entry = Tydl_playlist_entry{.title = u"Lesson 1: The plane"_s};
    const std::pair<QString, QString> cases[] = {{name_from_page(title.information), title.information.title},
                                                 {u"Lesson 1 The plane"_s, title.entry->title},
                                                 {u"My own name"_s, u"My own name"_s}};
    for (const auto &[file_name, shown] : cases) {
        title.progress.final_name = file_name;
        EXPECT_EQ(shown_title(make_download(title)), shown);
    }
}

TEST_F(MediaFactsTest, TellsOfPageAndStreams)
{
    Tydl_stream_spec video{._format = u"1080p"_s,
                           .format_id = u"1"_s,
                           .ext = u"mp4"_s,
                           .acodec = u"none"_s,
                           .vcodec = u"avc1"_s,
                           .width = 1920,
                           .height = 1080,
                           .vbr = 4400,
                           .fps = 29.97F};
    video.filesize = 3 << 20;
    const Tydl_stream_spec audio{._format = u"medium"_s,
                                 .format_id = u"2"_s,
                                 .ext = u"m4a"_s,
                                 .acodec = u"mp4a"_s,
                                 .vcodec = u"none"_s,
                                 .filesize = 1 << 20,
                                 .tbr = 129.5F};
    ItemRecord with_streams = record({video, audio});
    with_streams.information.upload_date = u"20240131"_s;
    with_streams.progress.subtitles = {{.lang_code = u"en"_s, .extension = u"vtt"_s},
                                       {.is_automatic = true, .lang_code = u"fr"_s, .extension = u"srt"_s}};
    const Tvideo_downloader &item = make_download(with_streams);

    const QStringList facts = lines(general_facts(item)) + lines(detail_facts(item));
    for (const QString &line :
         {u"SOURCE: Title: A <b>clip</b>"_s, u"SOURCE: Upload Date: 2024/01/31"_s,
          u"SOURCE: Duration: 25:01:01"_s, u"SOURCE: Size: 4.00 Mo"_s, u"SOURCE: Licence: -"_s,
          u"VIDEO: Resolution: 1920x1080 (Width: 1920, Height: 1080)"_s, u"VIDEO: Bitrate: 4400"_s,
          u"VIDEO: Frame rate: 29.97"_s, u"AUDIO: Bitrate: 129.5 Kpbs"_s, u"SUBTITLE #1: Language: fr"_s,
          u"SUBTITLE #1: Automatic: YES"_s, u"EXTRACTION: Stream(s): 1+2"_s})
        EXPECT_TRUE(facts.contains(line)) << line.toStdString() << "\n" << facts.join(u'\n').toStdString();
}

TEST_F(MediaFactsTest, MeasuresTheFileWhereThePageTellsNoSize)
{
    ItemRecord done = record({{.format_id = u"0"_s}});
    done.state = yst_done;
    note_final_file(done.progress, {.marks = {.size = 1 << 19}});
    const QStringList facts = lines(general_facts(make_download(done)));
    EXPECT_TRUE(facts.contains(u"SOURCE: Size: 0.50 Mo"_s)) << facts.join(u'\n').toStdString();
}

TEST_F(MediaFactsTest, CountsTheChosenTitlesOfAPlaylist)
{
    ItemRecord playlist = record({});
    playlist.information._type = u"playlist"_s;
    for (const int duration : {90, 30, 1000}) {
        ItemRecord title = record({});
        title.id = QString::number(duration);
        title.information.duration = duration;
        title.progress.user_wanted = duration < 1000;
        playlist.titles += std::make_shared<ItemRecord>(title);
        playlist.information.entries += Tydl_playlist_entry();
    }
    const auto output = [&] { return lines(general_facts(make_download(playlist))).mid(0, 2); };
    EXPECT_EQ(output(),
              (QStringList{u"OUTPUT: Number of items 2/3"_s, u"OUTPUT: Playlist duration: 00:02:00"_s}));
    for (const ItemRecordPtr &title : playlist.titles)
        title->information.duration = 0;
    EXPECT_EQ(output().last(), u"OUTPUT: Playlist duration: -"_s) << "few pages tell it";
}

} // namespace
