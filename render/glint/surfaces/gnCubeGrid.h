#pragma once

#include "gnPoint.h"

#include <array>
#include <cstddef>

/// Gives the eight corner values of the cube at a position, or sets skip to have it left out. Corner c lies a step
/// along z from the position if c has bit 0, along y with bit 1, along x with bit 2; offsets[c] is that way in voxels.
using gnCubeCallback = void (*)(
    void* userData, int position[3], int steps[3], int strides[3], int offsets[8], float values[8],
    unsigned short& skip);

/// The cubes between the sampled voxels of a volume, which surfaces and contours are cut from.
class gnCubeGrid
{
public:
    using Triple = std::array<int, 3>;

    struct Cube
    {
        Triple position;
        float values[8];
    };

    /// Steps below 1 count as 1.
    gnCubeGrid(const Triple& extents, const Triple& steps, const Triple& strides) : _strides(strides)
    {
        for (int axis = 0; axis < 3; ++axis) {
            _steps[axis] = std::max(steps[axis], 1);
            _ends[axis] = std::max(extents[axis], 0) - _steps[axis];
            for (int corner = 0; corner < 8; ++corner) {
                _offsets[corner] +=
                    isFar(corner, axis) && _ends[axis] > 0 ? ptrdiff_t(_steps[axis]) * strides[axis] : 0;
            }
        }
    }

    bool hasCubeAt(const Triple& position) const
    {
        return std::equal(
            position.begin(), position.end(), _ends.begin(), [](int at, int end) { return at >= 0 && at < end; });
    }

    /// Calls visit(cube), x running fastest, with values from the callback.
    template <typename Visit> void forEachCube(gnCubeCallback callback, void* userData, Visit visit) const
    {
        Triple steps = _steps;
        Triple strides = _strides;
        int offsets[8];
        std::copy_n(_offsets, 8, offsets);
        forEachPosition([&](const Triple& position) {
            Cube cube{position, {}};
            unsigned short skip = 0;
            callback(userData, cube.position.data(), steps.data(), strides.data(), offsets, cube.values, skip);
            if (!skip) {
                visit(cube);
            }
        });
    }

    /// Calls visit(position, cornersAbove) for those cubes of an array that have corners on both sides of the level.
    template <typename Visit> void forEachCutCube(const float* voxels, float level, Visit visit) const
    {
        unsigned corners = 0;
        const auto faceAt = [&](const float* first) {
            return unsigned(first[0] > level) | unsigned(first[_offsets[1]] > level) << 1 |
                   unsigned(first[_offsets[2]] > level) << 2 | unsigned(first[_offsets[3]] > level) << 3;
        };
        forEachPosition([&](const Triple& position) {
            // A cube's left face is the right one of the cube before.
            const float* first = voxels + indexOf(position.data(), _strides.data());
            corners = (position[0] == 0 ? faceAt(first) : corners >> 4) | faceAt(first + _offsets[4]) << 4;
            if (corners != 0 && corners != 255) {
                visit(position, corners);
            }
        });
    }

    Cube cubeAt(const Triple& position, const float* voxels) const
    {
        voxels += indexOf(position.data(), _strides.data());
        Cube cube;
        cube.position = position;
        for (int corner = 0; corner < 8; ++corner) {
            cube.values[corner] = voxels[_offsets[corner]];
        }
        return cube;
    }

    static ptrdiff_t indexOf(const int position[3], const int strides[3])
    {
        return ptrdiff_t(position[0]) * strides[0] + ptrdiff_t(position[1]) * strides[1] +
               ptrdiff_t(position[2]) * strides[2];
    }

    /// Bit c is set when corner c lies above the level.
    static unsigned cornersAbove(const Cube& cube, float level)
    {
        unsigned corners = 0;
#pragma GCC unroll 8
        for (int corner = 0; corner < 8; ++corner) {
            corners |= unsigned(cube.values[corner] > level) << corner;
        }
        return corners;
    }

    /// Where the level is met on the edge between two corners; adjust(t) may move the share t of the way.
    /// The way always starts at the lower corner, so that all cubes around an edge find the very same point.
    template <typename Adjust>
    gnPoint3d crossing(const Cube& cube, int oneCorner, int otherCorner, float level, Adjust adjust) const
    {
        const auto [from, to] = std::minmax(oneCorner, otherCorner);
        const float share = (level - cube.values[from]) / (cube.values[to] - cube.values[from]);
        const float t = adjust(std::isnan(share) ? 0.5f : share);
        gnPoint3d point;
        for (int axis = 0; axis < 3; ++axis) {
            const float way = isFar(from, axis) ? 1 : isFar(to, axis) ? t : 0;
            point[axis] = float(cube.position[axis]) + way * float(_steps[axis]);
        }
        return point;
    }

private:
    static bool isFar(int corner, int axis) { return corner >> (2 - axis) & 1; }

    template <typename Visit> void forEachPosition(Visit visit) const
    {
        for (int z = 0; z < _ends[2]; z += _steps[2]) {
            for (int y = 0; y < _ends[1]; y += _steps[1]) {
                for (int x = 0; x < _ends[0]; x += _steps[0]) {
                    visit(Triple{x, y, z});
                }
            }
        }
    }

    Triple _steps;
    Triple _strides;
    /// The positions of cubes stay below these.
    Triple _ends;
    ptrdiff_t _offsets[8] = {};
};
