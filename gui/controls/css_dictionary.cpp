/*
 * Keeps style sheets under lower-case names and signals when a sheet is set or another one becomes
 * the default.
 */
#include "gui/controls/css_dictionary.h"

#include <utility>

using namespace Qt::StringLiterals;

void TCSSDictionary::set_css(const QString &css_id, const QString &css)
{
    entries_[css_id.toLower()] = css;
    emit css_changed();
}

std::optional<QString> TCSSDictionary::find_css(const QString &lookup) const
{
    const QString name = lookup.toLower();
    // "default" is looked up under the chosen name; an unknown name gives nullopt, not an empty
    // sheet.
    const auto entry = entries_.find(name == "default"_L1 ? default_css_.toLower() : name);
    return entry == entries_.end() ? std::nullopt : std::optional(*entry);
}

void TCSSDictionary::set_default_css(const QString &css_id)
{
    if (std::exchange(default_css_, css_id) != css_id)
        emit css_changed();
}
