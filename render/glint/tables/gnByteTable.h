#pragma once

#include <array>
#include <cstdint>

/// The packed colour of each value of an 8-bit volume.
using gnByteTable = std::array<std::uint32_t, 256>;

/// Entry i has i in all four bytes.
constexpr gnByteTable gnGreyRamp()
{
    gnByteTable table{};
    for (std::uint32_t i = 0; i < table.size(); ++i) {
        table[i] = i * 0x01010101;
    }
    return table;
}
