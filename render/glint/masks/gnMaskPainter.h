#pragma once

#include "gnMask.h"

/// One drawing of a figure into a mask.
///
/// The volume is cut into bricks of 12 voxels a side. A brick that lies inside the figure is painted whole; any other
/// is halved twice, down to blocks of 3, which the mask's precision decides.
class gnMaskPainter
{
public:
    static constexpr int brickEdge = 12;

    gnMaskPainter(gnMask& mask, gnMask::RasterFunction test, std::uint16_t bits, GN_MASK_OPS operation);

    /// Widens the mask's top box by the bricks that it painted in, and returns the number of painted voxels.
    std::size_t paint();

    /// Null for a figure that has no built-in test.
    static gnMask::RasterFunction testOf(GN_MASK_FIGURES figure);

private:
    using Voxel = std::array<int, 3>;
    struct Figure;

    bool isInside(int x, int y, int z) const { return _test(float(x), float(y), float(z), &_mask); }
    bool mayTouch(const Voxel& brick) const;
    bool areCornersInside(const Voxel& start, const Voxel& extent) const;
    bool isVotedInside(const Voxel& start, const Voxel& extent, bool centreInside) const;
    void checkBrick(const Voxel& start, int edge);
    void fillBrick(const Voxel& start, const Voxel& extent);
    void fillInsideVoxels(const Voxel& start, const Voxel& extent);

    static const Figure _figures[11];

    gnMask& _mask;
    const Voxel _size;
    const gnMask::RasterFunction _test;
    const Figure* _bounded = nullptr; ///< the figure, where its bounds can rule bricks out
    float _toObject[16];
    /// Every operation is (word & _keep) ^ _flip.
    std::uint16_t _keep = 0;
    std::uint16_t _flip = 0;
    std::size_t _painted = 0;
};
