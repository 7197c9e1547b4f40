/*
 * Moves, fills and compares raw bytes, for callers that may have nothing to point at.
 */
#include "core/text/primitives/memory.h"

#include "core/text/primitives/fast_runtime.h"

#include <cstring>

void *mem_move(void *target, const void *source, std::size_t size)
{
    // The C library wants valid pointers even for 0 bytes, so an empty request must not reach it.
    return size > 0 ? std::memmove(target, source, size) : target;
}

void *mem_fill(void *target, unsigned char value, std::size_t size)
{
    return size > 0 ? std::memset(target, value, size) : target;
}

int mem_compare(const void *a, const void *b, std::size_t size)
{
    const auto bytes = [size](const void *from) {
        return QByteArrayView(static_cast<const char *>(from), qsizetype(size));
    };
    return str_comp_a(bytes(a), bytes(b));
}
