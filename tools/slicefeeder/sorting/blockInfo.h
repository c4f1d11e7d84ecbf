#pragma once

#include "sliceBlock.h"
#include "slicefeederInfo.h"

/// A block as the grid of frames that is written: all positions of one time point, then those of the next.
class blockInfo
{
public:
    explicit blockInfo(const sliceBlock& block) : _block(block) {}

    int nPositions() const { return int(_block.positions().size()); }
    int nTimePoints() const { return _block.timePoints(); }
    int nFrames() const { return nPositions() * nTimePoints(); }
    /// 0 where the files don't say how far apart their slices lie.
    double spacing() const { return firstInfo()->isPlaced() ? _block.spacing() : 0; }

    /// Null for a missing slice, and outside the grid.
    slicefeederInfo* info(int p, int t) const
    {
        const bool isInside = p >= 0 && p < nPositions() && t >= 0 && t < nTimePoints();
        return isInside ? _block.positions()[size_t(p)]->records()[size_t(t)] : nullptr;
    }
    slicefeederInfo* info(int frame) const { return info(frame % nPositions(), frame / nPositions()); }
    /// Those of all frames that are not missing.
    std::vector<slicefeederInfo*> records() const
    {
        std::vector<slicefeederInfo*> present;
        for (int frame = 0; frame < nFrames(); ++frame) {
            if (info(frame)) {
                present.push_back(info(frame));
            }
        }
        return present;
    }
    /// Of the first frame that is not missing. There always is one.
    slicefeederInfo* firstInfo() const { return records().front(); }

private:
    const sliceBlock& _block;
};
