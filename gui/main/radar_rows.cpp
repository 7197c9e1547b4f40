#include "gui/main/radar_rows.h"

#include "core/text/addresses.h"
#include "radar/analysis/exchange.h"

#include <algorithm>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr auto same_visit = 30s;
constexpr auto remembered = 10min;

QUrl referrer_of(const TFullRequest &request)
{
    constexpr auto header = "Referer:"_L1;
    for (const QString &line : header_lines(request.headers))
        if (line.startsWith(header, Qt::CaseInsensitive))
            return QUrl(line.sliced(header.size()).trimmed());
    return {};
}

// Apart from the query: a page may hand each visitor another token.
bool names_stream(const Tvideo_downloader &page, const QString &address)
{
    const size_t source = qHash(strip_url_query(address));
    return std::ranges::count(page.metainfo().streams, source, &Tydl_stream_spec::source_hash) > 0;
}

} // namespace

bool is_false_alarm(const Tvideo_downloader &item)
{
    const erequest_origin origin = item.request().origin;
    if (item.state() == yst_info_none)
        return origin != request_origin_user;
    const bool has_failed = item.state() == yst_info_failed || item.state() == yst_download_failed;
    return has_failed && origin == request_origin_radar && item.download_stop_reason() == ydsr_unsupported;
}

// A browser tells another site only the host of the page, and a player's frame hides even that.
bool RadarRows::Find::is_beside(const Find &stream) const
{
    return is_page && !stream.is_page &&
           (std::chrono::abs(stream.time - time) < same_visit || stream.page == page);
}

bool RadarRows::Find::gives_way_to(const Find &stream) const
{
    if (!is_beside(stream))
        return false;
    if (is_false_alarm(*item))
        return true;
    if (stream.page.host() != page.host())
        return false;
    if (item->state() == yst_info_failed)
        return true;
    const bool is_untouched = item->state() == yst_info_avail && item->percent() <= 0;
    return is_untouched && stream.item && !stream.item->metainfo().streams.isEmpty() &&
           names_stream(*item, stream.item->url());
}

RadarRows::RadarRows(TDownloadRepo &repo, const Call &give_row) : repo_(repo), give_row_(give_row)
{
    settle_soon_.setSingleShot(true);
    settle_soon_.callOnTimeout(this, &RadarRows::settle);
}

void RadarRows::add(Tvideo_downloader &item, bool is_page)
{
    const auto names_it = [&](const Tvideo_downloader *other) { return names_stream(*other, item.url()); };
    const bool waits = is_page || std::ranges::any_of(repo_.getlist(true), names_it);
    finds_.push_back({.item = &item,
                      .is_page = is_page,
                      .page = is_page ? QUrl(item.url()) : referrer_of(item.request())});
    connect(&item, &Tvideo_downloader::OnYdlOperation, this, [this] { settle_soon_.start(0ms); });
    connect(&item, &Tvideo_downloader::removed, this, [this, &item] {
        for (Find &find : finds_)
            if (find.item == &item)
                find.item.clear();
        settle_soon_.start(0ms);
    });
    if (!waits) {
        drop_superfluous_pages();
        show_now(item);
    }
    if (item.state() == yst_ready)
        item.start_get_infos();
    settle_soon_.start(0ms);
}

void RadarRows::note_again(const TFullRequest &request)
{
    finds_.push_back({.item = {}, .page = referrer_of(request)});
    settle_soon_.start(0ms);
}

void RadarRows::show_now(const Tvideo_downloader &item)
{
    for (Find &find : finds_)
        if (find.item == &item && !std::exchange(find.has_row, true))
            give_row_(*find.item);
}

void RadarRows::show_all()
{
    for (const Find &find : finds_)
        if (find.item)
            show_now(*find.item);
}

void RadarRows::drop_unshown()
{
    for (const Find &find : finds_)
        if (find.item && !find.has_row)
            find.item->delete_item(true, false);
}

void RadarRows::drop_superfluous_pages()
{
    for (const Find &find : finds_) {
        if (!find.item || !find.is_page)
            continue;
        if (std::ranges::any_of(finds_, [&](const Find &stream) { return find.gives_way_to(stream); })) {
            repo_.blacklist_urls({address_key(find.item->url())}, false);
            find.item->log().AddLog(LK_INFO, u"Its stream is in the list"_s);
            find.item->delete_item(true, false);
        }
    }
}

void RadarRows::settle()
{
    drop_superfluous_pages();
    const auto is_analysed_now = [](const Find &find) { return find.item && find.item->in_info_queue(); };
    for (const Find &find : finds_) {
        if (!find.item || find.has_row || is_analysed_now(find))
            continue;
        const auto may_be_it = [&](const Find &stream) {
            return is_analysed_now(stream) && find.is_beside(stream);
        };
        if (std::ranges::none_of(finds_, may_be_it))
            show_now(*find.item);
    }
    std::erase_if(finds_, [now = std::chrono::steady_clock::now()](const Find &find) {
        return (find.has_row || !find.item) && now - find.time > remembered;
    });
}
