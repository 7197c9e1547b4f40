#include "engine/item/list_reading.h"

#include "core/locale/translation.h"
#include "core/tasks/worker.h"
#include "core/text/addresses.h"
#include "engine/item/private_json.h"
#include "engine/sameness/listed_title.h"
#include "engine/sameness/medium.h"

#include <QJsonArray>
#include <QJsonDocument>

#include <algorithm>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// That radar has found; so it is no playlist.
bool is_page_of_film(const ItemRecord &asking, const QString &address)
{
    return address == asking.progress.request.page;
}

// A title that has the list's address is asked for in the same way.
ItemRecord record_of_list(const ItemRecord &playlist, const QString &address)
{
    const TProgressBloc &progress = playlist.progress;
    ItemRecord record{.id = playlist.id};
    record.progress.request = {.url = address,
                               .headers = is_page_of_film(playlist, address)
                                              ? progress.request.page_headers
                                              : progress.request.headers_for(address),
                               .origin = progress.request.origin,
                               .is_from_home = progress.request.is_from_home,
                               .leads_home = progress.request.leads_home};
    record.progress.tried = {.extra_params = progress.tried.extra_params,
                             .asks_for_basic = progress.tried.asks_for_basic,
                             .browser = progress.tried.browser};
    record.progress.prefer_playlist = progress.prefer_playlist && address == progress.request.url;
    return record;
}

Tydl_meta_information read_list(const QByteArray &document)
{
    QJsonObject json = QJsonDocument::fromJson(document).object();
    remove_secrets(json);
    if (!json.contains("entries"_L1)) // one is left, and so the page is that one
        json = {{u"entries"_s, QJsonArray{json}}};
    Tydl_meta_information list;
    list.json_read(json);
    return list;
}

QHash<QString, ListAnswer> find_answers(const QByteArray &document, const QByteArray &cookies,
                                        const QList<Tydl_playlist_entry> &titles)
{
    const Tydl_meta_information list = read_list(document);
    const QList<qsizetype> places = find_titles(titles, list.entries);
    QHash<QString, ListAnswer> answers;
    for (qsizetype title = 0; title < titles.size(); ++title)
        if (places[title] >= 0)
            answers[titles[title].download_id] = {.entry = list.entries[places[title]], .cookies = cookies};
    return answers;
}

// Of a film that radar has found nobody knows more than where it was. So it is looked for among all addresses
// that its page names, and one that has led there before is certain.
QHash<QString, ListAnswer> find_film(const QByteArray &document, const QByteArray &cookies,
                                     const Tydl_playlist_entry &film, const MediumMarks &ways)
{
    QList<Tydl_playlist_entry> present;
    for (const Tydl_playlist_entry &entry : read_list(document).entries)
        for (const auto &format : entry.document["formats"_L1].toArray())
            for (const auto &member : {"url"_L1, "manifest_url"_L1})
                if (const QString address = format[member].toString(); !address.isEmpty())
                    present += {.url = address};
    const auto has_led_there = [&](const Tydl_playlist_entry &entry) {
        return ways.contains(address_mark(entry.url));
    };
    const auto way = std::ranges::find_if(present, has_led_there);
    const qsizetype place =
        way != present.end() ? way - present.begin() : find_titles({film}, present).first();
    if (place < 0)
        return {};
    return {{film.download_id, {.entry = present[place], .cookies = cookies}}};
}

} // namespace

ListReading::ListReading(ItemContext &playlist, const QString &address,
                         const QList<Tydl_playlist_entry> &titles)
    : playlist_(playlist),
      context_(playlist.surroundings, record_of_list(playlist.record, address), *this),
      runner_(context_),
      page_(context_, runner_),
      titles_(titles),
      is_of_film_(is_page_of_film(playlist.record, address))
{
    context_.storage = playlist.storage;
    context_.options = playlist.options;
    context_.playlist = [&playlist] { return &playlist.record; };
    context_.set_log(playlist.log());
    connect(&page_, &PageFetch::list_read, this, &ListReading::take_list);
    connect(&page_, &PageFetch::ended, this, &ListReading::take_end);
    connect(&runner_, &ItemRunner::interrupted, this, &ListReading::take_end);
    start();
}

bool ListReading::can_tell(const QString &title_id) const
{
    return is_running_ || (!new_until_.hasExpired() && !told_.contains(title_id));
}

void ListReading::ask(const QString &title_id, const Take &take)
{
    waiting_ += {title_id, take};
    if (!is_running_)
        answer();
}

void ListReading::stop()
{
    waiting_.clear();
    runner_.drop();
    is_running_ = false;
}

void ListReading::start()
{
    is_running_ = true;
    runner_.with_engines([this] { page_.start_list(); });
}

void ListReading::take_list(const QByteArray &document, const QByteArray &cookies, const StepResult &rest)
{
    rest_.result = rest;
    if (rest.event == ItemEvent::run_succeeded)
        rest_.result = {ItemEvent::run_failed,
                        ydsr_removed_content,
                        {translatable(u"The list no longer has this title."_s)}};
    const auto take = [this](const QHash<QString, ListAnswer> &answers) {
        answers_ = answers;
        end(list_is_new);
    };
    run_on_worker(
        this,
        [document, cookies, titles = titles_, ways = playlist_.record.progress.request.ways,
         is_of_film = is_of_film_] {
            return is_of_film ? find_film(document, cookies, titles.first(), ways)
                              : find_answers(document, cookies, titles);
        },
        runner_.unless_stopped(take), &context_.surroundings.document_worker);
}

void ListReading::take_end(const StepResult &failure)
{
    rest_.result = failure;
    rest_.refusing_page = context_.record.progress.asked_page;
    end(10s); // the user may try again, but not each title by itself
}

void ListReading::end(std::chrono::seconds lasting)
{
    is_running_ = false;
    runner_.leave_site();
    playlist_.options.browser_cookies = context_.options.browser_cookies; // it isn't asked for them again
    const Tried &tried = context_.record.progress.tried;
    Tried &known = playlist_.record.progress.tried; // what the site wants, it wants the next time, too
    known.browser = tried.browser;
    known.asks_for_basic = tried.asks_for_basic;
    known.extra_params = tried.extra_params;
    new_until_.setRemainingTime(lasting);
    answer();
}

void ListReading::answer()
{
    for (const auto &[title, take] : std::exchange(waiting_, {})) {
        told_ += title;
        take(answers_.value(title, rest_));
    }
}
