/*
 * Keeps released vector storage in one list for each entry type and hands it out again for a
 * request of the same length. release() writes the length into the block and appends it, acquire()
 * searches from the newest end, and blocks leave the list through takeBlock(), which keeps the
 * order and the byte count right.
 */
#include "alg/VectorBlockCache.h"

#include "alg/Exception.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <cstring>

namespace alg {
namespace {

/// Oldest first. It has no destructor, so it is there for static vectors that die late.
struct BlockList
{
    // One place more than the limit, because release() appends a block before it drops the oldest.
    void* blocks[VectorBlockCache<float>::MaxBlocks + 1];
    int count;
    size_t bytes;
};

template <class DataType> BlockList blockList{};

/// From the library's unloading on, a released block is freed at once.
bool isClosed = false;

const struct Closer
{
    ~Closer()
    {
        isClosed = true;
        VectorBlockCache<float>::trim(0);
        VectorBlockCache<unsigned char>::trim(0);
    }
} closer;

/// A cached block holds its length in its first four bytes.
template <class DataType> int32_t blockLength(int count)
{
    // Room for the length is needed even in a tiny block: 3 bytes become 4, and 0 floats become 1.
    // So malloc() is never asked for 0 bytes, and null from it means failure.
    return std::max(count, int(sizeof(int32_t) / sizeof(DataType)));
}

int32_t storedLength(const void* block)
{
    int32_t length;
    std::memcpy(&length, block, sizeof length);
    return length;
}

template <class DataType> DataType* takeBlock(int place)
{
    BlockList& list = blockList<DataType>;
    void* block = list.blocks[place];
    std::copy(list.blocks + place + 1, list.blocks + list.count, list.blocks + place);
    --list.count;
    list.bytes -= storedLength(block) * sizeof(DataType);
    return static_cast<DataType*>(block);
}
} // namespace

template <class DataType> DataType* VectorBlockCache<DataType>::acquire(int count)
{
    const int32_t length = blockLength<DataType>(count);
    for (int place = blockCount() - 1; place >= 0; --place) {
        // Only an exact match will do, as release() records the length from its caller's count; a
        // longer block would be booked as a shorter one afterwards.
        if (storedLength(blockList<DataType>.blocks[place]) == length) {
            return takeBlock<DataType>(place);
        }
    }
    void* block = std::malloc(length * sizeof(DataType));
    if (!block) {
        throw OutOfMemoryException("No memory left in allocate for vector.", __FILE__, __LINE__);
    }
    return static_cast<DataType*>(block);
}

template <class DataType> void VectorBlockCache<DataType>::release(DataType* block, int count)
{
    const int32_t length = blockLength<DataType>(count);
    // Overwrites the first entries, so the block's content is lost from here on.
    std::memcpy(block, &length, sizeof length);
    BlockList& list = blockList<DataType>;
    list.blocks[list.count++] = block;
    list.bytes += length * sizeof(DataType);
    // A block that is beyond the byte limit by itself, such as 70000000 floats with 280000000
    // bytes, pushes out the older ones and then goes too.
    while (list.count > (isClosed ? 0 : MaxBlocks) || list.bytes > MaxBytes) {
        std::free(takeBlock<DataType>(0));
    }
}

template <class DataType> void VectorBlockCache<DataType>::trim(int keep)
{
    while (blockCount() > std::max(keep, 0)) {
        std::free(takeBlock<DataType>(0));
    }
}

template <class DataType> int VectorBlockCache<DataType>::blockCount()
{
    return blockList<DataType>.count;
}

template <class DataType> size_t VectorBlockCache<DataType>::byteCount()
{
    return blockList<DataType>.bytes;
}

template class VectorBlockCache<float>;
template class VectorBlockCache<unsigned char>;
} // namespace alg
