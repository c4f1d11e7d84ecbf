#pragma once

#include "TileSphere.h"
#include "TileSphereHashTable.h"

#include <memory>

namespace Numkit {

/// Finds the two closest points of two sets, one from each, through a tree of bounding spheres for each set.
///
/// Points are kept in single precision; those that are not finite are left out. Entries and partition act on the
/// trees built afterwards, the error on the next search. Copies are deep.
class NUMKIT_EXPORT MinimalDistancePointClouds
{
public:
    MinimalDistancePointClouds();
    MinimalDistancePointClouds(const MinimalDistancePointClouds& other);
    MinimalDistancePointClouds& operator=(const MinimalDistancePointClouds& other);
    virtual ~MinimalDistancePointClouds();

    void setPointSets(const std::vector<kx::Tvec3>& first, const std::vector<kx::Tvec3>& second);
    /// The second set keeps its tree, so many sets can be measured against one.
    void setFirstPointSet(const std::vector<kx::Tvec3>& first);
    void setFirstSinglePoint(const kx::Tvec3& point);

    /// With an empty set the arguments stay as they are, and a line on the standard output says so.
    void computeDistance(kx::Tvec3& first, kx::Tvec3& second);
    /// Pointers to x, y, z in this object, valid until that set is replaced. Null when there is no pair.
    void computeDistance(float*& first, float*& second);

    /// The pair found is at most 1 + error times as far apart as the closest. Kept within 0 to 1; at first 0.
    void setError(float error);
    /// Stored, without effect.
    void verbose(bool isVerbose);
    /// Cuts the root so that its cells hold about this many points, and halves the cells below it.
    void setNumEntries(int entries);
    /// A leaf splits into partition³ cells when it has this many entries. -1 is automatic; other values below 2 are 2.
    void setParams(int entries, int partition);

    /// Unique across both trees.
    unsigned getUniqueIndex() { return _nextIndex++; }
    /// The pairs of inner spheres that the running search has opened; null between searches.
    TileSphereHashTable* getHashTable() { return _pairTable.get(); }

private:
    struct Cloud
    {
        std::vector<FloatPoint> points;
        std::unique_ptr<TileSphere> tree;
    };

    /// False, leaving no tree, when memory has run out.
    bool replace(Cloud& cloud, const std::vector<kx::Tvec3>& points);
    std::unique_ptr<TileSphere> generateTree(std::vector<FloatPoint>& points);

    Cloud _first;
    Cloud _second;
    unsigned _nextIndex = 0;
    std::unique_ptr<TileSphereHashTable> _pairTable;
    float _error = 0;
    bool _verbose = false;
    int _entries = -1;
    int _partition = -1;
};
} // namespace Numkit
