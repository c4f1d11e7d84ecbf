/*
 * Copies unit blocks between two memory layouts, in the way that create() picks from the strides.
 * Where a copy is made, the object owns one buffer in the module's layout and reuses it, so a
 * block's data last only until the next one. For reading, the module fills the address from
 * blockBuffer() and reorderBlock() then brings the block to the caller; for writing,
 * reorderBlock() fills the buffer first and returns it for the module. The copying classes differ
 * in copy(), which gets a shape with the strides of the source first.
 */
#include "BasaltblockReorder.h"

#include "BasaltblockShape.h"
#include "BasaltMemory.h"
#include "BasaltplaneShuffle.h"

#include <algorithm>
#include <cstring>

namespace {

using Dimension = BasaltblockShape::Dimension;

/// The bytes from the first to the last one of a block, on the side that it is copied from.
struct Span
{
    Span(const BasaltblockShape& shape, int elementSize) : size(elementSize)
    {
        for (const Dimension& dimension : shape) {
            int64_t length = 0;
            // The last element starts (size - 1) strides from the first: 10 elements of 2 bytes at
            // a stride of -4 give 36 + 2 = 38 bytes, 36 of them before the origin. An overflow
            // throws, as the wrapped number would lead to a buffer that is too small.
            if (__builtin_mul_overflow(dimension.size - 1, std::abs(dimension.from), &length) ||
                __builtin_add_overflow(size, length, &size)) {
                throw BasaltexBadAlloc();
            }
            before += dimension.from < 0 ? length : 0;
        }
    }

    int64_t size;
    int64_t before = 0; ///< how many lie below the origin, where negative strides lead
};

/// The module works in the caller's buffer.
class BasaltblockSameOrder : public BasaltblockReorder
{
public:
    void* reorderBlock(void* address, const int* /*size*/) override { return address; }
    void* blockBuffer(void* address) override { return address; }
};

/// The module has a buffer of its own, which serves all unit blocks.
class BasaltblockReorderCopy : public BasaltblockReorder
{
public:
    BasaltblockReorderCopy(const Layouts& layouts, Mode mode)
        : _elementSize(layouts.elementSize), _mode(mode),
          _moduleStrides(layouts.moduleStrides, layouts.moduleStrides + layouts.dimensions),
          _callerStrides(layouts.callerStrides, layouts.callerStrides + layouts.dimensions)
    {
        // The module's strides go in as the source, because Span measures that side.
        const Span span(
            {layouts.blockSize, layouts.moduleStrides, layouts.callerStrides, layouts.dimensions}, _elementSize);
        _buffer.reset(static_cast<char*>(Basaltnew(size_t(span.size))));
        _origin = _buffer.get() + span.before;
    }

    void* reorderBlock(void* address, const int* size) override
    {
        const int dimensions = int(_moduleStrides.size());
        char* const caller = static_cast<char*>(address);
        if (_mode == Read) {
            copy({size, _moduleStrides.data(), _callerStrides.data(), dimensions}, _origin, caller);
        } else {
            copy({size, _callerStrides.data(), _moduleStrides.data(), dimensions}, caller, _origin);
        }
        return _origin;
    }
    void* blockBuffer(void* /*address*/) override { return _origin; }

protected:
    virtual void copy(BasaltblockShape shape, const char* from, char* to) const = 0;

    const int _elementSize;

private:
    const Mode _mode;
    const BasaltVector<int> _moduleStrides, _callerStrides;
    BasaltBuffer _buffer;
    char* _origin;
};

/// In one piece and with its gaps, which only the module's buffer can bear: for writing.
class BasaltblockSameOrderCopy : public BasaltblockReorderCopy
{
public:
    using BasaltblockReorderCopy::BasaltblockReorderCopy;

private:
    void copy(BasaltblockShape shape, const char* from, char* to) const override
    {
        // The strides are equal, so one span serves both sides and starts equally far below either
        // origin. Two rows of 3 bytes at a stride of 4 make 4 + 2 + 1 = 7 bytes, the gap included.
        const Span span(shape, _elementSize);
        std::memcpy(to - span.before, from - span.before, size_t(span.size));
    }
};

/// Runs of elements that are neighbours on both sides.
class BasaltblockStripReorder : public BasaltblockReorderCopy
{
public:
    using BasaltblockReorderCopy::BasaltblockReorderCopy;

private:
    void copy(BasaltblockShape shape, const char* from, char* to) const override
    {
        // Taking the run out leaves the outer dimensions to walk. Without a run, take() gives size
        // 1 and each memcpy moves one element, which is how elements of 3 bytes, for example, are
        // handled.
        const size_t bytes = size_t(shape.take(shape.findRun(_elementSize)).size * _elementSize);
        shape.forEach(from, to, [bytes](const char* source, char* target) { std::memcpy(target, source, bytes); });
    }
};

/// Element by element.
template <class T> class BasaltblockCellReorder : public BasaltblockReorderCopy
{
public:
    using BasaltblockReorderCopy::BasaltblockReorderCopy;

private:
    static constexpr int64_t width = sizeof(T);

    void copy(BasaltblockShape shape, const char* from, char* to) const override
    {
        // Each attempt gets its own copy of the shape, so a failed one leaves it whole for the
        // next and for the loop below.
        if (shuffle(BasaltplaneShuffle::Merge, shape, from, to) ||
            shuffle(BasaltplaneShuffle::Split, shape, from, to)) {
            return;
        }
        const Dimension row = shape.take(shape.begin());
        shape.forEach(from, to, [&row](const char* source, char* target) { copyRow(row, 0, source, target); });
    }

    static void copyRow(const Dimension row, int64_t first, const char* from, char* to)
    {
        for (int64_t i = first; i < row.size; ++i) {
            std::memcpy(to + i * row.to, from + i * row.from, width);
        }
    }

    /// A few planes on one side and whole pixels on the other; false for any other pair of layouts.
    static bool shuffle(BasaltplaneShuffle::Direction direction, BasaltblockShape shape, const char* from, char* to)
    {
        const auto pixelSide = direction == BasaltplaneShuffle::Merge ? &Dimension::to : &Dimension::from;
        const auto planeSide = direction == BasaltplaneShuffle::Merge ? &Dimension::from : &Dimension::to;
        // When three planes of bytes are merged, `planes` has a target stride of 1 and `pixels`
        // one of 3. A missing dimension comes back with size 1 and stride 0, which the test below
        // turns down.
        const Dimension planes = shape.take(shape.find(pixelSide, width));
        const Dimension pixels = shape.take(shape.find(pixelSide, planes.size * width));
        const BasaltplaneShuffle* const shuffler = BasaltplaneShuffle::find(direction, planes.size, width);
        if (!shuffler || pixels.*planeSide != width) {
            return false;
        }
        shape.forEach(from, to, [&](const char* source, char* target) {
            // The shuffler does whole steps only, so the pixels from `done` on are copied plane by
            // plane.
            const int64_t done = shuffler->copy(source, target, planes.*planeSide, pixels.size);
            for (int64_t plane = 0; plane < planes.size; ++plane) {
                copyRow(pixels, done, source + plane * planes.from, target + plane * planes.to);
            }
        });
        return true;
    }
};
} // namespace

std::unique_ptr<BasaltblockReorder> BasaltblockReorder::create(const Layouts& layouts, Mode mode, bool isCopyNeeded)
{
    const BasaltblockShape shape(layouts.blockSize, layouts.moduleStrides, layouts.callerStrides, layouts.dimensions);
    // Strides of dimensions of size 1 do not count here, as the shape has dropped them.
    const bool isSame =
        std::all_of(shape.begin(), shape.end(), [](const Dimension& one) { return one.from == one.to; });
    if (isSame && !isCopyNeeded) {
        return std::make_unique<BasaltblockSameOrder>();
    }
    // A read with equal layouts goes on to the kinds below: copying the gaps too would overwrite
    // what the caller has there.
    if (isSame && mode == Write) {
        return std::make_unique<BasaltblockSameOrderCopy>(layouts, mode);
    }
    // With a run, strips serve for any element size, so 0 leads to the default.
    switch (shape.findRun(layouts.elementSize) ? 0 : layouts.elementSize) {
    case 1:
        return std::make_unique<BasaltblockCellReorder<uint8_t>>(layouts, mode);
    case 2:
        return std::make_unique<BasaltblockCellReorder<uint16_t>>(layouts, mode);
    case 4:
        return std::make_unique<BasaltblockCellReorder<uint32_t>>(layouts, mode);
    case 8:
        return std::make_unique<BasaltblockCellReorder<uint64_t>>(layouts, mode);
    default:
        return std::make_unique<BasaltblockStripReorder>(layouts, mode);
    }
}
