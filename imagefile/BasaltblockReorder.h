#pragma once

#include "BasaltMemory.h"
#include "BasaltbaseClass.h"

#include <memory>

struct BasaltRelease
{
    void operator()(void* memory) const { Basaltdelete(memory); }
};

/// Moves unit blocks between the caller's buffer and the one that the format module reads into or writes from.
class BasaltblockReorder : public BasaltbaseClass
{
public:
    enum Mode { Read = 1, Write = 2 };

    BasaltblockReorder() : BasaltbaseClass(BlockReorder) {}
    /// The block may be smaller than it was created for. Gives where the module finds it.
    virtual void* reorderBlock(void* address, const int* size) = 0;
    /// Where the module shall put a block that is meant for an address in the caller's buffer.
    virtual void* blockBuffer(void* address) = 0;

    /// Without a copy where both layouts are the same, unless one is needed.
    static std::unique_ptr<BasaltblockReorder> create(int elementSize, int dimensions, const int* blockSize,
        const int* moduleStrides, const int* callerStrides, Mode mode, bool isCopyNeeded);
};

/// Both work in the caller's buffer.
class BasaltblockSameOrder : public BasaltblockReorder
{
public:
    void* reorderBlock(void* address, const int* /*size*/) override { return address; }
    void* blockBuffer(void* address) override { return address; }
};

class BasaltblockReorderCopy : public BasaltblockReorder
{
public:
    BasaltblockReorderCopy(int elementSize, int dimensions, const int* blockSize, const int* moduleStrides,
        const int* callerStrides, Mode mode);
    void* reorderBlock(void* address, const int* size) override;
    void* blockBuffer(void* /*address*/) override { return _origin; }

private:
    const int _elementSize;
    const Mode _mode;
    const BasaltVector<int> _moduleStrides, _callerStrides;
    std::unique_ptr<char, BasaltRelease> _buffer;
    char* _origin; ///< not the buffer's start when strides are negative
};
