/*
 * Keeps three corners by value and derives edges, lengths and area from them on each call, so
 * nothing has to be kept up to date. The hit test builds further triangles and compares areas.
 */
#pragma once

#include "gnVector.h"

class gnTriangle2d
{
public:
    gnTriangle2d() = default;
    gnTriangle2d(const gnPoint2d& p1, const gnPoint2d& p2, const gnPoint2d& p3) : _p1(p1), _p2(p2), _p3(p3) {}

    gnVector2d getP1P2() const { return {_p1, _p2}; }
    gnVector2d getP1P3() const { return {_p1, _p3}; }
    gnVector2d getP2P1() const { return {_p2, _p1}; }
    gnVector2d getP2P3() const { return {_p2, _p3}; }
    gnVector2d getP3P1() const { return {_p3, _p1}; }
    gnVector2d getP3P2() const { return {_p3, _p2}; }

    float getP1P2Len() const { return getP1P2().length(); }
    float getP2P3Len() const { return getP2P3().length(); }
    float getP3P1Len() const { return getP3P1().length(); }
    float getHalfCircumference() const { return (getP1P2Len() + getP2P3Len() + getP3P1Len()) * 0.5f; }

    float getArea() const
    {
        const gnVector2d u = getP1P2();
        const gnVector2d v = getP1P3();
        // Half the cross product of two edges; the absolute value makes the order of the corners
        // irrelevant.
        return std::abs(u.x() * v.y() - u.y() * v.x()) * 0.5f;
    }

    /// Edges count as inside.
    bool isHitBy(const gnPoint2d& p) const
    {
        const float parts = gnTriangle2d(p, _p2, _p3).getArea() + gnTriangle2d(_p1, p, _p3).getArea() +
                            gnTriangle2d(_p1, _p2, p).getArea();
        // Corners (0, 0), (4, 0), (0, 4) have area 8. For (1, 1) the parts are 4 + 2 + 2 = 8, a
        // hit; for (4, 4) they are 24. The factor absorbs rounding.
        return parts <= 1.00001f * getArea();
    }

private:
    gnPoint2d _p1;
    gnPoint2d _p2;
    gnPoint2d _p3;
};
