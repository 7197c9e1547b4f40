/*
 * Runs the translation parser against a small local service and a temporary folder. A test starts
 * a parser, lists what a source offers, loads an entry by its key and looks at the text now in use
 * and at the files saved. Starting again makes a new parser on the same folder, as a restart of
 * the program would. The operations are asynchronous, so the fixture's helpers wait for a state or
 * for one of two signals before a test goes on.
 */
#include "core/files/file_content.h"
#include "core/localisation/translation_parser.h"
#include "tests/core/localisation/software.h"
#include "tests/core/net/http_server.h"
#include "tests/core/wait_for.h"
#include "tests/print.h"

#include <QDirIterator>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using enum ETranslationSource;
using enum ETranslationParserState;

namespace {

// Finds a field of a multipart form: its value lies between the blank line after its header and
// the next line break. A missing field gives an empty value.
QByteArray field(const HttpRequest &request, const QByteArray &name)
{
    const qsizetype head = request.body.indexOf("name=\"" + name + '"');
    const qsizetype start = request.body.indexOf("\r\n\r\n", head) + 4;
    return head < 0 ? QByteArray() : request.body.mid(start, request.body.indexOf("\r\n", start) - start);
}

// One item for "Close", whose id is the MD5 of that text. "Open" stays without a translation.
QByteArray items(const QByteArray &close)
{
    return R"([{"otid": "d3d2e617335f08df83599665eef8a418", "revn": 2, "trad": [")" + close + R"("]}])";
}

// It tries to have the files saved elsewhere.
HttpAnswer translation_service(const HttpRequest &request)
{
    // The last entry has an unknown language and is dropped, which leaves three. The German one
    // has a filetime, which is used as its time instead of the revision.
    if (field(request, "op") == "list" && request.path == "/get_translation.php")
        return http_ok(R"({"soft": "../escaped", "list": [
            {"locale": "fr_FR", "channel": "public", "revn": 1700000000, "url": "/files/fr", "fname": "fr.1"},
            {"locale": "de_DE", "channel": "public", "revn": 5, "filetime": 1600000000, "url": "/broken"},
            {"locale": "it_IT", "channel": "public", "revn": 5, "url": "http://elsewhere.example/it"},
            {"locale": "zz_ZZ", "channel": "public"}]})");
    // Answers only if the parser sends back the fname from the list together with its own software
    // name, not the one the service gave.
    if (request.path == "/files/fr" && field(request, "fname") == "fr.1" &&
        field(request, "soft") == "Fetchora 6")
        return http_ok(R"({"success": true, "lang": "fr-FR", "fr-FR": {"locale": "fr-FR", "revn": 7,
            "sname": "../escaped", "public_tx": )" +
                       items("Fermé") + "}}");
    if (field(request, "op") == "download" && field(request, "chan") == "anna")
        return http_ok(R"({"success": true, "lang": "nl", "nl": {"locale": "nl", "tx": )" + items("Dicht") +
                       "}}");
    // This page has Dutch for every request, whatever language was asked for.
    if (request.path == "/translation%20editor/retrieve_translation.php")
        return http_ok(R"({"Locales": {"lang_code": "nl", "softname": "Fetchora 6"}, "tx": )" +
                       items("Sluit") + "}");
    return http_ok("<html>Oops");
}

class Parser : public testing::Test {
protected:
    void start(const QUrl &service_address)
    {
        parser.emplace(software_with({u"Close"_s, u"Open"_s}), TranslationPlaces{folder, service_address});
        // The connections end with the parser that sends the signals, so starting again leaves
        // none behind.
        QObject::connect(&*parser, &TTranslationParser::translation_loaded, [this] { is_loaded = true; });
        QObject::connect(&*parser, &TTranslationParser::load_failed, [this] { is_loaded = false; });
    }

    ETranslationParserState list(ETranslationSource source)
    {
        EXPECT_TRUE(parser->start_list_op(source));
        // While one listing is under way, another is refused.
        EXPECT_FALSE(parser->start_list_op(source));
        wait_for([&] { return parser->state() != tps_working; });
        return parser->state();
    }

    bool has_loaded()
    {
        EXPECT_TRUE(wait_for([&] { return is_loaded.has_value(); }));
        // The result is empty until a signal arrives. Taking it out here makes the next call wait
        // for its own signal instead of seeing this one.
        return std::exchange(is_loaded, {}).value_or(false);
    }

    bool load(const QString &key)
    {
        parser->start_load_op(parser->find_or_prepare_online(key).value());
        return has_loaded();
    }

    QString close() const { return parser->current()->have_translation(u"Close"_s).value(); }

    QStringList saved_files() const
    {
        QStringList names;
        // Looks through the whole temporary folder, not just the one for translations. A file
        // saved elsewhere in it would keep its full path and so show up in the comparison.
        for (QDirIterator files(home.path(), QDir::Files, QDirIterator::Subdirectories); files.hasNext();)
            names += files.next().remove(folder);
        names.sort();
        return names;
    }

    const QTemporaryDir home;
    // Two levels down, so that a name with "../" in front would still end up within the temporary
    // folder.
    const QString folder = home.filePath(u"6/lang"_s);
    // Declared before the parser and so destroyed after it, which keeps the service there as long
    // as the parser is.
    HttpServer service{translation_service};
    std::optional<TTranslationParser> parser;
    std::optional<bool> is_loaded;
};

TEST_F(Parser, APublicTranslationIsSavedAndThereWithoutTheService)
{
    start(service.url());
    EXPECT_EQ(list(txsrc_online), tps_success_changed);
    ASSERT_EQ(parser->availables().size(), 3);
    EXPECT_EQ(parser->availables()[1].timestamp.toSecsSinceEpoch(), 1600000000);
    ASSERT_TRUE(load(u"fr-FR|public"_s));
    EXPECT_EQ(close(), u"Fermé"_s);

    ASSERT_EQ(saved_files(),
              (QStringList{u"/Fetchora 6_fr-FR_data.json"_s, u"/Fetchora 6_fr-FR_meta.json"_s}));
    // Characters beyond ASCII are escaped in the file. The hex digits may be in either case, hence
    // toLower.
    EXPECT_TRUE(TFile::ReadBytes(folder + saved_files()[0], 1000)->toLower().contains("ferm\\u00e9"));

    start({});
    // Having no service is no error: the listing succeeds and finds nothing new.
    EXPECT_EQ(list(txsrc_online), tps_success_nochange);
    EXPECT_EQ(list(txsrc_local_file), tps_success_changed);
    // The key of the public translation now leads to the saved file. The service has seen two
    // requests, one for the list and one for the download.
    ASSERT_TRUE(load(u"fr-FR|public"_s));
    EXPECT_EQ(close(), u"Fermé"_s);
    EXPECT_EQ(service.requests.size(), 2);

    start(service.url()); // what is saved is not offered again
    list(txsrc_local_file);
    list(txsrc_online);
    EXPECT_EQ(parser->availables().size(), 3);
}

TEST_F(Parser, AFailureLeavesTheTranslationInUse)
{
    start(service.url());
    list(txsrc_online);
    load(u"fr-FR|public"_s);
    // The German address answers with a page instead of JSON, and the Italian one lies on another
    // host.
    EXPECT_FALSE(load(u"de-DE|public"_s));
    EXPECT_FALSE(load(u"it-IT|public"_s));
    // Cut off in the middle, so that loading from disk fails as well. The text in use and its mark
    // in the list have to stay.
    TFile::WriteBytes(folder + saved_files()[0], "{\"tx\": [");
    EXPECT_FALSE(load(u"fr-FR|local"_s));
    EXPECT_EQ(close(), u"Fermé"_s);
    EXPECT_TRUE(parser->list().is_available(u"fr-FR|public"_s)->loaded);

    service.close();
    // Unlike having no service, one that doesn't answer is an error.
    EXPECT_EQ(list(txsrc_online), tps_error);
}

TEST_F(Parser, ATranslatorsOwnChannelIsNotSavedAndTheLastWishCounts)
{
    start(service.url());
    // Nobody waits for this load. The next one replaces it, and has_loaded must see the result of
    // that one alone.
    parser->start_load_op(*parser->find_or_prepare_online(u"de|public"_s));
    ASSERT_TRUE(load(u"nl|anna"_s));
    EXPECT_EQ(close(), u"Dicht"_s);

    parser->start_channel_op(*parser->find_or_prepare_online(u"nl|anna"_s));
    ASSERT_TRUE(has_loaded());
    EXPECT_EQ(close(), u"Sluit"_s);
    parser->start_channel_op(*parser->find_or_prepare_online(u"fr|anna"_s)); // answered in Dutch
    EXPECT_FALSE(has_loaded());
    EXPECT_EQ(saved_files(), QStringList());
}

TEST_F(Parser, AnUpdateCountsOnlyOnceItHasLoaded)
{
    start(service.url());
    list(txsrc_online);
    load(u"fr-FR|public"_s);
    const auto update = [&](const QByteArray &content, qint64 revision) {
        const QTemporaryDir downloads;
        TFile::WriteBytes(downloads.filePath(u"new"_s), content);
        // The downloaded file goes with its folder when the lambda returns, so the result has to
        // be awaited in here.
        parser->start_update_op(downloads.filePath(u"new"_s), revision, [](bool) {});
        return has_loaded();
    };
    // The translation in use has revision 7, from the download and not from the list. Revision 12
    // has no texts and fails, and 6 is older. That 8 is then accepted shows that the failed 12 was
    // not remembered.
    EXPECT_FALSE(update("{}", 12));
    EXPECT_FALSE(update("{\"tx\": " + items("Fermer") + "}", 6));
    EXPECT_TRUE(update("{\"tx\": " + items("Fermer") + "}", 8));

    // A new parser without a service finds the update in the folder, so it was saved along with
    // its revision.
    start({});
    list(txsrc_local_file);
    load(u"fr"_s);
    EXPECT_EQ(close(), u"Fermer"_s);
    EXPECT_EQ(parser->current()->meta.revision, 8);
}

} // namespace
