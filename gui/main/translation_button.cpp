/*
 * Puts a button on the side bar that loads the translation again and tells the outcome in a bubble
 * beside it. The translator ID in the settings decides whether the button shows. The outcome
 * arrives later through signals of the engine and its parser, and is told only while the button is
 * visible.
 */
#include "gui/main/translation_button.h"

#include "core/locale/locale_item.h"
#include "core/locale/translation.h"
#include "core/settings/app_settings.h"
#include "core/settings/fetchora_settings.h"
#include "core/tasks/while_alive.h"
#include "gui/controls/bubble.h"
#include "gui/controls/icon_button.h"
#include "gui/language/translation_engine.h"
#include "gui/main/side_bar.h"

using namespace Qt::StringLiterals;

void add_translation_button(SideBar &side_bar, TTranslationEngine &languages, TAppSettings &settings)
{
    QToolButton *button = icon_button(u"language"_s, translate(u"Reload your custom translations"_s));
    side_bar.add_button(button);
    const auto follow_id =
        while_alive(button, [button](const QString &id) { button->setVisible(!id.trimmed().isEmpty()); });
    // Sets the first state by hand; the handler below takes care of later changes. An ID of
    // nothing but spaces counts as none.
    follow_id(settings.value(setting::lang_translator_id));
    settings.set_on_change(setting::lang_translator_id, follow_id);

    // A pointer, because the [=] lambdas below would try to copy the parser itself if this were a
    // reference.
    TTranslationParser *parser = &languages.parser();
    QObject::connect(button, &QToolButton::clicked, &languages,
                     [&] { languages.start_load_translation(true); });
    QObject::connect(&languages, &TTranslationEngine::OnTranslationAfterApply, button, [=] {
        if (!button->isVisible() || !parser->current())
            return;
        // Read only after the check above, since current() may be null. A translation without a
        // channel is reported as local.
        const TranslationMeta &meta = parser->current()->meta;
        show_bubble(
            translate_fmt(u"Translation %s of %s applied."_s,
                          {meta.locale->display_loc(), meta.channel.isEmpty() ? u"local"_s : meta.channel}),
            *button);
    });
    QObject::connect(parser, &TTranslationParser::load_failed, button, [=] {
        if (button->isVisible())
            show_bubble(translate(u"This translation can't be loaded. The log tells why."_s), *button);
    });
}
