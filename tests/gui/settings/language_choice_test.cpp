#include "core/net/services.h"
#include "core/settings/fetchora_settings.h"
#include "gui/language/combo_lang.h"
#include "gui/language/translation_engine.h"
#include "gui/settings/settings_window.h"
#include "tests/core/localisation/software.h"
#include "tests/core/net/http_server.h"
#include "tests/core/wait_for.h"
#include "tests/gui/children.h"
#include "tests/print.h"

#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTemporaryDir>
#include <QToolButton>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

HttpAnswer annas_channel(const HttpRequest &request)
{
    if (!request.body.contains("anna"))
        return http_ok(R"({"list": []})");
    if (!request.body.contains("download"))
        return http_ok(R"({"list": [{"locale": "nl", "channel": "anna", "revn": 1700000000}]})");
    return http_ok(R"({"success": true, "lang": "nl", "nl": {"locale": "nl", "tx": [
        {"otid": "d3d2e617335f08df83599665eef8a418", "revn": 2, "trad": ["Sluiten"]}]}})");
}

TEST(LanguageChoice, ATranslatorFindsTheirOwnWorkAppliesItAndGoesBack)
{
    const QTemporaryDir folder;
    HttpServer service(annas_channel);
    Services services;
    services.translations = service.url();
    TAppSettings settings(fetchora_settings(), folder.filePath(u"settings.json"_s), [](int) {});
    settings.commit_value(setting::settings_expertise, EAppSettingExpertise::settingexpertise_expert);
    TTranslationEngine languages(settings, services, software_with({u"Close"_s}).originals, folder.path());
    TSettingsForm window(settings, {}, {}, nullptr, &languages);
    window.show();
    const auto says = [&](const QString &text) {
        return wait_for([&] {
            return child<QLabel>(window, [&](const QLabel &label) { return label.text().contains(text); });
        });
    };
    auto *picker = child<TComboLang>(window);
    const auto apply = [&](int index, const QString &close) {
        picker->toggle(index);
        button<QPushButton>(window, u"Apply"_s)->click();
        return wait_for([&] { return button<QToolButton>(window, close); });
    };

    auto *id = child<QLineEdit>(
        window, [](const QLineEdit &edit) { return edit.placeholderText() == u"Enter your Translator ID"; });
    id->insert(u"anna"_s);
    emit id->editingFinished();
    EXPECT_TRUE(says(u"Please click here to refresh"_s));
    button<QToolButton>(window, u"Refresh the list of translations"_s)->click();
    EXPECT_TRUE(says(u"1 translation(s) available.\nFound 1 from \"anna\""_s));

    ASSERT_EQ(picker->count(), 2);
    EXPECT_TRUE(apply(1, u"Sluiten"_s));
    EXPECT_EQ(settings.value(setting::lang_langid), u"nl|anna"_s);
    EXPECT_EQ(picker->currentIndex(), 1);
    EXPECT_TRUE(apply(0, u"Close"_s));
}

} // namespace
