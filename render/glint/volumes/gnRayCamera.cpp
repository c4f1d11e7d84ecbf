#include "gnRayCamera.h"

#include "gnMatrices.h"

#include <GL/glew.h>

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

using Vector = gnRayCamera::Vector;

Vector cross(const Vector& a, const Vector& b)
{
    return {{a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0], 0}};
}

Vector columnOf(const float matrix[4][4], int column)
{
    return {{matrix[0][column], matrix[1][column], matrix[2][column], matrix[3][column]}};
}

Vector cornerOf(const gnBBox& box, int corner)
{
    const auto along = [&](int axis) { return double(corner >> axis & 1 ? box.getMax(axis) : box.getMin(axis)); };
    return {{along(0), along(1), along(2), 1}};
}

int longestSideOf(const gnBBox& box)
{
    return std::max({box.extX(), box.extY(), box.extZ()});
}

} // namespace

Vector gnRayCamera::Vector::operator+(const Vector& other) const
{
    return {{values[0] + other[0], values[1] + other[1], values[2] + other[2], values[3] + other[3]}};
}

Vector gnRayCamera::Vector::operator*(double factor) const
{
    return {{values[0] * factor, values[1] * factor, values[2] * factor, values[3] * factor}};
}

std::optional<gnRayCamera> gnRayCamera::find(const gnBBox& box, unsigned step, const int viewport[2])
{
    gnRayCamera camera;
    float projection[4][4] = {};
    glGetFloatv(GL_MODELVIEW_MATRIX, camera._modelView[0]);
    glGetFloatv(GL_PROJECTION_MATRIX, projection[0]);
    gnMatrices::matrixMult4d(camera._modelView, projection, camera._toClip);
    camera._perspective = std::abs(projection[3][3]) < 1e-9f;
    camera._clipDepth = columnOf(camera._toClip, 2);
    camera._clipW = columnOf(camera._toClip, 3);
    camera._distance = columnOf(camera._modelView, 2) * -1;
    if (!camera.findArea(box, viewport)) {
        return std::nullopt;
    }
    camera.placeCells(box, step, viewport);
    if (!camera.placeSamples(box)) {
        return std::nullopt;
    }
    camera.findLimits(box);
    return camera;
}

double gnRayCamera::apply(const Measure& measure, const Vector& point)
{
    return std::inner_product(measure.values.begin(), measure.values.end(), point.values.begin(), 0.0);
}

bool gnRayCamera::findArea(const gnBBox& box, const int viewport[2])
{
    double low[2] = {HUGE_VAL, HUGE_VAL};
    double high[2] = {-HUGE_VAL, -HUGE_VAL};
    int cornersBeforeNearPlane = 0;
    for (int corner = 0; corner < 8; ++corner) {
        const Vector point = cornerOf(box, corner);
        const double w = apply(_clipW, point);
        cornersBeforeNearPlane += apply(_clipDepth, point) < -w;
        for (int i = 0; i < 2; ++i) {
            const double pixel = (apply(columnOf(_toClip, i), point) / w + 1) * viewport[i] / 2;
            low[i] = std::min(low[i], pixel);
            high[i] = std::max(high[i], pixel);
        }
    }
    if (cornersBeforeNearPlane == 8) {
        return false;
    }
    if (_perspective && cornersBeforeNearPlane > 0) {
        // Corners so near, or behind the eye, don't tell what is covered.
        std::fill_n(low, 2, 0);
        std::copy_n(viewport, 2, high);
    }
    const double width = high[0] - low[0];
    const double height = high[1] - low[1];
    if (!(width >= 1 && height >= 1 && std::isfinite(width + height))) {
        std::fputs("gnFSVR::getProjectionAndArea:: Warning:No valid area!\n", stderr);
        return false;
    }
    for (int i = 0; i < 2; ++i) {
        const double start = std::max(std::floor(low[i]), 0.0);
        const double end = std::min(std::ceil(high[i]), double(viewport[i]));
        if (start >= end) {
            return false;
        }
        _areaStart[i] = int(start);
        _areaSize[i] = int(end - start);
    }
    return true;
}

void gnRayCamera::placeCells(const gnBBox& box, unsigned step, const int viewport[2])
{
    const double voxels = double(longestSideOf(box)) / step;
    _cellsPerPixel = std::clamp(voxels / std::max(_areaSize[0], _areaSize[1]), 1e-3, 1.0);
    for (int i = 0; i < 2; ++i) {
        _cells[i] = int(std::ceil(_areaSize[i] * _cellsPerPixel)) + 1;
        const Measure pixel = (columnOf(_toClip, i) + _clipW) * (viewport[i] / 2.0);
        _cellAxes[i] = (pixel - _clipW * double(_areaStart[i])) * _cellsPerPixel;
    }
}

bool gnRayCamera::placeSamples(const gnBBox& box)
{
    double longest = 0;
    for (int corner = 0; corner < 4; ++corner) {
        const Line line = findLine(corner & 1 ? _cells[0] : 0, corner & 2 ? _cells[1] : 0);
        for (int axis = 0; axis < 3; ++axis) {
            longest = std::max(longest, std::abs(line.direction[axis]));
        }
    }
    double nearest = HUGE_VAL;
    double farthest = -HUGE_VAL;
    for (int corner = 0; corner < 8; ++corner) {
        nearest = std::min(nearest, apply(_distance, cornerOf(box, corner)));
        farthest = std::max(farthest, apply(_distance, cornerOf(box, corner)));
    }
    // Only a matrix that flattens the volume asks for more.
    const double mostSamples = 16.0 * longestSideOf(box);
    _spacing = std::max(1 / longest, (farthest - nearest) / mostSamples);
    _firstDistance = nearest + _spacing / 2;
    const double samples = std::ceil((farthest - nearest) / _spacing - 0.5);
    _samples = int(std::clamp(samples, 1.0, mostSamples + 1));
    return std::isfinite(_firstDistance) && std::isfinite(samples);
}

void gnRayCamera::findLimits(const gnBBox& box)
{
    _limits = {_clipW + _clipDepth, _clipW - _clipDepth};
    for (int axis = 0; axis < 3; ++axis) {
        Measure above;
        above[axis] = 1;
        above[3] = -box.getMin(axis);
        Measure below;
        below[axis] = -1;
        below[3] = box.getMax(axis);
        _limits.insert(_limits.end(), {above, below});
    }
    GLint planes = 0;
    glGetIntegerv(GL_MAX_CLIP_PLANES, &planes);
    for (GLint plane = 0; plane < planes; ++plane) {
        if (glIsEnabled(GL_CLIP_PLANE0 + plane)) {
            double inEyeSpace[4];
            glGetClipPlane(GL_CLIP_PLANE0 + plane, inEyeSpace);
            Measure limit;
            for (int i = 0; i < 4; ++i) {
                limit = limit + columnOf(_modelView, i) * inEyeSpace[i];
            }
            _limits.push_back(limit);
        }
    }
}

gnRayCamera::Line gnRayCamera::findLine(double cellX, double cellY) const
{
    // Where the planes of the cell's column, its row and a distance meet.
    const Measure column = _cellAxes[0] - _clipW * cellX;
    const Measure row = _cellAxes[1] - _clipW * cellY;
    const Vector direction = cross(column, row);
    const double scale = 1 / apply(_distance, direction);
    const Vector start =
        cross(row, _distance) * -column[3] + cross(_distance, column) * -row[3] - direction * _distance[3];
    return {start * scale + Vector{{0, 0, 0, 1}}, direction * scale};
}

gnRayCamera::Ray gnRayCamera::getRay(int cellX, int cellY) const
{
    const Line line = findLine(cellX + 0.5, cellY + 0.5);
    Ray ray{line.start + line.direction * _firstDistance, line.direction * _spacing, 0, double(_samples)};
    for (const Measure& limit : _limits) {
        const double value = apply(limit, ray.first);
        const double slope = apply(limit, ray.step);
        if (slope > 0) {
            ray.begin = std::max(ray.begin, std::ceil(-value / slope));
        } else if (slope < 0) {
            ray.end = std::min(ray.end, std::floor(-value / slope) + 1);
        } else if (!(value >= 0)) {
            return {};
        }
    }
    return ray.begin < ray.end ? ray : Ray();
}

float gnRayCamera::getDepth(const Vector& point) const
{
    return float((apply(_clipDepth, point) / apply(_clipW, point) + 1) / 2);
}

double gnRayCamera::getSampleDistance(const float voxelSize[3]) const
{
    const Vector step = findLine(_cells[0] / 2.0, _cells[1] / 2.0).direction * _spacing;
    return std::hypot(step[0] * voxelSize[0], step[1] * voxelSize[1], step[2] * voxelSize[2]);
}
