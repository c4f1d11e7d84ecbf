#pragma once

#include "kxBaseOp.h"

namespace kx {

/// Copies voxels from one box to another, changing their type and mapping their values on the way.
class TileCopy
{
public:
    TileCopy(int sourceType, int targetType, const TScaleShiftData& mapping);

    /// Both parts must cover the region.
    void copy(const SubImg& source, const SubImg& target, const SubImgBox& region) const;

private:
    using RowCopy = void (*)(const void* source, void* target, size_t count, const TileCopy& copy);
    template <class Source, class Target> static void convertRow(const void* source, void* target, size_t count, const TileCopy& copy);
    template <class Source> static RowCopy conversionTo(int targetType);
    static RowCopy conversion(int sourceType, int targetType);
    static void copyRow(const void* source, void* target, size_t count, const TileCopy& copy);
    static void convertCarrierRow(const void* source, void* target, size_t count, const TileCopy& copy);

    const int _sourceType;
    const int _targetType;
    const TScaleShiftData _mapping;
    RowCopy _rowCopy;
};

}
