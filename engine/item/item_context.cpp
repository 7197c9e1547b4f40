#include "engine/item/item_context.h"

#include "core/locale/translation.h"
#include "core/text/format.h"
#include "core/types/enum_set.h"
#include "engine/model/credential.h"

#include <QUrl>

#include <algorithm>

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

ItemContext::ItemContext(ItemSurroundings &around, ItemRecord &&stored, QObject &item)
    : surroundings(around),
      storage(around.storage),
      record(std::move(stored)),
      is_from_cache(record.has_information()),
      item_(item)
{
    if (!record.working_folder.isEmpty())
        storage.working_folder = record.working_folder;
}

ItemContext::~ItemContext()
{
    if (is_save_due_ && !is_removed)
        storage.save_progress(record);
}

QString ItemContext::playlist_title() const
{
    const ItemRecord *list = playlist();
    return list ? list->title() : QString();
}

TCredential ItemContext::credential() const
{
    const TFullRequest &request = record.progress.request;
    return request.has_own_credential() ? request.credential_for(request.url) : shared_credential();
}

const TFullRequest &ItemContext::first_request() const
{
    const ItemRecord *list = playlist();
    return (list ? *list : record).progress.request;
}

// What the settings have. Nothing for what radar has found: nobody has typed that, any page may have named
// it, and the browser has shown what its site gets.
std::function<TCredential(const QString &address)> ItemContext::credential_search() const
{
    const TFullRequest &typed = first_request();
    if (typed.origin == request_origin_radar)
        return [](const QString &) { return TCredential(); };
    return std::bind(surroundings.find_credential, std::placeholders::_1, typed.url);
}

TCredential ItemContext::shared_credential() const
{
    const auto find = credential_search();
    const QString &address = record.progress.request.url;
    const ItemRecord *owner = playlist();
    if (owner && owner->progress.request.has_own_credential())
        return owner->progress.request.credential_for(address);
    const TCredential found = find(address);
    if (!owner || !found.friendly_name.isEmpty())
        return found;
    TFullRequest list = owner->progress.request; // whose cookies may be meant for its titles too
    list.credential = find(list.url);
    const TCredential shared = list.credential_for(address);
    return have_auth(shared) ? shared : found;
}

bool ItemContext::has_login() const
{
    return std::ranges::any_of(*asked_elsewhere_ + QStringList{record.progress.request.url},
                               [known = secrets()](const QString &site) {
                                   return known.credential_for(site).credential_type ==
                                          ECredentialType::ct_username_password;
                               });
}

SiteSecrets ItemContext::secrets() const
{
    const TProgressBloc &progress = record.progress;
    const auto find = [find = credential_search(), asked = asked_elsewhere_](const QString &address) {
        constexpr qsizetype most = 100;
        constexpr qsizetype longest = 2000;
        const QString place =
            QUrl(address).toString(QUrl::RemoveUserInfo | QUrl::RemoveQuery | QUrl::RemoveFragment);
        if (!place.isEmpty() && asked->size() < most && place.size() <= longest && !asked->contains(place))
            *asked += place;
        return find(address);
    };
    SiteSecrets secrets{progress.request, progress.tried.asks_for_basic, find, storage.decrypt};
    if (!progress.request.has_own_credential())
        secrets.request.credential = shared_credential();
    if (const TFullRequest &first = first_request(); first.origin == request_origin_radar)
        secrets.may_ask = rule_for_page(QUrl(first.url)); // else the user has typed what leads there
    return secrets;
}

ReceivedTexts ItemContext::received() const
{
    const TFullRequest &request = record.progress.request;
    if (request.playlist.isEmpty())
        return received_page.texts();
    return received_page.texts() +
           ReceivedTexts{{request.url, u"application/vnd.apple.mpegurl"_s, request.playlist.toUtf8()}};
}

QStringList ItemContext::take_asked_elsewhere()
{
    return std::exchange(*asked_elsewhere_, {});
}

void ItemContext::prepare()
{
    storage.prepare(record, playlist_title());
}

void ItemContext::save()
{
    if (!is_listed() || is_removed)
        return;
    if (record.id.isEmpty() || storage.save_progress(record)) {
        is_save_due_ = is_unsaved_ = false;
        return;
    }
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
    if (std::exchange(is_save_due_, true))
        return;
    QTimer::singleShot(interval, &item_, [this] {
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
