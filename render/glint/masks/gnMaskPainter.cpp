#include "gnMaskPainter.h"

#include <algorithm>
#include <cmath>

/// A test with a box, in the figure's coordinates, that holds all of the figure.
struct gnMaskPainter::Figure
{
    gnMask::RasterFunction test;
    float low[3];
    float high[3];
};

// clang-format off
const gnMaskPainter::Figure gnMaskPainter::_figures[] = {
    {gnMask::isBox, {-1, -1, -1}, {1, 1, 1}},
    {gnMask::isSph, {-1, -1, -1}, {1, 1, 1}},
    {gnMask::isCyl, {-1, -1, -1}, {1, 1, 1}},
    {gnMask::isCPl, {-INFINITY, -INFINITY, -INFINITY}, {INFINITY, 0, INFINITY}},
    {gnMask::isWed, {-2, -1, -1}, {2, 1, 1}},
    {gnMask::isOWd, {-INFINITY, -1, -1}, {INFINITY, 1, INFINITY}},
    {gnMask::isCon, {-1, -1, -1}, {1, 1, 1}},
    {gnMask::isOCn, {-INFINITY, -INFINITY, -INFINITY}, {INFINITY, 1, INFINITY}},
    {gnMask::isHSp, {-1, 0, -1}, {1, 1, 1}},
    {gnMask::isQSp, {0, 0, -1}, {1, 1, 1}},
    {gnMask::isESp, {0, 0, 0}, {1, 1, 1}}};
// clang-format on

gnMask::RasterFunction gnMaskPainter::testOf(GN_MASK_FIGURES figure)
{
    return figure >= GN_MASK_BOX && figure <= GN_MASK_EIGHTH_SPHERE ? _figures[figure - GN_MASK_BOX].test : nullptr;
}

gnMaskPainter::gnMaskPainter(gnMask& mask, gnMask::RasterFunction test, std::uint16_t bits, GN_MASK_OPS operation)
    : _mask(mask), _size{int(mask.getSizeX()), int(mask.getSizeY()), int(mask.getSizeZ())}, _test(test), _flip(bits)
{
    switch (operation) {
    case GN_MASK_SET:
        break;
    case GN_MASK_AND:
        _keep = bits;
        _flip = 0;
        break;
    case GN_MASK_OR:
        _keep = ~bits;
        break;
    case GN_MASK_XOR:
        _keep = 0xffff;
        break;
    default:
        std::fputs("gnMask::fillBrick: Invalid case parameter. Using GN_MASK_SET", stdout);
    }

    float toMask[16];
    mask.getTransform(toMask, _toObject);
    const bool affine = _toObject[3] == 0 && _toObject[7] == 0 && _toObject[11] == 0 && _toObject[15] == 1;
    for (const Figure& figure : _figures) {
        if (affine && figure.test == test) {
            _bounded = &figure;
        }
    }
}

std::size_t gnMaskPainter::paint()
{
    for (int z = 0; z < _size[2]; z += brickEdge) {
        for (int y = 0; y < _size[1]; y += brickEdge) {
            for (int x = 0; x < _size[0]; x += brickEdge) {
                const std::size_t before = _painted;
                if (mayTouch({x, y, z})) {
                    checkBrick({x, y, z}, brickEdge);
                }
                if (_painted != before) {
                    _mask.expandBoxByBrick(x / brickEdge, y / brickEdge, z / brickEdge);
                }
            }
        }
    }
    return _painted;
}

bool gnMaskPainter::mayTouch(const Voxel& brick) const
{
    if (!_bounded) {
        return true;
    }
    // A voxel more than the brick has, against rounding.
    const float halfEdge = brickEdge / 2 + 1;
    for (int axis = 0; axis < 3; ++axis) {
        float centre = _toObject[12 + axis];
        float reach = 0;
        for (int from = 0; from < 3; ++from) {
            centre += _toObject[4 * from + axis] * float(brick[from] + brickEdge / 2);
            reach += std::abs(_toObject[4 * from + axis]) * halfEdge;
        }
        if (centre + reach < _bounded->low[axis] || centre - reach > _bounded->high[axis]) {
            return false;
        }
    }
    return true;
}

bool gnMaskPainter::areCornersInside(const Voxel& start, const Voxel& extent) const
{
    if (start[0] == 0 || start[1] == 0 || start[2] == 0) {
        return false;
    }
    for (int corner = 0; corner < 8; ++corner) {
        const auto along = [&](int axis) { return start[axis] - 1 + (corner >> axis & 1) * extent[axis]; };
        if (!isInside(along(0), along(1), along(2))) {
            return false;
        }
    }
    return true;
}

bool gnMaskPainter::isVotedInside(const Voxel& start, const Voxel& extent, bool centreInside) const
{
    int votes = centreInside;
    for (int face = 0; face < 6; ++face) {
        const int axis = face / 2;
        Voxel sample{start[0] + extent[0] / 2, start[1] + extent[1] / 2, start[2] + extent[2] / 2};
        sample[axis] = start[axis] + face % 2 * (extent[axis] - 1);
        votes += isInside(sample[0], sample[1], sample[2]);
    }
    return votes >= 4;
}

void gnMaskPainter::checkBrick(const Voxel& start, int edge)
{
    Voxel extent;
    for (int axis = 0; axis < 3; ++axis) {
        extent[axis] = std::min(edge, _size[axis] - start[axis]);
        if (extent[axis] <= 0) {
            return;
        }
    }
    const bool smallest = edge == brickEdge / 4;
    const GN_MASK_PRECISION precision = _mask.getPrecision();
    const bool centreInside = isInside(start[0] + extent[0] / 2, start[1] + extent[1] / 2, start[2] + extent[2] / 2);

    if (centreInside && ((smallest && precision == GN_MASK_PRECISION_CENTER) || areCornersInside(start, extent))) {
        fillBrick(start, extent);
    } else if (!smallest) {
        const int half = edge / 2;
        for (int child = 0; child < 8; ++child) {
            const auto along = [&](int axis) { return start[axis] + (child >> axis & 1) * half; };
            checkBrick({along(0), along(1), along(2)}, half);
        }
    } else if (precision == GN_MASK_PRECISION_VOXEL) {
        fillInsideVoxels(start, extent);
    } else if (precision == GN_MASK_PRECISION_VOTE && isVotedInside(start, extent, centreInside)) {
        fillBrick(start, extent);
    }
}

void gnMaskPainter::fillBrick(const Voxel& start, const Voxel& extent)
{
    const std::uint16_t keep = _keep;
    const std::uint16_t flip = _flip;
    for (int z = start[2]; z < start[2] + extent[2]; ++z) {
        for (int y = start[1]; y < start[1] + extent[1]; ++y) {
            std::uint16_t* row = _mask.getMaskData() + start[0] + y * _mask.getStrideY() + z * _mask.getStrideZ();
            for (int x = 0; x < extent[0]; ++x) {
                row[x] = (row[x] & keep) ^ flip;
            }
        }
    }
    _painted += extent[0] * extent[1] * extent[2];
}

void gnMaskPainter::fillInsideVoxels(const Voxel& start, const Voxel& extent)
{
    for (int z = start[2]; z < start[2] + extent[2]; ++z) {
        for (int y = start[1]; y < start[1] + extent[1]; ++y) {
            for (int x = start[0]; x < start[0] + extent[0]; ++x) {
                if (isInside(x, y, z)) {
                    _mask.maskSet(x, y, z, (_mask.getMask(x, y, z) & _keep) ^ _flip);
                    ++_painted;
                }
            }
        }
    }
}
