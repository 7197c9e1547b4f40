#pragma once

#include <QString>

#include <optional>

// The result codes of liblzma (lzma_ret) in words.
namespace lzma_ret_helper {

QString name(int result);    // "LZMA_DATA_ERROR"
QString message(int result); // "Data is corrupt"
// In any case, with or without "LZMA_".
std::optional<int> from_name(const QString &text);

} // namespace lzma_ret_helper
