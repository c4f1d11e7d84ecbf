#pragma once

#include "GlintExport.h"
#include "gnByteTable.h"

class gnLookUpCore;

/// The colours of an 8-bit volume's values on its slices.
///
/// An opacity too faint for eight bits shows on every 2nd, 4th ... slice only, as that of all these together.
struct GLINT_EXPORT gnSliceTable
{
    gnSliceTable() = default;
    explicit gnSliceTable(const gnByteTable& packed) : colors(packed) {}
    /// Spreads the faint opacities.
    explicit gnSliceTable(const gnLookUpCore& table);

    /// Slices may be counted from anywhere.
    std::uint32_t getColor(std::uint8_t value, unsigned slice) const
    {
        return slice & skippedSlices[value] ? colors[value] & 0xffffff : colors[value];
    }
    gnByteTable getColors(unsigned slice) const;

    bool operator==(const gnSliceTable& other) const
    {
        return colors == other.colors && skippedSlices == other.skippedSlices;
    }
    bool operator!=(const gnSliceTable& other) const { return !(*this == other); }

    gnByteTable colors = gnGreyRamp();
    /// Per value: it is transparent on slices whose number has one of these bits.
    std::array<std::uint8_t, 256> skippedSlices{};
};
