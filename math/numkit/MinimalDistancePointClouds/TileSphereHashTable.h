#pragma once

#include "KeyTable.h"
#include "NumkitExport.h"

namespace Numkit {

class TileSphere;

/// The pairs of spheres that a search has compared. Spheres are known by their indices; their order does not matter.
class NUMKIT_EXPORT TileSphereHashTable
{
public:
    virtual ~TileSphereHashTable();

    void addPair(const TileSphere* first, const TileSphere* second);
    /// Counts as a hit or a miss.
    bool existPair(const TileSphere* first, const TileSphere* second);
    void getStatistics(unsigned& addedPairs, unsigned& hits, unsigned& misses) const;

private:
    KeyTable _pairs;
    unsigned _addedPairs = 0;
    unsigned _hits = 0;
    unsigned _misses = 0;
};
} // namespace Numkit
