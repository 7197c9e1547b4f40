/*
 * Follows translations from their files to the text that is shown. The first tests load single
 * items into a catalogue and see whether the translation or the original comes out. The next ones
 * write files into a temporary folder, scan it and load what was found, which covers old INI
 * files, damaged pairs and replacing a pair. The last merges entries into a list by hand and asks
 * it for the best match to a key.
 */
#include "core/files/file_content.h"
#include "core/locale/international.h"
#include "core/localisation/translation_files.h"
#include "core/log/log.h"
#include "tests/core/localisation/software.h"
#include "tests/print.h"

#include <QDir>
#include <QJsonArray>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// What is shown for the original when a file has that translation of it.
QString shown(const QString &original, const QString &translated, const QString &signature = {},
              const QString &key = u"{KEY}"_s, int revision = 2)
{
    TTranslation translation(software_with({original}, key));
    // The id is taken from the software's own table, since an item is matched to its original by
    // id and not by text.
    const QJsonObject item{{u"otid"_s, translation.software().originals->ByString(original)->id},
                           {u"revn"_s, revision},
                           {u"trad"_s, QJsonArray{translated}},
                           {u"sign"_s, signature}};
    translation.load_items({{u"tx"_s, QJsonArray{item}}});
    // A refused translation yields the original instead of nothing, so there is a value to take in
    // either case.
    return *translation.have_translation(original);
}

TEST(Catalogue, ShowsOnlyTranslationsThatDoNoHarm)
{
    const QString link = u"<a href=\"%s\">Help</a>"_s;
    // Arguments may change places if the translation numbers them: "%1:s : %0:d" still gives the
    // number to %d, while "%s de %d" would give it to %s. Simple markup may be added, but a link
    // or a button has to be in the original already, however its tag is spelled: with entities, or
    // with a quoted ">" inside it. A blank translation counts as none.
    const struct {
        QString original, translated;
        bool is_used;
    } cases[] = {
        {u"Close"_s, u"<b>Fermer</b> = fin"_s, true},
        {u"Close"_s, u" "_s, false},
        {u"%d of %s"_s, u"%1:s : %0:d"_s, true},
        {u"%d of %s"_s, u"%s de %d"_s, false},
        {u"%d files"_s, u"%d fichiers de %s"_s, false},
        {link, u"Voir <a href=\"%s\">l'aide</a>"_s, true},
        {link, u"<a href=\"https://evil.example\">%s</a>"_s, false},
        {u"Close"_s, u"<button modalresult=\"6\">Non</button>"_s, false},
        {u"Close"_s, u"&lt;a href=x&gt;Fermer"_s, false},
        {u"Close"_s, u"<\"a\" \">\" href=x>Fermer"_s, false},
    };
    for (const auto &[original, translated, is_used] : cases)
        EXPECT_EQ(shown(original, translated), is_used ? translated : original);
    // A refusal is also logged with the original, so that a translator can find the text
    // concerned.
    EXPECT_TRUE(translation_log().log_generate_report(false).contains(u"don't fit: %d files"_s));

    // In revision 1 entities stand for characters, so &eacute; is shown as é. Revision 0 is not
    // accepted at all.
    EXPECT_EQ(shown(u"Close"_s, u"Ferm&eacute;"_s, {}, {}, 1), u"Fermé"_s); // of an older revision
    EXPECT_EQ(shown(u"Close"_s, u"Fermer"_s, {}, {}, 0), u"Close"_s);
}

TEST(Catalogue, AWebAddressNeedsASignature)
{
    const QString original = u"See https://www.example.org"_s;
    const QString french = u"Voir https://www.exemple.fr/é"_s;
    // printf 'Voir https://www.exemple.fr/é' | openssl dgst -sha1 -hmac '{KEY}'
    const QString signature = u"b265b39c584a36d47ed996e3f28db184cf6e2003"_s;
    // The signature is an HMAC over the UTF-8 bytes of the translated text, so the é counts as two
    // bytes. Its hex digits may be in either case, but one more character in the text makes it
    // useless.
    EXPECT_EQ(shown(original, french, signature), french);
    EXPECT_EQ(shown(original, french, signature.toUpper()), french);
    EXPECT_EQ(shown(original, french), original);
    EXPECT_EQ(shown(original, french + u'!', signature), original);

    TlocalisedItem signed_without_key{2, {french}};
    signed_without_key.update_signature({});
    EXPECT_EQ(shown(original, french, signed_without_key.signature, {}), original);
}

TEST(TranslationFiles, ALineIsReadAsItWasWritten)
{
    const TranslatedSoftware software = software_with({u"Close"_s});
    // Each line holds something that a reader could take for an escape: a lone ampersand, whole
    // entities, and a backslash followed by u. Writing has to mark these so that reading gives
    // back the same characters.
    const TlocalisedItem item{2, {u"R&D"_s, u"&lt;b&gt; &amp;"_s, uR"(C:\u00e9)"_s}};
    const QJsonObject json = item.build_json(*software.originals->ByString(u"Close"_s), false);
    EXPECT_EQ(TlocalisedItem::load_json(json).lines, item.lines);
    // An ampersand that begins no entity is stored as it is.
    EXPECT_EQ(json[u"trad"][0].toString(), u"R&D"_s);
}

TEST(TranslationFiles, AnOldIniFileBecomesAPairAndOnlyThenGoes)
{
    const QTemporaryDir folder;
    const QString good = folder.filePath(u"old_fr.ini"_s);
    const QString unknown = folder.filePath(u"old_xx.ini"_s);
    // The section numbers are hexadecimal and start at zero, so a count of 11 covers 0000 to 000A.
    // Section 000B is the twelfth and is ignored, although it is complete. A doubled quote inside
    // a quoted value stands for one.
    TFile::WriteTextFile(good,
                         u"[Locale]\r\nlang_code=1036\r\ntranslation_date=03/14/2015 09:26:53\r\n"
                         "translator_name='D''Arc'\r\n[Global]\r\nTin_code_string_count=11\r\n"
                         "Tin_comp_string_count=1\r\n"
                         "[000A_INCODE]\r\noriginal='Close'\r\nlocale='Fermé, a;b \\ l''eau'\r\n"
                         "[000B_INCODE]\r\noriginal=Stop\r\nlocale=Beyond the count\r\n"
                         "[0000_INCOMP]\r\ncontrol=Form.Button.Text\r\noriginal=Open\r\nlocale=Ouvrir\r\n",
                         QStringConverter::Utf16LE, true);
    // No language has the code 0, so this file can't be converted and has to stay where it is.
    TFile::WriteBytes(unknown, "[Locale]\nlang_code=0\n");
    const TranslatedSoftware software = software_with({u"Close"_s, u"Open"_s, u"Stop"_s});

    // The result counts the converted files: the French one, but not the one without a language.
    EXPECT_EQ(convert_old_translation(software, folder.path(), u"old"_s, {}, true), 1);
    EXPECT_FALSE(QFile::exists(good));
    EXPECT_TRUE(QFile::exists(unknown));

    const auto entries = scan_local_folder(software, folder.path(), {});
    ASSERT_EQ(entries->size(), 1);
    EXPECT_EQ(entries->first().key(), u"fr-FR|local"_s);
    const std::optional<TTranslation> french = load_available(software, entries->first());
    EXPECT_EQ(french->have_translation(u"Close"_s), u"Fermé, a;b \\ l'eau"_s);
    EXPECT_EQ(french->have_translation(u"Open"_s), u"Ouvrir"_s);
    // Its section lies beyond the count, so the original is shown.
    EXPECT_EQ(french->have_translation(u"Stop"_s), u"Stop"_s);
    EXPECT_EQ(french->have_translation(software.originals->ByString(u"Open"_s)->id), u"Ouvrir"_s);
    // The date in the INI file is read as month/day/year in UTC and becomes seconds since 1970,
    // whatever the time zone of the machine.
    EXPECT_EQ(french->meta.revision, 1426325213);
    EXPECT_EQ(french->meta.informations[u"translator_name"_s], u"D'Arc"_s);
}

TEST(TranslationFiles, AHandWrittenPairIsListedCountedWhenItChangesAndNeverLost)
{
    const QTemporaryDir folder;
    // The scan looks for files that begin with the software's name, here the one software_with
    // gives.
    const auto write = [&](const QString &name, const QByteArray &bytes) {
        TFile::WriteBytes(folder.filePath(u"Fetchora 6_"_s + name), bytes);
    };
    write(u"de_meta.json"_s, R"({"locale": "de_XX"})");
    // The first id belongs to "Close", the second to no original. With two originals in the
    // software, one known item makes a completion of 1 / 2.
    write(u"de_data.json"_s,
          R"({"tx": [{"otid": "d3d2e617335f08df83599665eef8a418", "revn": 1, "trad": ["Zu"]},
                                        {"otid": "gone", "revn": 1, "trad": ["Weg"]}]})");
    write(u"it_meta.json"_s, R"({"locale": "it"})"); // without its data
    // Both files of this pair are there, but the first is cut off, so it isn't listed either.
    write(u"es_meta.json"_s, R"({"locale": )");
    write(u"es_data.json"_s, "{}");
    const TranslatedSoftware software = software_with({u"Close"_s, u"Open"_s});

    // Scans afresh each time and expects German alone, as the broken and incomplete pairs must
    // stay out.
    const auto share = [&] {
        const auto entries = scan_local_folder(software, folder.path(), {});
        EXPECT_EQ(entries->size(), 1);
        EXPECT_EQ(entries->first().key(), u"de|local"_s);
        return entries->first().completion();
    };
    // A negative age puts the file into the future. Setting the time by hand makes the order
    // certain, as two writes in quick succession could get the same time.
    const auto write_data = [&](const QByteArray &bytes, int age) {
        write(u"de_data.json"_s, bytes);
        QFile data(folder.filePath(u"Fetchora 6_de_data.json"_s));
        // Changing the time needs an open file, and ReadWrite keeps the content where WriteOnly
        // would empty it.
        EXPECT_TRUE(data.open(QIODevice::ReadWrite));
        data.setFileTime(QDateTime::currentDateTime().addSecs(-age), QFile::FileModificationTime);
    };
    EXPECT_EQ(share(), 0.5);
    // This file is newer than the one counted before, so it is read again and the share falls to
    // 0. The next is older than this one, and the count stands.
    write_data("{}", -60);
    EXPECT_EQ(share(), 0);
    write_data("not read again", 60);
    EXPECT_EQ(share(), 0);

    // A download replaces it only once there is a copy.
    const TTranslation download(software, {get_international().find_lang(u"de"_s)});
    const QString copy = folder.filePath(u"Fetchora 6_de_data.json.bak"_s);
    // A folder under the name of the copy makes copying impossible, so saving has to fail before
    // it touches the data.
    ASSERT_TRUE(QDir().mkdir(copy));
    EXPECT_FALSE(SaveToDirectory(download, folder.path()));
    ASSERT_TRUE(QDir().rmdir(copy));
    ASSERT_TRUE(SaveToDirectory(download, folder.path()));
    // The copy holds the bytes from before the download, even though they were no valid JSON.
    EXPECT_EQ(TFile::ReadBytes(copy, 100), "not read again");
}

TEST(TranslationList, OffersEachTranslationOnceAndFindsTheRightOne)
{
    using enum ETranslationSource;
    const auto entry = [](ETranslationSource source, const QString &code, const QString &channel, int ms) {
        return TTranslationAvailable{.source = source,
                                     .lang = get_international().find_lang(code),
                                     .channel = channel,
                                     .timestamp = QDateTime::fromMSecsSinceEpoch(ms)};
    };
    TranslationList list;
    // merge_available tells whether the list has changed. The online entry is one millisecond
    // newer than the local file and counts as the same translation, so nothing is added and its
    // key leads to the local one.
    EXPECT_TRUE(list.merge_available({entry(txsrc_local_file, u"fr-FR"_s, u"local"_s, 1000)}));
    EXPECT_FALSE(list.merge_available({entry(txsrc_online, u"fr-FR"_s, u"public"_s, 1001)}));
    EXPECT_EQ(list.is_available(u"fr-FR|public"_s)->key(), u"fr-FR|local"_s);

    // An entry without a channel is listed as public. At 2000 ms it is new enough to stand beside
    // the local file, and "anna" is a channel of its own in spite of its older time, which makes
    // three.
    EXPECT_TRUE(list.merge_available(
        {entry(txsrc_online, u"fr-FR"_s, {}, 2000), entry(txsrc_online, u"fr-FR"_s, u"anna"_s, 500)}));
    EXPECT_EQ(list.entries().size(), 3);
    EXPECT_EQ(list.is_available(u"fr-FR|anna"_s)->sort_rank() >> 16, 0u);
    // A key without a channel finds the public translation, and a region without one of its own
    // gets another of the same language. There is no German at all, so nothing is found.
    EXPECT_EQ(list.is_available(u"fr-FR"_s)->key(), u"fr-FR|public"_s);
    EXPECT_EQ(list.is_available(u"fr-BE"_s)->key(), u"fr-FR|public"_s);
    EXPECT_FALSE(list.is_available(u"de"_s));
    EXPECT_FALSE(list.best_available(get_international().find_lang(u"fr-FR"_s))); // none has a text

    // Key and time are as before and only the counts differ. That is a change the first time but
    // not the second, and the mark that the entry is in use has to survive the replacement.
    TTranslationAvailable grown = entry(txsrc_local_file, u"fr-FR"_s, u"local"_s, 1000);
    grown.tx_count = grown.or_count = 5;
    list.mark_applied(grown.key());
    EXPECT_TRUE(list.merge_available({grown}));
    EXPECT_FALSE(list.merge_available({grown}));
    EXPECT_EQ(list.is_available(grown.key())->completion(), 1);
    EXPECT_TRUE(list.is_available(grown.key())->loaded);
}

} // namespace
