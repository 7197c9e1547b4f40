#include "engine/sameness/radar_find.h"

#include "core/text/addresses.h"

#include <algorithm>
#include <functional>

using namespace std::chrono_literals;

namespace {

using enum FindStage;
using Finds = std::vector<RadarFind>;

constexpr auto same_visit = 30s;
constexpr auto late_page = 5s; // a long one may be whole only after its first stream has begun

bool is_of_one_page(const RadarFind &one, const RadarFind &other)
{
    return !one.page.isEmpty() && !other.page.isEmpty() &&
           (one.page == other.page || one.earlier_pages.contains(other.page) ||
            other.earlier_pages.contains(one.page));
}

// A browser tells another site only the host of the page. It means the one that was opened last.
bool is_played_on(const RadarFind &stream, const RadarFind &page, const Finds &all)
{
    if (is_of_one_page(stream, page))
        return true;
    const auto may_be_meant = [&](const RadarFind &other) {
        return other.is_lead && other.time != std::chrono::steady_clock::time_point() &&
               other.time <= stream.time + late_page && other.page.host() == stream.page.host();
    };
    return stream.page.path().size() <= 1 && !stream.page.hasQuery() && may_be_meant(page) &&
           std::ranges::none_of(
               all, [&](const RadarFind &other) { return other.time > page.time && may_be_meant(other); });
}

// A page may hand each visitor another token, so for what it plays itself the place is enough.
bool names(const RadarFind &page, const RadarFind &stream, const Finds &all)
{
    return page.streams.contains(stream.address) ||
           (page.is_lead && !stream.is_lead &&
            std::ranges::any_of(page.streams, std::bind_front(is_same_place, stream.address)) &&
            is_played_on(stream, page, all));
}

// Some sites offer dozens, and each find is compared with the whole list.
bool share_a_stream(const MediumMarks &one, const MediumMarks &other)
{
    for (auto a = one.begin(), b = other.begin(); a != one.end() && b != other.end(); *a < *b ? ++a : ++b)
        if (*a == *b)
            return true;
    return false;
}

bool is_same(const RadarFind &one, const RadarFind &other, const Finds &all)
{
    return is_again(one, other) || (!one.medium.isEmpty() && one.medium == other.medium) ||
           share_a_stream(one.streams, other.streams) || names(one, other, all) || names(other, one, all);
}

bool is_beside(const RadarFind &page, const RadarFind &stream)
{
    return page.is_lead && !stream.is_lead &&
           (is_of_one_page(stream, page) || std::chrono::abs(stream.time - page.time) < same_visit);
}

// Nothing can be had from the page itself.
bool is_superfluous(const RadarFind &page, const RadarFind &stream)
{
    return is_beside(page, stream) &&
           (page.stage == no_medium || (page.stage == failed && stream.page.host() == page.page.host()));
}

int worth(const RadarFind &find)
{
    if (find.stage != ready)
        return find.stage != pending ? 0 : find.is_lead ? 1 : 2;
    return find.is_kept ? 5 : find.is_lead ? 3 : 4;
}

// Among equals it is the one that was there first, unless the browser has a fresh address for it.
bool is_preferred(const RadarFind &other, const RadarFind &find)
{
    if (worth(other) != worth(find) || worth(other) == 0)
        return worth(other) > worth(find);
    if (is_again(other, find))
        return &other > &find;
    return other.has_row != find.has_row ? other.has_row : &other < &find;
}

} // namespace

bool is_again(const RadarFind &find, const RadarFind &known)
{
    return find.address == known.address || share_a_mark(find.marks, known.marks) ||
           find.marks.contains(known.address) || known.marks.contains(find.address);
}

Judgement judge(const RadarFind &find, const Finds &all)
{
    if (find.is_kept)
        return {Judgement::show};
    bool waits = find.is_lead && find.stage == pending;
    for (const RadarFind &other : all) {
        if (&other == &find)
            continue;
        if (is_superfluous(find, other))
            return {Judgement::drop, &other};
        if (is_preferred(other, find) && !(other.is_kept && find.has_row) && is_same(find, other, all)) {
            const bool is_led_there = find.is_lead && is_again(find, other);
            if (other.stage == ready && (find.stage != pending || other.is_kept || is_led_there))
                return {Judgement::drop, &other};
            waits = true;
        }
        waits |= other.stage == pending && is_beside(find, other);
    }
    return {waits && !find.has_row ? Judgement::wait : Judgement::show};
}
