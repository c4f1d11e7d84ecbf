/*
 * Remembers unordered pairs of spheres as 64-bit keys in a KeyTable and counts how often a lookup
 * finds its pair.
 */
#include "TileSphereHashTable.h"

#include "kxTraceBuffer.h"
#include "TileSphere.h"

namespace Numkit {
namespace {

uint64_t pairKey(const TileSphere* first, const TileSphere* second)
{
    const uint64_t a = first->getSphereIndex();
    const uint64_t b = second->getSphereIndex();
    // The smaller index takes the upper 32 bits, so spheres 3 and 5 give 3 · 2³² + 5 in either
    // order.
    return std::min(a, b) << 32 | std::max(a, b);
}
} // namespace

TileSphereHashTable::~TileSphereHashTable() = default;

void TileSphereHashTable::addPair(const TileSphere* first, const TileSphere* second)
{
    const uint64_t key = pairKey(first, second);
    if (_pairs.find(key) == KeyTable::None) {
        _pairs.add(key);
    }
    // Counts calls, so a pair that is already stored raises it again.
    ++_addedPairs;
}

bool TileSphereHashTable::existPair(const TileSphere* first, const TileSphere* second)
{
    const bool exists = _pairs.find(pairKey(first, second)) != KeyTable::None;
    ++(exists ? _hits : _misses);
    return exists;
}

void TileSphereHashTable::getStatistics(unsigned& addedPairs, unsigned& hits, unsigned& misses) const
{
    KX_TRACE("TileSphereHashTable::getStatistics( )");
    addedPairs = _addedPairs;
    hits = _hits;
    misses = _misses;
}
} // namespace Numkit
