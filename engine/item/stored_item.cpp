#include "engine/item/stored_item.h"

#include "core/net/site.h"
#include "engine/cookies/request_cookies.h"
#include "engine/item/download_plan.h"
#include "engine/item/work_state.h"
#include "engine/model/credential.h"
#include "engine/model/format_selection.h"
#include "engine/model/item_files.h"

#include <QFileInfo>

#include <algorithm>
#include <utility>

using namespace Qt::StringLiterals;

StoredItem::StoredItem(ItemSurroundings &surroundings, const ItemRecordPtr &record, QObject *parent)
    : QObject(parent), context_(surroundings, std::move(*record), *this)
{
}

QString StoredItem::format() const
{
    const QString &chosen = record_.progress.user_format;
    return chosen.isEmpty() ? metainfo().preset_format_id : chosen;
}

QString StoredItem::arrived_path() const
{
    if (have_final_file(record_.progress))
        return final_path();
    QString last;
    for (const DeliveredFile &file : record_.progress.deliveries.delivered)
        if (file.is_there)
            last = file.path;
    return last;
}

QStringList StoredItem::delivered_paths() const
{
    QStringList paths;
    for (const DeliveredFile &file : record_.progress.deliveries.delivered)
        if (file.path == final_path())
            paths.prepend(file.path);
        else
            paths += file.path;
    return paths;
}

QString StoredItem::target_folder() const
{
    return context_.storage.place(record_, {}).target_folder;
}

std::optional<Tydl_stream_spec> StoredItem::selected_stream(bool TStreamState::*has_it) const
{
    const auto &streams = record_.progress.streams;
    const auto chosen = std::ranges::find(streams, true, has_it);
    const Tydl_stream_spec *stream =
        chosen == streams.end() ? nullptr : stream_spec(metainfo(), chosen->stream_id);
    return stream ? std::optional(*stream) : std::nullopt;
}

qint64 StoredItem::media_size() const
{
    if (const qint64 arrived = final_file_size(record_.progress); arrived > 0)
        return arrived;
    qint64 size = 0;
    for (const TStreamState &stream : record_.progress.streams) {
        if (stream.expected_size <= 0)
            return 0;
        size += stream.expected_size;
    }
    return size;
}

QString StoredItem::metainfo_path() const
{
    const QString path = context_.storage.info_path(record_.id);
    return QFileInfo(path).isFile() ? path : QString();
}

qsizetype StoredItem::find_format(const QString &format_id) const
{
    const Tydl_stream_spec *stream = stream_spec(metainfo(), format_id);
    return stream ? stream - formats().constData() : -1;
}

bool StoredItem::needs_postprocess() const
{
    return needs_conversion(record_.progress);
}

bool StoredItem::lacks_subtitles() const
{
    return !std::ranges::all_of(subtitles_to_embed(record_.progress), is_available);
}

MediaFault StoredItem::fault() const
{
    const bool has_file = state() == yst_done && have_final_file(record_.progress);
    return has_file ? gravest_fault(record_) : MediaFault::none;
}

QStringList StoredItem::rawlog_files() const
{
    return context_.storage.rawlog_files(record_.id);
}

void StoredItem::set_title_start(TitleStart value)
{
    record_.progress.title_start = value;
    save();
}

void StoredItem::set_prefer_playlist(bool value)
{
    if (value == prefer_playlist())
        return;
    if (in_temporary_state(state()) && !queued())
        return log().AddLog(LK_WARNING, u"Change prefer_playlist to %d while in state %s has been ignored"_s,
                            value ? -1 : 0, ydl_state_name(state()));
    record_.progress.prefer_playlist = value;
    save();
}

void StoredItem::follow_target_folder()
{
    context_.storage.target_folder = context_.surroundings.storage.target_folder;
    if (!record_.has_information() || !record_.progress.deliveries.moving_to.isEmpty())
        return;
    const QString before = final_path();
    plan_final_path(record_.progress, context_.storage.place(record_, context_.playlist_title()));
    if (final_path() != before)
        save();
}

bool StoredItem::guard_parameter(const QString &name) const
{
    const bool is_running = in_temporary_state(state()) && !queued();
    if (is_running)
        log().AddLog(LK_WARNING,
                     u"Cannot set parameter %s while a download or conversion operation is in progress"_s,
                     name);
    return !is_running;
}

bool StoredItem::set_referer(const QString &value)
{
    if (!guard_parameter(u"referer"_s))
        return false;
    context_.options.referer = value;
    return true;
}

bool StoredItem::set_user_agent(const QString &value)
{
    if (!guard_parameter(u"user agent"_s))
        return false;
    context_.options.user_agent = value;
    return true;
}

QList<TCredential> StoredItem::credentials() const
{
    const SiteSecrets secrets = context_.secrets();
    return {secrets.deciphered_credential_for(login_page()), secrets.deciphered_credential_for(url())};
}

bool StoredItem::update_credentials(const TCredential &value, const QString &page)
{
    if (!in_stable_state(state()))
        return false;
    TFullRequest &request = record_.progress.request;
    request.credential = {};
    request.login_url.clear();
    request.is_anonymous = false;
    if (!same_as(value, context_.secrets().credential_for(page), true)) { // else it is shared with others
        request.credential = value;
        request.credential.friendly_name.clear();
        request.credential.match_string.clear();
        request.is_anonymous = !have_auth(value);
        if (is_for_any_host(value))
            request.login_url = page;
        prefer_credential(page);
    }
    context_.options.list_cookies.clear(); // of another session
    save();
    return true;
}

// What radar has recorded of a session gives way to what the user has chosen for that site.
void StoredItem::prefer_credential(const QString &page)
{
    TFullRequest &request = record_.progress.request;
    if (request.origin != request_origin_radar || !request.has_own_credential())
        return;
    const QString site = site_of(QUrl(page));
    request.headers = headers_without_cookies_of(site, request);
    request.page_headers =
        headers_without_cookies_of(site, {.url = request.page, .headers = request.page_headers});
}

void StoredItem::take_fresh_request(const TFullRequest &value)
{
    TFullRequest &request = record_.progress.request;
    const bool may_lead_home = value.leads_home && !request.leads_home;
    if (request.url != value.url || may_lead_home)
        record_.information.expiration = 1; // the old addresses may have run out, or be a stranger's
    request.move_to(value.url);
    if (std::exchange(request.headers, value.headers) != value.headers)
        request.sent_elsewhere.clear(); // those were others
    request.received = value.received;
    if (!value.page.isEmpty()) { // else nobody has seen it since
        request.named_subtitles = value.named_subtitles;
        request.page = value.page;
        request.page_headers = value.page_headers;
        request.ways = value.ways;
    }
    request.playlist = value.playlist;
    request.is_from_home = value.is_from_home;
    request.leads_home = value.leads_home;
    prefer_credential(login_page());
    context_.save_soon();
}

void StoredItem::take_origin(erequest_origin value)
{
    erequest_origin &origin = record_.progress.request.origin;
    if (value == origin || (value != request_origin_user && origin != request_origin_radar))
        return; // it was typed or copied before
    origin = value;
    context_.save_soon();
}

void StoredItem::take_sent_headers(const QHash<QString, QStringList> &servers_by_line)
{
    TFullRequest &request = record_.progress.request;
    const QStringList before = request.sent_elsewhere;
    for (const QString &line : secret_headers(request.headers))
        for (const QString &server : servers_by_line.value(line))
            if (!request.headers_for(server).contains(line))
                request.sent_elsewhere += line.section(u':', 0, 0) + u' ' + server;
    if (request.sent_elsewhere != before)
        context_.save_soon();
}

bool StoredItem::cleanup_workfiles()
{
    if (in_temporary_state(state()) || !discard_work_files(record_.progress))
        return false;
    save();
    return true;
}
