#pragma once

#include <cstdint>

/// A block that is copied from one layout in memory to another, in as few dimensions as describe it.
///
/// Dimensions of size 1 are left out, two that lie without a gap on both sides are one, and near neighbours come first.
class BasaltblockShape
{
public:
    /// Of an image, without its planes.
    static const int maxImageDimensions = 16;

    struct Dimension
    {
        int64_t size;
        int64_t from; ///< strides in bytes
        int64_t to;
    };

    BasaltblockShape(const int* size, const int* fromStrides, const int* toStrides, int count);

    const Dimension* begin() const { return _dimensions; }
    const Dimension* end() const { return _dimensions + _count; }
    /// Whose elements lie that far apart on one side; null when there is none.
    const Dimension* find(int64_t Dimension::* side, int64_t stride) const;
    /// Whose elements of that size are neighbours on both sides; null when there is none.
    const Dimension* findRun(int elementSize) const;
    /// Takes a dimension out, to be walked by the caller. Null stands for one of a single element.
    Dimension take(const Dimension* dimension);

    /// Calls visit(from, to) for every position.
    template <class Visit> void forEach(const char* from, char* to, const Visit& visit) const
    {
        walk(_count, from, to, visit);
    }

private:
    bool mergeTwo();

    template <class Visit> void walk(int count, const char* from, char* to, const Visit& visit) const
    {
        if (count == 0) {
            visit(from, to);
            return;
        }
        const Dimension& outer = _dimensions[count - 1];
        for (int64_t i = 0; i < outer.size; ++i) {
            walk(count - 1, from + i * outer.from, to + i * outer.to, visit);
        }
    }

    Dimension _dimensions[maxImageDimensions + 1];
    int _count = 0;
};
