#pragma once

#include "gnRestrictedDrawing.h"

#include <deque>
#include <vector>

/// A vertex of a gnContour. With two neighbours at most, vertices form open lines and loops.
class gnGridPoint : public gnPoint3d
{
public:
    gnGridPoint() = default;
    explicit gnGridPoint(const gnPoint3d& point) : gnPoint3d(point) {}

    /// The side is 0 or 1; null where there is none.
    const gnGridPoint* neighbour(int side) const { return _neighbours[side]; }
    /// Every segment starts at one of its two vertices.
    bool startsSegment(int side) const { return _startsSegment[side]; }

private:
    friend class gnContour;

    gnGridPoint* _neighbours[2] = {};
    bool _startsSegment[2] = {};
    gnGridPoint* _nextInBucket = nullptr;
    /// Its place in the last export.
    mutable int _index = 0;
};

/// Iso-lines in three sets: 0 on planes of constant x, 1 of constant y, 2 of constant z.
///
/// Segments share the vertices at equal positions. A result of 0 or null means that memory ran out.
class GLINT_EXPORT gnContour : public gnRestrictedDrawing
{
public:
    enum DrawModes : int { POINTS = 1, LINES = 2 };

    gnContour() : gnRestrictedDrawing(0) {}
    gnContour(const gnContour& other) : gnRestrictedDrawing(other) { copyLines(other); }
    gnContour& operator=(const gnContour& other);
    /// A new contour, the caller's, with the same lines and none of the settings.
    gnContour* copy() const;

    /// The vertex at the point, which is made if need be. It stays the contour's.
    gnGridPoint* addVertex(unsigned set, const gnPoint3d& point);
    gnGridPoint* findvertex(unsigned set, const gnPoint3d& point) const;
    /// With its segments; 0 if there is none.
    short removeVertex(unsigned set, const gnPoint3d& point);
    /// A vertex that has two neighbours already takes no third, and a warning is printed.
    short addEdge(unsigned set, const gnPoint3d& from, const gnPoint3d& to);
    /// Of all sets for a set above 2.
    unsigned getNumPoints(unsigned set) const;

    /// Moves vertices towards the middle of their neighbours, by a weight of 0 to 1. Ends stay.
    short smoothContours(float weight, unsigned iterations);
    /// Removes the vertices at which the line turns by less than this many tenths of a degree.
    short reduceContours(unsigned angleTenths, unsigned passes);

    /// Draws the chosen sets unlit in the current colour. modes is a sum of DrawModes; with useSize, size is the
    /// points' size and the lines' width.
    void draw(short set0, short set1, short set2, int modes, float size, short useSize) const;
    /// Three floats a vertex, and two indices and -1 a segment. The caller frees both arrays with delete[].
    short getVertexAndIndexArray(
        float*& vertices, unsigned& numVertices, int*& indices, unsigned& numIndices, short set0, short set1,
        short set2) const;
    /// Prints how many vertices each bucket of the set's hash table holds.
    void showHash(unsigned set) const;

private:
    /// With the hash, this fixes the order in which vertices are exported.
    static constexpr unsigned bucketCount = 16411;

    struct Set
    {
        std::vector<gnGridPoint*> buckets = std::vector<gnGridPoint*>(bucketCount);
        /// Also holds the vertices that were removed.
        std::deque<gnGridPoint> pool;
        unsigned count = 0;
        /// Some vertex names a neighbour that had no room to name it in turn.
        bool hasOneWayLinks = false;
    };

    static unsigned bucketOf(const gnPoint3d& point);
    /// By bucket, and there the newest first.
    static std::vector<gnGridPoint*> verticesOf(const Set& set);
    std::vector<gnGridPoint*> verticesOf(short set0, short set1, short set2) const;
    static void insert(Set& set, gnGridPoint* vertex);
    static void takeFromBucket(Set& set, unsigned bucket, const gnGridPoint* vertex);
    static void remove(Set& set, gnGridPoint* vertex);
    static void link(Set& set, gnGridPoint* from, gnGridPoint* to);
    static void smooth(Set& set, float weight, unsigned iterations);
    static bool removeStraightVertices(Set& set, double tolerance);
    void copyLines(const gnContour& other);
    bool drawPoints(const std::array<short, 3>& chosen) const;

    Set _sets[3];
};
