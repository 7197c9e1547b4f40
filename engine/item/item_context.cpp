/*
 * Keeps one download's record together with its own storage and log, and gathers the logins and
 * texts that fetching for it needs. Saving goes through one flag: `save_soon()` and a failed
 * `save()` mark a save as due and start a timer, the timer clears the mark and saves, and the
 * destructor writes what is still due. `playlist` has to be set before titles, secrets or saving
 * are asked for, as calling an empty std::function throws.
 */
#include "engine/item/item_context.h"

#include "core/locale/translation.h"
#include "core/text/format.h"

#include <QUrl>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

QString ItemError::english() const
{
    return format_safe(format, arguments);
}

QString ItemError::translated() const
{
    return format.isEmpty() ? QString() : translate_fmt(format, arguments);
}

QString for_log(const QString &text)
{
    // A text of 2500 characters is cut to 2000 and an ellipsis.
    constexpr qsizetype longest = 2000;
    return text.size() > longest ? text.first(longest) + u'…' : text;
}

namespace {

QString logged_address(const TFullRequest &request)
{
    const bool is_overheard = request.origin == request_origin_radar; // so a token may stand anywhere in it
    return for_log(is_overheard ? QUrl(request.url).host() : request.url);
}

} // namespace

// `is_from_cache` asks `record`, as `stored` has been moved from by then. This relies on `record`
// being declared before it.
ItemContext::ItemContext(ItemSurroundings &around, ItemRecord &&stored, QObject &item)
    : surroundings(around),
      storage(around.storage),
      record(std::move(stored)),
      is_from_cache(record.has_information()),
      item_(item)
{
    // Changes only this download's copy of the storage, not the one it was taken from.
    if (!record.working_folder.isEmpty())
        storage.working_folder = record.working_folder;
}

ItemContext::~ItemContext()
{
    // Writes directly, as `save()` would start another timer on the item if it failed.
    if (is_save_due_ && !is_removed)
        storage.save_progress(record);
}

QString ItemContext::playlist_title() const
{
    const ItemRecord *list = playlist();
    return list ? list->title() : QString();
}

QString ItemContext::login_page() const
{
    const TProgressBloc &progress = record.progress;
    // The first that isn't empty wins; the request's own address is the last resort.
    for (const QString &page : {progress.asked_page, progress.refusing_page, progress.request.login_url})
        if (!page.isEmpty())
            return page;
    return progress.request.url;
}

TCredential ItemContext::credential() const
{
    // Goes through `secrets()`, so the limits set there for what radar has found hold here, too.
    return secrets().credential_for(login_page());
}

SiteSecrets ItemContext::secrets() const
{
    const TProgressBloc &progress = record.progress;
    const ItemRecord *list = playlist();
    SiteSecrets secrets{.request = progress.request,
                        .list = list ? list->progress.request : TFullRequest(),
                        .led_to = {record.information.webpage_url, login_page()},
                        .asks_for_basic = progress.tried.asks_for_basic,
                        .decrypt = storage.decrypt};
    // A title is judged by where its list came from, not by its own request.
    const TFullRequest &first = list ? secrets.list : secrets.request;
    if (first.origin == request_origin_user) // what was copied may come from a page's script
        secrets.typed = first.url;
    // Nothing of the settings for what radar has found: any page may have named it, and the browser has shown
    // what its site gets.
    if (first.origin == request_origin_radar)
        secrets.may_ask = progress.request.leads_home
                              ? rule_for_home_page(QUrl(first.url), page_hosts(), surroundings.moved_hosts)
                              : rule_for_page(QUrl(first.url), progress.request.is_from_home);
    else // each address is asked for many times, and a pattern costs some time
        secrets.find_credential =
            [find = surroundings.find_credential, typed = secrets.typed,
             found = std::make_shared<QHash<QString, TCredential>>()](const QString &address) {
                // The table is shared by all copies of this function, and an address without a
                // credential is remembered as well. Each call of `secrets()` begins with an empty
                // one, so an answer lasts no longer than the secrets it was made for.
                const auto known = found->constFind(address);
                return known == found->constEnd() ? *found->insert(address, find(address, typed)) : *known;
            };
    return secrets;
}

ReceivedTexts ItemContext::received() const
{
    const TFullRequest &request = record.progress.request;
    // A playlist that came with the request is passed on as the text of the request's address.
    if (request.playlist.isEmpty())
        return received_page.texts();
    return received_page.texts() +
           ReceivedTexts{{request.url, u"application/vnd.apple.mpegurl"_s, request.playlist.toUtf8()}};
}

void ItemContext::prepare()
{
    storage.prepare(record, playlist_title());
}

// Who may have named what it fetches.
QSet<QString> ItemContext::page_hosts() const
{
    const ItemRecord *list = playlist();
    // For a download without a list both are the same host, and the set holds just one.
    return {QUrl((list ? *list : record).progress.request.url).host(),
            QUrl(record.progress.request.url).host()};
}

void ItemContext::save()
{
    if (!is_listed() || is_removed)
        return;
    // Once one of its hosts has moved, this stays false, even if the host is no longer among the
    // moved ones later.
    record.progress.request.leads_home &= !surroundings.moved_hosts.intersects(page_hosts());
    // A record without an id isn't written and counts as saved. Clearing both marks also makes a
    // timer that is still running do nothing.
    if (record.id.isEmpty() || storage.save_progress(record)) {
        is_save_due_ = is_unsaved_ = false;
        return;
    }
    // Only the first failure in a row is logged, though it is tried again every two seconds.
    if (!std::exchange(is_unsaved_, true))
        log().AddLog(LK_ERROR, u"Can't save the state of this download in \"%s\"."_s, storage.working_folder);
    save_in(2s); // there may be room by then
}

void ItemContext::save_soon()
{
    if (is_listed())
        save_in(500ms);
}

void ItemContext::save_in(std::chrono::milliseconds interval)
{
    // The timer that runs already decides the time: a `save_soon()` during a retry may wait the
    // whole two seconds.
    if (std::exchange(is_save_due_, true))
        return;
    QTimer::singleShot(interval, &item_, [this] {
        // The mark is cleared before saving, or a failed `save()` would find it still set and
        // start no further try.
        if (std::exchange(is_save_due_, false))
            save();
    });
}

StepResult ItemContext::logged(const StepResult &failure, Tlog_kind kind) const
{
    log().AddLog(kind, for_log(failure.error.english()));
    return failure;
}

const ObjectLog &ItemContext::log() const
{
    constexpr qsizetype short_id = 8;
    // Made on first use, in a const method, which is why `log_` is mutable.
    if (!log_.log_group())
        set_log(ObjectLog(
            u"download "_s + record.id,
            u"Download %1 · %2"_s.arg(record.id.left(short_id), logged_address(record.progress.request))));
    return log_;
}

void ItemContext::set_log(const ObjectLog &log) const
{
    log_ = log;
    log_.AddLog(LK_INFO, u"Address: %s"_s, logged_address(record.progress.request));
    log_.AddLog(LK_INFO, u"Disk hash %s"_s, record.id);
    if (record.entry)
        log_.AddLog(LK_INFO, u"Playlist Item #%d"_s, record.entry->index + 1);
}
