#include "gnView.h"

#include "gnMatrices.h"

#include <GL/glew.h>

#include <cfloat>
#include <cmath>

namespace {

/// Which of the eye's directions +z, -z, +y, -y, +x, -x a vector is nearest to, one pair left out; -1 for none.
int nearestEyeDirection(const float vector[3], int omittedPair)
{
    int nearest = -1;
    float largest = -FLT_MAX;
    for (int i = 0; i < 6; ++i) {
        const float product = i % 2 ? -vector[2 - i / 2] : vector[2 - i / 2];
        if (i / 2 != omittedPair && product > largest) {
            largest = product;
            nearest = i;
        }
    }
    return nearest;
}

} // namespace

gnView::gnView()
{
    glGetFloatv(GL_MODELVIEW_MATRIX, _modelView[0]);
    glGetFloatv(GL_PROJECTION_MATRIX, _projection[0]);
    _perspective = std::abs(_projection[3][3]) < 1e-9f;

    float toVolume[4][4];
    const bool invertible = gnMatrices::invert4dMatrix(_modelView, toVolume);
    for (int axis = 0; axis < 3; ++axis) {
        _eye[axis] = !invertible    ? NAN
                     : _perspective ? toVolume[3][axis] / toVolume[3][3]
                                    : toVolume[2][axis] * INFINITY;
        _sight[axis] = invertible ? toVolume[2][axis] : 0;
    }
}

short gnView::getMatrix(float matrix[4][4]) const
{
    if (_perspective) {
        gnMatrices::matrixMult4d(_projection, _modelView, matrix);
    } else {
        gnMatrices::copy4dMatrix(_modelView, matrix);
    }
    return _perspective;
}

float gnView::getWayThroughLayer(short direction, const float voxelSize[3]) const
{
    const int across = sliceAxisOf(direction);
    const float way = std::hypot(_sight[0] * voxelSize[0], _sight[1] * voxelSize[1], _sight[2] * voxelSize[2]);
    const float slant = way / std::abs(_sight[across] * voxelSize[across]);
    constexpr float stepsPerDoubling = 8;
    return std::isfinite(slant)
               ? voxelSize[across] * std::exp2(std::round(std::log2(slant) * stepsPerDoubling) / stepsPerDoubling)
               : voxelSize[across];
}

short gnView::getDrawingDirection() const
{
    // By where the volume's x axis (rows) and y axis (columns) point.
    // clang-format off
    static constexpr short directions[6][6] = {
        {0, 0, 6, 6, 6, 6},
        {0, 0, 5, 5, 5, 5},
        {4, 3, 0, 0, 1, 2},
        {4, 3, 0, 0, 2, 1},
        {4, 3, 2, 1, 0, 0},
        {4, 3, 1, 2, 0, 0}};
    // clang-format on
    const int x = nearestEyeDirection(_modelView[0], -1);
    const int y = x < 0 ? -1 : nearestEyeDirection(_modelView[1], x / 2);
    if (y < 0) {
        return 0;
    }
    const short direction = directions[x][y];

    // The table takes the axes for right-handed and at right angles; mirrored and sheared volumes are neither.
    float toVolume[4][4];
    if (!gnMatrices::invert4dMatrix(_modelView, toVolume)) {
        return direction;
    }
    const short downwards = runsUpwards(direction) ? direction - 1 : direction;
    return toVolume[2][sliceAxisOf(direction)] > 0 ? downwards + 1 : downwards;
}
