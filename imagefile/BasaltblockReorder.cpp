/*
 * Moves unit blocks between the caller's memory layout and the one that the format module wants.
 * The create function compares both layouts and picks a class: one that works in the caller's
 * buffer, or one of three that copy through a buffer of their own. When reading, the module fills
 * blockBuffer first and reorderBlock then carries the data to the caller; when writing,
 * reorderBlock fills the buffer and gives the module its address. The copying classes share the
 * buffer and differ in their copy method.
 */
#include "BasaltblockReorder.h"

#include "BasaltMemory.h"
#include "BasaltblockShape.h"

#include <algorithm>
#include <cstring>

namespace {

using Dimension = BasaltblockShape::Dimension;

/// The bytes from the first to the last one of a block, on the side that it is copied from.
struct Span
{
    // A dimension adds (size - 1) times its stride to the one element that is there from the
    // start. With 1-byte elements, sizes 4 and 3 and strides 1 and -10, size becomes 1 + 3 + 20 =
    // 24 and before becomes 20.
    Span(const BasaltblockShape& shape, int elementSize) : size(elementSize)
    {
        for (const Dimension& dimension : shape) {
            int64_t length = 0;
            // Sizes and strides come from outside, so an overflow must end here and not lead to a
            // buffer that is too small.
            if (__builtin_mul_overflow(dimension.size - 1, std::abs(dimension.from), &length)
                || __builtin_add_overflow(size, length, &size))
                throw BasaltexBadAlloc();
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
        // Span measures the from side, so the module's strides go first: the buffer holds the
        // module's layout.
        const Span span({layouts.blockSize, layouts.moduleStrides, layouts.callerStrides, layouts.dimensions},
                        _elementSize);
        _buffer.reset(static_cast<char*>(Basaltnew(size_t(span.size))));
        // The first element sits `before` bytes into the buffer, so that steps along negative
        // strides stay inside it.
        _origin = _buffer.get() + span.before;
    }

    // The strides change sides with the mode, since copy goes from its first layout to its second.
    // The size may differ from call to call, but must not exceed the one that the buffer was made
    // for.
    void* reorderBlock(void* address, const int* size) override
    {
        const int dimensions = int(_moduleStrides.size());
        char* const caller = static_cast<char*>(address);
        if (_mode == Read)
            copy({size, _moduleStrides.data(), _callerStrides.data(), dimensions}, _origin, caller);
        else
            copy({size, _callerStrides.data(), _moduleStrides.data(), dimensions}, caller, _origin);
        return _origin;
    }
    // The address is ignored here; the data reaches the caller's buffer in the reorderBlock call
    // that follows a read.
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
        // Measured anew for this block, which may be smaller than the buffer. Strides are equal on
        // both sides, so the same `before` holds for both pointers.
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
        // The run leaves the shape, and forEach steps through the dimensions that remain. A run of
        // 100 elements of 2 bytes is then one memcpy of 200 bytes.
        const size_t bytes = size_t(shape.take(shape.findRun(_elementSize)).size * _elementSize);
        shape.forEach(from, to, [bytes](const char* source, char* target) { std::memcpy(target, source, bytes); });
    }
};

// With the number of planes known, the compiler makes byte shuffles of the two loops below where the processor has them.
#ifdef __x86_64__
#define BASALT_SHUFFLES __attribute__((target("avx2")))
// The two loops are built with AVX2 instructions, which a processor without them can't execute, so
// they may run only when this is true.
const bool hasShuffles = __builtin_cpu_supports("avx2");
#else
#define BASALT_SHUFFLES
const bool hasShuffles = true;
#endif

// The distance between planes counts elements, not bytes. With three planes and a distance of 100,
// pixel 2 of plane 1 goes from planes[102] to pixels[7]. The two sides must not overlap, as
// __restrict promises.
template <class T, int Planes>
BASALT_SHUFFLES void mergePlanes(const T* __restrict planes, T* __restrict pixels, int64_t distance, int64_t count)
{
    for (int64_t i = 0; i < count; ++i)
        for (int plane = 0; plane < Planes; ++plane)
            pixels[Planes * i + plane] = planes[plane * distance + i];
}

// The way back: with the same numbers, pixels[7] goes to planes[102].
template <class T, int Planes>
BASALT_SHUFFLES void splitPixels(const T* __restrict pixels, T* __restrict planes, int64_t distance, int64_t count)
{
    for (int64_t i = 0; i < count; ++i)
        for (int plane = 0; plane < Planes; ++plane)
            planes[plane * distance + i] = pixels[Planes * i + plane];
}

/// Element by element.
template <class T>
class BasaltblockCellReorder : public BasaltblockReorderCopy
{
public:
    using BasaltblockReorderCopy::BasaltblockReorderCopy;

private:
    static constexpr int64_t width = sizeof(T);
    using Shuffle = void (*)(const T*, T*, int64_t, int64_t);

    void copy(BasaltblockShape shape, const char* from, char* to) const override
    {
        static const Shuffle merging[] = {mergePlanes<T, 2>, mergePlanes<T, 3>, mergePlanes<T, 4>};
        static const Shuffle splitting[] = {splitPixels<T, 2>, splitPixels<T, 3>, splitPixels<T, 4>};
        // Tries planes to pixels, then pixels to planes. The shape is passed by value, so a
        // refused attempt leaves it whole for the plain loop below.
        if (hasShuffles && isAligned(shape, from, to)
            && (shuffle(shape, &Dimension::to, &Dimension::from, merging, from, to)
                || shuffle(shape, &Dimension::from, &Dimension::to, splitting, from, to)))
            return;
        const Dimension row = shape.take(shape.begin());
        shape.forEach(from, to, [row](const char* source, char* target) {
            // memcpy with a constant width also works at addresses where a T could not be read
            // directly, which is why this path needs no alignment test.
            for (int64_t i = 0; i < row.size; ++i)
                std::memcpy(target + i * row.to, source + i * row.from, width);
        });
    }

    static bool isAligned(const BasaltblockShape& shape, const char* from, const char* to)
    {
        // One set low bit in an address or stride survives the OR. With a width of 4, a stride of
        // 6 sets bit 1 and the test fails, even if the rest are multiples of 4.
        int64_t bits = intptr_t(from) | intptr_t(to);
        for (const Dimension& dimension : shape)
            bits |= dimension.from | dimension.to;
        return bits % width == 0;
    }

    /// Two to four planes on one side and whole pixels on the other; false for any other pair of layouts.
    static bool shuffle(BasaltblockShape shape, int64_t Dimension::*pixelSide, int64_t Dimension::*planeSide,
                        const Shuffle (&byPlanes)[3], const char* from, char* to)
    {
        // Inside a pixel, samples lie one element apart, so the dimension with that stride on the
        // pixel side is the one of the planes.
        const Dimension planes = shape.take(shape.find(pixelSide, width));
        if (planes.size < 2 || planes.size > 4)
            return false;
        // Whole pixels follow one another without padding: three planes of 2 bytes need a pixel
        // stride of 6. On the plane side, neighbouring pixels must be one element apart.
        const Dimension pixels = shape.take(shape.find(pixelSide, planes.size * width));
        if (pixels.*planeSide != width)
            return false;
        // The table starts at two planes, hence the index minus 2. Dividing the plane stride by
        // the width leaves no rest, because isAligned has tested the strides.
        shape.forEach(from, to, [&](const char* source, char* target) {
            byPlanes[planes.size - 2](reinterpret_cast<const T*>(source), reinterpret_cast<T*>(target),
                                      planes.*planeSide / width, pixels.size);
        });
        return true;
    }
};
} // namespace

// Goes from the cheapest way to the dearest: no copy, one piece, runs, single elements.
std::unique_ptr<BasaltblockReorder> BasaltblockReorder::create(const Layouts& layouts, Mode mode, bool isCopyNeeded)
{
    const BasaltblockShape shape(layouts.blockSize, layouts.moduleStrides, layouts.callerStrides, layouts.dimensions);
    const bool isSame = std::all_of(shape.begin(), shape.end(), [](const Dimension& one) { return one.from == one.to; });
    if (isSame && !isCopyNeeded)
        return std::make_unique<BasaltblockSameOrder>();
    // A read with equal layouts goes on to the classes below, because copying in one piece would
    // also overwrite the bytes in the gaps of the caller's buffer.
    if (isSame && mode == Write)
        return std::make_unique<BasaltblockSameOrderCopy>(layouts, mode);
    // A run gives 0 and so leads to the default, as does an element size without a case of its
    // own.
    switch (shape.findRun(layouts.elementSize) ? 0 : layouts.elementSize) {
    case 1: return std::make_unique<BasaltblockCellReorder<uint8_t>>(layouts, mode);
    case 2: return std::make_unique<BasaltblockCellReorder<uint16_t>>(layouts, mode);
    case 4: return std::make_unique<BasaltblockCellReorder<uint32_t>>(layouts, mode);
    case 8: return std::make_unique<BasaltblockCellReorder<uint64_t>>(layouts, mode);
    default: return std::make_unique<BasaltblockStripReorder>(layouts, mode);
    }
}
