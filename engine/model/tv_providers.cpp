/*
 * Turns the two-column table that yt-dlp prints into providers, sorted by name, by id or left as
 * printed.
 */
#include "engine/model/tv_providers.h"

#include <algorithm>

using namespace Qt::StringLiterals;

QList<TMSO> parse_mso_list(QStringView output, EMSOSortStyle style)
{
    QList<TMSO> providers;
    for (QStringView line : output.tokenize(u'\n')) {
        if (providers.isEmpty() && (line.startsWith("mso"_L1) || line.startsWith("Supported"_L1)))
            continue;
        // The first blank ends the id: "abc  Some Cable" gives the id "abc" and the name "Some
        // Cable". A line without a blank is dropped.
        const auto *blank = std::ranges::find_if(
            line, [](QChar character) { return character == u' ' || character == u'\t'; });
        if (blank != line.end())
            providers.append({QStringView(blank, line.end()).trimmed().toString(),
                              QStringView(line.begin(), blank).toString()});
    }
    if (style != EMSOSortStyle::sort_none)
        std::ranges::stable_sort(
            providers,
            [](const QString &a, const QString &b) { return a.compare(b, Qt::CaseInsensitive) < 0; },
            style == EMSOSortStyle::sort_by_name ? &TMSO::mso_name : &TMSO::mso_id);
    return providers;
}
