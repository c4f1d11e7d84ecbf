#include "BasaltblockReorder.h"

#include "BasaltBlockCopy.h"

std::unique_ptr<BasaltblockReorder> BasaltblockReorder::create(int elementSize, int dimensions, const int* blockSize,
    const int* moduleStrides, const int* callerStrides, Mode mode, bool isCopyNeeded)
{
    bool isSame = !isCopyNeeded;
    for (int i = 0; i < dimensions; ++i)
        isSame &= blockSize[i] < 2 || moduleStrides[i] == callerStrides[i];
    if (isSame)
        return std::make_unique<BasaltblockSameOrder>();
    return std::make_unique<BasaltblockReorderCopy>(
        elementSize, dimensions, blockSize, moduleStrides, callerStrides, mode);
}

BasaltblockReorderCopy::BasaltblockReorderCopy(int elementSize, int dimensions, const int* blockSize,
    const int* moduleStrides, const int* callerStrides, Mode mode)
    : _elementSize(elementSize), _mode(mode), _moduleStrides(moduleStrides, moduleStrides + dimensions),
      _callerStrides(callerStrides, callerStrides + dimensions)
{
    const int64_t limit = INT64_MAX / 4;
    int64_t size = elementSize;
    int64_t before = 0;
    for (int i = 0; i < dimensions; ++i) {
        const int64_t length = int64_t(blockSize[i] - 1) * moduleStrides[i];
        size += std::abs(length);
        before += length < 0 ? -length : 0;
        if (size > limit)
            throw BasaltexBadAlloc();
    }
    _buffer.reset(static_cast<char*>(Basaltnew(size_t(size))));
    _origin = _buffer.get() + before;
}

void* BasaltblockReorderCopy::reorderBlock(void* address, const int* size)
{
    const int dimensions = int(_moduleStrides.size());
    if (_mode == Read)
        BasaltcopyBlock(_origin, _moduleStrides.data(), address, _callerStrides.data(), size, dimensions, _elementSize);
    else
        BasaltcopyBlock(address, _callerStrides.data(), _origin, _moduleStrides.data(), size, dimensions, _elementSize);
    return _origin;
}
