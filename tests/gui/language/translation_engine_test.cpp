/*
 * Changes the language of a running program and checks what its widgets show. The fixture writes
 * translations into a temporary folder or lets a local server deliver them, starts the engine on
 * that folder, and chooses a language through the settings. A text from translate, translate_fmt
 * or compose can be found again and follows the change, while a string that merely has the same
 * characters stays as it is. choose has to wait until the engine reports that it has applied the
 * language, since this happens later than the setting.
 */
#include "core/files/file_content.h"
#include "core/locale/retranslation.h"
#include "core/locale/translation.h"
#include "core/log/log.h"
#include "core/net/services.h"
#include "core/settings/app_settings.h"
#include "core/settings/fetchora_settings.h"
#include "core/text/html.h"
#include "gui/controls/html_label.h"
#include "gui/language/translation_engine.h"
#include "tests/core/localisation/software.h"
#include "tests/core/net/http_server.h"
#include "tests/core/wait_for.h"
#include "tests/print.h"

#include <QApplication>
#include <QComboBox>
#include <QJsonArray>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

class Languages : public testing::Test {
protected:
    void start(const QUrl &service = {})
    {
        Services services;
        services.translations = service;
        // emplace destroys the engine before, so a second call acts like a new start of the
        // program with the same folder and settings.
        engine.emplace(settings, services, originals, folder.path());
        QObject::connect(&*engine, &TTranslationEngine::OnTranslationAfterApply, [this] { ++applied; });
    }

    QJsonObject translation(const QString &code, const QStringList &texts) const
    {
        QJsonArray items;
        // Texts are matched to the originals by position: Close, Stop, the format, then the font.
        // Fewer texts leave the rest untranslated; more than there are originals would read past
        // the list.
        for (int index = 0; index < texts.size(); ++index)
            items += QJsonObject{{u"otid"_s, originals->original_items()[index].id},
                                 {u"revn"_s, 2},
                                 {u"trad"_s, QJsonArray{texts[index]}}};
        return {{u"locale"_s, code}, {u"tx"_s, items}};
    }

    void write(const QString &code, const QStringList &texts)
    {
        // Both files of a language get the same full content, for example "Fetchora
        // 6_fr_meta.json" and "Fetchora 6_fr_data.json".
        for (const QString &half : {u"meta"_s, u"data"_s})
            TFile::WriteBytes(folder.filePath(u"Fetchora 6_%1_%2.json"_s.arg(code, half)),
                              QJsonDocument(translation(code, texts)).toJson());
    }

    void choose(const QString &lang_id)
    {
        // Read before the setting is stored, so that an engine which applies the language at once
        // is counted too.
        const int before = applied;
        settings.commit_value(setting::lang_langid, lang_id);
        ASSERT_TRUE(wait_for([&] { return applied > before; }));
    }

    const QTemporaryDir folder;
    const std::shared_ptr<const TNakedOriginalProvider> originals =
        software_with({u"Close"_s, u"Stop"_s, u"%s: %d left"_s, u"Family=\nStyle="_s}).originals;
    TAppSettings settings{fetchora_settings(), folder.filePath(u"settings.json"_s), [](int) {}};
    // Declared after the folder, the originals and the settings that it is given, so it is
    // destroyed before them.
    std::optional<TTranslationEngine> engine;
    int applied = 0;
};

TEST_F(Languages, TextsOnShowFollowThereAndBackButForThoseThatOnlyReadLikeOurs)
{
    write(u"fr"_s, {u"Fin"_s, u"Fin"_s, u"%s : reste %d"_s}); // one word for two
    write(u"zh"_s, {u"关"_s});
    start();
    // The same characters as an original, but not from translate: this stands for a text of the
    // user, such as the title of a video, and must stay in every language.
    const QString title = QString::fromUtf8("Close");
    QWidget window;
    const QPushButton close(translate(u"Close"_s), &window), stop(translate(u"Stop"_s), &window);
    const QLabel page(title, &window);
    // The argument is a translated text itself, so a change has to renew it along with the format
    // around it; in the next label the title stays "Close" inside a format that changes.
    const QLabel formatted(translate_fmt(u"%s: %d left"_s, {translate(u"Stop"_s), 3}), &window);
    const QLabel with_title(translate_fmt(u"%s: %d left"_s, {title, 3}), &window);
    // compose keeps the function and not just its result, so the markup can be built again around
    // the new word.
    const TCSSLookupHtLabel html(compose([] { return html_element(u"b"_s, translate(u"Stop"_s)); }), &window);
    QLineEdit edit(&window);
    edit.setPlaceholderText(translate(u"Stop"_s));
    edit.insert(title);
    QComboBox box(&window);
    box.addItems({title, translate(u"Close"_s)});
    QListWidget list(&window);
    list.addItem(translate(u"Stop"_s));
    // A listener would take itemChanged for something the user typed, so the new text has to get
    // into the list without that signal.
    QObject::connect(&list, &QListWidget::itemChanged, [] { ADD_FAILURE() << "taken for an edit"; });
    const auto shown = [&] {
        return QStringList{close.text(),           stop.text(),         page.text(),
                           formatted.text(),       with_title.text(),   html.html(),
                           edit.placeholderText(), edit.text(),         box.itemText(0),
                           box.itemText(1),        list.item(0)->text()}
            .join(u'|');
    };

    // The joined string is a plain copy, which stays English to be compared at the end.
    const QString english = shown();
    choose(u"fr|local"_s);
    EXPECT_EQ(shown(), u"Fin|Fin|Close|Fin : reste 3|Close : reste 3|<b>Fin</b>|Fin|Close|Close|Fin|Fin"_s);
    // Qt's own texts change as well. The mark for the shortcut is removed, as its place in the
    // word is of no interest here.
    EXPECT_EQ(QCoreApplication::translate("QLineEdit", "&Copy").remove(u'&'), u"Copier"_s);
    // The label shows French by now, but the log goes back to the originals, down to the argument.
    EXPECT_EQ(TLogEvent(LK_INFO, u"[%s]"_s, formatted.text()).text(), u"[Stop: 3 left]"_s);

    choose(u"zh|local"_s);
    // The second translation knows one text. Stop must fall back to the original and not keep the
    // French "Fin".
    EXPECT_EQ(close.text() + stop.text(), u"关Stop"_s);
    choose(TTranslationEngine::own_language_id());
    // Close and Stop were both "Fin", so the way back can't go by the text shown; each has to
    // remember its own original.
    EXPECT_EQ(shown(), english);
    EXPECT_EQ(QCoreApplication::translate("QLineEdit", "&Copy"), u"&Copy"_s);
}

TEST_F(Languages, AFontThatATranslationNamesIsUsedAsLongAsThatTranslation)
{
    // The fourth text describes a font. The line that sets nothing, the spaces and the lower-case
    // key must do no harm.
    write(u"th"_s, {u"a"_s, u"b"_s, u""_s, u"no font\n family = Noto Sans Thai\nStyle=[fsBold]"_s});
    start();
    const QFont own = QApplication::font();
    choose(u"th|local"_s);
    EXPECT_EQ(QApplication::font().family(), u"Noto Sans Thai"_s);
    EXPECT_TRUE(QApplication::font().bold());
    choose(TTranslationEngine::own_language_id());
    EXPECT_EQ(QApplication::font(), own);
}

TEST_F(Languages, ATextThatIsStillHeldKeepsItsOriginAmongManyThatAreNot)
{
    write(u"fr"_s, {u"Fermer"_s, u"Fin"_s, u"%s : reste %d"_s});
    start();
    const QString held = translate_fmt(u"%s: %d left"_s, {u"a"_s, 1});
    // Each function given to compose holds a copy of this pointer, so use_count tells how many of
    // them are still kept.
    const auto owned = std::make_shared<int>();
    for (int count = 0; count < 20'000; ++count)
        compose([owned] { return translate(u"Stop"_s); });
    // Of 20,000 texts that nobody holds, more than half must have been forgotten, or the memory
    // would grow with every text ever shown.
    EXPECT_LT(owned.use_count(), 10'000);
    choose(u"fr"_s);
    // The clearing must not have taken the origin of the text that is still held.
    EXPECT_EQ(retranslate(held), u"a : reste 1"_s);
}

TEST_F(Languages, TheServiceIsAskedOnlyWhileThereIsNoTranslation)
{
    HttpServer service([&](const HttpRequest &request) {
        const QJsonObject download{
            {u"success"_s, true}, {u"lang"_s, u"fr"_s}, {u"fr"_s, translation(u"fr"_s, {u"Fermer"_s})}};
        // A request that contains "download" gets the translation; any other gets the list of
        // languages.
        return http_ok(request.body.contains("download")
                           ? QJsonDocument(download).toJson()
                           : R"({"list": [{"locale": "fr", "channel": "public", "revn": 1700000000}]})");
    });
    start(service.url());
    // The list has to be there first, since the public translation is known from it.
    ASSERT_TRUE(wait_for([&] { return !engine->parser().availables().isEmpty(); }));
    choose(u"fr|public"_s);
    EXPECT_EQ(translate(u"Close"_s), u"Fermer"_s);

    start(service.url());
    // After the new start the text is English for a moment, until the stored translation has been
    // loaded.
    EXPECT_EQ(translate(u"Close"_s), u"Close"_s);
    EXPECT_TRUE(wait_for([] { return translate(u"Close"_s) == u"Fermer"_s; }));
    // One request for the list and one for the download, both from the first start; the second
    // found the translation in the folder.
    EXPECT_EQ(service.requests.size(), 2);
}

TEST_F(Languages, TheCrawlLeavesOutWhatItIsToldTo)
{
    write(u"fr"_s, {u"Fermer"_s});
    start();
    const QString english = translate(u"Close"_s);
    // The language is applied before the widgets exist. They are then made with the English text,
    // so that what changes is the crawl's doing.
    choose(u"fr"_s);
    QWidget window;
    window.setObjectName(u"Form"_s);
    QPushButton button(english, &window);
    button.setToolTip(english);
    QWidget panel(&window);
    const QLabel inside(english, &panel);

    TextCrawl crawl;
    // The name matches in either case, but the class has to be the exact one: the panel is left
    // out with the label inside it, while the button, a subclass of QWidget, is not.
    crawl.set_localisable(u"form.@QWidget"_s, false);
    crawl.set_localisable(u"Form.@QPushButton.toolTip"_s, false);
    // One text remains, the button's own; its tool tip is excluded by the second rule.
    EXPECT_EQ(crawl.localise_control(window).applied_reference_count, 1);
    EXPECT_EQ(button.text() + button.toolTip() + inside.text(), u"FermerCloseClose"_s);
}

TEST_F(Languages, OneTextCanFollowAlone)
{
    write(u"fr"_s, {u"Fermer"_s, u"Fin"_s});
    start();
    const QString close = translate(u"Close"_s), stop = translate(u"Stop"_s);
    choose(u"fr"_s);
    QLabel label(close);
    label.setToolTip(stop);
    label.setStatusTip(QString::fromUtf8("Stop"));

    // The text and the tool tip come from translate; the status tip has the same characters as an
    // original and isn't counted.
    EXPECT_EQ(TextCrawl().find_component(label).size(), 2);
    // Only the tool tip follows, as the label's text has another original.
    EXPECT_EQ(TextCrawl().apply_connected_string(u"Stop"_s), 1);
    EXPECT_EQ(label.text() + label.toolTip() + label.statusTip(), u"CloseFinStop"_s);
}

} // namespace
