/*
 * Filters settings by level, or by a search in their translated texts.
 */
#include "core/settings/setting_description.h"

#include "core/locale/translation.h"

#include <algorithm>

bool is_shown(const SettingDescription &setting, EAppSettingExpertise level, QStringView search_term)
{
    const QStringList words = search_term.toString().simplified().split(u' ', Qt::SkipEmptyParts);
    if (words.isEmpty())
        return setting.level <= level;
    // The line break keeps a word from matching across both texts.
    const QString texts = translate(setting.title) + u'\n' + translate(setting.search_tags);
    return std::ranges::all_of(words, [&](QStringView word) {
        // Only from four letters on: "dns" keeps its s.
        if (word.size() > 3 && word.endsWith(u's')) // "subtitles" finds "Subtitle languages"
            word.chop(1);
        return texts.contains(word, Qt::CaseInsensitive);
    });
}
