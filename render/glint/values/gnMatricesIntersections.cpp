// The distances and intersections of gnMatrices.

#include "gnMatrices.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float leastLength = 1e-29f;
// As this is a double, the comparisons run in double. It lets parameters slightly below 0 pass,
// but adds nothing next to 1, since the float after 1 is about 1.0000001.
constexpr double touching = 1e-14;

enum LineResult : short { Unsolved, Skew, NoDirection, ParallelLines };
enum PlaneResult : short { ParallelToPlane, Inside, Outside, OnEdge, BesideEdges, Degenerate };

// With corner numbers read as three bits, the corners of a face share one bit, and neighbours on
// its outline differ in one. Opposite faces follow each other, as 0 and 1.
constexpr int boxFaces[6][4] = {{0, 1, 3, 2}, {5, 4, 6, 7}, {0, 4, 5, 1}, {2, 3, 7, 6}, {1, 5, 7, 3}, {0, 4, 6, 2}};
// Cuts a quad along its diagonal 0-2. The other half, corners 0, 1 and 2, needs no copy, as the
// quad itself passes for that triangle.
constexpr int secondHalf[3] = {0, 2, 3};

/// Some corners of a larger figure.
template <int N> struct Polygon
{
    Polygon(const float all[][3], const int (&chosen)[N])
    {
        for (int i = 0; i < N; ++i) {
            gnMatrices::copyVec3d(all[chosen[i]], corners[i]);
        }
    }

    float corners[N][3];
};

/// For a line that is parallel to the plane of two edges from one corner.
short compareWithEdges(const float p[3], const float dir[3], const float corner[3], const float edges[2][3])
{
    short result = ParallelToPlane;
    // Two edges are enough: a line in the plane that touches the triangle also touches an edge
    // from the first corner, if only at its far end.
    for (int i = 0; i < 2; ++i) {
        float along, unused, distance;
        if (gnMatrices::computeLineLineDistance(corner, edges[i], p, dir, along, unused, distance) == Unsolved ||
            std::abs(distance) >= touching) {
            continue;
        }
        // For a line parallel to the edge, along is 0, so one that lies on the edge ends as
        // OnEdge.
        if (along >= -touching && along <= 1 + touching) {
            return OnEdge;
        }
        result = BesideEdges;
    }
    return result;
}

} // namespace

float gnMatrices::computePointToLineDistance(const float linePoint[3], const float lineDir[3], const float point[3])
{
    return float(computePointToLineDistance(
        linePoint[0], linePoint[1], linePoint[2], lineDir[0], lineDir[1], lineDir[2], point[0], point[1], point[2]));
}

double gnMatrices::computePointToLineDistance(
    double lineX, double lineY, double lineZ, double dirX, double dirY, double dirZ, double x, double y, double z)
{
    x -= lineX;
    y -= lineY;
    z -= lineZ;
    const double square = dirX * dirX + dirY * dirY + dirZ * dirZ;
    // The bound meets the squared length here: a direction shorter than about 3e-15 counts as
    // none, and the distance to linePoint is returned.
    if (square < leastLength) {
        return std::hypot(x, y, z);
    }
    // The direction need not have length 1. For a line from the origin along (2, 0, 0) and the
    // point (5, 3, 4) the cross product is (0, -8, 6), and 10 / 2 = 5.
    return std::hypot(dirY * z - dirZ * y, dirZ * x - dirX * z, dirX * y - dirY * x) / std::sqrt(square);
}

short gnMatrices::computeLineLineDistance(
    const float p1[3], const float d1[3], const float p2[3], const float d2[3], float& s, float& t, float& dist)
{
    s = t = dist = 0;
    // Solves s * d1 - t * d2 + dist * n = p2 - p1, where n is the unit normal of both directions,
    // so dist is signed. With p1 = (0, 0, 0), d1 = (1, 0, 0), p2 = (2, 3, 4), d2 = (0, 2, 0): s =
    // 2, t = -1.5, dist = 4.
    float rows[3][3] = {{d1[0], d1[1], d1[2]}, {-d2[0], -d2[1], -d2[2]}};
    cross(d1, d2, rows[2]);
    if (!normalizeVector3d(rows[2])) {
        const bool firstIsLine = vectorLength3d(d1) > leastLength;
        // Without a common normal the distance is unsigned, and s and t stay 0. If neither
        // direction has a length, this is the distance between the two points.
        dist = firstIsLine ? computePointToLineDistance(p1, d1, p2) : computePointToLineDistance(p2, d2, p1);
        return firstIsLine && vectorLength3d(d2) > leastLength ? ParallelLines : NoDirection;
    }
    float solution[3];
    subVectors3d(p2, p1, solution);
    if (!solve3dEquationArray(rows, solution, solution)) {
        return Unsolved;
    }
    s = solution[0];
    t = solution[1];
    dist = solution[2];
    return Skew;
}

short gnMatrices::computeTriangleIntersection(const float p[3], const float dir[3], const float tri[3][3], float hit[3])
{
    float rows[3][3];
    subVectors3d(tri[1], tri[0], rows[0]);
    subVectors3d(tri[2], tri[0], rows[1]);
    // Sets p + t * dir equal to tri[0] + u * rows[0] + v * rows[1]; t changes sides, hence the
    // minus. A negative t counts too: this is a line, not a ray.
    setVec3d(rows[2], -dir[0], -dir[1], -dir[2]);
    const float shortest = std::min(
        {vectorLength3d(rows[0]), vectorLength3d(rows[1]), pointPointDist3d(tri[1], tri[2]), vectorLength3d(dir)});
    if (shortest < leastLength) {
        return Degenerate;
    }
    float solution[3];
    subVectors3d(p, tri[0], solution);
    if (!solve3dEquationArray(rows, solution, solution)) {
        return compareWithEdges(p, dir, tri[0], rows);
    }
    const auto [u, v, t] = solution;
    setVec3d(hit, p[0] + t * dir[0], p[1] + t * dir[1], p[2] + t * dir[2]);
    return u >= -touching && v >= -touching && u + v <= 1 + touching ? Inside : Outside;
}

short gnMatrices::computePlaneIntersection(const float p[3], const float dir[3], const float quad[4][3], float hit[3])
{
    const auto decides = [](short result) { return result == Inside || result == OnEdge || result == Degenerate; };
    const short first = computeTriangleIntersection(p, dir, quad, hit);
    if (decides(first)) {
        return first;
    }
    float secondHit[3];
    // In a unit square a line at (0.25, 0.75) has u = -0.5 in the first half, which is Outside,
    // but u = 0.25 and v = 0.5 in this one, which is Inside.
    const short second = computeTriangleIntersection(p, dir, Polygon(quad, secondHalf).corners, secondHit);
    if (!decides(second) && first != ParallelToPlane) {
        return first;
    }
    if (second == Inside || second == Outside) {
        copyVec3d(secondHit, hit);
    }
    return second;
}

short gnMatrices::computeBoxIntersection(
    const float p[3], const float dir[3], const float corners[8][3], float out[6], short faces[2])
{
    std::fill_n(out, 6, 0.0f);
    faces[0] = faces[1] = -1;
    float farthest = 0;
    for (short face = 0; face < 6; ++face) {
        float hit[3];
        const short result = computePlaneIntersection(p, dir, Polygon(corners, boxFaces[face]).corners, hit);
        if (result == Degenerate) {
            return 0;
        }
        if (result != Inside) {
            continue;
        }
        if (faces[0] < 0) {
            // A single hit fills both ends. The first end belongs to the lowest face number, not
            // to the point met first along dir.
            faces[0] = faces[1] = face;
            copyVec3d(hit, out);
            copyVec3d(hit, out + 3);
        } else if (const float distance = pointPointDist3d(hit, out); distance > farthest) {
            // A line through an edge can hit two faces at one point. Keeping the hit farthest from
            // the first one still finds the other side of the box.
            farthest = distance;
            faces[1] = face;
            copyVec3d(hit, out + 3);
        }
    }
    return faces[0] >= 0;
}

short gnMatrices::computeZlineTriIntersection(const float p[3], const float tri[3][3], float& dz, short inclusive)
{
    float e1[3], e2[3];
    subVectors3d(tri[1], tri[0], e1);
    subVectors3d(tri[2], tri[0], e2);
    const float rows[2][2] = {{e2[0], e2[1]}, {e1[0], e1[1]}};
    float solution[2] = {p[0] - tri[0][0], p[1] - tri[0][1]};
    // An upright triangle has no area in x and y, so the equations have no single solution and it
    // counts as missed.
    if (!solve2dEquationArray(rows, solution, solution)) {
        return 0;
    }
    const auto [s, t] = solution;
    const bool isHit = inclusive ? s >= -0.0001f && t >= -0.0001f && s + t <= 1.0001f
                                 : s >= 0.0001f && t >= 0.0001f && s + t < 0.9999f;
    if (isHit) {
        // The height of the triangle over p, negative if it lies below: a triangle at z = 5 and p
        // at z = 2 give 3.
        dz = tri[0][2] - p[2] + s * e2[2] + t * e1[2];
    }
    return isHit;
}

short gnMatrices::computeZlineQuadIntersection(const float p[3], const float quad[4][3], float& dz, short inclusive)
{
    return computeZlineTriIntersection(p, quad, dz, inclusive) ||
           computeZlineTriIntersection(p, Polygon(quad, secondHalf).corners, dz, inclusive);
}

short gnMatrices::computeZlineBoxIntersection(
    const float p[3], const float corners[8][3], float dz[2], short faces[2], short needOne)
{
    faces[0] = faces[1] = -1;
    dz[0] = dz[1] = 0;
    int hits = 0;
    // Lies below every distance, so that a second hit is stored even at the depth of the first, as
    // on an edge.
    float farthest = -1;
    for (short face = 0; face < 6; ++face) {
        float depth;
        if (!computeZlineQuadIntersection(p, Polygon(corners, boxFaces[face]).corners, depth, 1)) {
            continue;
        }
        if (hits++ == 0) {
            faces[0] = face;
            dz[0] = depth;
        } else if (std::abs(depth - dz[0]) > farthest) {
            farthest = std::abs(depth - dz[0]);
            faces[1] = face;
            dz[1] = depth;
        }
    }
    return hits >= (needOne ? 1 : 2);
}
