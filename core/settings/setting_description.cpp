#include "core/settings/setting_description.h"

#include "core/locale/translation.h"

bool is_shown(const SettingDescription &setting, EAppSettingExpertise level, QStringView search_term)
{
    const QStringView term = search_term.trimmed();
    if (term.isEmpty())
        return setting.level <= level;
    return translate(setting.title).contains(term, Qt::CaseInsensitive) ||
           translate(setting.search_tags).contains(term, Qt::CaseInsensitive);
}
