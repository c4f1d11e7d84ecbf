/*
 * Copies a region of voxels between two dense blocks of six dimensions. The constructor picks one
 * row function for the pair of types; copy() then finds the longest runs that are contiguous in
 * both blocks and passes them to that function in bundles. Strides are counted in voxels
 * throughout, and the row functions turn them into bytes or typed pointers. Copying changes
 * nothing in the object, so one object can serve several copies at once.
 */
#include "kxTileCopy.h"

#include "kxFastLoop.h"
#include "kxValueCast.h"

#include <algorithm>
#include <cstring>

namespace kx {

// Starts with a converting function, which also fits equal types with a mapping, and swaps it for
// the plain byte copy only when neither type nor values change.
TileCopy::TileCopy(int sourceType, int targetType, const TScaleShiftData& mapping)
    : _sourceType(sourceType), _targetType(targetType), _mapping(mapping), _copyRows(conversion(sourceType, targetType))
{
    if (sourceType == targetType && mapping.isIdentity()) {
        _copyRows = copyRows;
    }
}

void TileCopy::copyRows(const Rows& rows, const TileCopy& copy)
{
    const KXint64 voxelSize = KXSizeOf(copy._sourceType);
    const size_t bytes = rows.length * size_t(voxelSize);
    for (KXint64 row = 0; row < rows.count; ++row) {
        std::memcpy(rows.to + row * rows.toStride * voxelSize, rows.from + row * rows.fromStride * voxelSize, bytes);
    }
}

namespace {

/// As valueCast, but with the limits as arguments: of constants the compiler makes vector code that is much slower.
template <class Source, class Target>
KX_FAST_LOOP void
convertRow(const Source* from, Target* to, size_t length, TScaleShiftData mapping, double lowest, double highest)
{
    for (size_t i = 0; i < length; ++i) {
        double number = static_cast<double>(from[i]) * mapping.scale + mapping.shift;
        if constexpr (std::is_integral_v<Target> && sizeof(Target) < sizeof(int)) {
            // Not-a-number is unequal to itself and becomes 0 here; left for the next line, it
            // would fail the comparison and turn into the lowest value. With limits 0 and 255, -3
            // gives 0, 12.9 gives 12 and 300.7 gives 255.
            number = number == number ? number : 0;
            number = number > lowest ? number : lowest;
            to[i] = static_cast<Target>(static_cast<int>(number < highest ? number : highest));
        } else {
            to[i] = valueCast<Target>(number);
        }
    }
}

} // namespace

template <class Source, class Target> void TileCopy::convertRows(const Rows& rows, const TileCopy& copy)
{
    const KXTypeInfo& target = KXTypeInfosTable[copy._targetType];
    for (KXint64 row = 0; row < rows.count; ++row) {
        convertRow(
            reinterpret_cast<const Source*>(rows.from) + row * rows.fromStride,
            reinterpret_cast<Target*>(rows.to) + row * rows.toStride, rows.length, copy._mapping, target.minValue,
            target.maxValue);
    }
}

void TileCopy::convertCarrierRows(const Rows& rows, const TileCopy& copy)
{
    const KXTypeInfo& source = KXTypeInfosTable[copy._sourceType];
    const KXTypeInfo& target = KXTypeInfosTable[copy._targetType];
    for (KXint64 row = 0; row < rows.count; ++row) {
        const char* from = rows.from + row * rows.fromStride * source.byteSize;
        char* to = rows.to + row * rows.toStride * target.byteSize;
        for (size_t i = 0; i < rows.length; ++i, from += source.byteSize, to += target.byteSize) {
            target.fromDouble(source.toDouble(from) * copy._mapping.scale + copy._mapping.shift, to);
        }
    }
}

template <class Source> TileCopy::RowsCopy TileCopy::conversionTo(int targetType)
{
    // Indexed by the type number, so the order is fixed. Numbers 7 and 8 both work as double.
    static const RowsCopy conversions[] = {
        convertRows<Source, signed char>,    convertRows<Source, unsigned char>, convertRows<Source, short>,
        convertRows<Source, unsigned short>, convertRows<Source, int>,           convertRows<Source, unsigned int>,
        convertRows<Source, float>,          convertRows<Source, double>,        convertRows<Source, double>,
        convertRows<Source, KXint64>,
    };
    return conversions[targetType];
}

TileCopy::RowsCopy TileCopy::conversion(int sourceType, int targetType)
{
    static RowsCopy (*const conversions[])(int) = {
        conversionTo<signed char>, conversionTo<unsigned char>, conversionTo<short>, conversionTo<unsigned short>,
        conversionTo<int>,         conversionTo<unsigned int>,  conversionTo<float>, conversionTo<double>,
        conversionTo<double>,      conversionTo<KXint64>,
    };
    const int numScalarTypes = 10;
    // Both types need an entry in the tables; a single one numbered 10 or more sends the pair
    // through the type table's functions, voxel by voxel.
    return sourceType < numScalarTypes && targetType < numScalarTypes ? conversions[sourceType](targetType)
                                                                      : convertCarrierRows;
}

void TileCopy::copy(
    const void* source, const SubImgBox& sourceBox, void* target, const SubImgBox& targetBox,
    const SubImgBox& region) const
{
    const ImageVector extent = region.getExtent();
    const ImageVector from = sourceBox.getExtent().strides();
    const ImageVector to = targetBox.getExtent().strides();
    // Rows that follow one another without a gap on both sides are one long row.
    int rowDimensions = 1;
    KXint64 rowLength = extent.x;
    // With 4 x 3 x 2 voxels filling both boxes, the length grows from 4 to 12 to 24. If the target
    // box is 8 wide, its stride of 8 differs from 4 and the rows stay 4 long.
    while (rowDimensions < 6 && from[rowDimensions] == rowLength && to[rowDimensions] == rowLength) {
        rowLength *= extent[rowDimensions++];
    }

    // The next dimension holds the rows of one call.
    const int planeDimension = std::min(rowDimensions, 5);
    Rows rows;
    rows.length = size_t(rowLength);
    // Six merged dimensions leave no next one: a single row is copied, and its stride no longer
    // matters because it is multiplied by 0.
    rows.count = rowDimensions < 6 ? extent[planeDimension] : 1;
    rows.fromStride = from[planeDimension];
    rows.toStride = to[planeDimension];
    const KXint64 fromSize = KXSizeOf(_sourceType);
    const KXint64 toSize = KXSizeOf(_targetType);
    const KXint64 fromStart = ImageVector::dot(region.first - sourceBox.first, from);
    const KXint64 toStart = ImageVector::dot(region.first - targetBox.first, to);
    ImageVector at;
    for (;;) {
        rows.from = static_cast<const char*>(source) + (fromStart + ImageVector::dot(at, from)) * fromSize;
        rows.to = static_cast<char*>(target) + (toStart + ImageVector::dot(at, to)) * toSize;
        _copyRows(rows, *this);
        // Counts like an odometer over the dimensions that one call does not cover: a full one
        // goes back to 0 and carries into the next. A carry out of the last dimension ends the
        // copy.
        int dimension = rowDimensions + 1;
        while (dimension < 6 && ++at[dimension] == extent[dimension]) {
            at[dimension++] = 0;
        }
        if (dimension >= 6) {
            return;
        }
    }
}

} // namespace kx
