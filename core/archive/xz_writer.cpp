/*
 * Feeds written bytes to liblzma's threaded encoder and passes its output on to the destination.
 * The encoder's count of input bytes serves as size(), and comparing it with pos() shows a gap or
 * a step back. A text in error_ is the mark of failure: it stops every later encode(), and
 * finish() reads it.
 */
#include "core/archive/xz_writer.h"

#include "core/archive/lzma_result.h"
#include "core/os/machine/memory_status.h"

#include <algorithm>
#include <array>

using namespace Qt::StringLiterals;

namespace {

// False when there is nothing left to give up.
bool ask_for_less_memory(lzma_mt &options)
{
    constexpr quint32 thread_steps[] = {16, 12, 8, 6, 4, 2, 1};
    // Takes the step after the first one that fits: 32 threads become 16, then 12, and 10 become
    // 6. With more than 1 thread that first step is 2 or higher, so there is one behind it.
    if (options.threads > 1)
        options.threads =
            *(std::ranges::find_if(thread_steps, [&](quint32 step) { return step <= options.threads; }) + 1);
    else if (options.block_size == 0)
        options.block_size = 512 << 20;
    else if (options.block_size > 128 << 10)
        options.block_size /= 2;
    else
        return false;
    return true;
}

void fit_into(lzma_mt &options, double mem_limit)
{
    // -25 on a machine with 16 GiB gives 4 GiB.
    const double budget = mem_limit > 0 ? mem_limit : get_memory_status().TotalPhys * mem_limit / -100;
    while (lzma_stream_encoder_mt_memusage(&options) > budget)
        if (!ask_for_less_memory(options))
            return;
}

} // namespace

TXZStreamWriter::TXZStreamWriter(QIODevice *destination, const XzOptions &options) : destination_(destination)
{
    options_.threads = std::max(options.threads, 1U);
    options_.block_size = options.block_size;
    options_.timeout = options.timeout;
    options_.preset = options.preset;
    options_.check = LZMA_CHECK_CRC64;
    if (options.mem_limit != 0)
        fit_into(options_, options.mem_limit);

    if (const lzma_ret result = lzma_stream_encoder_mt(&encoder_, &options_); result != LZMA_OK)
        fail(u"write error"_s, result);
    else
        open(WriteOnly | Unbuffered);
}

TXZStreamWriter::~TXZStreamWriter()
{
    TXZStreamWriter::close();
}

bool TXZStreamWriter::finish()
{
    close();
    return error_.isEmpty();
}

void TXZStreamWriter::close()
{
    if (!isOpen())
        return;
    encode({}, LZMA_FINISH);
    lzma_end(&encoder_);
    QIODevice::close();
    // QIODevice::close() clears the text, so it is set again.
    setErrorString(error_);
}

qint64 TXZStreamWriter::writeData(const char *data, qint64 size)
{
    if (pos() < this->size()) {
        setErrorString(error_ = u"Can't seek reverse in compression stream writer"_s);
        return -1;
    }
    static constexpr std::array<char, 16 << 10> zeros = {};
    // A gap of 40000 bytes is filled with 16384, 16384 and 7232 zeros.
    while (this->size() < pos() && error_.isEmpty())
        encode({zeros.data(), std::min<qint64>(zeros.size(), pos() - this->size())}, LZMA_RUN);
    encode({data, size}, LZMA_RUN);
    return error_.isEmpty() ? size : -1;
}

void TXZStreamWriter::encode(QByteArrayView input, lzma_action action)
{
    encoder_.next_in = reinterpret_cast<const uint8_t *>(input.data());
    encoder_.avail_in = input.size();
    std::array<char, 32 << 10> output;
    // LZMA_RUN ends when the input is used up, though the encoder may still hold output back.
    // LZMA_FINISH has no input to wait for and goes on until the end of the stream.
    while (error_.isEmpty() && (encoder_.avail_in > 0 || action == LZMA_FINISH)) {
        encoder_.next_out = reinterpret_cast<uint8_t *>(output.data());
        encoder_.avail_out = output.size();
        const lzma_ret result = lzma_code(&encoder_, action);
        const qint64 size = output.size() - encoder_.avail_out;
        if (destination_->write(output.data(), size) != size)
            return fail(u"can't write to dest stream"_s, LZMA_BUF_ERROR);
        if (result == LZMA_STREAM_END)
            return;
        if (result != LZMA_OK)
            return fail(u"write error"_s, result);
    }
}

void TXZStreamWriter::fail(const QString &step, lzma_ret result)
{
    error_ = u"encoder: %1 (%2)"_s.arg(step, lzma_ret_helper::message(result));
    setErrorString(error_);
}
