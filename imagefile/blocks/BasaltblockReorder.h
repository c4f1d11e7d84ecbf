#pragma once

#include "BasaltbaseClass.h"

#include <memory>

/// Moves unit blocks between the caller's buffer and the one that the format module reads into or writes from.
class BasaltblockReorder : public BasaltbaseClass
{
public:
    enum Mode { Read = 1, Write = 2 };

    /// Both sides of a unit block. The arrays have an entry for each of the dimensions.
    struct Layouts
    {
        int elementSize;
        int dimensions;
        const int* blockSize;
        const int* moduleStrides;
        const int* callerStrides;
    };

    BasaltblockReorder() : BasaltbaseClass(BlockReorder) {}
    /// The block may be smaller than it was created for. Gives where the module finds it.
    virtual void* reorderBlock(void* address, const int* size) = 0;
    /// Where the module shall put a block that is meant for an address in the caller's buffer.
    virtual void* blockBuffer(void* address) = 0;

    /// The cheapest kind that fits. Equal layouts need no copy, unless one is asked for to be changed before writing.
    static std::unique_ptr<BasaltblockReorder> create(const Layouts& layouts, Mode mode, bool isCopyNeeded);
};
