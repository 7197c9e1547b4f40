/*
 * Times the text primitives beside functions of the C and C++ libraries and Qt that do the same
 * work. Two tables, for bytes and for UTF-16, list the contestants; an initializer at the end
 * registers each of them with five text lengths. For each one a text is built whose match lies at
 * its end, or which equals a separate copy, so that the whole text must be read. The results of
 * the calls are not checked, only kept from being optimized away.
 */
#include "core/text/primitives/fast_runtime.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstring>
#include <string_view>

using namespace Qt::StringLiterals;

// Each primitive beside what one would call in its place, on texts whose answer lies at the very end.

namespace {

// The part of the name before the slash is the task and the part after it the contestant, so rows
// with the same task belong together. `run` takes the text first, while several primitives want
// the needle first, so their entries swap the two.
template <class Text, class View>
struct Contestant {
    const char *name;
    Text needle; // ends the text; where it is empty, the text meets its own copy
    qsizetype (*run)(View text, View needle);
};

constexpr auto same = [](auto unit) { return unit; };
// Folds only the letters a to z: 't', 0x74, becomes 'T', 0x54. The cast is needed because the
// subtraction gives an int, while the result should keep the type of the unit.
constexpr auto upper = [](auto unit) {
    return unit >= 'a' && unit <= 'z' ? decltype(unit)(unit - 0x20) : unit;
};

// The folding is a template argument, so it can be inlined, and `standard_search<upper>` still
// fits the table as a plain function pointer. Without a match the result is the length of the
// text.
template <auto fold = same>
qsizetype standard_search(auto text, auto needle)
{
    const auto equal = [](auto a, auto b) { return fold(a) == fold(b); };
    return std::search(text.begin(), text.end(), needle.begin(), needle.end(), equal) - text.begin();
}

// Only the end of the text is given to std::mismatch, so the needle must be at least as long. The
// comparisons meet this, as their needle is a copy of the text.
qsizetype standard_mismatch(auto text, auto needle)
{
    return std::mismatch(text.begin(), text.end(), needle.begin()).first - text.begin();
}

qsizetype standard_find_first_of(auto text, auto set)
{
    return std::find_first_of(text.begin(), text.end(), set.begin(), set.end()) - text.begin();
}

// Views the same memory as char16_t, without a copy, so that the standard algorithms and `upper`
// work on plain numbers instead of QChar.
std::u16string_view units(QStringView text)
{
    return {text.utf16(), size_t(text.size())};
}

using Bytes = QByteArrayView;
const Contestant<QByteArray, Bytes> byte_contest[] = {
    {"find/str_find_a", "title",
     [](Bytes text, Bytes needle) -> qsizetype { return str_find_a(needle, text); }},
    {"find/memmem", "title",
     [](Bytes text, Bytes needle) -> qsizetype {
         // The difference of pointers is a position only if there is a match, which holds because
         // the text ends with the needle.
         const void *found = memmem(text.data(), size_t(text.size()), needle.data(), size_t(needle.size()));
         return static_cast<const char *>(found) - text.data();
     }},
    {"find in any case/str_ifind_a", "Title",
     [](Bytes text, Bytes needle) -> qsizetype { return str_ifind_a(needle, text); }},
    {"find in any case/std::search", "Title", standard_search<upper>},
    {"find in any case/strcasestr", "Title",
     [](Bytes text, Bytes needle) -> qsizetype {
         // The C functions get no length and read up to a zero byte. That works here because both
         // views show whole QByteArrays, which end with one; a view of a part would be read past
         // its end.
         return strcasestr(text.data(), needle.data()) - text.data();
     }},

    {"find one of 2/str_index_of_any_a", "@#", str_index_of_any_a},
    {"find one of 2/strcspn", "@#",
     [](Bytes text, Bytes set) -> qsizetype { return qsizetype(std::strcspn(text.data(), set.data())); }},
    {"find one of 6/str_index_of_any_a", "@#<>{}", str_index_of_any_a},
    {"find one of 6/strcspn", "@#<>{}",
     [](Bytes text, Bytes set) -> qsizetype { return qsizetype(std::strcspn(text.data(), set.data())); }},

    {"compare/str_comp_a", {}, [](Bytes a, Bytes b) -> qsizetype { return str_comp_a(a, b); }},
    {"compare/strcmp", {}, [](Bytes a, Bytes b) -> qsizetype { return std::strcmp(a.data(), b.data()); }},
    {"compare in any case/str_icomp_a", {}, [](Bytes a, Bytes b) -> qsizetype { return str_icomp_a(a, b); }},
    {"compare in any case/strcasecmp",
     {},
     [](Bytes a, Bytes b) -> qsizetype { return strcasecmp(a.data(), b.data()); }},
};

using Units = QStringView;
const Contestant<QString, Units> unit_contest[] = {
    {"find UTF-16/str_find_w", u"title"_s,
     [](Units text, Units needle) -> qsizetype { return str_find_w(needle, text); }},
    {"find UTF-16/std::search", u"title"_s,
     [](Units text, Units needle) -> qsizetype { return standard_search(units(text), units(needle)); }},
    {"find UTF-16/QStringView::indexOf", u"title"_s,
     [](Units text, Units needle) -> qsizetype { return text.indexOf(needle); }},
    {"find UTF-16 in any case/str_ifind_w", u"Title"_s,
     [](Units text, Units needle) -> qsizetype { return str_ifind_w(needle, text); }},
    {"find UTF-16 in any case/std::search", u"Title"_s,
     [](Units text, Units needle) -> qsizetype {
         return standard_search<upper>(units(text), units(needle));
     }},
    {"find one UTF-16 unit/str_index_of_char_w", u"@"_s,
     [](Units text, Units needle) -> qsizetype {
         // The needle is a single character here, so its first unit is all that is searched for.
         return str_index_of_char_w(needle.front().unicode(), text);
     }},
    {"find one UTF-16 unit/QStringView::indexOf", u"@"_s,
     [](Units text, Units needle) -> qsizetype { return text.indexOf(needle.front()); }},
    {"find one of 2 UTF-16 units/str_index_of_any_w", u"@#"_s, str_index_of_any_w},
    {"find one of 2 UTF-16 units/std::find_first_of", u"@#"_s,
     [](Units text, Units set) -> qsizetype { return standard_find_first_of(units(text), units(set)); }},

    {"compare UTF-16/str_comp_w", {}, [](Units a, Units b) -> qsizetype { return str_comp_w(a, b); }},
    {"compare UTF-16/std::mismatch",
     {},
     [](Units a, Units b) -> qsizetype { return standard_mismatch(units(a), units(b)); }},
    {"compare UTF-16/QStringView::compare", {}, [](Units a, Units b) -> qsizetype { return a.compare(b); }},
    {"compare UTF-16 in any case/str_icomp_w",
     {},
     [](Units a, Units b) -> qsizetype { return str_icomp_w(a, b); }},
    {"compare UTF-16 in any case/QStringView::compare",
     {},
     [](Units a, Units b) -> qsizetype { return a.compare(b, Qt::CaseInsensitive); }},

    {"length UTF-16/str_len_w", {}, [](Units text, Units) -> qsizetype { return str_len_w(text.utf16()); }},
    {"length UTF-16/std::char_traits",
     {},
     [](Units text, Units) -> qsizetype {
         // Reads up to the closing zero of the QString behind the view, so it too depends on the
         // view covering the whole string.
         return qsizetype(std::char_traits<char16_t>::length(text.utf16()));
     }},
};

template <class Text, class View>
void measure(benchmark::State &state, const Text &prose, const Contestant<Text, View> &contestant)
{
    // The needle counts towards the length. For 1,024 and "title", 1,019 characters come before
    // it: the prose has 80, so 1,019 / 80 + 1 = 13 repeats give 1,040, which are cut to 1,019. The
    // length must not be less than that of the needle; the smallest is 16, the longest needle has
    // 6.
    const qsizetype before_needle = state.range(0) - contestant.needle.size();
    const Text text =
        prose.repeated(before_needle / prose.size() + 1).first(before_needle) + contestant.needle;
    // This constructor makes a deep copy. A plain assignment would share the memory of the text,
    // and a comparison could then be over as soon as it sees two equal pointers.
    const Text needle = contestant.needle.isEmpty() ? Text(text.data(), text.size()) : contestant.needle;
    for (auto _ : state) {
        View view = text;
        // Makes the compiler treat the view as changed in each iteration, so that it can't compute
        // the result once and move the call out of the loop.
        benchmark::DoNotOptimize(view);
        benchmark::DoNotOptimize(contestant.run(view, needle));
    }
}

// Runs during static initialization, before main() starts the benchmarks. It has to stay below the
// two tables, because variables of one file are initialized in their order. The registered
// functions copy the prose, which ends with this lambda, but only refer to the contestants, which
// last as long as the program.
const bool registered = [] {
    const QString prose =
        u"The video of the day is downloaded in parts, which are put together at the end. "_s;
    const auto enter = [](const auto &text, const auto &contest) {
        for (const auto &contestant : contest)
            benchmark::RegisterBenchmark(
                contestant.name,
                [text, &contestant](benchmark::State &state) { measure(state, text, contestant); })
                ->Arg(16)
                ->Arg(32)
                ->Arg(64)
                ->Arg(1024)
                ->Arg(65536);
    };
    // The prose is plain ASCII, so each character becomes one byte and both tables get texts of
    // equal length.
    enter(prose.toLatin1(), byte_contest);
    enter(prose, unit_contest);
    return true;
}();

} // namespace
