#pragma once

#include <cstddef>
#include <cstdint>

/// Copies a block of elements of 1, 2, 4 or 8 bytes from one layout in memory to another. Strides are in bytes.
void BasaltcopyBlock(const void* from, const int* fromStrides, void* to, const int* toStrides, const int* size,
    int dimensions, int elementSize);
