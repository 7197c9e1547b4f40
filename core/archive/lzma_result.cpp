/*
 * Puts liblzma's result codes into words and finds the code for a name, using the code itself as
 * the index into one table. A row that is moved or left out would therefore shift the meaning of
 * those behind it. Codes outside the table are shown by their number.
 */
#include "core/archive/lzma_result.h"

#include <iterator>

using namespace Qt::StringLiterals;

namespace {

// In the order of their values.
constexpr struct {
    QLatin1StringView name;
    QLatin1StringView message;
} results[] = {
    {"LZMA_OK"_L1, "Operation completed successfully"_L1},
    {"LZMA_STREAM_END"_L1, "End of stream was reached"_L1},
    {"LZMA_NO_CHECK"_L1, "Input stream has no integrity check"_L1},
    {"LZMA_UNSUPPORTED_CHECK"_L1, "Cannot calculate the integrity check"_L1},
    {"_LZMA_GET_CHECK"_L1, "Integrity check type is now available"_L1},
    {"LZMA_MEM_ERROR"_L1, "Cannot allocate memory"_L1},
    {"LZMA_MEMLIMIT_ERROR"_L1, "Memory usage limit was reached"_L1},
    {"LZMA_FORMAT_ERROR"_L1, "File format not recognized"_L1},
    {"LZMA_OPTIONS_ERROR"_L1, "Invalid or unsupported options"_L1},
    {"LZMA_DATA_ERROR"_L1, "Data is corrupt"_L1},
    {"LZMA_BUF_ERROR"_L1, "No progress is possible"_L1},
    {"LZMA_PROG_ERROR"_L1, "Programming error"_L1},
};

bool is_known(int result)
{
    // It also ends the loop in from_name(), where 12 is the first index behind the table.
    return result >= 0 && result < std::ssize(results);
}

QString without_prefix(const QString &name)
{
    // Takes what follows the last "LZMA_": "_LZMA_GET_CHECK" gives "GET_CHECK", and "OK" stays as
    // it is.
    return name.section("LZMA_"_L1, -1);
}

} // namespace

QString lzma_ret_helper::name(int result)
{
    return is_known(result) ? results[result].name : QString::number(result);
}

QString lzma_ret_helper::message(int result)
{
    return is_known(result) ? results[result].message : u"Unknown LZMA error code (%1)"_s.arg(result);
}

std::optional<int> lzma_ret_helper::from_name(const QString &text)
{
    // Both sides lose the prefix, so "data_error" and " LZMA_DATA_ERROR" both give 9.
    const QString wanted = without_prefix(text.trimmed().toUpper());
    for (int result = 0; is_known(result); ++result)
        if (without_prefix(results[result].name) == wanted)
            return result;
    return {};
}
