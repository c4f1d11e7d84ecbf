/*
 * Tabulates element sizes for each level, halving from one level to the next, and the index steps
 * to a node's neighbours.
 */
#include "grd/GridDefinition.h"

#include "alg/Exception.h"

namespace grd {

GridDefinition::GridDefinition(int depth, int dimension, const IndexMapper& mapper)
    : _depth(depth), _dimension(dimension), _mapper(mapper)
{
    // Depth 14 has 16385 nodes per axis; at 15 the last coordinate, 32768, would overflow int16_t.
    if (depth < 0 || depth > 14 || (dimension != 2 && dimension != 3)) {
        throw alg::Exception("A grid has a depth from 0 to 14, and 2 or 3 dimensions.", __FILE__, __LINE__);
    }
    const bool isFlat = dimension == 2;
    for (int level = 0; level <= depth; ++level) {
        const double h = 1.0 / (1 << level);
        hx.push_back(h);
        hy.push_back(h);
        hz.push_back(isFlat ? 0 : h);
        (isFlat ? area : volume).push_back(isFlat ? h * h : h * h * h);
    }
    const int n = nodesPerAxis();
    // With n = 5 in three dimensions, i = 0 gives -25 - 5 - 1 = -31.
    for (int i = 0; i < (isFlat ? 9 : 27); ++i) {
        const int dz = isFlat ? 0 : i / 9 - 1;
        _neighbourOffsets.push_back(dz * n * n + (i / 3 % 3 - 1) * n + i % 3 - 1);
    }
}
} // namespace grd
