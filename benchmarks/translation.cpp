/*
 * Times a translated text against the bare work beneath it: translate() beside a plain hash lookup
 * of the same text, and translate_fmt() beside format_text() with the same arguments. What a pair
 * differs by is the price of the translation layer. Benchmarks that need a translation install one
 * before their loop, so that the setup isn't measured, while the last one has the loading itself
 * inside its loop.
 */
#include "core/locale/translation.h"

#include "core/locale/international.h"
#include "core/locale/retranslation.h"
#include "core/localisation/catalogue.h"
#include "core/localisation/own_originals.h"
#include "core/text/format.h"

#include <benchmark/benchmark.h>

using namespace Qt::StringLiterals;

namespace {

TranslationPtr install_translation()
{
    const auto translation =
        std::make_shared<TTranslation>(TranslatedSoftware{software_name.toString(), load_own_originals()},
                                       TranslationMeta{get_international().find_lang(u"fr"_s)});
    // The callback makes up a translation by adding to the original, "Play" giving "Play é", so no
    // stored one is needed.
    translation->UpdateFromDB(
        [](const TOriginalItem &original, const TLocaleItem *) { return original.as_string() + u" é"_s; });
    remember_origins(translation->texts());
    set_translator(translation);
    return translation;
}

void translate_a_text(benchmark::State &state)
{
    install_translation();
    for (auto _ : state)
        benchmark::DoNotOptimize(translate(u"Remove from the list"_s));
}
BENCHMARK(translate_a_text);

void look_up_in_a_hash(benchmark::State &state)
{
    // Fetched before the loop, which then times the lookup and not texts().
    const QHash<QString, QString> texts = install_translation()->texts();
    for (auto _ : state)
        benchmark::DoNotOptimize(texts.value(u"Remove from the list"_s));
}
BENCHMARK(look_up_in_a_hash);

void translate_a_format(benchmark::State &state)
{
    install_translation();
    for (auto _ : state)
        benchmark::DoNotOptimize(translate_fmt(u"Playlist: %d title(s), %d selected"_s, {12, 3}));
}
BENCHMARK(translate_a_format);

void format_alone(benchmark::State &state)
{
    for (auto _ : state)
        benchmark::DoNotOptimize(format_text(u"Playlist: %d title(s), %d selected", {12, 3}));
}
BENCHMARK(format_alone);

// What the start does before its first window.
void read_own_texts(benchmark::State &state)
{
    for (auto _ : state)
        benchmark::DoNotOptimize(TTranslation({software_name.toString(), load_own_originals()}));
}
BENCHMARK(read_own_texts)->Unit(benchmark::kMillisecond);

} // namespace
