/*
 * Copies a block of pixels between two buffers whose strides differ. BasaltcopyBlock turns strides
 * and sizes into a Dimensions list, whose first entry becomes the inner loop while forEachRow
 * walks the rest. Rows that are dense on both sides go through memcpy. Otherwise elements of 1 and
 * 2 bytes first try the loops for three colour planes, and whatever these don't fit is copied one
 * element at a time.
 */
#include "BasaltBlockCopy.h"

#include <algorithm>
#include <cstring>

namespace {

// Strides are in bytes. 64 bits keep the products in mergeTwo from overflowing: 50000 rows of
// 50000 bytes already exceed an int.
struct Dimension
{
    int64_t size;
    int64_t from;
    int64_t to;
};

const int maxDimensions = 32;

/// The dimensions of a block without those of size 1; two that lie as one on both sides are one.
class Dimensions
{
public:
    // A merge keeps the strides of the inner dimension, so the order by distance that the sort
    // made still holds afterwards. A size of 0 is kept, for isEmpty to find.
    Dimensions(const int* fromStrides, const int* toStrides, const int* size, int count)
    {
        for (int i = 0; i < count; ++i)
            if (size[i] != 1)
                add({size[i], fromStrides[i], toStrides[i]});
        std::sort(_dimensions, _dimensions + _count, isFaster);
        while (mergeTwo()) {
        }
    }
    const Dimension* begin() const { return _dimensions; }
    int count() const { return _count; }
    bool isEmpty() const
    {
        return std::any_of(_dimensions, _dimensions + _count, [](const Dimension& one) { return one.size < 1; });
    }
    void remove(int index)
    {
        std::copy(_dimensions + index + 1, _dimensions + _count, _dimensions + index);
        --_count;
    }
    /// Whose elements lie that far apart on a side; -1 when there is none.
    int find(int64_t Dimension::*side, int64_t stride) const
    {
        for (int i = 0; i < _count; ++i)
            if (_dimensions[i].*side == stride)
                return i;
        return -1;
    }

private:
    void add(const Dimension& dimension)
    {
        if (_count < maxDimensions)
            _dimensions[_count++] = dimension;
    }
    // The smaller distance of the two sides counts, without its sign, so mirrored images are
    // ordered like others.
    static int64_t nearest(const Dimension& one) { return std::min(std::abs(one.from), std::abs(one.to)); }
    /// Long rows of near neighbours go inside.
    static bool isFaster(const Dimension& one, const Dimension& other)
    {
        return nearest(one) != nearest(other) ? nearest(one) < nearest(other) : one.size > other.size;
    }
    // Joins two dimensions if the outer one continues where the inner one ends, on both sides.
    // With 100 pixels a row, strides 1 and 100 on one side and 3 and 300 on the other become one
    // dimension of 100 times the rows. It returns after one merge because remove shifts the
    // indices; the constructor repeats it until nothing fits.
    bool mergeTwo()
    {
        for (int i = 0; i < _count; ++i)
            for (int j = 0; j < _count; ++j) {
                Dimension& inner = _dimensions[i];
                const Dimension& outer = _dimensions[j];
                if (i != j && outer.from == inner.from * inner.size && outer.to == inner.to * inner.size) {
                    inner.size *= outer.size;
                    remove(j);
                    return true;
                }
            }
        return false;
    }

    Dimension _dimensions[maxDimensions];
    int _count = 0;
};

/// Calls row(from, to) at the start of every row; the dimensions are those outside the row.
template <class Row>
void forEachRow(const Dimension* dimensions, int count, const char* from, char* to, const Row& row)
{
    // Without outer dimensions there is still one row, so a single call is made.
    if (count == 0) {
        row(from, to);
        return;
    }
    const Dimension& outer = dimensions[count - 1];
    for (int64_t i = 0; i < outer.size; ++i, from += outer.from, to += outer.to)
        forEachRow(dimensions, count - 1, from, to, row);
}

// T only gives the element's width. memcpy lets source and target lie at any address, so this
// needs no alignment.
template <class T>
void copyElements(const Dimensions& dimensions, const char* from, char* to)
{
    const Dimension row = dimensions.count() ? *dimensions.begin() : Dimension{1, 0, 0};
    forEachRow(dimensions.begin() + 1, std::max(0, dimensions.count() - 1), from, to, [row](const char* source, char* target) {
        for (int64_t i = 0; i < row.size; ++i, source += row.from, target += row.to)
            std::memcpy(target, source, sizeof(T));
    });
}

// Three planes and pixels of three values, the most frequent case of all. The compiler makes byte shuffles of the loops
// where the processor has them.
#ifdef __x86_64__
#define BASALT_SHUFFLES __attribute__((target("ssse3"), optimize("O3")))
// Asked at run time, since the functions below are compiled for instructions that an older
// processor would not execute.
const bool hasShuffles = __builtin_cpu_supports("ssse3");
#else
#define BASALT_SHUFFLES
const bool hasShuffles = true;
#endif

// The restrict pointers promise that planes and pixels don't overlap; count is in pixels.
template <class T>
BASALT_SHUFFLES void mergePlanes(const T* __restrict one, const T* __restrict two, const T* __restrict three,
    T* __restrict pixels, int64_t count)
{
    for (int64_t i = 0; i < count; ++i) {
        pixels[3 * i] = one[i];
        pixels[3 * i + 1] = two[i];
        pixels[3 * i + 2] = three[i];
    }
}

template <class T>
BASALT_SHUFFLES void splitPixels(const T* __restrict pixels, T* __restrict one, T* __restrict two, T* __restrict three,
    int64_t count)
{
    for (int64_t i = 0; i < count; ++i) {
        one[i] = pixels[3 * i];
        two[i] = pixels[3 * i + 1];
        three[i] = pixels[3 * i + 2];
    }
}

// Addresses and strides must all be multiples of the element size, because copyColors reads and
// writes through T pointers and counts in elements.
template <class T>
bool isAligned(const Dimensions& dimensions, const void* from, const void* to)
{
    const auto isMultiple = [](auto number) { return number % int64_t(sizeof(T)) == 0; };
    return isMultiple(intptr_t(from)) && isMultiple(intptr_t(to))
        && std::all_of(dimensions.begin(), dimensions.begin() + dimensions.count(),
            [&](const Dimension& one) { return isMultiple(one.from) && isMultiple(one.to); });
}

/// Three planes on one side and whole pixels on the other; false for any other pair of layouts.
template <class T>
bool copyColors(Dimensions dimensions, const char* from, char* to)
{
    const int64_t width = int64_t(sizeof(T));
    for (const bool isMerging : {true, false}) {
        const auto pixelSide = isMerging ? &Dimension::to : &Dimension::from;
        const auto planeSide = isMerging ? &Dimension::from : &Dimension::to;
        const int planes = dimensions.find(pixelSide, width);
        if (planes < 0 || dimensions.begin()[planes].size != 3)
            continue;
        // In elements, not bytes; the division is exact for layouts that pass isAligned below.
        // Planes of 100 x 50 bytes, one after the other, give 5000.
        const int64_t distance = dimensions.begin()[planes].*planeSide / width;
        // Works on a copy, as the alignment check and the second direction need the full list.
        Dimensions others = dimensions;
        others.remove(planes);
        const int pixels = others.find(pixelSide, 3 * width);
        // On the plane side neighbouring pixels must be adjacent, as the loops step by one element
        // there.
        if (pixels < 0 || others.begin()[pixels].*planeSide != width || !hasShuffles || !isAligned<T>(dimensions, from, to))
            continue;
        const int64_t count = others.begin()[pixels].size;
        others.remove(pixels);
        forEachRow(others.begin(), others.count(), from, to, [=](const char* source, char* target) {
            const T* const in = reinterpret_cast<const T*>(source);
            T* const out = reinterpret_cast<T*>(target);
            if (isMerging)
                mergePlanes(in, in + distance, in + 2 * distance, out, count);
            else
                splitPixels(in, out, out + distance, out + 2 * distance, count);
        });
        return true;
    }
    return false;
}

template <class T>
void copyCells(const Dimensions& dimensions, const char* from, char* to)
{
    if (!copyColors<T>(dimensions, from, to))
        copyElements<T>(dimensions, from, to);
}

}

void BasaltcopyBlock(const void* from, const int* fromStrides, void* to, const int* toStrides, const int* size,
    int dimensions, int elementSize)
{
    const char* const source = static_cast<const char*>(from);
    char* const target = static_cast<char*>(to);
    const Dimensions all(fromStrides, toStrides, size, dimensions);
    // Has to come before the row copy, which would otherwise take the size of a row for granted.
    if (all.isEmpty())
        return;
    // If all sizes are 1, no dimension is left, and this stands for the single element to copy.
    const Dimension row = all.count() ? *all.begin() : Dimension{1, elementSize, elementSize};
    if (row.from == elementSize && row.to == elementSize) {
        forEachRow(all.begin() + 1, std::max(0, all.count() - 1), source, target,
            [bytes = size_t(row.size * elementSize)](const char* in, char* out) { std::memcpy(out, in, bytes); });
        return;
    }
    switch (elementSize) {
    case 1: copyCells<uint8_t>(all, source, target); break;
    case 2: copyCells<uint16_t>(all, source, target); break;
    case 4: copyElements<uint32_t>(all, source, target); break;
    default: copyElements<uint64_t>(all, source, target); break;
    }
}
