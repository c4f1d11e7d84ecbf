/*
 * Precomputes the products that turn a node's coordinates, or an element's corner, into an index.
 * A depth that throws leaves the old tables as they were.
 */
#include "grd/LTIndexMapper.h"

#include "alg/Exception.h"

namespace grd {

void LTIndexMapper::init(int depth)
{
    if (depth > MaxDepth) {
        throw alg::Exception("The grid has too many nodes to number.", __FILE__, __LINE__);
    }
    _rows.clear();
    _slices.clear();
    _cornerOffsets.clear();
    const int n = depth < 0 ? 0 : (1 << depth) + 1;
    for (int i = 0; i < n; ++i) {
        _rows.push_back(i * n);
        _slices.push_back(i * n * n);
    }
    // At depth 2, level 1 has x = 2, y = 10 and z = 50, so corner 6 lies 60 further.
    for (int level = 0; level <= depth; ++level) {
        const int x = 1 << (depth - level);
        const int y = n * x;
        const int z = n * y;
        _cornerOffsets.push_back({0, x, y, y + x, z, z + x, z + y, z + y + x});
    }
}
} // namespace grd
