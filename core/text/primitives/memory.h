#pragma once

#include <cstddef>

// Bytes in bulk. All may be null with a size of 0.

// The target gets what the source held, however the two overlap. Both give the target.
void *mem_move(void *target, const void *source, std::size_t size);
void *mem_fill(void *target, unsigned char value, std::size_t size);
// 0 for equal bytes, else a[i] - b[i] at the first difference.
int mem_compare(const void *a, const void *b, std::size_t size);
