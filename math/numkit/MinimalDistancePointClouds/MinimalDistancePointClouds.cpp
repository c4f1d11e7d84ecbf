/*
 * Keeps two point sets, each with a tree of spheres over it, and finds their closest pair by
 * descending both trees. Replacing a set drops its old tree, stores the finite points, and lets
 * generateTree choose how finely to cut, insert the points and fit the spheres. A tree holds
 * pointers into the vector beside it, so that vector must not change while the tree lives. A
 * search needs both trees and starts at the first one's root.
 */
#include "MinimalDistancePointClouds.h"

#include "kxErrorCodes.h"
#include "kxTraceBuffer.h"
#include "kxUtilsAPI.h"

#include <iostream>

namespace Numkit {
namespace {

constexpr int Automatic = -1;
constexpr int AutomaticLeafCapacity = 32;

int validParameter(int value)
{
    return value == Automatic ? Automatic : std::max(value, 2);
}

// The edge count of a cube of cells that hold about this many points each. For 1000 points and 10
// entries the cube root of 100 is 4.64, so the partition is 5: 125 cells with 8 points on average.
int automaticPartition(size_t count, int entries)
{
    if (entries == Automatic) {
        return 2;
    }
    return std::max(2, int(std::pow(float(count) / float(entries), 0.33333334f)) + 1);
}
} // namespace

MinimalDistancePointClouds::MinimalDistancePointClouds() = default;
MinimalDistancePointClouds::~MinimalDistancePointClouds() = default;

MinimalDistancePointClouds::MinimalDistancePointClouds(const MinimalDistancePointClouds& other)
{
    *this = other;
}

MinimalDistancePointClouds& MinimalDistancePointClouds::operator=(const MinimalDistancePointClouds& other)
{
    KX_TRACE("MinimalDistancePointClouds::operator=( )");
    if (this == &other) {
        return *this;
    }
    // The settings come first because generateTree reads them. The index counter and the pair
    // table are not copied: indices come from this object's own counter, and the table belongs to
    // a running search.
    _error = other._error;
    _verbose = other._verbose;
    _entries = other._entries;
    _partition = other._partition;
    // A tree points at its owner and its points, so it is built anew.
    const auto copyOf = [this](const Cloud& cloud) {
        Cloud copy{cloud.points, nullptr};
        if (cloud.tree) {
            copy.tree = generateTree(copy.points);
        }
        return copy;
    };
    // Moving a vector hands over its buffer, so the pointers that the tree took into the copy's
    // points stay valid in the member.
    _first = copyOf(other._first);
    _second = copyOf(other._second);
    return *this;
}

void MinimalDistancePointClouds::setPointSets(const std::vector<kx::Tvec3>& first, const std::vector<kx::Tvec3>& second)
{
    KX_TRACE("MinimalDistancePointClouds::setPointSets( )");
    // If the first set fails, the second is not attempted; clearing it here keeps a stale set from
    // being paired with the failed one.
    _second = {};
    if (!replace(_first, first) || !replace(_second, second)) {
        std::cout << "MinimalDistancePointClouds::setPointSets: One of the arguments was NULL" << std::endl;
    }
}

void MinimalDistancePointClouds::setFirstPointSet(const std::vector<kx::Tvec3>& first)
{
    KX_TRACE("MinimalDistancePointClouds::setFirstPointSet( )");
    if (!replace(_first, first)) {
        std::cout << "MinimalDistancePointClouds::setFirstPointSets: The argument was NULL" << std::endl;
    }
}

void MinimalDistancePointClouds::setFirstSinglePoint(const kx::Tvec3& point)
{
    KX_TRACE("MinimalDistancePointClouds::setFirstSinglePoint( )");
    setFirstPointSet({point});
}

void MinimalDistancePointClouds::computeDistance(kx::Tvec3& first, kx::Tvec3& second)
{
    KX_TRACE("MinimalDistancePointClouds::computeDistance(Tvec3&, Tvec3&)");
    // A tree is missing before a set is given or after memory ran out. An empty set does have a
    // tree, and shows up below as null results.
    if (!_first.tree || !_second.tree) {
        return;
    }
    float* firstPoint = nullptr;
    float* secondPoint = nullptr;
    computeDistance(firstPoint, secondPoint);
    if (!firstPoint || !secondPoint) {
        std::cout << "MinimalDistancePointClouds::computeDistance: resulting points were NULL" << std::endl;
        return;
    }
    first = toVector(firstPoint);
    second = toVector(secondPoint);
}

void MinimalDistancePointClouds::computeDistance(float*& first, float*& second)
{
    KX_TRACE("MinimalDistancePointClouds::computeDistance(float*&, float*&)");
    first = second = nullptr;
    if (!_first.tree || !_second.tree) {
        return;
    }
    try {
        // Must exist before the search starts, which asks its owner for the table once, at the
        // beginning.
        _pairTable = std::make_unique<TileSphereHashTable>();
        // The root got its error when the tree was built; setError may have been called since.
        _first.tree->_error = _error;
        _first.tree->computeDistance(_second.tree.get(), first, second);
    } catch (const std::bad_alloc&) {
        // A search that was cut short may have left a pair that is not the closest, so it is
        // dropped.
        first = second = nullptr;
        KXPrintAndNotifyFatal(__FILE__, __LINE__, KX_NO_MEMORY);
    }
    _pairTable.reset();
}

void MinimalDistancePointClouds::setError(float error)
{
    KX_TRACE("MinimalDistancePointClouds::setError( )");
    // A value that is not a number fails the comparison and becomes 0.
    _error = error > 0 ? std::min(error, 1.0f) : 0;
}

void MinimalDistancePointClouds::verbose(bool isVerbose)
{
    KX_TRACE("MinimalDistancePointClouds::verbose( )");
    _verbose = isVerbose;
}

void MinimalDistancePointClouds::setNumEntries(int entries)
{
    KX_TRACE("MinimalDistancePointClouds::setNumEntries( )");
    // This discards a partition set earlier.
    setParams(entries, Automatic);
}

void MinimalDistancePointClouds::setParams(int entries, int partition)
{
    KX_TRACE("MinimalDistancePointClouds::setParams( )");
    _entries = validParameter(entries);
    _partition = validParameter(partition);
}

bool MinimalDistancePointClouds::replace(Cloud& cloud, const std::vector<kx::Tvec3>& points)
{
    // Frees the old points and tree before the new ones are built, so both need not fit in memory
    // together.
    cloud = {};
    try {
        cloud.points = toFloatPoints(points);
        cloud.tree = generateTree(cloud.points);
        return true;
    } catch (const std::bad_alloc&) {
        cloud = {};
        KXPrintAndNotifyFatal(__FILE__, __LINE__, KX_NO_MEMORY);
        return false;
    }
}

std::unique_ptr<TileSphere> MinimalDistancePointClouds::generateTree(std::vector<FloatPoint>& points)
{
    const bool isGiven = _partition != Automatic && _entries != Automatic;
    const int partition = _partition == Automatic ? automaticPartition(points.size(), _entries) : _partition;
    // Automatic capacity is the average number of points per root cell, at least 3. With 8000
    // points and nothing set, the partition is 2, the root splits at 8000 / 8 = 1000 points, and
    // the spheres below it at 32.
    const int capacity = isGiven ? _entries : std::max(3, int(double(points.size()) / std::pow(partition, 3)));
    auto root = std::make_unique<TileSphere>(this, partition, capacity, _error);
    if (!isGiven) {
        // What suits the root would make millions of spheres, or huge leaves, below it.
        root->_branchingBelow.capacity = std::min(capacity, AutomaticLeafCapacity);
    }
    if (_partition == Automatic) {
        root->_branchingBelow.partition = 2;
    }

    BoundingBox box;
    for (const FloatPoint& point : points) {
        box.extend(point.data());
    }
    // The box has to be known before the first point, because it decides which cell a point falls
    // into.
    root->setBB(box.min[0], box.max[0], box.min[1], box.max[1], box.min[2], box.max[2]);
    for (FloatPoint& point : points) {
        root->addPoint(point.data());
    }
    // Has to follow the last point: it computes the centres, radii and tight boxes that the search
    // measures by.
    root->getDeFactoSize();
    return root;
}
} // namespace Numkit
