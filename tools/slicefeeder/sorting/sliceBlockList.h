#pragma once

#include "runOptions.h"
#include "sliceBlock.h"

/// Owns the regular blocks into which a list of positions falls, in ascending order. The positions must outlive it.
class sliceBlockList
{
public:
    /// Bridges the gaps around the largest block, as far as the options allow.
    sliceBlockList(const slicePositionList& positions, double tolerance, const runOptions& options);

    int size() const { return int(_blocks.size()); }
    const sliceBlock& operator[](int index) const { return *_blocks[size_t(index)]; }
    /// Those that the bridging has inserted, too.
    int64_t missingSlices() const { return _missingSlices; }
    /// The first of those with the most positions; -1 when there is none.
    int largest() const;
    /// Its neighbours lose the positions that they share with it, so none is written twice.
    void removeBlock(int index);

private:
    void addPosition(slicePosition* position);
    void mergeAround(size_t reference, int maxMissing);
    bool merge(size_t reference, size_t neighbour, int maxMissing);

    std::vector<std::unique_ptr<sliceBlock>> _blocks;
    double _tolerance;
    double _play;
    int64_t _missingSlices = 0;
};
