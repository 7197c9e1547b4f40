/*
 * Reads and writes files in one go. The readers rest on preload_stream(), which collects bytes up
 * to a limit, and the text functions decode or split what it returns. The writers fill a
 * Replacement and report success only if its commit() returns 0.
 */
#include "core/files/file_content.h"

#include "core/files/file_stream.h"
#include "core/files/replacement.h"
#include "core/paths/file_system.h"

#include <algorithm>

std::optional<QByteArray> TFile::preload_stream(QIODevice &source, qint64 max_size)
{
    QByteArray bytes;
    while (bytes.size() < max_size) {
        const qint64 loaded = bytes.size();
        // The extra 4096 keep the request above zero when the source claims to have nothing left.
        // For 10000 bytes, the first round asks for 14096 and gets 10000; the second gets 0 and
        // ends the loop.
        const qint64 piece = std::min(source.bytesAvailable() + 4096, max_size - loaded);
        bytes.resize(loaded + piece);
        const qint64 count = source.read(bytes.data() + loaded, piece);
        if (count < 0)
            return std::nullopt;
        // Cuts off what wasn't filled, so the next piece follows directly on the last byte read.
        bytes.resize(loaded + count);
        if (count == 0)
            break;
    }
    return bytes;
}

std::optional<QByteArray> TFile::ReadRawByteStringFile(QStringView path, qint64 size_limit)
{
    constexpr qint64 zero_size_read_limit = 128 << 20;
    TZemFileStream file(path);
    if (!file.isOpen())
        return std::nullopt;
    return preload_stream(file, file.size() == 0 ? std::min(size_limit, zero_size_read_limit) : size_limit);
}

std::optional<QByteArray> TFile::ReadBytes(QStringView path, qint64 size_limit)
{
    const auto size = TPath::GetFileSize(path);
    // The limit is tested for its sign first, because a negative one would turn into a huge number
    // in the cast and let any size pass.
    if (!size || size_limit <= 0 || *size > quint64(size_limit))
        return std::nullopt;
    // One that tells no size, or has grown since, shows by a byte more that it is larger.
    auto bytes = ReadRawByteStringFile(path, size_limit + (size_limit < no_limit));
    // With a limit of 100, up to 101 bytes are read, and 101 mean that the file is too large. At
    // no_limit nothing is added, as the sum would overflow.
    return bytes && bytes->size() <= size_limit ? bytes : std::nullopt;
}

std::optional<QString> TFile::ReadAllText(QStringView path, Encoding encoding, qint64 size_limit)
{
    const auto bytes = ReadRawByteStringFile(path, size_limit);
    if (!bytes)
        return std::nullopt;
    if (!encoding)
        encoding = QStringConverter::encodingForData(*bytes);
    return QStringDecoder(encoding.value_or(QStringConverter::Utf8))(*bytes);
}

QStringList TFile::ReadTextFile(QStringView path, Encoding encoding, qint64 size_limit)
{
    // "\r\n" becomes two line ends, and the empty part between them is dropped. A file that can't
    // be read gives an empty list, just as an empty file does.
    return ReadAllText(path, encoding, size_limit)
        .value_or(QString())
        .replace(u'\r', u'\n')
        .split(u'\n', Qt::SkipEmptyParts);
}

std::optional<DetectedEncoding> TFile::ProbeTextFile(QStringView path, qint64 probe_size)
{
    const auto bytes = ReadRawByteStringFile(path, probe_size);
    return bytes ? std::optional(detect_text_encoding(*bytes)) : std::nullopt;
}

QByteArray TFile::read_sample(QIODevice &source, qint64 sample_size, int count)
{
    const qint64 last = source.size() - sample_size;
    // Samples that would touch or overlap are replaced by all that remains. With 3 samples of 100,
    // a size of 250 is read this way, while 1000 gives samples at 0, 450 and 900.
    if (last <= sample_size * (count - 1))
        return source.readAll();
    QByteArray samples;
    for (int i = 0; i < count && source.seek(last * i / std::max(count - 1, 1)); ++i)
        samples += source.read(sample_size);
    return samples;
}

bool TFile::WriteBytes(QStringView path, QByteArrayView bytes, std::optional<mode_t> permissions)
{
    Replacement file(path, permissions);
    file.write(bytes);
    return file.commit(Replacement::Until::OnDisk) == 0;
}

bool TFile::WriteTextFile(QStringView path, QStringView text, QStringConverter::Encoding encoding,
                          bool with_bom)
{
    using Flag = QStringConverter::Flag;
    QStringEncoder encode(encoding, with_bom ? Flag::WriteBom : Flag::Default);
    return WriteBytes(path, QByteArray(encode(text)));
}

bool TFile::WriteStream(QStringView path, QIODevice &source)
{
    Replacement file(path);
    QByteArray piece(1 << 20, Qt::Uninitialized);
    qint64 count = 0;
    while (file.error() == 0 && (count = source.read(piece.data(), piece.size())) > 0)
        file.write(QByteArrayView(piece).first(count));
    // A failed read leaves a negative count and a failed write the size of its piece; neither
    // reaches commit().
    return count == 0 && file.commit(Replacement::Until::OnDisk) == 0;
}
