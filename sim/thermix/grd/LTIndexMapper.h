#pragma once

#include "grd/IndexMapper.h"

#include <array>
#include <vector>

namespace grd {

/// Numbers node (x, y, z) as x + y N + z N², from tables.
class THERMIX_EXPORT LTIndexMapper final : public IndexMapper
{
public:
    /// At the next depth an int no longer counts the nodes.
    static constexpr int MaxDepth = 10;

    explicit LTIndexMapper(int depth) { init(depth); }

    /// A negative depth leaves no tables; one above MaxDepth throws alg::Exception.
    void init(int depth);

    int globalIndex(const Element& node) const override { return node.x + _rows[node.y] + _slices[node.z]; }
    int localToGlobal(const Element& element, int localIndex) const override
    {
        return globalIndex(element) + _cornerOffsets[element.level][localIndex];
    }

private:
    std::vector<int> _rows;
    std::vector<int> _slices;
    std::vector<std::array<int, 8>> _cornerOffsets;
};
} // namespace grd
