/*
 * Checks where flag images come from: the installed package by region code, or a store whose
 * answers are kept in a cache folder. The fetching tests run a local HTTP server and share one
 * folder among several dictionaries, so what the first saves is what the next one finds.
 */
#include "core/files/file_content.h"
#include "core/localisation/flag_dictionary.h"
#include "tests/core/net/http_server.h"
#include "tests/core/wait_for.h"
#include "tests/print.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using enum eFlagImageState;

namespace {

TEST(Flags, ComeFromTheSystemsPackage)
{
    EXPECT_TRUE(installed_flag_path(u"FR"_s).endsWith(u"/fr.svg"_s));
    EXPECT_TRUE(installed_flag_path(u"419"_s).endsWith(u"/mx.svg"_s));
    EXPECT_FALSE(installed_flag_path(u"001"_s).isEmpty());
    // A code that holds a path is no region code and gives an empty path.
    EXPECT_EQ(installed_flag_path(u"../country-4x3/fr"_s), QString());
}

TEST(Flags, AreFetchedOnceAndKept)
{
    // Both answers report success, so the content alone tells a flag from a page. The path is in
    // lower case although "Breton" is asked for.
    HttpServer store([](const HttpRequest &request) {
        return http_ok(request.path == "/i/flags/breton.svg" ? "<svg/>" : "<html>Not here");
    });
    const QTemporaryDir cache;
    const auto load = [](TFlagImageDictionary &flags, const QString &code) {
        // The second call comes while the first is under way or done and must not send another
        // request, which the count of two requests below proves.
        flags.start_load(code);
        flags.start_load(code);
        wait_for([&] { return flags.state(code) != fetching; });
        return flags.state(code);
    };

    // A cached file that is no SVG doesn't count, so the flag is fetched and the file replaced.
    TFile::WriteBytes(cache.filePath(u"breton.svg"_s), "<html>An error page");
    TFlagImageDictionary flags(store.url(), cache.path());
    EXPECT_EQ(load(flags, u"Breton"_s), available);
    EXPECT_EQ(load(flags, u"maori"_s), unavailable);
    EXPECT_EQ(store.requests.size(), 2);

    TFlagImageDictionary without_store({}, cache.path());
    EXPECT_EQ(load(without_store, u"breton"_s), available);
    EXPECT_EQ(without_store.svg_source(u"BRETON"_s), u"<svg/>"_s);
    EXPECT_EQ(load(without_store, u"maori"_s), unavailable);

    // No folder can be made below a file, so nothing can be kept, but the fetched flag is still
    // usable.
    TFlagImageDictionary without_cache(store.url(), cache.filePath(u"breton.svg/below a file"_s));
    EXPECT_EQ(load(without_cache, u"breton"_s), available);
}

} // namespace
