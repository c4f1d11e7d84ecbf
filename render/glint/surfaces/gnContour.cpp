/*
 * Keeps contour lines as vertices that point at up to two neighbours, in three sets that are
 * linked and hashed separately. In each set a pool owns the vertices and a hash table chains them
 * by position, so whatever moves a vertex must also file it anew. addEdge() finds or makes both
 * ends, and link() ties them and marks one end as the start of the segment. Smoothing moves
 * vertices, while reducing takes some out and links their neighbours. Drawing and export walk the
 * buckets and emit a segment where it starts, hence once.
 */
#include "gnContour.h"

#include "gnFailure.h"
#include "gnGLState.h"
#include "gnVector.h"

#include <memory>
#include <unordered_map>
#include <utility>

namespace {

/// In radians; 0 when the line runs straight through the vertex.
double turnAt(const gnGridPoint& vertex)
{
    const gnVector3d back(vertex, *vertex.neighbour(0));
    const gnVector3d ahead(vertex, *vertex.neighbour(1));
    // A neighbour at the same position gives no direction. It counts as a full reversal, so a
    // tolerance below 180 degrees keeps the vertex.
    if (back.length2() == 0 || ahead.length2() == 0) {
        return M_PI;
    }
    // The two directions are 180 degrees apart on a straight line, and the turn is what they lack
    // of that. At (1,0,0) between (0,0,0) and (1,1,0) the cross product has length 1 and the dot
    // product is 0, so the turn is 90 degrees.
    return M_PI - std::atan2(double(back.cross(ahead).length()), double(back.dot(ahead)));
}

bool isBetweenTwo(const gnGridPoint& vertex)
{
    return vertex.neighbour(0) && vertex.neighbour(1);
}

} // namespace

// The hash tables

unsigned gnContour::bucketOf(const gnPoint3d& point)
{
    // The point (1, 2, 3) gives 2 * 3 * 4 = 24 and so bucket 24. The limit keeps llround() within
    // 64 bits; larger products and NaN fail the comparison and go to bucket 0.
    const float product = (point.x() + 1) * (point.y() + 1) * (point.z() + 1);
    return std::abs(product) < 1e18f ? uint32_t(std::llround(product)) % bucketCount : 0;
}

std::vector<gnGridPoint*> gnContour::verticesOf(const Set& set)
{
    // The result is a separate list, so callers can remove or refile vertices while they go
    // through it. Removed vertices are in no bucket and therefore not in the list.
    std::vector<gnGridPoint*> vertices;
    vertices.reserve(set.count);
    for (gnGridPoint* vertex : set.buckets) {
        for (; vertex; vertex = vertex->_nextInBucket) {
            vertices.push_back(vertex);
        }
    }
    return vertices;
}

std::vector<gnGridPoint*> gnContour::verticesOf(short set0, short set1, short set2) const
{
    std::vector<gnGridPoint*> all;
    const Set* set = _sets;
    for (short isChosen : {set0, set1, set2}) {
        if (isChosen) {
            const std::vector<gnGridPoint*> some = verticesOf(*set);
            all.insert(all.end(), some.begin(), some.end());
        }
        ++set;
    }
    return all;
}

void gnContour::insert(Set& set, gnGridPoint* vertex)
{
    vertex->_nextInBucket = std::exchange(set.buckets[bucketOf(*vertex)], vertex);
    ++set.count;
}

void gnContour::takeFromBucket(Set& set, unsigned bucket, const gnGridPoint* vertex)
{
    // Walks the pointers rather than the vertices, so the first in the chain needs no special
    // case. The vertex must be in this very bucket, as the loop does not test for the chain's end.
    gnGridPoint** place = &set.buckets[bucket];
    while (*place != vertex) {
        place = &(*place)->_nextInBucket;
    }
    *place = vertex->_nextInBucket;
    --set.count;
}

void gnContour::showHash(unsigned set) const
{
    std::fputc('\n', stderr);
    for (const gnGridPoint* vertex : _sets[set].buckets) {
        unsigned length = 0;
        for (; vertex; vertex = vertex->_nextInBucket) {
            ++length;
        }
        // In hexadecimal, with brackets from ten on to keep neighbouring numbers apart: 3 and then
        // 12 print as 3(C).
        std::fprintf(stderr, length < 10 ? "%X" : "(%X)", length);
    }
    std::fputc('\n', stderr);
}

// Copies

gnContour& gnContour::operator=(const gnContour& other)
{
    if (this != &other) {
        gnRestrictedDrawing::operator=(other);
        copyLines(other);
    }
    return *this;
}

gnContour* gnContour::copy() const
{
    return gnOrNothing([this] {
        auto result = std::make_unique<gnContour>();
        result->copyLines(*this);
        return result.release();
    });
}

void gnContour::copyLines(const gnContour& other)
{
    for (int i = 0; i < 3; ++i) {
        // The copied pointers still lead into the other contour's pool. Both pools have the same
        // order, so equal slots tell which vertex replaces which.
        Set& set = _sets[i] = other._sets[i];
        std::unordered_map<const gnGridPoint*, gnGridPoint*> copyOf;
        for (size_t slot = 0; slot < set.pool.size(); ++slot) {
            copyOf[&other._sets[i].pool[slot]] = &set.pool[slot];
        }
        for (gnGridPoint*& first : set.buckets) {
            // Looking up null adds an entry that holds null, so empty buckets and missing
            // neighbours stay null.
            first = copyOf[first];
        }
        for (gnGridPoint& vertex : set.pool) {
            for (gnGridPoint** pointer : {&vertex._neighbours[0], &vertex._neighbours[1], &vertex._nextInBucket}) {
                *pointer = copyOf[*pointer];
            }
        }
    }
}

// Building

gnGridPoint* gnContour::findvertex(unsigned set, const gnPoint3d& point) const
{
    // Only one bucket is searched, so a vertex is found only while it is filed under its present
    // position.
    gnGridPoint* vertex = _sets[set].buckets[bucketOf(point)];
    while (vertex && !vertex->equals(point)) {
        vertex = vertex->_nextInBucket;
    }
    return vertex;
}

gnGridPoint* gnContour::addVertex(unsigned set, const gnPoint3d& point)
{
    if (gnGridPoint* existing = findvertex(set, point)) {
        return existing;
    }
    return gnOrNothing([&] {
        // A deque does not move its elements when it grows at the end, so the pointers held by
        // buckets, neighbours and callers stay valid.
        gnGridPoint* vertex = &_sets[set].pool.emplace_back(point);
        insert(_sets[set], vertex);
        return vertex;
    });
}

short gnContour::removeVertex(unsigned set, const gnPoint3d& point)
{
    gnGridPoint* vertex = findvertex(set, point);
    if (vertex) {
        remove(_sets[set], vertex);
    }
    return vertex != nullptr;
}

void gnContour::remove(Set& set, gnGridPoint* vertex)
{
    // The vertex keeps its own neighbour pointers, which removeStraightVertices() reads afterwards
    // to close the gap.
    takeFromBucket(set, bucketOf(*vertex), vertex);
    const auto forget = [vertex](gnGridPoint* other) {
        for (int side = 0; other && side < 2; ++side) {
            if (other->_neighbours[side] == vertex) {
                other->_neighbours[side] = nullptr;
                other->_startsSegment[side] = false;
            }
        }
    };
    std::for_each_n(vertex->_neighbours, 2, forget);
    // Normally just the vertex's own neighbours point back at it. After a one-way link others may
    // too, and only a pass over the whole pool finds them.
    if (set.hasOneWayLinks) {
        std::for_each(set.pool.begin(), set.pool.end(), [&](gnGridPoint& other) { forget(&other); });
    }
}

short gnContour::addEdge(unsigned set, const gnPoint3d& from, const gnPoint3d& to)
{
    // Vertices made here stay in the set even if no segment follows, as when both points are
    // equal.
    gnGridPoint* start = addVertex(set, from);
    gnGridPoint* end = addVertex(set, to);
    if (!start || !end) {
        return 0;
    }
    link(_sets[set], start, end);
    return 1;
}

void gnContour::link(Set& set, gnGridPoint* from, gnGridPoint* to)
{
    const auto sideOf = [](const gnGridPoint* vertex, const gnGridPoint* neighbour) {
        return vertex->_neighbours[0] == neighbour ? 0 : vertex->_neighbours[1] == neighbour ? 1 : -1;
    };
    for (const auto& [vertex, other] : {std::pair(from, to), std::pair(to, from)}) {
        // Skips an edge from a vertex to itself and a side that is linked already, so adding an
        // edge twice changes nothing.
        if (vertex == other || sideOf(vertex, other) >= 0) {
            continue;
        }
        // Searching for null finds the first free side. If just one end is full, the other still
        // links to it and the segment exists; if both are full, there is none, yet addEdge()
        // returns 1.
        const int freeSide = sideOf(vertex, nullptr);
        if (freeSide < 0) {
            std::fputs("Warning: No space for additional neighbour line!\n", stderr);
            set.hasOneWayLinks = true;
            continue;
        }
        const int wayBack = sideOf(other, vertex);
        vertex->_neighbours[freeSide] = other;
        // The first end to be linked finds no way back and becomes the start; the second sees that
        // and does not. If the first end was full, the second becomes the start instead.
        vertex->_startsSegment[freeSide] = wayBack < 0 || !other->_startsSegment[wayBack];
    }
}

unsigned gnContour::getNumPoints(unsigned set) const
{
    // The pool's size would not do, because it includes removed vertices.
    return set < 3 ? _sets[set].count : _sets[0].count + _sets[1].count + _sets[2].count;
}

// Changing

short gnContour::smoothContours(float weight, unsigned iterations)
{
    // Written as a negation so that a NaN weight also leaves the lines as they are.
    if (iterations == 0 || !(weight > 0)) {
        return 1;
    }
    return gnOrNothing([&]() -> short {
        for (Set& set : _sets) {
            smooth(set, std::min(weight, 1.0f), iterations);
        }
        return 1;
    });
}

void gnContour::smooth(Set& set, float weight, unsigned iterations)
{
    const std::vector<gnGridPoint*> vertices = verticesOf(set);
    std::vector<gnPoint3d> positions(vertices.size());
    // The hash depends on the position, so the old bucket must be noted before the vertices move.
    std::vector<unsigned> formerBuckets(vertices.size());
    std::transform(
        vertices.begin(), vertices.end(), formerBuckets.begin(), [](const gnGridPoint* v) { return bucketOf(*v); });

    const auto smoothed = [weight](const gnGridPoint* vertex) {
        gnPoint3d point = *vertex;
        for (int axis = 0; axis < 3 && isBetweenTwo(*vertex); ++axis) {
            // With neighbours at 2 and 4 the middle is 3, and a weight of 0.5 moves a coordinate
            // from 0 to 1.5.
            const float middle = ((*vertex->neighbour(0))[axis] + (*vertex->neighbour(1))[axis]) / 2;
            // Exact along the axis that the plane stands on.
            point[axis] += weight * (middle - point[axis]);
        }
        return point;
    };
    for (unsigned iteration = 0; iteration < iterations; ++iteration) {
        // All new positions are worked out before the first is assigned, so the result does not
        // depend on the order of the vertices.
        std::transform(vertices.begin(), vertices.end(), positions.begin(), smoothed);
        for (size_t i = 0; i < vertices.size(); ++i) {
            vertices[i]->assign(positions[i]);
        }
    }
    for (size_t i = 0; i < vertices.size(); ++i) {
        // Refiling waits until the last iteration, since the neighbour pointers suffice in
        // between. Until then findvertex() could miss moved vertices.
        if (bucketOf(*vertices[i]) != formerBuckets[i]) {
            takeFromBucket(set, formerBuckets[i], vertices[i]);
            insert(set, vertices[i]);
        }
    }
}

short gnContour::reduceContours(unsigned angleTenths, unsigned passes)
{
    // An angle of 50 tenths is 5 degrees, or about 0.087 radians. Above 180 degrees even full
    // reversals fall below the tolerance.
    const double tolerance = std::min(angleTenths / 10.0, 3999.0) * M_PI / 180;
    return gnOrNothing([&]() -> short {
        for (Set& set : _sets) {
            unsigned left = passes;
            // Each set gets the full number of passes but stops early once a pass removes nothing.
            while (left > 0 && removeStraightVertices(set, tolerance)) {
                --left;
            }
        }
        return 1;
    });
}

bool gnContour::removeStraightVertices(Set& set, double tolerance)
{
    const unsigned formerCount = set.count;
    for (gnGridPoint* vertex : verticesOf(set)) {
        // Tests the line as the removals before it in this pass have left it, in bucket order and
        // not along the line. Ends are kept, and turnAt() relies on both neighbours being there.
        if (isBetweenTwo(*vertex) && turnAt(*vertex) < tolerance) {
            remove(set, vertex);
            // In a loop of three the neighbours are linked already, so link() does nothing and a
            // single segment remains.
            link(set, vertex->_neighbours[0], vertex->_neighbours[1]);
        }
    }
    return set.count < formerCount;
}

// Drawing and export

void gnContour::draw(short set0, short set1, short set2, int modes, float size, short useSize) const
{
    const gnAttribGuard attributes(GL_ENABLE_BIT | GL_POINT_BIT | GL_LINE_BIT);
    glDisable(GL_LIGHTING);
    if (useSize && size > 0) {
        glPointSize(size);
        glLineWidth(size);
    }
    // If drawing the points fails, the lines are not tried.
    if ((modes & POINTS && !drawPoints({set0, set1, set2})) || !(modes & LINES)) {
        return;
    }
    const std::vector<gnGridPoint*> vertices = gnOrNothing([&] { return verticesOf(set0, set1, set2); });
    drawInBatches(GL_LINES, vertices.size(), 10000, [&](size_t i) {
        const gnGridPoint& vertex = *vertices[i];
        for (int side = 0; side < 2; ++side) {
            // A segment with one hidden end is left out whole, not clipped.
            if (vertex.startsSegment(side) && isVisible(vertex) && isVisible(*vertex.neighbour(side))) {
                glVertex3fv(vertex.data());
                glVertex3fv(vertex.neighbour(side)->data());
            }
        }
    });
}

bool gnContour::drawPoints(const std::array<short, 3>& chosen) const
{
    return drawInBatches(GL_POINTS, 3 * bucketCount, 30000, [&](size_t i) {
        // The index counts buckets across the three sets: 16412 is bucket 1 of set 1. This needs
        // no list of vertices.
        const size_t set = i / bucketCount;
        const gnGridPoint* vertex = chosen[set] ? _sets[set].buckets[i % bucketCount] : nullptr;
        for (; vertex; vertex = vertex->_nextInBucket) {
            if (isVisible(*vertex)) {
                glVertex3fv(vertex->data());
            }
        }
    });
}

short gnContour::getVertexAndIndexArray(
    float*& vertices, unsigned& numVertices, int*& indices, unsigned& numIndices, short set0, short set1,
    short set2) const
{
    // Cleared first, so that a failure leaves null arrays and zero counts.
    vertices = nullptr;
    indices = nullptr;
    numVertices = numIndices = 0;
    return gnOrNothing([&]() -> short {
        const std::vector<gnGridPoint*> chosen = verticesOf(set0, set1, set2);
        auto coordinates = std::make_unique<float[]>(3 * chosen.size());
        for (size_t i = 0; i < chosen.size(); ++i) {
            // All places must be set before the segments are gathered, as a neighbour may come
            // later in the list. Neighbours are of the same set and so are chosen too.
            chosen[i]->_index = int(i);
            chosen[i]->getVec(&coordinates[3 * i]);
        }
        std::vector<int> segments;
        for (const gnGridPoint* vertex : chosen) {
            for (int side = 0; side < 2; ++side) {
                if (vertex->startsSegment(side)) {
                    // An edge from (0,0,0) to (1,0,0), alone in its set, has its ends in buckets 1
                    // and 2 and gives 0, 1, -1. Added the other way round it gives 1, 0, -1.
                    segments.insert(segments.end(), {vertex->_index, vertex->neighbour(side)->_index, -1});
                }
            }
        }
        // The last allocation: if it fails, the coordinates are still owned here and are freed.
        // Without segments the caller still gets an array to free.
        indices = new int[segments.size()];
        std::copy(segments.begin(), segments.end(), indices);
        numIndices = unsigned(segments.size());
        vertices = coordinates.release();
        numVertices = unsigned(chosen.size());
        return 1;
    });
}
