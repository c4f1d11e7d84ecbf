/*
 * Builds a tree of bounding spheres over points that are stored elsewhere, and finds the closest
 * pair between two such trees. Points arrive one at a time; a leaf that reaches its capacity
 * normally splits and hands its points to sub-spheres, which are made only for cells that receive
 * one. A pass from the leaves upwards, _fit, then gives the spheres their tight boxes, centres and
 * radii, so it must run after the last insertion and before a search. The search shares one best
 * distance across all levels and passes over what cannot improve on it enough.
 */
#include "TileSphere.h"

#include "kxTraceBuffer.h"
#include "MinimalDistancePointClouds.h"

#include <utility>

namespace Numkit {
namespace {

/// Halving a box more often than a float has digits separates nothing.
constexpr int MaxDepth = 24;
/// One far outlier can crowd all other points into a leaf at that depth, where they would be compared one by one.
constexpr size_t CrowdedLeaf = 1024;
/// Keeps the number of a cell within 64 bits.
constexpr int MaxPartition = 1 << 20;
/// Points as close as this count as touching.
constexpr double Touching = std::numeric_limits<float>::epsilon();

// An axis on which the boxes overlap adds nothing. Gaps of 3, 4 and 0 give 25. With the same point
// as min and max this is the squared distance from the point to the box.
double squaredGap(const BoundingBox& box, const float* min, const float* max)
{
    double sum = 0;
    for (int axis = 0; axis < 3; ++axis) {
        const double gap = std::max({0.0, double(box.min[axis]) - max[axis], double(min[axis]) - box.max[axis]});
        sum += gap * gap;
    }
    return sum;
}
} // namespace

/// Descends two trees at once: it opens the larger sphere of a pair and visits its sub-spheres, the nearest first,
/// as long as they could hold a closer pair of points. Distances are taken in double, where no float can overflow.
class TileSphere::Search
{
public:
    Search(const TileSphere& root, float*& firstPoint, float*& secondPoint)
        : _firstPoint(firstPoint), _secondPoint(secondPoint), _slack(1.0 + root._error),
          _compared(root._owner ? root._owner->getHashTable() : nullptr)
    {
        // A pair passed in by the caller is the one to beat, and stays if nothing closer turns up.
        if (firstPoint && secondPoint) {
            _best = _distance(firstPoint, secondPoint);
        }
    }

    float result() const
    {
        // Still infinite means that no pair was given or found.
        if (std::isinf(_best)) {
            return -1;
        }
        return _best < Touching ? 0 : float(_best);
    }

    // Two leaves are compared point by point. A leaf much larger than its partner is taken apart
    // into points, and in all other cases one sphere is opened and its sub-spheres are compared
    // with the other.
    void compare(const TileSphere& first, const TileSphere& second)
    {
        if (!first._hasSubSpheres() && !second._hasSubSpheres()) {
            compareLeaves(first, second);
            return;
        }
        if (isCoarseLeaf(first, second)) {
            forEachPoint(first, second, [&](const TileSphere& point) { compare(point, second); });
            return;
        }
        if (isCoarseLeaf(second, first)) {
            forEachPoint(second, first, [&](const TileSphere& point) { compare(first, point); });
            return;
        }
        if (_compared && first._hasSubSpheres() && second._hasSubSpheres()) {
            _compared->addPair(&first, &second);
        }
        // A leaf cannot be opened, so the other sphere is; of two inner spheres it is the larger,
        // on a tie the first.
        const bool opensFirst = first._hasSubSpheres() && (!second._hasSubSpheres() || first._radius >= second._radius);
        // This level owns the stack from here on. Deeper levels push above it and cut back to
        // where they began, and since the stack may reallocate meanwhile, entries are reached by
        // index.
        const size_t begin = _candidates.size();
        collect(opensFirst ? first : second, opensFirst ? second : first);
        const size_t end = _candidates.size();
        std::sort(_candidates.begin() + begin, _candidates.end());
        // The bound is tested again for each candidate because _best may have dropped since it was
        // collected. In sorted order the first that fails rules out the rest.
        for (size_t i = begin; i < end && promises(_candidates[i].distance); ++i) {
            const TileSphere& subSphere = *_candidates[i].sphere;
            compare(opensFirst ? subSphere : first, opensFirst ? second : subSphere);
        }
        _candidates.resize(begin);
    }

private:
    struct Candidate
    {
        bool operator<(const Candidate& other) const { return distance < other.distance; }
        double distance;
        const TileSphere* sphere;
    };

    // The slack makes the search give up improvements within the permitted error: with an error of
    // 0.5 and a best of 3, a sphere at distance 2 is passed over, since 1.5 * 2 is not below 3.
    // Once the best counts as touching, nothing is promising and the search runs out.
    bool promises(double distance) const { return _best > _slack * distance && _best >= Touching; }

    /// Beside such a leaf all parts of the other sphere look equally near, and none could be passed over.
    static bool isCoarseLeaf(const TileSphere& sphere, const TileSphere& other)
    {
        return !sphere._hasSubSpheres() && !sphere._pointsCoincide && sphere._radius > 2 * other._radius;
    }

    /// Visits, as a sphere of its own, each point that could be close enough to the reference.
    template <class Visit> void forEachPoint(const TileSphere& leaf, const TileSphere& reference, Visit&& visit)
    {
        for (float* point : leaf._points) {
            // One sphere serves for all points. It is not overwritten while in use: having no
            // sub-spheres, it meets a leaf in compareLeaves, and with radius 0 it is never coarse
            // itself, so no second visit starts beneath it.
            _single._points.assign(1, point);
            _single._centre = _single._pointBox.min = _single._pointBox.max = {point[0], point[1], point[2]};
            _single._radius = 0;
            if (promises(_single._distance(reference))) {
                visit(_single);
            }
        }
    }

    void consider(const TileSphere& sphere, const TileSphere& reference)
    {
        if (sphere._isEmpty()) {
            return;
        }
        const double distance = sphere._distance(reference);
        if (promises(distance)) {
            _candidates.push_back({distance, &sphere});
        }
    }

    void collect(const TileSphere& opened, const TileSphere& reference)
    {
        // With a partition of 2 there are at most 8 sub-spheres, and looking at each is cheap.
        if (opened._branching.partition > 2 && collectWithinReach(opened, reference)) {
            return;
        }
        for (const TileSphere& subSphere : opened._subSpheres) {
            consider(subSphere, reference);
        }
    }

    /// A finely cut root has up to a sub-sphere for every few points, too many to look at for each reference.
    /// False when the cells within reach are no fewer.
    bool collectWithinReach(const TileSphere& opened, const TileSphere& reference)
    {
        // A point closer than _best to the reference lies within the reference's box widened by
        // _best on each side. With 10 cells over 0 to 10, a reference from 5 to 5.5 and a best of
        // 1, cells 4 to 6 remain: 27 in three dimensions, of up to 1000. While _best is infinite
        // the range covers the whole grid, and the caller looks at each sub-sphere instead.
        Cell low;
        Cell high;
        // Kept in double because three ranges of up to a million cells each would overflow an int.
        double count = 1;
        for (int axis = 0; axis < 3; ++axis) {
            low[axis] = opened._cellAlong(axis, reference._pointBox.min[axis] - _best);
            high[axis] = opened._cellAlong(axis, reference._pointBox.max[axis] + _best);
            count *= high[axis] - low[axis] + 1;
        }
        if (count >= double(opened._subSpheres.size())) {
            return false;
        }
        for (int x = low[0]; x <= high[0]; ++x) {
            for (int y = low[1]; y <= high[1]; ++y) {
                for (int z = low[2]; z <= high[2]; ++z) {
                    const uint32_t place = opened._cells.find(opened._cellNumber({x, y, z}));
                    if (place != KeyTable::None) {
                        consider(opened._subSpheres[place], reference);
                    }
                }
            }
        }
        return true;
    }

    void compareLeaves(const TileSphere& first, const TileSphere& second)
    {
        // When all points of a leaf coincide, the first stands for them all.
        const auto distinct = [](const TileSphere& leaf) { return leaf._pointsCoincide ? 1 : leaf._points.size(); };
        const size_t firstCount = distinct(first);
        const size_t secondCount = distinct(second);

        // A pair is at least as far apart as its shadows on the line through both centres.
        double line[3];
        for (int axis = 0; axis < 3; ++axis) {
            line[axis] = double(second._centre[axis]) - first._centre[axis];
        }
        const double length = _distance(first._centre.data(), second._centre.data());
        // The line is not scaled to length 1, so a shadow is the distance along it times the
        // length. That is why _best is multiplied by the length below.
        const auto shadow = [&line, origin = first._centre](const float* p) {
            return (double(p[0]) - origin[0]) * line[0] + (double(p[1]) - origin[1]) * line[1] +
                   (double(p[2]) - origin[2]) * line[2];
        };
        // How far the first leaf reaches towards the second.
        double front = -HUGE_VAL;
        for (size_t i = 0; i < firstCount; ++i) {
            front = std::max(front, shadow(first._points[i]));
        }

        double bestSquare = _best * _best;
        for (size_t j = 0; j < secondCount; ++j) {
            float* point = second._points[j];
            // With centres 10 apart, a front at 2 and a point at 9 have shadows 20 and 90; the
            // difference of 70 exceeds 5 * 10, so a best of 5 rules the point out. If the centres
            // coincide while _best is infinite, the product is not a number, the comparison is
            // false and the point is kept.
            if (shadow(point) - front > _best * length || squaredGap(first._pointBox, point, point) >= bestSquare) {
                continue;
            }
            for (size_t i = 0; i < firstCount; ++i) {
                const double square = _fastDistance(first._points[i], point);
                if (square < bestSquare) {
                    // The square spares a root for each pair, but _best must follow at once, since
                    // the shadow test for the next point uses it.
                    bestSquare = square;
                    _best = std::sqrt(square);
                    _firstPoint = first._points[i];
                    _secondPoint = point;
                }
            }
        }
    }

    // Refers to the caller's own pointer, so each improvement is visible there immediately.
    float*& _firstPoint;
    float*& _secondPoint;
    const double _slack;
    TileSphereHashTable* const _compared;
    double _best = std::numeric_limits<double>::infinity();
    /// One stack for all levels of the descent.
    std::vector<Candidate> _candidates;
    TileSphere _single;
};

TileSphere::TileSphere(MinimalDistancePointClouds* owner, int partition, int capacity, float error)
{
    setParameter(owner, partition, capacity, error);
}

TileSphere::~TileSphere() = default;

// Starts the sphere afresh, without points or sub-spheres and with a new index. Only the box
// survives, so setBB may be called before or after.
void TileSphere::setParameter(MinimalDistancePointClouds* owner, int partition, int capacity, float error)
{
    KX_TRACE("TileSphere::setParameter( )");
    const BoundingBox box = _box;
    *this = TileSphere();
    _box = box;
    _owner = owner;
    _index = owner ? owner->getUniqueIndex() : 0;
    _branching = _branchingBelow = {std::clamp(partition, 2, MaxPartition), std::max(capacity, 2)};
    _error = error > 0 ? std::min(error, 1.0f) : 0;
}

void TileSphere::setBB(float minX, float maxX, float minY, float maxY, float minZ, float maxZ)
{
    KX_TRACE("TileSphere::setBB( )");
    // This box only lays out the cells. Points outside it are still accepted and fall into the
    // cells at its border.
    _box = {{minX, minY, minZ}, {maxX, maxY, maxZ}};
}

void TileSphere::addPoint(float* point)
{
    // The pointer itself is kept, so the coordinates must stay in place for as long as the tree is
    // used.
    if (point && std::isfinite(point[0]) && std::isfinite(point[1]) && std::isfinite(point[2])) {
        _insert(point);
    }
}

void TileSphere::getDeFactoSize()
{
    KX_TRACE("TileSphere::getDeFactoSize( )");
    _fit();
}

float TileSphere::computeDistance(const TileSphere* other, float*& ownPoint, float*& otherPoint) const
{
    KX_TRACE("TileSphere::computeDistance( )");
    Search search(*this, ownPoint, otherPoint);
    if (other && !_isEmpty() && !other->_isEmpty()) {
        search.compare(*this, *other);
    }
    return search.result();
}

void TileSphere::getStatistics(int& treeDepth, int& usedSpheres, int& leafSpheres, int& mostEntries) const
{
    KX_TRACE("TileSphere::getStatistics( )");
    // The three counts are added to or raised, not reset, so the caller must set them to 0 first;
    // only the depth is assigned. A lone leaf has depth 1.
    treeDepth = _collectStatistics(usedSpheres, leafSpheres, mostEntries);
}

int TileSphere::_collectStatistics(int& usedSpheres, int& leafSpheres, int& mostEntries) const
{
    ++usedSpheres;
    if (!_hasSubSpheres()) {
        ++leafSpheres;
        mostEntries = std::max(mostEntries, int(_points.size()));
    }
    int deepest = 0;
    for (const TileSphere& subSphere : _subSpheres) {
        deepest = std::max(deepest, subSphere._collectStatistics(usedSpheres, leafSpheres, mostEntries));
    }
    return deepest + 1;
}

// Spheres alone are a poor bound for flat pieces that face each other; their boxes are a good one.
double TileSphere::_distance(const TileSphere& other) const
{
    // Negative when the spheres overlap, but the gap of the boxes is at least 0. Both are lower
    // bounds for any pair of points, so the larger one is too. Centres 10 apart with radii 3 and 4
    // give 3.
    const double ofSpheres = _distance(_centre.data(), other._centre.data()) - (double(_radius) + other._radius);
    const double ofBoxes = std::sqrt(squaredGap(_pointBox, other._pointBox.min.data(), other._pointBox.max.data()));
    return std::max(ofBoxes, ofSpheres);
}

double TileSphere::_distance(const float* a, const float* b)
{
    return std::sqrt(_fastDistance(a, b));
}

double TileSphere::_fastDistance(const float* a, const float* b)
{
    const double x = double(a[0]) - b[0];
    const double y = double(a[1]) - b[1];
    const double z = double(a[2]) - b[2];
    return x * x + y * y + z * z;
}

// Never falls as the coordinate rises, also where the box is flat and the quotient is infinite or not a number.
int TileSphere::_cellAlong(int axis, double coordinate) const
{
    const double side = std::abs(double(_box.max[axis]) - _box.min[axis]);
    const double place = (coordinate - _box.min[axis]) * _branching.partition / side;
    // With 4 cells over 0 to 10, coordinate 5 gives cell 2, 10 is capped from 4 to 3, and -1 gives
    // 0. The order of the arguments of std::max matters: if the place is not a number, the first
    // one, 0, is returned.
    return int(std::min(std::max(0.0, place), _branching.partition - 1.0));
}

uint64_t TileSphere::_cellNumber(const Cell& cell) const
{
    // Counts cells like digits in base partition: with a partition of 4, cell (1, 2, 3) is (1 * 4
    // + 2) * 4 + 3 = 27.
    return (uint64_t(cell[0]) * _branching.partition + cell[1]) * _branching.partition + cell[2];
}

TileSphere& TileSphere::_subSphereFor(const float* point)
{
    const Cell cell{_cellAlong(0, point[0]), _cellAlong(1, point[1]), _cellAlong(2, point[2])};
    const uint64_t number = _cellNumber(cell);
    // The table numbers its keys in order of arrival, and each new key comes with one new
    // sub-sphere, so the number is also the position in _subSpheres. The two must grow together.
    if (const uint32_t place = _cells.find(number); place != KeyTable::None) {
        return _subSpheres[place];
    }
    _initSphere(_subSpheres.emplace_back(), cell);
    _cells.add(number);
    return _subSpheres.back();
}

void TileSphere::_initSphere(TileSphere& subSphere, const Cell& cell) const
{
    subSphere._owner = _owner;
    subSphere._index = _owner ? _owner->getUniqueIndex() : 0;
    // Both settings come from the parent's setting for what lies below, so all levels under the
    // root are cut alike.
    subSphere._branching = subSphere._branchingBelow = _branchingBelow;
    subSphere._depth = _depth + 1;
    for (int axis = 0; axis < 3; ++axis) {
        const double side = (double(_box.max[axis]) - _box.min[axis]) / _branching.partition;
        subSphere._box.min[axis] = float(_box.min[axis] + cell[axis] * side);
        // Worked out from the parent's lower end, just like the next cell's lower end, so
        // neighbours share exactly the same border.
        subSphere._box.max[axis] = float(_box.min[axis] + (cell[axis] + 1) * side);
    }
}

void TileSphere::_insert(float* point)
{
    if (_hasSubSpheres()) {
        _subSphereFor(point)._insert(point);
        return;
    }
    _points.push_back(point);
    _pointsCoincide = _pointsCoincide && std::equal(point, point + 3, _points.front());
    // Coinciding points would fall into the same cell at each level, so splitting them is
    // pointless. The depth limit does the same for points that differ too little for their box.
    if (_points.size() < size_t(_branching.capacity) || _pointsCoincide || _depth >= MaxDepth) {
        return;
    }
    _split();
}

void TileSphere::_split()
{
    // The list is emptied before its points move down, so they are not held twice. Should all fall
    // into one cell, that sub-sphere splits in turn.
    for (float* held : std::exchange(_points, {})) {
        _subSphereFor(held)._insert(held);
    }
}

void TileSphere::_fit()
{
    if (_points.empty() && !_hasSubSpheres()) {
        return;
    }
    _pointBox = {};
    for (const float* point : _points) {
        _pointBox.extend(point);
    }
    // The crowded leaf starts over as if it were a root, with a box drawn tightly around its
    // points and all its levels available again. On an axis where the points differ, the lowest
    // now falls into the first cell and the highest into the last, so the split does separate
    // them.
    if (_depth >= MaxDepth && _points.size() > CrowdedLeaf && !_pointsCoincide) {
        _box = _pointBox;
        _depth = 0;
        _split();
    }
    // Sub-spheres come first, as the box and radius of this sphere are made from theirs. This also
    // fits those that the split above has just made.
    for (TileSphere& subSphere : _subSpheres) {
        subSphere._fit();
        _pointBox.extend(subSphere._pointBox.min.data());
        _pointBox.extend(subSphere._pointBox.max.data());
    }
    for (int axis = 0; axis < 3; ++axis) {
        // Halved before adding, because the sum of two large floats could overflow.
        _centre[axis] = _pointBox.min[axis] / 2 + _pointBox.max[axis] / 2;
    }

    double radius = 0;
    for (const float* point : _points) {
        radius = std::max(radius, _distance(_centre.data(), point));
    }
    for (const TileSphere& subSphere : _subSpheres) {
        // A sub-sphere is enclosed whole: one whose centre is 3 away and whose radius is 2 needs a
        // radius of 5.
        radius = std::max(radius, _distance(_centre.data(), subSphere._centre.data()) + subSphere._radius);
    }
    // Rounded up, or the search could pass over the closest pair.
    _radius = float(radius * (1 + 2 * Touching));
}
} // namespace Numkit
