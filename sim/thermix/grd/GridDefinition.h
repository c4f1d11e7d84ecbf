#pragma once

#include "grd/IndexMapper.h"

#include <vector>

namespace grd {

/// The sizes of a regular grid in 2 or 3 dimensions that has 2^level elements along each axis, up to level `depth`.
class THERMIX_EXPORT GridDefinition
{
public:
    /// The mapper must outlive the grid. Throws alg::Exception for a depth outside 0 to 14 or another dimension.
    GridDefinition(int depth, int dimension, const IndexMapper& mapper);
    virtual ~GridDefinition() = default;

    virtual bool isAdaptive() const { return false; }
    virtual int checkForHangingNode(const Element&, int /*direction*/) const { return -1; }

    int depth() const { return _depth; }
    int dimension() const { return _dimension; }
    int nodesPerAxis() const { return elementWidth(0) + 1; }
    /// In steps of the finest level.
    int elementWidth(int level) const { return 1 << (_depth - level); }
    const IndexMapper& indexMapper() const { return _mapper; }
    /// From a node's index to those of its 27 or 9 neighbours, itself in the middle; x runs fastest.
    const std::vector<int>& neighbourOffsets() const { return _neighbourOffsets; }

    /// An element's measures for each level: those of the unit cube, until the grid's owner writes others.
    /// There are areas only in two dimensions, volumes only in three.
    std::vector<double> hx;
    std::vector<double> hy;
    std::vector<double> hz;
    std::vector<double> area;
    std::vector<double> volume;

private:
    int _depth;
    int _dimension;
    const IndexMapper& _mapper;
    std::vector<int> _neighbourOffsets;
};
} // namespace grd
