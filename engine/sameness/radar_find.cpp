#include "engine/sameness/radar_find.h"

#include "core/net/site.h"
#include "core/text/addresses.h"

#include <QSet>

#include <algorithm>
#include <cmath>
#include <functional>

namespace {

using enum FindStage;
using Finds = std::vector<RadarFind>;

// Whether the browser has met the stream where `place` of its visits is that page.
bool is_met_at(const RadarFind &page, const RadarFind &stream, QUrl RadarVisit::*place)
{
    return page.is_lead() && !stream.is_lead() &&
           std::ranges::any_of(page.visits, [&](const RadarVisit &visit) {
               return !visit.document.isEmpty() &&
                      std::ranges::count(stream.visits, visit.document, place) > 0;
           });
}

bool plays_itself(const RadarFind &page, const RadarFind &stream)
{
    return is_met_at(page, stream, &RadarVisit::document);
}

bool plays(const RadarFind &page, const RadarFind &stream) // perhaps in a frame
{
    return plays_itself(page, stream) || is_met_at(page, stream, &RadarVisit::page);
}

// A page may hand each visitor another signature. Then it names what it plays itself.
bool is_one_of(const MediumMarks &named, const RadarFind &page, const RadarFind &stream)
{
    return named.contains(stream.address) || share_a_mark(named, stream.marks) ||
           share_a_mark(named, stream.ways) ||
           (plays(page, stream) &&
            std::ranges::any_of(named, std::bind_front(differ_in_signature, stream.address)));
}

bool names(const RadarFind &page, const RadarFind &stream)
{
    return is_one_of(page.streams, page, stream);
}

// Some sites offer dozens, and each find is compared with the whole list.
bool share_a_stream(const MediumMarks &one, const MediumMarks &other)
{
    for (auto a = one.begin(), b = other.begin(); a != one.end() && b != other.end(); *a < *b ? ++a : ++b)
        if (*a == *b)
            return true;
    return false;
}

// It may serve another film to each cookie, and another programme every evening.
bool share_only_an_address(const RadarFind &one, const RadarFind &other)
{
    return one.is_over || other.is_over ||
           (one.address == other.address && one.content != 0 && other.content != 0 &&
            one.content != other.content);
}

// Any page may show the film of another site, or one that looks alike, under a name of its own.
bool share_a_site(const RadarFind &one, const RadarFind &other)
{
    if (one.is_from_list || other.is_from_list)
        return true;
    const auto sites_of = [](const RadarFind &find) {
        QSet<QString> sites;
        for (const RadarVisit &visit : find.visits)
            sites += {site_of(visit.document), site_of(visit.page)};
        return sites - QSet{QString()};
    };
    const QSet<QString> sites = sites_of(one);
    const QSet<QString> others = sites_of(other);
    return sites.isEmpty() || others.isEmpty() || sites.intersects(others);
}

// News pages name their film as a file, too, that nobody plays. An extractor of the site's own knows better.
bool names_as_file(const RadarFind &page, const RadarFind &stream)
{
    const bool is_alike = page.length > 0 && stream.length > 0
                              ? std::abs(page.length - stream.length) <= 3 // seconds, as both may be rounded
                              : stream.is_told && is_web_address(page.medium);
    return page.stage == ready && is_alike && page.titles.isEmpty() && plays(page, stream);
}

bool is_same(const RadarFind &one, const RadarFind &other)
{
    if (share_only_an_address(one, other))
        return false;
    if (!one.medium.isEmpty() && one.medium == other.medium)
        return true;
    return (is_again(one, other) || share_a_stream(one.streams, other.streams) || names(one, other) ||
            names(other, one) || names_as_file(one, other) || names_as_file(other, one)) &&
           share_a_site(one, other);
}

bool was_removed_there(const RadarFind &find, const RadarFind &other)
{
    return other.stage == gone && other.has_row && share_a_visit(find, other);
}

// The user doesn't want what the page may offer a second time.
bool was_removed(const RadarFind &find, const RadarFind &other)
{
    return was_removed_there(find, other) && is_same(find, other);
}

int worth(const RadarFind &find)
{
    if (find.stage == ready && find.is_kept)
        return 6;
    return (find.stage == ready ? 4 : find.stage == pending ? 2 : 0) + !find.is_lead();
}

// One order for all, or three that are the same could each give way to the next. Among equals it is the one
// that was there first.
bool is_preferred(const RadarFind *one, const RadarFind *other)
{
    const auto rank = [](const RadarFind &find) { return std::pair(worth(find), find.has_row); };
    return rank(*one) != rank(*other) ? rank(*one) > rank(*other) : one < other;
}

Judgement judge_next(const RadarFind &find, const Finds &all, const std::vector<Judgement> &better_ones)
{
    if (find.is_kept || find.was_there_before)
        return {Judgement::show};
    if (find.stage == gone || (find.is_lead() && find.stage == no_medium && !find.has_row))
        return {Judgement::drop};
    if (!find.has_row && std::ranges::any_of(all, std::bind_front(was_removed, find)))
        return {Judgement::drop};
    const auto has_own_row = [&](const MediumMarks &title) { // or had one
        return std::ranges::any_of(all, [&](const RadarFind &other) {
            const bool is_shown = other.stage == ready &&
                                  better_ones[std::size_t(&other - all.data())].verdict != Judgement::drop;
            return !other.is_lead() && is_one_of(title, find, other) &&
                   (is_shown || was_removed_there(find, other));
        });
    };
    if (!find.titles.isEmpty() && std::ranges::all_of(find.titles, has_own_row))
        return {Judgement::drop};
    bool waits = find.is_lead() && find.stage == pending;
    for (const RadarFind &other : all) {
        if (&other == &find || better_ones[std::size_t(&other - all.data())].verdict == Judgement::drop)
            continue;
        if ((find.stage == no_medium && plays(find, other)) ||
            (find.stage == failed && plays_itself(find, other))) // its site refuses only us
            return {Judgement::drop, &other};
        const bool may_take_over = other.stage == ready || other.stage == pending;
        if (may_take_over && is_preferred(&other, &find) && !(other.is_kept && find.has_row) &&
            is_same(find, other)) {
            const bool is_led_there = find.is_lead() && is_again(find, other);
            if (other.stage == ready && (find.stage != pending || other.is_kept || is_led_there))
                return {Judgement::drop, &other};
            waits = true;
        }
        waits |= other.stage == pending && plays(find, other);
    }
    return {waits && !find.has_row ? Judgement::wait : Judgement::show};
}

} // namespace

bool is_again(const RadarFind &find, const RadarFind &known)
{
    return !share_only_an_address(find, known) &&
           (find.address == known.address || share_a_mark(find.marks, known.marks) ||
            find.marks.contains(known.address) || known.marks.contains(find.address));
}

bool share_a_visit(const RadarFind &one, const RadarFind &other)
{
    return std::ranges::any_of(one.visits, [&](const RadarVisit &visit) {
        return !visit.page.isEmpty() && std::ranges::any_of(other.visits, [&](const RadarVisit &earlier) {
            return visit.page == earlier.page && visit.opened == earlier.opened;
        });
    });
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
