/*
 * Answers questions about texts by choosing a kernel's template arguments and fitting its result
 * to what the caller is promised. Searches go through Primitive, as do comparisons of two texts of
 * one kind; bytes against UTF-16 are compared by the kernel's reference body, and some searches
 * for a single unit are left to Qt. The templates at the top add what the kernels leave out, such
 * as the length check for a prefix.
 */
#include "core/text/primitives/fast_runtime.h"

#include "core/text/primitives/dispatch.h"
#include "core/text/primitives/kernels.h"

#include <cstring>

namespace {

template <bool ignore_case, class Text>
int compare(Text a, Text b)
{
    return Primitive<Comparison<ignore_case, Text>>::call(a, b);
}

template <bool ignore_case, class Text>
bool starts(Text text, Text prefix)
{
    // first() needs a size within the text, so the lengths are compared before it. Both sides are
    // then equally long, and 0 means that the prefix matches.
    return text.size() >= prefix.size() && compare<ignore_case>(text.first(prefix.size()), prefix) == 0;
}

template <bool ignore_case, class Pattern, class Text>
qsizetype find(Pattern pattern, Text text, qsizetype start)
{
    return Primitive<FirstOccurrence<ignore_case, Text, Pattern>>::call(pattern, text, start);
}

template <bool in_set, class Text>
qsizetype first_member(Text text, Text set)
{
    return Primitive<FirstMember<in_set, Text>>::call(text, set);
}

template <bool in_set, class Text>
qsizetype run_at_front(Text text, Text set)
{
    // A run ends at the first unit of the other sort, and -1 means that it takes up the whole
    // text. For "  12" and a set of one blank, first_member<false> gives 2.
    const qsizetype end = first_member<!in_set>(text, set);
    return end < 0 ? text.size() : end;
}

// Gives the 26 letters from `first` on their other case.
template <char first, class Text>
Text change_case(Text text)
{
    using Letter = std::conditional_t<std::is_same_v<Text, QString>, char16_t, quint8>;
    const qsizetype zero = text.indexOf(typename Text::value_type(0));
    // data() gives this text a buffer of its own if it still shares one, so other copies don't
    // change.
    auto *letters = reinterpret_cast<Letter *>(text.data());
    std::transform(letters, letters + (zero < 0 ? text.size() : zero), letters, [](Letter letter) {
        // The two cases differ in bit 0x20 alone: 0x61 becomes 0x41, and 0x41 becomes 0x61.
        return letter >= first && letter < first + 26 ? Letter(letter ^ 0x20) : letter;
    });
    return text;
}

} // namespace

qsizetype str_len_a(const char *text)
{
    return text ? qsizetype(std::strlen(text)) : 0;
}

qsizetype str_len_w(const char16_t *text)
{
    return QStringView(text).size();
}

qsizetype raw_utf8_len(QByteArrayView text)
{
    return Primitive<CharacterCount>::call(text);
}

int str_comp_a(QByteArrayView a, QByteArrayView b)
{
    return compare<false>(a, b);
}

int str_comp_w(QStringView a, QStringView b)
{
    return compare<false>(a, b);
}

int str_comp_aw(QByteArrayView a, QStringView b)
{
    // Blocks of bytes and of UTF-16 hold different numbers of units, so this takes the body that
    // goes unit by unit. Units compare by number: byte 0xE9 equals U+00E9.
    return Comparison<false, QByteArrayView, QStringView>::reference(a, b);
}

int str_icomp_a(QByteArrayView a, QByteArrayView b)
{
    return compare<true>(a, b);
}

int str_icomp_w(QStringView a, QStringView b)
{
    return compare<true>(a, b);
}

int str_icomp_aw(QByteArrayView a, QStringView b)
{
    return Comparison<true, QByteArrayView, QStringView>::reference(a, b);
}

bool str_starts_a(QByteArrayView text, QByteArrayView prefix)
{
    return starts<false>(text, prefix);
}

bool str_starts_w(QStringView text, QStringView prefix)
{
    return starts<false>(text, prefix);
}

bool str_istarts_a(QByteArrayView text, QByteArrayView prefix)
{
    return starts<true>(text, prefix);
}

bool str_istarts_w(QStringView text, QStringView prefix)
{
    return starts<true>(text, prefix);
}

qsizetype str_find_a(QByteArrayView pattern, QByteArrayView text, qsizetype start)
{
    return find<false>(pattern, text, start);
}

qsizetype str_find_w(QStringView pattern, QStringView text, qsizetype start)
{
    return find<false>(pattern, text, start);
}

qsizetype str_find_a_in_w(QByteArrayView pattern, QStringView text, qsizetype start)
{
    return find<false>(pattern, text, start);
}

qsizetype str_find_w_in_a(QStringView pattern, QByteArrayView text, qsizetype start)
{
    // The block search narrows each pattern unit to a byte, and 0x0141 would then match 0x41, an
    // "A". No byte can equal such a unit, so the answer is 0 without a search.
    const bool fits_bytes = std::ranges::all_of(units(pattern), [](char16_t unit) { return unit <= 0xFF; });
    return fits_bytes ? find<false>(pattern, text, start) : 0;
}

qsizetype str_ifind_a(QByteArrayView pattern, QByteArrayView text, qsizetype start)
{
    return find<true>(pattern, text, start);
}

qsizetype str_ifind_w(QStringView pattern, QStringView text, qsizetype start)
{
    return find<true>(pattern, text, start);
}

qsizetype str_index_of_char_a(char unit, QByteArrayView text, qsizetype start)
{
    // indexOf would count a negative start from the end of the text.
    return start < 0 ? -1 : text.indexOf(unit, start);
}

qsizetype str_index_of_char_w(char16_t unit, QStringView text, qsizetype start)
{
    if (start < 0 || start >= text.size())
        return -1;
    // The unit serves as a set of one, and the index counts from the slice: for "b" in "abcab"
    // from 2, the slice "cab" gives 2 and the answer is 4.
    const qsizetype index = first_member<true>(text.sliced(start), QStringView(&unit, 1));
    return index < 0 ? -1 : start + index;
}

qsizetype str_last_index_of_char_a(char unit, QByteArrayView text)
{
    // A missing unit gives -1, which the addition turns into the promised 0.
    return text.lastIndexOf(unit) + 1;
}

qsizetype str_last_index_of_char_w(char16_t unit, QStringView text)
{
    return text.lastIndexOf(unit) + 1;
}

qsizetype str_index_of_any_a(QByteArrayView text, QByteArrayView set)
{
    return first_member<true>(text, set);
}

qsizetype str_index_of_any_w(QStringView text, QStringView set)
{
    return first_member<true>(text, set);
}

qsizetype str_span_a(QByteArrayView text, QByteArrayView set)
{
    return run_at_front<true>(text, set);
}

qsizetype str_span_w(QStringView text, QStringView set)
{
    return run_at_front<true>(text, set);
}

qsizetype str_cspan_a(QByteArrayView text, QByteArrayView set)
{
    // An empty set stops nothing, so the result is then the whole length, where str_span_a gives
    // 0.
    return run_at_front<false>(text, set);
}

qsizetype str_cspan_w(QStringView text, QStringView set)
{
    return run_at_front<false>(text, set);
}

QByteArray str_upper_a(QByteArray text)
{
    // Moved, not copied: a second reference would force change_case to duplicate a text that
    // nobody else holds.
    return change_case<'a'>(std::move(text));
}

QByteArray str_lower_a(QByteArray text)
{
    return change_case<'A'>(std::move(text));
}

QString str_upper_w(QString text)
{
    return change_case<'a'>(std::move(text));
}

QString str_lower_w(QString text)
{
    return change_case<'A'>(std::move(text));
}
