#pragma once

#include "gnPoint.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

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

    size_t numCubes(int axis) const { return size_t(std::max((_ends[axis] + _steps[axis] - 1) / _steps[axis], 0)); }
    float heightOf(size_t layer) const { return float(int(layer) * _steps[2]); }
    /// How many cubes come before it along each axis.
    Triple numberOf(const Triple& position) const
    {
        return {position[0] / _steps[0], position[1] / _steps[1], position[2] / _steps[2]};
    }
    gnPoint3d cornerOf(const Triple& position, int corner) const
    {
        gnPoint3d point;
        for (int axis = 0; axis < 3; ++axis) {
            point[axis] = float(position[axis]) + (isFar(corner, axis) ? float(_steps[axis]) : 0);
        }
        return point;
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

    /// Calls visit(position, cornersAbove) for those cubes of an array that have corners on both sides of the level, in
    /// some of the layers along z.
    template <typename Visit>
    void forEachCutCube(const float* voxels, float level, size_t firstLayer, size_t endLayer, Visit visit) const
    {
        // For each x, which corners of the face between a row and the next are above.
        std::vector<uint8_t> faces(numCubes(0) + 1);
        for (size_t layer = firstLayer; layer < endLayer; ++layer) {
            Triple position{0, 0, int(layer) * _steps[2]};
            const auto addNextRow = [&] {
                const float* const row = voxels + indexOf(position.data(), _strides.data());
                addEndsAbove(row, row + _offsets[1], level, faces);
            };
            addNextRow();
            while (position[1] < _ends[1]) {
                const int y = position[1];
                position[1] += _steps[1];
                addNextRow();
                for (size_t cube = 0; cube + 1 < faces.size(); ++cube) {
                    const unsigned corners = unsigned(faces[cube] | faces[cube + 1] << 4);
                    if (corners != 0 && corners != 255) {
                        visit(Triple{int(cube) * _steps[0], y, position[2]}, corners);
                    }
                }
            }
        }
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

    void addEndsAbove(const float* ends, const float* farEnds, float level, std::vector<uint8_t>& faces) const
    {
        const auto find = [&, count = ptrdiff_t(faces.size()), found = faces.data()](auto step) {
            for (ptrdiff_t i = 0; i < count; ++i) {
                found[i] =
                    uint8_t(found[i] >> 2 | int(ends[i * step] > level) << 2 | int(farEnds[i * step] > level) << 3);
            }
        };
        // Only for neighbours the compiler finds vector instructions.
        const ptrdiff_t step = ptrdiff_t(_steps[0]) * _strides[0];
        step == 1 ? find(std::integral_constant<ptrdiff_t, 1>()) : find(step);
    }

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
