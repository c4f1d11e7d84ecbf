#pragma once

#include "alg/Exception.h"
#include "grd/Callback.h"
#include "grd/GridDefinition.h"

#include <algorithm>
#include <iostream>

namespace grd {

/// What would decide where a grid is refined. There is none, so every grid is uniform.
template <class RealType> class THERMIX_EXPORT Estimator3d;

class THERMIX_EXPORT GridBase
{
public:
    /// Stands for the depth as the fine end of a traversal.
    static constexpr int FinestLevel = 1000;
};

/// A grid that hands its elements to callbacks; within a level x runs fastest. Levels that it lacks are passed over.
template <class EstimatorType, class RealType> class THERMIX_EXPORT Grid : public GridBase, public GridDefinition
{
public:
    using GridDefinition::GridDefinition;

    int checkForHangingNode(const Element&, int /*direction*/) const override
    {
        throw alg::Exception("Set Error estimator in grid before invoking checkForHangingNode!", __FILE__, __LINE__);
    }

    /// The finest level.
    virtual void traverse(Callback& callback) const { traverseLevel(callback, depth()); }

    /// From fine to coarse. Names each level on the error stream.
    virtual void traverseFullBottomToTop(Callback& callback, int fromLevel, int toLevel) const
    {
        if (fromLevel < toLevel) {
            std::cerr << "typename Grid<REAL>::traverseFullBottomToTop: fromLevel < toLevel\n";
        }
        for (int level = std::min(fromLevel, depth()); level >= std::max(toLevel, 0); --level) {
            std::cerr << "Traversing level " << level << std::endl;
            traverseLevel(callback, level);
        }
    }

    /// From coarse to fine.
    virtual void traverseFullTopToBottom(Callback& callback, int fromLevel, int toLevel) const
    {
        if (fromLevel > toLevel) {
            std::cerr << "typename Grid<REAL>::traverseFullTopToBottom: fromLevel > toLevel\n";
        }
        for (int level = std::max(fromLevel, 0); level <= std::min(toLevel, depth()); ++level) {
            traverseLevel(callback, level);
        }
    }

private:
    void traverseLevel(Callback& callback, int level) const
    {
        const int width = elementWidth(level);
        const int end = nodesPerAxis() - 1;
        for (int z = 0; z < (dimension() == 3 ? end : 1); z += width) {
            for (int y = 0; y < end; y += width) {
                for (int x = 0; x < end; x += width) {
                    callback.exec({int16_t(x), int16_t(y), int16_t(z), int16_t(level)});
                }
            }
        }
    }
};

using UniformGrid = Grid<Estimator3d<float>, float>;
} // namespace grd
