#pragma once

#include "ThermixExport.h"

#include <cstddef>

namespace alg {

/// Recycles the storage of vectors, of which a solver makes the same few again and again.
///
/// There is one cache for float and one for unsigned char in the process, without a lock. Static vectors may use it.
template <class DataType> class THERMIX_EXPORT VectorBlockCache
{
public:
    static constexpr int MaxBlocks = 128;
    static constexpr size_t MaxBytes = size_t(256) << 20;

    /// The block of this length that was released last, or a new one; never cleared. Throws OutOfMemoryException.
    static DataType* acquire(int count);
    /// Frees the oldest blocks while the cache is beyond a limit.
    static void release(DataType* block, int count);
    /// Frees all but the newest blocks.
    static void trim(int keep);

    static int blockCount();
    static size_t byteCount();
};

extern template class VectorBlockCache<float>;
extern template class VectorBlockCache<unsigned char>;
} // namespace alg
