#pragma once

#include "core/text/text_encoding.h"

#include <QByteArray>
#include <QIODevice>
#include <QStringConverter>
#include <QStringList>

#include <sys/types.h>

#include <limits>
#include <optional>

// Whole files at once. Readers give nothing when a file can't be opened or read. Writers replace the file
// when all is written and on the disk; until then, and when it fails, the old one stands.
namespace TFile {

inline constexpr qint64 no_limit = std::numeric_limits<qint64>::max();

// At most `size_limit` bytes, from the start. A file that tells no size, as those in /proc, is read up to
// 128 MiB.
std::optional<QByteArray> ReadRawByteStringFile(QStringView path, qint64 size_limit = no_limit);

// The whole file, or nothing if it is larger.
std::optional<QByteArray> ReadBytes(QStringView path, qint64 size_limit);

// Without an encoding, the byte order mark tells it, or it is UTF-8.
using Encoding = std::optional<QStringConverter::Encoding>;
std::optional<QString> ReadAllText(QStringView path, Encoding encoding = {}, qint64 size_limit = no_limit);
// The lines that are not empty.
QStringList ReadTextFile(QStringView path, Encoding encoding = {}, qint64 size_limit = no_limit);

// What the first `probe_size` bytes look like.
std::optional<DetectedEncoding> ProbeTextFile(QStringView path, qint64 probe_size = no_limit);

// The rest of a stream, at most `max_size` bytes.
std::optional<QByteArray> preload_stream(QIODevice &source, qint64 max_size = no_limit);

// `count` samples spread evenly over a stream, the first at its start and the last at its end.
QByteArray read_sample(QIODevice &source, qint64 sample_size, int count);

// The file keeps its permissions, unless others are given: 0600 for secrets.
bool WriteBytes(QStringView path, QByteArrayView bytes, std::optional<mode_t> permissions = {});
bool WriteTextFile(QStringView path, QStringView text,
                   QStringConverter::Encoding encoding = QStringConverter::Utf8, bool with_bom = false);
bool WriteStream(QStringView path, QIODevice &source); // the rest of it

} // namespace TFile
