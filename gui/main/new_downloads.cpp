#include "gui/main/new_downloads.h"

#include "core/locale/retranslation.h"
#include "core/locale/translation.h"
#include "core/settings/fetchora_settings.h"
#include "core/tasks/slices.h"
#include "core/tasks/while_alive.h"
#include "core/text/addresses.h"
#include "core/text/html.h"
#include "engine/model/credential.h"
#include "engine/model/secret_address.h"
#include "engine/repository/repo_settings.h"
#include "gui/controls/one_line.h"
#include "gui/main/status_line.h"
#include "gui/rows/download_list.h"

#include <QCoreApplication>

using namespace Qt::StringLiterals;

namespace {

constexpr quint32 gold = 0xFFFFD700;

bool url_has_playlist_and_video(const QString &url)
{
    const auto has_any = [&](std::initializer_list<QLatin1StringView> parts) {
        return std::ranges::any_of(parts, [&](QLatin1StringView part) { return url.contains(part); });
    };
    return (has_any({"/playlist"_L1, "?list="_L1, "&list="_L1}) &&
            has_any({"?v="_L1, "&v="_L1, "youtu.be/"_L1})) ||
           (url.contains("/video/"_L1) && url.contains("?playlist="_L1)) ||
           (url.contains("/list/"_L1) && url.contains("bvid="_L1));
}

// What happens to a download is logged in a group of its own.
void name_log(Tvideo_downloader &item, const QString &name, const QString &credential_text)
{
    const QString address = without_overheard(item.url(), item.request());
    item.set_log(ObjectLog(untranslated(name), join_texts({name, address}, u" · "_s)));
    TLogEvent event(LK_INFO, credential_text);
    event.AddLogTextArray({}, generate_report(item.credential()));
    item.log().AddLog(event);
}

QString playlist_question(const QString &address)
{
    return html_element(
               u"h2"_s,
               translate_fmt(
                   u"This <a href=\"%s\" class=\"hint--bottom-right\" data-hint=\"%s\">download link</a> is likely to include both a playlist and a single video."_s,
                   {address, address})) +
           html_element(u"h3"_s, translate(u"What do ?"_s)) +
           html_element(
               u"ul"_s,
               html_element(
                   u"li"_s,
                   translate(
                       u"Get <button type=\"button\" class=\"button-zem\" modalresult=\"6\">playlist</button> information, so each item can be downloaded."_s)) +
                   html_element(
                       u"li"_s,
                       translate(
                           u"Get <button type=\"button\" class=\"button-zem\" modalresult=\"7\">video</button> information, to download a single video"_s)));
}

// A list that was read a moment ago has nothing new to tell.
bool may_have_news(const Tvideo_downloader &item)
{
    const qint64 age = QDateTime::currentSecsSinceEpoch() - item.metainfo().creation_timestamp;
    return item.is_playlist() && std::chrono::seconds(age) > list_is_new;
}

// Itself, or some titles of a playlist while the others go on.
bool has_failed(const Tvideo_downloader &item)
{
    return in_error_state(item.state()) || (item.autostart() && item.failed_count() > 0);
}

void resume(Tvideo_downloader &item)
{
    item.go_on_now();
    if (item.has_arrived() || item.state() == yst_info_none)
        return;
    if (item.is_playlist() && has_failed(item))
        item.try_again();
    item.reset_error_state(true);
    item.set_autostart(true);
}

// Neither now nor earlier: a film whose page has gone may be there by half.
bool has_found_nothing(const Tvideo_downloader &item)
{
    if (item.metainfo().creation_timestamp > 0)
        return false;
    const eydl_download_stop_reason reason = item.download_stop_reason();
    return item.state() == yst_info_none || (item.state() == yst_info_failed &&
                                             (reason == ydsr_removed_content || reason == ydsr_unsupported));
}

} // namespace

NewDownloads::NewDownloads(TAppSettings &settings, TDownloadRepo &repo, TnotificationService &questions,
                           DownloadList &list, StatusLine &status)
    : settings_(settings),
      repo_(repo),
      questions_(questions),
      list_(list),
      status_(status),
      radar_finds_(repo, [this](const TFullRequest &request) {
          const auto [item, is_new] = create(request);
          return is_new ? item : nullptr;
      })
{
    connect(&repo, &TDownloadRepo::duplicate_found, this,
            [this](Tvideo_downloader *item) { add_again(*item); });
    connect(&radar_finds_, &RadarFinds::shown, this, &NewDownloads::show_found);
    connect(qApp, &QCoreApplication::aboutToQuit, this, [this] { // the next start brings them back
        for (const Address &address : std::exchange(waiting_, {})) {
            const auto [item, is_new] = create({.url = address.url, .origin = address.origin});
            if (address.is_stopped)
                item->stop_async();
        }
    });
}

TDownloadRepo::Added NewDownloads::create(const TFullRequest &request)
{
    const TDownloadRepo::Added added = repo_.create_downloader(request);
    if (!added.is_new)
        return added;
    apply_defaults(*added.item, settings_);
    const QString credential = added.item->credential().friendly_name;
    name_log(*added.item,
             request.origin == request_origin_radar
                 ? translate_fmt(u"Autodetected download #%d"_s, {++added_count_})
                 : translate_fmt(u"Added download #%d"_s, {++added_count_}),
             credential.isEmpty() ? translate(u"Default credential"_s)
                                  : translate_fmt(u"User credential \"%s\""_s, {credential}));
    added.item->set_prefer_playlist(settings_.value(setting::prefer_playlist) ==
                                    EPlaylistPolicy::prefer_playlist);
    return added;
}

Tvideo_downloader *NewDownloads::analyse_url(const QString &url, erequest_origin origin)
{
    if (url.isEmpty())
        return nullptr;
    const auto [item, is_new] = create({.url = url, .origin = origin});
    if (!is_new) {
        add_again(*item);
        return item;
    }
    doubt_end_of_address(*item);
    if (settings_.value(setting::prefer_playlist) == EPlaylistPolicy::ask && url_has_playlist_and_video(url))
        ask_playlist(*item);
    else
        start(*item);
    return item;
}

void NewDownloads::analyse_urls(const QStringList &urls, erequest_origin origin)
{
    const bool are_others_added = !waiting_.isEmpty();
    for (const QString &url : urls)
        waiting_ += {url, origin};
    if (are_others_added)
        return;
    run_in_slices(this, [this] {
        if (waiting_.isEmpty())
            return false;
        const Address next = waiting_.takeFirst();
        Tvideo_downloader *item = analyse_url(next.url, next.origin);
        if (item && next.is_stopped)
            item->stop_async();
        return true;
    });
}

// The sign at its end may come from a sentence or a chat. Then the site has no such page, and the address
// without it takes the place.
void NewDownloads::doubt_end_of_address(Tvideo_downloader &item)
{
    const QString shorter = extract_first_url(item.url());
    if (shorter.isEmpty() || shorter == item.url())
        return;
    const auto replace = [this, &item, shorter, is_over = false]() mutable {
        if (is_over || !has_found_nothing(item))
            return;
        is_over = true;
        QTimer::singleShot(0, &item, [this, &item, shorter] { // others are still being told of its state
            const erequest_origin origin = item.request().origin;
            item.delete_item(true, false);
            analyse_url(shorter, origin);
        });
    };
    connect(&item, &Tvideo_downloader::OnYdlOperation, this, replace);
}

void NewDownloads::stop_all()
{
    radar_finds_.show_all(); // else Auto start would begin them when they get their rows
    wish_for_stored_ = [](Tvideo_downloader &item) { item.stop_async(); };
    for (Address &address : waiting_)
        address.is_stopped = true;
    for_all_.reset();
    // Until all are stopped, none takes the place of another.
    const auto hold = [&repo = repo_](TRunQueue &queue) {
        const auto go_on = [&repo, was_blocked = queue.blocked()](TRunQueue *held) {
            held->set_blocked(was_blocked || !repo.active());
        };
        queue.set_blocked(true);
        return std::shared_ptr<TRunQueue>(&queue, go_on);
    };
    ItemSurroundings &around = repo_.surroundings();
    for_all([analyses = hold(around.info_queue),
             films = hold(around.download_queue)](Tvideo_downloader *item) { item->stop_async(); });
}

void NewDownloads::resume_all()
{
    wish_for_stored_ = resume;
    for (Address &address : waiting_)
        address.is_stopped = false;
    for_all([](Tvideo_downloader *item) { resume(*item); });
}

// Ends what was wanted of the whole list before.
void NewDownloads::for_all(const std::function<void(Tvideo_downloader *item)> &action)
{
    for_all_ = std::make_unique<QObject>();
    for_each_in_slices(for_all_.get(), repo_.getlist(), [action](Tvideo_downloader &item) { action(&item); });
}

void NewDownloads::add_prepared(std::unique_ptr<Tvideo_downloader> prepared)
{
    const auto [item, is_new] = repo_.unreferenced_add(std::move(prepared));
    if (!is_new)
        return add_again(*item);
    name_log(*item, translate_fmt(u"Added manual download #%d"_s, {added_count_++}),
             translate_fmt(u"Credential \"%s\""_s, {item->credential().friendly_name}));
    add_row(*item);
    list_.show_item(*item);
    if (item->state() == yst_ready)
        item->start_get_infos();
}

void NewDownloads::add_row(Tvideo_downloader &item)
{
    connect(&item, &Tvideo_downloader::OnYdlOperation, this, [this, &item] { schedule_auto_delete(item); });
    list_.add(item);
    schedule_auto_delete(item);
}

void NewDownloads::add_stored(Tvideo_downloader &item)
{
    add_row(item);
    if (wish_for_stored_)
        wish_for_stored_(item);
    else if (item.state() == yst_ready && begins_by_itself(item)) // as good as new
        item.set_autostart(true);
}

bool NewDownloads::begins_by_itself(const Tvideo_downloader &item) const
{
    return settings_.value(setting::autostart_download) && repo_.active() &&
           item.download_stop_reason() != ydsr_user_stopped;
}

// The row stays long enough to be read, and radar doesn't bring it again.
void NewDownloads::schedule_auto_delete(Tvideo_downloader &item)
{
    if (!is_false_alarm(item))
        return;
    QTimer::singleShot(std::chrono::seconds(8), &item, [&repo = repo_, &item] {
        if (!is_false_alarm(item))
            return;
        repo.blacklist_urls({item.url()}, false);
        item.delete_item(true, false);
    });
}

// Who adds it once more has seen something change, or wants it to.
void NewDownloads::add_again(Tvideo_downloader &item)
{
    const bool has_other_film = item.download_stop_reason() == ydsr_other_film; // or had it, a while ago
    if (item.go_on_now() ||
        (has_failed(item) && (has_other_film ? item.start_get_infos(true) : item.try_again())))
        status_.show_message(translate(u"Trying again ..."_s));
    else if (may_have_news(item) && item.start_get_infos(true))
        look_for_news(item);
    else
        status_.show_message(translate(u"Already added ..."_s), StatusLine::Kind::warning);
    radar_finds_.show_now(item);
    item.glow(gold);
}

void NewDownloads::look_for_news(Tvideo_downloader &item)
{
    status_.show_message(translate(u"Looking for new titles ..."_s));
    auto *reading = new QObject(&item);
    const auto tell = [this, &item, reading](eydl_state state) {
        if (in_temporary_state(state))
            return;
        item.disconnect(reading);
        reading->deleteLater();
        if (in_error_state(state) || item.unread_lists() > 0) // its row tells
            return status_.show_message({});
        // Also while the list is open.
        const qsizetype count = std::ranges::count_if(item.list_children(), &Tvideo_downloader::is_new);
        status_.show_message(count > 0 ? translate_fmt(u"%d new title(s) to choose from"_s, {count})
                                       : translate(u"There are no new titles."_s));
    };
    connect(&item, &Tvideo_downloader::OnYdlOperation, reading, tell);
}

// The small window has no rows, so its status line answers.
void NewDownloads::tell_without_list(const Tvideo_downloader &item)
{
    if (!list_.isHidden())
        return;
    const QString title = discreet(one_line(item.title()));
    if (item.state() == yst_ready)
        status_.show_message(translate(u"Added to the list."_s));
    else if (item.state() == yst_info_avail && !item.autostart())
        status_.show_message(translate_fmt(u"Waits in the full window to be started: %s"_s, {title}));
    else if (item.state() == yst_done)
        status_.show_message(translate_fmt(u"Downloaded: %s"_s, {title}));
    else if (in_error_state(item.state()))
        status_.show_message(translate(u"The download has failed. The full window tells why."_s),
                             StatusLine::Kind::error);
}

void NewDownloads::give_row(Tvideo_downloader &item)
{
    add_row(item);
    if (waiting_.isEmpty()) // of many, the last one comes into sight
        list_.show_item(item);
    tell_without_list(item);
    connect(&item, &Tvideo_downloader::OnYdlOperation, this, [this, &item] { tell_without_list(item); });
}

// Its analysis may be over, and one that has failed or was stopped is not begun again.
void NewDownloads::show_found(Tvideo_downloader &item)
{
    give_row(item);
    if (begins_by_itself(item) && !is_false_alarm(item) && !in_error_state(item.state()))
        item.set_autostart(true);
}

void NewDownloads::start(Tvideo_downloader &item)
{
    give_row(item);
    if (settings_.value(setting::autostart_download))
        item.set_autostart(true);
    else
        item.start_get_infos();
}

void NewDownloads::ask_playlist(Tvideo_downloader &item)
{
    const QString address = html_encode(discreet(item.url()));
    questions_.PushNotification({
        .uid = u"ask_playlist"_s,
        .title = translate(u"download playlist or video ?"_s),
        .body = compose([address] { return playlist_question(address); }),
        .dialog_buttons = {create_button(translate(u"playlist"_s), answer::Yes,
                                         translate(u"Get information for the entire playlist."_s)),
                           create_button(translate(u"video"_s), answer::No,
                                         translate(u"Get information for a single video."_s)),
                           create_button(translate(u"Cancel"_s), answer::Cancel,
                                         translate(u"I no longer want to download this item."_s))},
        .show_remember = true,
        .completed =
            while_alive(&item, [this, &item](const TAnswer &answer) { take_playlist_answer(item, answer); }),
        .known_answer = // remembered since, as many addresses may be pasted at once
        [this] {
            const EPlaylistPolicy policy = settings_.value(setting::prefer_playlist);
            if (policy == EPlaylistPolicy::ask)
                return int(answer::None);
            return int(policy == EPlaylistPolicy::prefer_playlist ? answer::Yes : answer::No);
        },
    });
}

void NewDownloads::take_playlist_answer(Tvideo_downloader &item, const TAnswer &answer)
{
    const bool is_playlist = answer.modal_result == answer::Yes;
    if (!is_playlist && answer.modal_result != answer::No)
        return void(item.delete_item(true, false));
    if (answer.remember_checked)
        settings_.commit_value(setting::prefer_playlist, is_playlist ? EPlaylistPolicy::prefer_playlist
                                                                     : EPlaylistPolicy::prefer_video);
    item.set_prefer_playlist(is_playlist);
    start(item);
}
