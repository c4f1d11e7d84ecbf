#pragma once

#include "GlintExport.h"

#include <array>
#include <cstdio>

/// A box of voxel indices; minimum and maximum both belong to it. Six values always come as x1, x2, y1, y2, z1, z2.
/// The default box is the empty one.
class GLINT_EXPORT gnBBox
{
public:
    gnBBox() = default;
    gnBBox(int xMin, int xMax, int yMin, int yMax, int zMin, int zMax) : _bounds{xMin, xMax, yMin, yMax, zMin, zMax} {}
    explicit gnBBox(const int box[6]) : _bounds{box[0], box[1], box[2], box[3], box[4], box[5]} {}
    explicit gnBBox(const int box[3][2]) : _bounds{box[0][0], box[0][1], box[1][0], box[1][1], box[2][0], box[2][1]} {}

    /// The axis is 0 to 2.
    int getMin(int axis) const { return _bounds[2 * axis]; }
    int getMax(int axis) const { return _bounds[2 * axis + 1]; }

    int x1() const { return _bounds[0]; }
    int x2() const { return _bounds[1]; }
    int y1() const { return _bounds[2]; }
    int y2() const { return _bounds[3]; }
    int z1() const { return _bounds[4]; }
    int z2() const { return _bounds[5]; }
    void x1(int value) { _bounds[0] = value; }
    void x2(int value) { _bounds[1] = value; }
    void y1(int value) { _bounds[2] = value; }
    void y2(int value) { _bounds[3] = value; }
    void z1(int value) { _bounds[4] = value; }
    void z2(int value) { _bounds[5] = value; }
    int getXMin() const { return x1(); }
    int getXMax() const { return x2(); }
    int getYMin() const { return y1(); }
    int getYMax() const { return y2(); }
    int getZMin() const { return z1(); }
    int getZMax() const { return z2(); }

    /// Maximum less minimum: one less than the number of voxels.
    int extX() const { return x2() - x1(); }
    int extY() const { return y2() - y1(); }
    int extZ() const { return z2() - z1(); }
    int getXExt() const { return extX(); }
    int getYExt() const { return extY(); }
    int getZExt() const { return extZ(); }

    void setBox(const gnBBox& box) { *this = box; }
    void setBox(const int box[6]) { *this = gnBBox(box); }
    void setBox(int xMin, int xMax, int yMin, int yMax, int zMin, int zMax)
    {
        _bounds = {xMin, xMax, yMin, yMax, zMin, zMax};
    }
    gnBBox getBox() const { return *this; }
    void getBox(int box[6]) const;
    /// Null pointers are skipped.
    void getBox(int* xMin, int* xMax, int* yMin, int* yMax, int* zMin, int* zMax) const;

    short isDefault() const { return isEqual(gnBBox()); }
    void setDefault() { *this = gnBBox(); }
    /// Also for a box that is one voxel thick.
    short isInvalid() const { return !(x1() < x2() && y1() < y2() && z1() < z2()); }
    short isInside(int x, int y, int z) const
    {
        return x1() <= x && x <= x2() && y1() <= y && y <= y2() && z1() <= z && z <= z2();
    }
    short isEqual(const gnBBox& other) const { return _bounds == other._bounds; }

    void expandBox(const gnBBox& other);
    void expandBox(const int other[6]) { expandBox(gnBBox(other)); }
    /// On every axis an end of one box lies in the other's range, taken without its maximum.
    short checkOverlap(const gnBBox& other) const;

    void print(FILE* file) const;

private:
    std::array<int, 6> _bounds{32767, -32768, 32767, -32768, 32767, -32768};
};
