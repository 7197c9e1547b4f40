#include "core/settings/setting_description.h"

#include "core/locale/translation.h"

bool is_shown(const SettingDescription &setting, EAppSettingExpertise level, QStringView search_term)
{
    const QStringView term = search_term.trimmed();
    return term.isEmpty() ? setting.level <= level
                          : translate(setting.title).contains(term, Qt::CaseInsensitive);
}
