#pragma once

#include "kxBaseOp.h"

namespace kx {

/// Copies voxels from one box to another, changing their type and mapping their values on the way.
class TileCopy
{
public:
    TileCopy(int sourceType, int targetType, const TScaleShiftData& mapping);

    /// Both blocks are dense and hold the voxels of their boxes, which cover the region. From any thread.
    void copy(
        const void* source, const SubImgBox& sourceBox, void* target, const SubImgBox& targetBox,
        const SubImgBox& region) const;

private:
    /// Some rows of the same length, each a number of voxels behind the one before.
    struct Rows
    {
        const char* from;
        char* to;
        size_t length;
        KXint64 count, fromStride, toStride;
    };
    using RowsCopy = void (*)(const Rows& rows, const TileCopy& copy);
    template <class Source, class Target> static void convertRows(const Rows& rows, const TileCopy& copy);
    template <class Source> static RowsCopy conversionTo(int targetType);
    static RowsCopy conversion(int sourceType, int targetType);
    static void copyRows(const Rows& rows, const TileCopy& copy);
    static void convertCarrierRows(const Rows& rows, const TileCopy& copy);

    const int _sourceType;
    const int _targetType;
    const TScaleShiftData _mapping;
    RowsCopy _copyRows;
};

} // namespace kx
