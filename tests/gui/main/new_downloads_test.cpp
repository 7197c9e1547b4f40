/*
 * Follows addresses from the clipboard, the field or a direct call into the list, and checks what
 * each download takes from the settings and from its stored record. A single address has its item
 * when analyse_url() returns, while many at once are added bit by bit, so those tests wait or let
 * the event loop end. Where engines are needed, they are installed below a home folder of the test
 * and have to be found first. Blocking the info queue keeps items in the state in which they wait,
 * so that stopping and resuming can be observed.
 */
#include "gui/controls/switch.h"
#include "tests/core/files/fixture.h"
#include "tests/gui/main/fixture.h"

#include <QClipboard>
#include <QLabel>
#include <QLineEdit>
#include <QTest>
#include <QToolButton>

namespace {

// The number makes each address different, and the padding makes them long: 100 of them have more
// than 41,000 characters, while a QLineEdit holds 32,767 by default. A paste of them can not
// simply pass through the field.
QStringList addresses_of_films(int count)
{
    QStringList addresses;
    for (int number = 0; number < count; ++number)
        addresses += u"https://x.org/%1?%2"_s.arg(number).arg(QString(400, u'x'));
    return addresses;
}

// The answer comes through a callback, so this waits for it. An answer of "not found" and no
// answer at all both give false once the wait is over.
bool are_found(Engines &engines)
{
    bool has_found = false;
    engines.find_engines(false, [&](bool found) { has_found = found; });
    return wait_for([&] { return has_found; });
}

const auto both = u"https://x.org/watch?v=1&list=2"_s; // names a video and a playlist

TEST_F(MainWindowTest, ANewDownloadTakesWhatTheSettingsSay)
{
    // The settings have to be there before the address is added, as the item takes them when it is
    // made.
    settings_.commit_value(setting::conversion_profile, EConversionProfile::mp3);
    settings_.commit_value(setting::audio_normalize, true);
    settings_.commit_value(setting::subtitle_languages, {u"fr"_s, u"en"_s});
    window_.downloads().analyse_url(u"https://x.org/1"_s);
    const Tvideo_downloader &item = *repo_.getlist().value(0);
    EXPECT_TRUE(item.is_mp3());
    EXPECT_TRUE(item.audio_normalize());
    EXPECT_EQ(item.subtitle_languages(), "fr en"_L1);
}

TEST_F(MainWindowTest, AnAddressIsAddedOnceAndTriedAgainWhereItHasFailed)
{
    const auto says = [this](const QString &text) {
        return child<QLabel>(window_, [&](const QLabel &label) { return label.text() == text; });
    };
    window_.downloads().analyse_url(u"https://x.org/1"_s); // there is no engine
    // An empty address must not make a row, which the size at the end shows.
    window_.downloads().analyse_url({});
    // The first attempt has failed for want of an engine, so the same address starts it anew. The
    // third call finds it under way again and changes nothing.
    window_.downloads().analyse_url(u"https://x.org/1"_s);
    EXPECT_TRUE(says(u"Trying again ..."_s));
    window_.downloads().analyse_url(u"https://x.org/1"_s);
    EXPECT_TRUE(says(u"Already added ..."_s));
    EXPECT_EQ(repo_.getlist().size(), 1);
}

TEST_F(MainWindowTest, ALoginOfTheSettingsGoesByHttpOnlyWhereTheAddressWasTyped)
{
    const QString film = u"http://x.org/1"_s;
    CredentialList credentials;
    credentials.add_credential({.friendly_name = u"x"_s,
                                .match_string = u"x.org"_s,
                                .credential_type = ECredentialType::ct_username_password},
                               false);
    repo_.set_credentials(credentials);
    button<QToolButton>(window_, u"Clipboard"_s)->click();
    const auto copy = [&] { QGuiApplication::clipboard()->setText(film); }; // as a page's script can do, too
    copy();
    ASSERT_EQ(repo_.getlist().size(), 1);
    const Tvideo_downloader &item = *repo_.getlist().first();
    // The login matches the host, but it would go out unencrypted, and an address from the
    // clipboard may not be the user's own wish.
    EXPECT_EQ(item.credential().friendly_name, QString());
    // The same address, now given directly, makes no second item but brings the login to the one
    // that is there.
    window_.downloads().analyse_url(film);
    EXPECT_EQ(item.credential().friendly_name, u"x"_s);
    // Copying it once more must not take the login away again.
    copy();
    EXPECT_EQ(item.credential().friendly_name, u"x"_s);
}

TEST_F(MainWindowTest, WhereAnAddressNamesBothTheUserChooses)
{
    // Both addresses are open to either reading, yet one question has to settle them together.
    for (const auto &address : {both, u"https://youtu.be/2?list=2"_s}) // pasted together
        window_.downloads().analyse_url(address);
    QDialog *question = window();
    ASSERT_TRUE(question);
    // The switch has to be set before the answer, because the answer is what stores the choice in
    // the settings.
    child<Switch>(*question)->setChecked(true); // remember
    click(*question, u"playlist"_s);
    EXPECT_TRUE(
        wait_for([&] { return std::ranges::all_of(repo_.getlist(), &Tvideo_downloader::prefer_playlist); }));
    EXPECT_EQ(settings_.value(setting::prefer_playlist), EPlaylistPolicy::prefer_playlist);
}

TEST_F(MainWindowTest, WhoeverClosesThatQuestionDoesNotWantTheDownload)
{
    window_.downloads().analyse_url(both);
    QDialog *question = window();
    ASSERT_TRUE(question);
    // Closing is taken as a refusal, not as the choice of a default, so no row may be left over.
    question->close();
    EXPECT_TRUE(wait_for([&] { return repo_.getlist().isEmpty(); }));
}

TEST_F(MainWindowTest, AnAddressThatOnceHadAFilmKeepsItsRow)
{
    const Home home(folder_.path());
    install_engines();
    // The script ends with an error and code 1, as an engine does when the page is gone. It has to
    // be in place before the engines are looked for.
    write(u".Fetchora6/engine/yt-dlp"_s,
          "#!/bin/sh\n" + ydl_answer + "echo 'ERROR: HTTP Error 404: Not Found' >&2; exit 1\n");
    ASSERT_TRUE(are_found(engines_));
    ItemRecord stored;
    stored.progress.request.url = u"https://x.org/film!"_s;
    // The record is stored under the hash of its address, which is how analyse_url() finds it
    // again. With any other id the title "Film" would not come back.
    stored.id = stored.progress.request.build_url_hash();
    stored.information.creation_timestamp = 1;
    const ItemStorage &storage = repo_.surroundings().storage;
    ASSERT_TRUE(QDir().mkpath(storage.working_folder) && storage.save_progress(stored) &&
                storage.save_document(stored, {{u"id"_s, u"film"_s}, {u"title"_s, u"Film"_s}}));
    window_.downloads().analyse_url(stored.progress.request.url);
    Tvideo_downloader &item = *repo_.getlist().value(0);
    EXPECT_EQ(item.title(), "Film"_L1);
    item.start_get_infos(true);
    ASSERT_TRUE(wait_for([&] { return item.state() == yst_info_failed; }));
    EXPECT_EQ(item.download_stop_reason(), ydsr_removed_content);
    // A removal that is still waiting in the event queue would happen here, so the check after it
    // does not pass too early.
    QApplication::processEvents();
    EXPECT_EQ(addresses(), QStringList{stored.progress.request.url});
}

TEST_F(MainWindowTest, AllThatIsPastedAtOnceArrivesInItsOrder)
{
    const QStringList pasted = addresses_of_films(100);
    // The first address is repeated at the end, 101 lines in all. It must neither get a second row
    // nor move the first one, so 100 are expected in the order of the paste.
    QGuiApplication::clipboard()->setText((pasted + pasted.first(1)).join(u'\n'));
    QTest::keySequence(child<QLineEdit>(window_), QKeySequence::Paste);
    button<QPushButton>(window_, u"Add"_s)->click();
    EXPECT_TRUE(wait_for([&] { return addresses().size() == pasted.size(); }));
    EXPECT_EQ(addresses(), pasted);
}

TEST_F(MainWindowTest, WhatIsStillOnItsWayIntoTheListAtTheEndIsKept)
{
    const QStringList pasted = addresses_of_films(100);
    // exit() has an effect only while the event loop runs, hence the timer. It is called right
    // after analyse_urls(), before the loop can do any more of the work.
    QTimer::singleShot(0, qApp, [&] {
        window_.downloads().analyse_urls(pasted);
        QCoreApplication::exit();
    });
    QCoreApplication::exec();
    // There is no waiting here on purpose: the list and the storage have to be complete when
    // exec() returns.
    EXPECT_EQ(addresses(), pasted);
    EXPECT_EQ(repo_.surroundings().storage.stored_ids().size(), pasted.size());
}

TEST_F(MainWindowTest, TheLastWishForTheWholeListCounts)
{
    const Home home(folder_.path());
    install_engines();
    ASSERT_TRUE(are_found(engines_));
    // Nothing leaves a blocked queue, so resumed items stay in yst_info_queue and can be counted.
    repo_.surroundings().info_queue.set_blocked(true);
    settings_.commit_value(setting::autostart_download, true);
    const auto count = [&](eydl_state state) { return repo_.list_with_states({state}).size(); };
    constexpr int films = 100;

    window_.downloads().analyse_urls(addresses_of_films(films));
    // Autostart is on, so those added after this call would start by themselves if the stop held
    // only for what is in the list already.
    window_.downloads().stop_all(); // while they are added
    EXPECT_TRUE(wait_for([&] { return count(yst_ready) == films; }));
    window_.downloads().resume_all();
    EXPECT_TRUE(wait_for([&] { return count(yst_info_queue) == films; }));
    // The three calls follow each other without the event loop in between, so the work of the
    // first two may still be pending when the last one is made.
    window_.downloads().stop_all();
    window_.downloads().resume_all();
    window_.downloads().stop_all();
    EXPECT_TRUE(wait_for([&] { return count(yst_ready) == films; }));
    // The wait is meant to run out: a late effect of resume_all() would move an item out of
    // yst_ready within these 300 ms.
    EXPECT_FALSE(wait_for([&] { return count(yst_ready) < films; }, std::chrono::milliseconds(300)));

    Tvideo_downloader &stored = make_download({.id = u"stored"_s, .state = yst_ready});
    window_.downloads().add_stored(stored);
    EXPECT_EQ(stored.state(), yst_ready) << "though it comes back only now";
    // The wish also holds for what is added after it: next has the same state as stored had, but
    // goes into the queue.
    window_.downloads().resume_all();
    Tvideo_downloader &next = make_download({.id = u"next"_s, .state = yst_ready});
    window_.downloads().add_stored(next);
    EXPECT_EQ(next.state(), yst_info_queue) << "as the others";
}

TEST_F(MainWindowTest, ResumeAllStartsWhatIsNotDone)
{
    // Each item gets its own copy of the record, so the same variable can be changed for the next
    // one without touching those already in the list.
    const auto add_to_list = [this](const ItemRecord &record) -> const Tvideo_downloader & {
        return *repo_
                    .unreferenced_add(std::make_unique<Tvideo_downloader>(
                        repo_.surroundings(), std::make_shared<ItemRecord>(record), nullptr))
                    .item;
    };
    const Home home(folder_.path());
    install_engines();
    ASSERT_TRUE(are_found(engines_));
    repo_.surroundings().info_queue.set_blocked(true);
    // Resuming must not even ask about finished downloads, so any question fails the test.
    repo_.surroundings().ask_redownload = [](const auto &...) { ADD_FAILURE() << "what is done stays done"; };
    ItemRecord done{.id = u"done"_s, .state = yst_done};
    done.information.id = done.id;
    done.progress.final_fqpath = write(u"target/clip.mp4"_s, "pictures");
    done.progress.deliveries.delivered = {{.path = done.progress.final_fqpath}};
    const Tvideo_downloader &finished = add_to_list(done);
    done.id = done.information.id = u"moved"_s;
    // The record says that the file is no longer at its place. That alone is no reason to fetch it
    // again.
    done.progress.deliveries.delivered.first().is_there = false;
    const Tvideo_downloader &moved = add_to_list(done);
    done.id = done.information.id = u"subtitled"_s;
    // The length is that of "pictures", 8 bytes, so the film counts as complete and only the
    // subtitle is left to do.
    done.progress.deliveries.delivered = {{.path = done.progress.final_fqpath, .length = 8}};
    done.progress.subtitles_wanted = u"en"_s; // which nobody has started yet
    done.progress.subtitles = {{.is_selected = true, .lang_code = u"en"_s, .extension = u"vtt"_s}};
    done.state = yst_info_avail;
    const Tvideo_downloader &subtitled = add_to_list(done);
    ASSERT_EQ(subtitled.left(), Left::other_file);
    done.id = done.information.id = u"new"_s;
    done.progress = {};
    const Tvideo_downloader &never_started = add_to_list(done);
    done.id = done.information.id = u"queued"_s;
    done.progress.wish = Wish::held; // since before the last start
    const Tvideo_downloader &queued = add_to_list(done);
    window_.downloads().analyse_url(u"https://x.org/1"_s);
    ASSERT_EQ(repo_.getlist().size(), 6);
    // The item added last is the only one that goes through the queue here, so its state shows
    // when the stop and the resumption have taken effect.
    const Tvideo_downloader &analysed = *repo_.getlist().last();
    const auto waits = [&] { return analysed.state() == yst_info_queue; };
    ASSERT_TRUE(waits());

    window_.downloads().stop_all();
    ASSERT_TRUE(wait_for([&] { return analysed.state() == yst_ready; }));
    window_.downloads().resume_all();
    EXPECT_TRUE(wait_for(waits));
    EXPECT_EQ(finished.state(), yst_done);
    EXPECT_EQ(moved.state(), yst_done);
    // For the stored items the mark to start is checked, not the state.
    EXPECT_TRUE(subtitled.autostart());
    EXPECT_TRUE(never_started.autostart());
    EXPECT_TRUE(queued.autostart());
}

} // namespace
