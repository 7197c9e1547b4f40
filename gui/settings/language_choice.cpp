/*
 * Fills a picker with the languages that have a translation, and tells the user how a refresh of
 * that list went. set_value() puts the setting into the picker and follow() connects the engine;
 * both end in fill(), which builds the items anew and works with an empty list until there is an
 * engine. The refresh button also serves as a flag: while it is disabled, the user has asked and
 * no answer has come.
 */
#include "gui/settings/language_choice.h"

#include "core/locale/international.h"
#include "core/locale/retranslation.h"
#include "core/locale/translation.h"
#include "core/text/html.h"
#include "gui/controls/bubble.h"
#include "gui/controls/icon_button.h"
#include "gui/controls/layouts.h"
#include "gui/language/combo_lang.h"
#include "gui/language/flags.h"
#include "gui/language/translation_engine.h"
#include "gui/settings/field_edge.h"

using namespace Qt::StringLiterals;

namespace {

const auto system_language_id = u"user"_s;

// The system language comes first if it has a translation, then the software's own language, then
// the others by rank. The stable sort keeps the given order among equal ranks.
QList<TLangItem> language_items(const TranslationList &list)
{
    TLangItem own{TTranslationEngine::own_language_id(),
                  translate(u"Software language (English, United States)"_s),
                  translate(u"English, United States"_s), flag_icon(u"us"_s)};
    QList<TLangItem> items;
    if (const auto system = list.is_available(system_language_id)) {
        const QString name = system->lang->display_loc();
        items += {system_language_id, translate_fmt(u"System language (%s)"_s, {name}), name,
                  language_flag(system->lang)};
    } else {
        // Without a translation for the system language, one item stands for both: it takes the
        // system's id as its main one and keeps its former id as an alias, so a setting with
        // either id finds it.
        own.add_alias(std::exchange(own.id_main, system_language_id));
    }
    items += own;

    TranslationList::Entries entries = list.entries();
    std::ranges::stable_sort(entries, {}, &TTranslationAvailable::sort_rank);
    for (const TTranslationAvailable &entry : entries)
        items += {entry.key(), entry.describe(), entry.describe(), language_flag(entry.lang)};
    return items;
}

} // namespace

LanguageChoice::LanguageChoice(const std::function<void(const QString &)> &changed,
                               const std::function<void(const QString &)> &describe)
    : picker_(new TComboLang(Eselectmethod::single)),
      refresh_(icon_button(u"retry"_s, translate(u"Refresh the list of translations"_s)))
{
    lay_out(*this, in_row({{picker_, 1}, refresh_}, field_gap));
    picker_->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    setFocusProxy(picker_);

    connect(picker_, &TComboLang::languages_changed, this, changed);
    // This signal comes only when the user picks an entry, so filling the picker or setting its
    // value describes nothing.
    connect(picker_, &QComboBox::activated, this, [this, describe](int index) {
        describe(derive(retranslate(picker_->LangItems().value(index).hint), html_encode));
    });
}

void LanguageChoice::set_value(const QString &lang_id)
{
    picker_->set_languages(lang_id);
    // The new id may need an alias or an item of its own, which fill() adds.
    fill();
}

void LanguageChoice::follow(TTranslationEngine &languages, const std::function<QString()> &translator_id)
{
    languages_ = &languages;
    connect(&languages, &TTranslationEngine::OnTranslationListChanged, this, &LanguageChoice::fill);
    connect(&languages, &TTranslationEngine::OnTranslationAfterApply, this, &LanguageChoice::fill);
    connect(&languages.parser(), &TTranslationParser::load_failed, this, [this] {
        show_bubble(translate(u"This translation can't be loaded. The log tells why."_s), *picker_);
    });
    connect(refresh_, &QToolButton::clicked, this, [=, this] {
        // Disabling a button that has the focus would pass it on to another widget, so the picker
        // takes it first.
        picker_->setFocus();
        // Comes before the request, so that the handler of lists_done finds the button disabled
        // however soon the answer arrives.
        refresh_->setEnabled(false);
        languages_->refresh_list(translator_id());
    });
    connect(&languages, &TTranslationEngine::lists_done, this, [=, this](bool has_failed) {
        if (refresh_->isEnabled())
            return; // nobody has asked
        refresh_->setEnabled(true);
        show_bubble(has_failed ? translate(u"The list of translations can't be fetched."_s)
                               : list_report(translator_id()),
                    *picker_);
    });
    fill();
    languages.refresh_local_list(); // a translator may have put files there
}

void LanguageChoice::point_at_refresh()
{
    // A bubble needs a visible button to point at; otherwise the hint is dropped.
    if (isVisible())
        show_bubble(translate(u"Please click here to refresh the list of available translations"_s),
                    *refresh_);
}

void LanguageChoice::fill()
{
    const TranslationList list = languages_ ? languages_->parser().list() : TranslationList();
    QList<TLangItem> items = language_items(list);

    // The setting may name a translation in another way than by its key, or one that isn't listed.
    const QString &lang_id = picker_->languages();
    const auto meant = list.is_available(lang_id);
    // Makes sure that the current setting has an item. An id that means a listed translation
    // becomes an alias of its item; any other gets an item with the id itself as its text. The
    // part before the first | chooses the flag, such as "de" in "de|x".
    if (std::ranges::none_of(items, [&](const TLangItem &item) { return item.match(lang_id); })) {
        // The result of the search is used untested. This relies on language_items() having made
        // an item with that key for each listed translation.
        if (meant)
            std::ranges::find(items, meant->key(), &TLangItem::id_main)->add_alias(lang_id);
        else
            items +=
                {lang_id, lang_id, {}, language_flag(find_translation_locale(lang_id.section(u'|', 0, 0)))};
    }
    picker_->set_items(items);
}

// Needs the engine, so it may be called only after follow(). With 40 translations, 3 of them from
// the given translator, it gives two lines, one for each number; without a translator only the
// first.
QString LanguageChoice::list_report(const QString &translator_id) const
{
    const TranslationList::Entries &entries = languages_->parser().availables();
    const QString all = translate_fmt(u"%d translation(s) available."_s, {entries.size()});
    if (translator_id.isEmpty())
        return all;
    const auto own = std::ranges::count(entries, translator_id, &TTranslationAvailable::channel);
    return join_texts({all, translate_fmt(u"Found %d from \"%s\""_s, {own, translator_id})}, u"\n"_s);
}
