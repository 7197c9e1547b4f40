#include "engine/sameness/radar_find.h"

#include "core/text/addresses.h"

#include <algorithm>
#include <functional>

using namespace std::chrono_literals;

namespace {

using enum FindStage;
using Finds = std::vector<RadarFind>;
using Time = std::chrono::steady_clock::time_point;

constexpr auto same_visit = 30s;
constexpr auto late_page = 5s; // a long one may be whole only after its first stream has begun

// Whether that holds for a visit of each.
template <class Condition>
bool any_visits(const RadarFind &one, const RadarFind &other, Condition holds)
{
    return std::ranges::any_of(one.visits, [&](const RadarVisit &visit) {
        return std::ranges::any_of(other.visits, std::bind_front(holds, std::cref(visit)));
    });
}

bool is_of_one_page(const RadarFind &one, const RadarFind &other)
{
    return any_visits(one, other, [](const RadarVisit &a, const RadarVisit &b) {
        return !a.page.isEmpty() && a.page == b.page;
    });
}

// When a page of that host was opened for the last time before a stream began.
Time time_opened(const RadarFind &page, const RadarVisit &stream)
{
    Time last;
    if (page.is_lead)
        for (const RadarVisit &visit : page.visits)
            if (visit.time <= stream.time + late_page && visit.page.host() == stream.page.host())
                last = std::max(last, visit.time);
    return last;
}

// A browser tells another site only the host of the page. It means the one that was opened last.
bool is_played_on(const RadarFind &stream, const RadarFind &page, const Finds &all)
{
    const auto is_meant = [&](const RadarVisit &visit) {
        const Time time = time_opened(page, visit);
        return visit.page.path().size() <= 1 && !visit.page.hasQuery() && time != Time() &&
               std::ranges::none_of(all,
                                    [&](const RadarFind &other) { return time_opened(other, visit) > time; });
    };
    return is_of_one_page(stream, page) || std::ranges::any_of(stream.visits, is_meant);
}

// A page may hand each visitor another signature. Then it names what it plays itself, unless another page
// names the very stream.
bool names(const RadarFind &page, const RadarFind &stream, const Finds &all)
{
    if (page.streams.contains(stream.address))
        return true;
    const auto is_named_by = [&](const RadarFind &other) {
        return other.is_lead && other.streams.contains(stream.address);
    };
    return page.is_lead && !stream.is_lead &&
           std::ranges::any_of(page.streams, std::bind_front(differ_in_signature, stream.address)) &&
           std::ranges::none_of(all, is_named_by) && is_played_on(stream, page, all);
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
    const auto is_near = [](const RadarVisit &a, const RadarVisit &b) {
        return std::chrono::abs(a.time - b.time) < same_visit;
    };
    return page.is_lead && !stream.is_lead &&
           (is_of_one_page(stream, page) || any_visits(stream, page, is_near));
}

// Nothing can be had from the page itself.
bool is_superfluous(const RadarFind &page, const RadarFind &stream)
{
    const auto is_of_one_host = [](const RadarVisit &a, const RadarVisit &b) {
        return a.page.host() == b.page.host();
    };
    return is_beside(page, stream) &&
           (page.stage == no_medium || (page.stage == failed && any_visits(stream, page, is_of_one_host)));
}

// A page that isn't analysed yet may turn out to be the one that plays the stream.
bool has_rival(const RadarFind &page, const RadarFind &stream, const Finds &all)
{
    return !page.streams.contains(stream.address) && std::ranges::any_of(all, [&](const RadarFind &other) {
        return &other != &page && other.stage == pending && is_beside(other, stream);
    });
}

int worth(const RadarFind &find)
{
    if (find.stage == ready && find.is_kept)
        return 6;
    return (find.stage == ready ? 4 : find.stage == pending ? 2 : 0) + !find.is_lead;
}

// One order for all, or three that are the same could each give way to the next. Among equals it is the one
// that was there first, unless the browser has a fresh address for it.
bool is_preferred(const RadarFind *one, const RadarFind *other)
{
    const auto rank = [](const RadarFind &find) {
        return std::tuple(worth(find), find.renewals, find.has_row);
    };
    return rank(*one) != rank(*other) ? rank(*one) > rank(*other) : one < other;
}

Judgement judge_next(const RadarFind &find, const Finds &all, const std::vector<Judgement> &better_ones)
{
    const bool was_there_before =
        std::ranges::count(find.visits, Time(), &RadarVisit::time) == find.visits.size();
    if (find.is_kept || was_there_before)
        return {Judgement::show};
    bool waits = find.is_lead && find.stage == pending;
    for (const RadarFind &other : all) {
        if (&other == &find || better_ones[std::size_t(&other - all.data())].verdict == Judgement::drop)
            continue;
        if (is_superfluous(find, other))
            return {Judgement::drop, &other};
        const bool may_take_over = other.stage == ready || other.stage == pending;
        if (may_take_over && is_preferred(&other, &find) && !(other.is_kept && find.has_row) &&
            is_same(find, other, all)) {
            const bool is_led_there = find.is_lead && is_again(find, other);
            if (other.stage == ready && (find.stage != pending || other.is_kept || is_led_there) &&
                !has_rival(find, other, all))
                return {Judgement::drop, &other};
            waits = true;
        }
        waits |= other.stage == pending && is_beside(find, other);
    }
    return {waits && !find.has_row ? Judgement::wait : Judgement::show};
}

} // namespace

bool is_again(const RadarFind &find, const RadarFind &known)
{
    return find.address == known.address || share_a_mark(find.marks, known.marks) ||
           find.marks.contains(known.address) || known.marks.contains(find.address);
}

std::vector<Judgement> judge(const Finds &all)
{
    std::vector<const RadarFind *> best_first;
    for (const RadarFind &find : all)
        best_first.push_back(&find);
    std::ranges::sort(best_first, is_preferred);
    std::vector<Judgement> judgements(all.size());
    for (const RadarFind *find : best_first)
        judgements[std::size_t(find - all.data())] = judge_next(*find, all, judgements);
    return judgements;
}
