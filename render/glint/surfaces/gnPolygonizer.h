#pragma once

#include "gnCubeGrid.h"
#include "gnTMesh.h"

// Scene files store the values of these two enumerations.

/// The value that gives a vertex its colour. With BLACK, WHITE and INVENTOR there are no trace colours.
enum GN_POLYGONIZER_NEIGH_CODE : int {
    GN_POLYGONIZER_NEIGH_BLACK = 1,
    GN_POLYGONIZER_NEIGH_WHITE = 2,
    GN_POLYGONIZER_NEIGH_THRESH = 3, ///< the density
    GN_POLYGONIZER_NEIGH_MIN = 4,    ///< the least corner of its cube
    GN_POLYGONIZER_NEIGH_MAX = 5,    ///< the greatest
    GN_POLYGONIZER_NEIGH_INVENTOR = 6
};

/// How that value becomes a colour.
enum GN_POLYGONIZER_TRACE_CODE : int {
    GN_POLYGONIZER_TRACE_COLS_OFF = 1,   ///< not at all: the grey of the density, white at the volume's maximum
    GN_POLYGONIZER_TRACE_COLS_8_BIT = 2, ///< grey below 240, then the 16 trace colours
    GN_POLYGONIZER_TRACE_COLS_16_BIT = 3 ///< the same for a fiftieth of the value
};

/// Polygons, each as the numbers of the cube's edges that it crosses.
using gnIntLists = std::vector<std::vector<int>>;

/// Finds the surface between the voxels above a density and the others. Voxel i lies at the point i.
class GLINT_EXPORT gnPolygonizer
{
public:
    /// Entry i holds the polygons of a cube whose corners above the density are the bits of i.
    using CubeTable = std::array<gnIntLists, 256>;

    virtual ~gnPolygonizer() = default;

    /// The voxels stay the caller's.
    void setVolumeData(const float* voxels) { _voxels = voxels; }
    void setVolumeExt(int x, int y, int z) { _extents = {x, y, z}; }
    /// From one voxel to the next in the array; usually 1, the x extent, and the x extent times the y extent.
    void setStrides(int x, int y, int z) { _strides = {x, y, z}; }
    /// The size of the cubes in voxels.
    void setSteps(int x, int y, int z) { _steps = {x, y, z}; }
    void setDensity(float density) { _density = density; }
    /// Points within this share of an edge from a corner move into it, which saves slivers. 0 to 1.
    void setSnap(float snap) { _snap = snap > 0 ? std::min(snap, 1.0f) : 0; }

    /// A new mesh, the caller's; null without voxels or memory. Unless both a callback and its data are given, the
    /// volume data are read. Values that are not a number count as below the density.
    gnTMesh* perform(gnCubeCallback callback, void* userData) const;
    /// A callback that reads the volume data of the polygonizer which is its user data.
    static void _getVolumePixel(
        void* polygonizer, int position[3], int steps[3], int strides[3], int offsets[8], float values[8],
        unsigned short& skip);

    // Colouring a finished mesh

    /// Only the maximum has an effect.
    void setVolumeMinMax(float, float maximum) { _maximum = maximum; }
    void setSurfNeighCode(GN_POLYGONIZER_NEIGH_CODE code) { _neighbourCode = code; }
    void setSurfTraceCode(GN_POLYGONIZER_TRACE_CODE code) { _traceCode = code; }
    /// 16 times alpha, blue, green, red; they stay the caller's. Null means the default trace colours.
    void setTraceColorTable(const float* table) { _traceColors = table; }
    /// The colour word of a vertex from the cube of these steps at this position.
    uint32_t _getVoxelFunction(gnTMesh* mesh, const float position[3], const int steps[3]) const;
    /// The same for gnTMesh::applyNewColors.
    static uint32_t _getVoxelFunctionCB(gnTMesh* mesh, void* polygonizer, float position[3], int steps[3]);

    /// Null without memory.
    static CubeTable* createCubeTable();
    static void removeCubeTable(CubeTable* table) { delete table; }

private:
    bool addCubes(
        gnTMesh& mesh, const gnCubeGrid& grid, const CubeTable& table, gnCubeCallback callback, void* userData) const;
    bool addVolume(gnTMesh& mesh, const gnCubeGrid& grid, const CubeTable& table) const;
    gnPoint3d pointBetween(const gnCubeGrid& grid, const gnCubeGrid::Cube& cube, const int corners[2]) const;
    float lerp(float share) const { return share <= _snap ? 0 : share + _snap > 1 ? 1 : share; }
    float colorValue(const float position[3], const int steps[3]) const;
    uint32_t greyOrTraceColor(int level) const;

    const float* _voxels = nullptr;
    gnCubeGrid::Triple _extents{};
    gnCubeGrid::Triple _steps{};
    gnCubeGrid::Triple _strides{};
    float _density = 1;
    float _snap = 0.1f;
    float _maximum = 1;
    GN_POLYGONIZER_NEIGH_CODE _neighbourCode = GN_POLYGONIZER_NEIGH_THRESH;
    GN_POLYGONIZER_TRACE_CODE _traceCode = GN_POLYGONIZER_TRACE_COLS_OFF;
    const float* _traceColors = nullptr;
};
