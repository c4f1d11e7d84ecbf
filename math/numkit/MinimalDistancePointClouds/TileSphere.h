#pragma once

#include "BoundingBox.h"
#include "KeyTable.h"
#include "NumkitExport.h"

namespace Numkit {

class MinimalDistancePointClouds;

/// A node in a tree of bounding spheres, over points (x, y, z) that belong to the caller and must outlive it.
///
/// Give the root a box, add the points, call getDeFactoSize(), then search. A leaf that reaches its capacity cuts its
/// box into partition³ cells, and each cell that gets a point has a sub-sphere. A point lies in exactly one leaf.
/// A leaf only grows while all its points coincide, or when it lies at depth 24.
class NUMKIT_EXPORT TileSphere
{
public:
    TileSphere() = default;
    TileSphere(MinimalDistancePointClouds* owner, int partition, int capacity, float error);
    TileSphere(const TileSphere&) = default;
    TileSphere(TileSphere&&) = default;
    TileSphere& operator=(const TileSphere&) = default;
    TileSphere& operator=(TileSphere&&) = default;
    virtual ~TileSphere();

    /// Empties the sphere and draws its index from the owner. A partition or capacity below 2 counts as 2.
    void setParameter(MinimalDistancePointClouds* owner, int partition, int capacity, float error);
    /// The box that a split divides; to be set before points are added. Points outside go to the nearest cell.
    void setBB(float minX, float maxX, float minY, float maxY, float minZ, float maxZ);
    /// A point that is not finite is left out.
    void addPoint(float* point);
    /// Fits this sphere and all below it to their points. A crowded leaf at depth 24 starts over with its points' box.
    void getDeFactoSize();

    /// Finds the closest pair of this tree and the other, within this sphere's error, and returns its distance.
    /// A pair that is handed in stays unless there is a closer one. -1 when there is no pair.
    float computeDistance(const TileSphere* other, float*& ownPoint, float*& otherPoint) const;

    unsigned getSphereIndex() const { return _index; }
    /// The caller zeroes the last three, which are added to or raised.
    void getStatistics(int& treeDepth, int& usedSpheres, int& leafSpheres, int& mostEntries) const;

private:
    friend class MinimalDistancePointClouds;
    class Search;
    using Cell = std::array<int, 3>;

    struct Branching
    {
        int partition = 2;
        int capacity = 32;
    };

    bool _hasSubSpheres() const { return !_subSpheres.empty(); }
    bool _isEmpty() const { return _radius < 0; }
    /// No point of this sphere is closer than this to a point of the other.
    double _distance(const TileSphere& other) const;
    static double _distance(const float* a, const float* b);
    static double _fastDistance(const float* a, const float* b);

    int _cellAlong(int axis, double coordinate) const;
    uint64_t _cellNumber(const Cell& cell) const;
    TileSphere& _subSphereFor(const float* point);
    void _initSphere(TileSphere& subSphere, const Cell& cell) const;
    void _insert(float* point);
    void _split();
    void _fit();
    int _collectStatistics(int& usedSpheres, int& leafSpheres, int& mostEntries) const;

    FloatPoint _centre{};
    float _radius = -1;
    BoundingBox _pointBox;
    std::vector<float*> _points;
    std::vector<TileSphere> _subSpheres;
    /// From the number of a cell to its place in _subSpheres.
    KeyTable _cells;
    BoundingBox _box{{0, 0, 0}, {0, 0, 0}};
    MinimalDistancePointClouds* _owner = nullptr;
    Branching _branching;
    Branching _branchingBelow;
    unsigned _index = 0;
    float _error = 0;
    int _depth = 0;
    bool _pointsCoincide = true;
};
} // namespace Numkit
