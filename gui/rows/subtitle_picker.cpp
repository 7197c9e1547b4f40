/*
 * Turns a choice of subtitles into an entry of the language picker. subtitle_item() takes text and
 * value from the choice, the flag from choice_flag() and the state icon from state_icon(), then
 * adds further names for the entry.
 */
#include "gui/rows/subtitle_picker.h"

#include "core/locale/translation.h"
#include "gui/language/flags.h"
#include "gui/theme/icon.h"

using namespace Qt::StringLiterals;

namespace {

QIcon state_icon(eydl_subtitle_state state)
{
    switch (state) {
    case ysubs_online:
        // Shares the globe below the switch, which also catches a value without a case.
        break;
    case ysubs_downloading:
        return theme_icon(u"download"_s, ThemeRole::accent);
    case ysubs_available:
        return theme_icon(u"save"_s, ThemeRole::accent);
    case ysubs_unavailable:
        return theme_icon(u"error"_s, ThemeRole::error);
    }
    return theme_icon(u"globe"_s, ThemeRole::faint);
}

} // namespace

QIcon choice_flag(const RowChoice &choice)
{
    if (choice.language == "qaa"_L1 || choice.value == "all"_L1) // the original language; every language
        return flag_icon(u"earth"_s);
    if (choice.language == "qad"_L1) // audio description
        return theme_icon(u"volume"_s);
    if (choice.language == "qsm"_L1) // for the deaf
        return theme_icon(u"subtitles"_s);
    return language_flag(find_language(choice.language));
}

TLangItem subtitle_item(const RowChoice &choice)
{
    TLangItem item{.id_main = choice.value,
                   .display_name = choice.text,
                   .hint = choice.hint,
                   .flag = choice_flag(choice),
                   .state = choice.state ? state_icon(*choice.state) : QIcon(),
                   .enabled = choice.is_offered(),
                   .id_aliases = {{choice.value}}};
    const bool is_automatic = choice.value.startsWith("auto-"_L1);
    // An automatic subtitle keeps its mark in the further names too: with qsm it is known as
    // "auto-deaf", where another is plain "deaf".
    const QString prefix = is_automatic ? u"auto-"_s : QString();
    if (choice.language == "qsm"_L1)
        item.id_aliases += {{prefix + "deaf"_L1}, {prefix + translate(u"deaf"_s)}};
    else if (const TLocaleItem *locale = find_language(choice.language))
        item.set_locale(*locale, prefix);
    // So "all" names each entry that has a state, save the automatic ones.
    if (choice.state && !is_automatic)
        item.add_alias(u"all"_s);
    return item;
}
