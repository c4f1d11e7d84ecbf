/*
 * Copies a region of voxels between two image parts, converting type and applying scale and shift
 * on the way. The constructor picks one row function for the pair of types, and copy calls it for
 * each contiguous row of the region.
 */
#include "kxTileCopy.h"

#include "kxValueCast.h"

#include <cstring>

namespace kx {

TileCopy::TileCopy(int sourceType, int targetType, const TScaleShiftData& mapping)
    : _sourceType(sourceType), _targetType(targetType), _mapping(mapping), _rowCopy(conversion(sourceType, targetType))
{
    // Equal types without a mapping skip the way through double, which could not hold every 64-bit
    // integer above 2^53 exactly.
    if (sourceType == targetType && mapping.isIdentity())
        _rowCopy = copyRow;
}

void TileCopy::copyRow(const void* source, void* target, size_t count, const TileCopy& copy)
{
    std::memcpy(target, source, count * size_t(KXSizeOf(copy._sourceType)));
}

// The scale is applied before the shift: a value of 10 with scale 2 and shift 5 becomes 25, and
// only then is it cast to the target type.
template <class Source, class Target>
void TileCopy::convertRow(const void* source, void* target, size_t count, const TileCopy& copy)
{
    const Source* const from = static_cast<const Source*>(source);
    Target* const to = static_cast<Target*>(target);
    const double scale = copy._mapping.scale;
    const double shift = copy._mapping.shift;
    for (size_t i = 0; i < count; ++i)
        to[i] = valueCast<Target>(static_cast<double>(from[i]) * scale + shift);
}

// Handles types known only at run time, stepping through both rows by the byte sizes in
// KXTypeInfosTable and converting each voxel through its function pointers.
void TileCopy::convertCarrierRow(const void* source, void* target, size_t count, const TileCopy& copy)
{
    const KXTypeInfo& from = KXTypeInfosTable[copy._sourceType];
    const KXTypeInfo& to = KXTypeInfosTable[copy._targetType];
    for (size_t i = 0; i < count; ++i)
        to.fromDouble(from.toDouble(static_cast<const char*>(source) + i * size_t(from.byteSize)) * copy._mapping.scale + copy._mapping.shift,
            static_cast<char*>(target) + i * size_t(to.byteSize));
}

template <class Source>
TileCopy::RowCopy TileCopy::conversionTo(int targetType)
{
    // Indexed by the type code, so the order must match the codes and the table in conversion.
    // Codes 7 and 8 are both treated as double.
    static const RowCopy conversions[] = {
        convertRow<Source, signed char>,
        convertRow<Source, unsigned char>,
        convertRow<Source, short>,
        convertRow<Source, unsigned short>,
        convertRow<Source, int>,
        convertRow<Source, unsigned int>,
        convertRow<Source, float>,
        convertRow<Source, double>,
        convertRow<Source, double>,
        convertRow<Source, KXint64>,
    };
    return conversions[targetType];
}

TileCopy::RowCopy TileCopy::conversion(int sourceType, int targetType)
{
    static RowCopy (*const conversions[])(int) = {
        conversionTo<signed char>,
        conversionTo<unsigned char>,
        conversionTo<short>,
        conversionTo<unsigned short>,
        conversionTo<int>,
        conversionTo<unsigned int>,
        conversionTo<float>,
        conversionTo<double>,
        conversionTo<double>,
        conversionTo<KXint64>,
    };
    const int numScalarTypes = 10;
    // If either type has a code of 10 or more, the whole conversion goes through the type table,
    // even if the other one is scalar.
    return sourceType < numScalarTypes && targetType < numScalarTypes ? conversions[sourceType](targetType) : convertCarrierRow;
}

// The region must lie within both boxes and hold at least one voxel, since the first row is copied
// before any test.
void TileCopy::copy(const SubImg& source, const SubImg& target, const SubImgBox& region) const
{
    const ImageVector extent = region.getExtent();
    const ImageVector& from = source.getStrides();
    const ImageVector& to = target.getStrides();
    // Rows that follow one another without a gap on both sides are one long row.
    int rowDimensions = 1;
    KXint64 rowLength = extent.x;
    // With an extent of 128 x 128 x 4 and strides 1, 128, 16384 on both sides, the row grows from
    // 128 to 16384 to 65536 voxels. A target 512 voxels wide has 512 as its second stride, so rows
    // stay at 128.
    while (rowDimensions < 6 && from[rowDimensions] == rowLength && to[rowDimensions] == rowLength)
        rowLength *= extent[rowDimensions++];

    const KXint64 fromSize = KXSizeOf(_sourceType);
    const KXint64 toSize = KXSizeOf(_targetType);
    // Strides and offsets count voxels and are multiplied by the voxel size, which may differ
    // between the two sides.
    const char* const fromStart = static_cast<const char*>(source.getData()) + source.getVoxelOffset(region.first - source.getBox().first) * fromSize;
    char* const toStart = static_cast<char*>(target.getData()) + target.getVoxelOffset(region.first - target.getBox().first) * toSize;
    ImageVector at;
    for (;;) {
        _rowCopy(fromStart + ImageVector::dot(at, from) * fromSize, toStart + ImageVector::dot(at, to) * toSize, size_t(rowLength), *this);
        // Counting starts at the first dimension that was not merged into the row. If all six were
        // merged, one call has copied everything.
        int dimension = rowDimensions;
        while (dimension < 6 && ++at[dimension] == extent[dimension])
            at[dimension++] = 0;
        if (dimension >= 6)
            return;
    }
}

}
