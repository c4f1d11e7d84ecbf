/*
 * Converts a float table to packed colours in which a faint opacity is gathered from a group of
 * slices onto one of them.
 */
#include "gnSliceTable.h"

#include "gnLookUpCore.h"

#include <cmath>

namespace {

/// In 255ths. Blending rounds to whole ones: of anything fainter, many slices would add up to far too little.
constexpr double leastOpacity = 4;
constexpr unsigned mostSkipped = 127;

} // namespace

gnSliceTable::gnSliceTable(const gnLookUpCore& table)
{
    table.getLut(colors.data());
    for (unsigned value = 0; value < colors.size(); ++value) {
        const double alpha = table.getLutDataPtr()[4 * value + 3];
        if (!(alpha > 0 && alpha * 255 < leastOpacity)) {
            continue;
        }
        unsigned skipped = 0;
        double together = alpha;
        // Doubling plus one keeps the low bits of skipped all set, so one slice in skipped + 1
        // passes the mask. Alpha 1/255 gives about 2, 3.98, then 7.89: skipped ends at 7 and the
        // stored opacity is 8.
        while (together * 255 < leastOpacity && skipped < mostSkipped) {
            skipped = 2 * skipped + 1;
            together = 1 - std::pow(1 - alpha, skipped + 1);
        }
        skippedSlices[value] = std::uint8_t(skipped);
        colors[value] = (colors[value] & 0xffffff) | std::uint32_t(std::lround(together * 255)) << 24;
    }
}

gnByteTable gnSliceTable::getColors(unsigned slice) const
{
    gnByteTable onSlice;
    for (unsigned value = 0; value < onSlice.size(); ++value) {
        onSlice[value] = getColor(std::uint8_t(value), slice);
    }
    return onSlice;
}
