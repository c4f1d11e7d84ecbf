#include "gnPolygonizer.h"

#include "gnColor4f.h"
#include "gnFailure.h"
#include "gnLookUpCore.h"
#include "gnMeshPiece.h"
#include "kxWorkers.h"

#include <memory>

namespace {

namespace cubeParts {

/// Left, right (x), bottom, top (y), near, far (z).
enum Face { L, R, B, T, N, F };
enum Edge { LB, LT, LN, LF, RB, RT, RN, RF, BN, BF, TN, TF };

constexpr struct
{
    int corners[2];
    Face left, right;
    /// The next edge clockwise on either face.
    Edge nextOnLeft, nextOnRight;
} edges[12] = {
    {{0, 1}, B, L, BN, LF}, // LB
    {{2, 3}, L, T, LN, TF}, // LT
    {{0, 2}, L, N, LB, TN}, // LN
    {{1, 3}, F, L, BF, LT}, // LF
    {{4, 5}, R, B, RN, BF}, // RB
    {{6, 7}, T, R, TN, RF}, // RT
    {{4, 6}, N, R, BN, RT}, // RN
    {{5, 7}, R, F, RB, TF}, // RF
    {{0, 4}, N, B, LN, RB}, // BN
    {{1, 5}, B, F, LB, RF}, // BF
    {{2, 6}, T, N, LT, RN}, // TN
    {{3, 7}, F, T, LF, RT}, // TF
};

/// Walks from crossed edge to crossed edge around the faces. Neighbouring cubes walk their common face alike, so the
/// surface has no holes where the corners leave a choice.
gnIntLists polygonsOf(unsigned cornersInside)
{
    const auto isInside = [&](int edge, int end) { return bool(cornersInside >> edges[edge].corners[end] & 1); };
    const auto isCrossed = [&](int edge) { return isInside(edge, 0) != isInside(edge, 1); };
    gnIntLists polygons;
    bool isVisited[12] = {};
    for (int start = 0; start < 12; ++start) {
        if (isVisited[start] || !isCrossed(start)) {
            continue;
        }
        std::vector<int> polygon;
        Face face = isInside(start, 0) ? edges[start].right : edges[start].left;
        int edge = start;
        do {
            edge = face == edges[edge].left ? edges[edge].nextOnLeft : edges[edge].nextOnRight;
            isVisited[edge] = true;
            if (isCrossed(edge)) {
                polygon.insert(polygon.begin(), edge);
                face = face == edges[edge].left ? edges[edge].right : edges[edge].left;
            }
        } while (edge != start);
        polygons.insert(polygons.begin(), polygon);
    }
    return polygons;
}

} // namespace cubeParts

/// Calls add(a, b, c) with what cornerOn(ends) gives for the edges between two of a cube's corners.
template <typename CornerOn, typename Add> void forEachTriangle(const gnIntLists& polygons, CornerOn cornerOn, Add add)
{
    for (const std::vector<int>& polygon : polygons) {
        const auto cornerAt = [&](size_t i) { return cornerOn(cubeParts::edges[polygon[i]].corners); };
        const auto first = cornerAt(0);
        auto previous = cornerAt(1);
        for (size_t i = 2; i < polygon.size(); ++i) {
            const auto corner = cornerAt(i);
            add(first, corner, previous);
            previous = corner;
        }
    }
}

/// 0 for what is not a number.
int wholeNumberUpTo(float value, int most)
{
    return value > 0 ? int(std::min(value, float(most))) : 0;
}

uint32_t meshGrey(int level)
{
    return uint32_t(level) * 0x01010100 | 0xff;
}

} // namespace

gnPolygonizer::CubeTable* gnPolygonizer::createCubeTable()
{
    return gnOrNothing([] {
        auto table = std::make_unique<CubeTable>();
        for (unsigned corners = 0; corners < table->size(); ++corners) {
            (*table)[corners] = cubeParts::polygonsOf(corners);
        }
        return table.release();
    });
}

gnTMesh* gnPolygonizer::perform(gnCubeCallback callback, void* userData) const
{
    const bool usesCallback = callback && userData;
    const std::unique_ptr<CubeTable> table(createCubeTable());
    std::unique_ptr<gnTMesh> mesh(new (std::nothrow) gnTMesh);
    if (!table || !mesh || !(usesCallback || _voxels)) {
        return nullptr;
    }
    const gnCubeGrid grid(_extents, _steps, _strides);
    const bool ok = usesCallback ? addCubes(*mesh, grid, *table, callback, userData) : addVolume(*mesh, grid, *table);
    return ok ? mesh.release() : nullptr;
}

bool gnPolygonizer::addCubes(
    gnTMesh& mesh, const gnCubeGrid& grid, const CubeTable& table, gnCubeCallback callback, void* userData) const
{
    constexpr uint32_t white = 0xffffffff;
    bool ok = true;
    grid.forEachCube(callback, userData, [&](const gnCubeGrid::Cube& cube) {
        const gnPoint3d origin = grid.cornerOf(cube.position, 0);
        forEachTriangle(
            table[gnCubeGrid::cornersAbove(cube, _density)],
            [&](const int ends[2]) { return pointBetween(grid, cube, ends); },
            [&](const gnPoint3d& a, const gnPoint3d& b, const gnPoint3d& c) {
                ok = ok && mesh.addTriangle(origin, a, b, c, white, white, white);
            });
    });
    return ok;
}

bool gnPolygonizer::addVolume(gnTMesh& mesh, const gnCubeGrid& grid, const CubeTable& table) const
{
    return gnOrNothing([&] {
        // More pieces than threads, as some have more triangles than others; but waking a thread takes as long as some
        // ten thousand cubes.
        const size_t threads = size_t(kx::Workers::numCores()), layers = grid.numCubes(2);
        const size_t cubes = grid.numCubes(0) * grid.numCubes(1) * layers;
        std::vector<gnMeshPiece> pieces(std::min({cubes, layers, 4 * threads, cubes / 50000 + 1}));
        std::vector<std::unique_ptr<gnMeshPieceMaker>> makers(threads);
        kx::Workers::get().run(int(threads), pieces.size(), [&](size_t i, int thread) {
            std::unique_ptr<gnMeshPieceMaker>& maker = makers[size_t(thread)];
            if (!maker) {
                maker = std::make_unique<gnMeshPieceMaker>(grid, std::min<size_t>(cubes / threads / 8, 500000));
            }
            maker->startPiece();
            const size_t firstLayer = layers * i / pieces.size(), endLayer = layers * (i + 1) / pieces.size();
            const auto addCube = [&](const gnCubeGrid::Triple& position, unsigned corners) {
                const gnCubeGrid::Cube cube = grid.cubeAt(position, _voxels);
                maker->startCube(position);
                forEachTriangle(
                    table[corners],
                    [&](const int ends[2]) {
                        return maker->cornerOn(ends[0], ends[1], [&] { return pointBetween(grid, cube, ends); });
                    },
                    [&](const auto& a, const auto& b, const auto& c) { maker->addTriangle(a, b, c); });
            };
            grid.forEachCutCube(_voxels, _density, firstLayer, endLayer, addCube);
            pieces[i] = maker->finishPiece(grid.heightOf(firstLayer));
        });
        mesh.join(pieces);
        return true;
    });
}

gnPoint3d gnPolygonizer::pointBetween(const gnCubeGrid& grid, const gnCubeGrid::Cube& cube, const int corners[2]) const
{
    return grid.crossing(cube, corners[0], corners[1], _density, [this](float share) { return lerp(share); });
}

void gnPolygonizer::_getVolumePixel(
    void* polygonizer, int position[3], int[3], int strides[3], int offsets[8], float values[8], unsigned short&)
{
    const float* voxels = static_cast<gnPolygonizer*>(polygonizer)->_voxels + gnCubeGrid::indexOf(position, strides);
    std::transform(offsets, offsets + 8, values, [voxels](int offset) { return voxels[offset]; });
}

// Colouring

uint32_t gnPolygonizer::_getVoxelFunctionCB(gnTMesh* mesh, void* polygonizer, float position[3], int steps[3])
{
    return static_cast<gnPolygonizer*>(polygonizer)->_getVoxelFunction(mesh, position, steps);
}

uint32_t gnPolygonizer::_getVoxelFunction(gnTMesh*, const float position[3], const int steps[3]) const
{
    const bool hasTraces = _neighbourCode != GN_POLYGONIZER_NEIGH_BLACK &&
                           _neighbourCode != GN_POLYGONIZER_NEIGH_WHITE &&
                           _neighbourCode != GN_POLYGONIZER_NEIGH_INVENTOR;
    if (hasTraces && _traceCode == GN_POLYGONIZER_TRACE_COLS_8_BIT) {
        return greyOrTraceColor(wholeNumberUpTo(colorValue(position, steps), 255));
    }
    if (hasTraces && _traceCode == GN_POLYGONIZER_TRACE_COLS_16_BIT) {
        const int level = wholeNumberUpTo(colorValue(position, steps), 12800) / 50;
        return greyOrTraceColor(level > 255 ? 240 : level);
    }
    return meshGrey(wholeNumberUpTo(_density / _maximum * 255.99f, 255));
}

float gnPolygonizer::colorValue(const float position[3], const int steps[3]) const
{
    if (_neighbourCode != GN_POLYGONIZER_NEIGH_MIN && _neighbourCode != GN_POLYGONIZER_NEIGH_MAX) {
        return _density;
    }
    const gnCubeGrid grid(_extents, {steps[0], steps[1], steps[2]}, _strides);
    gnCubeGrid::Triple corner;
    for (int axis = 0; axis < 3; ++axis) {
        corner[axis] = position[axis] > -1 ? wholeNumberUpTo(position[axis], _extents[axis]) : -1;
    }
    if (!_voxels || !grid.hasCubeAt(corner)) {
        return 0;
    }
    const gnCubeGrid::Cube cube = grid.cubeAt(corner, _voxels);
    return _neighbourCode == GN_POLYGONIZER_NEIGH_MIN ? *std::min_element(cube.values, cube.values + 8)
                                                      : *std::max_element(cube.values, cube.values + 8);
}

uint32_t gnPolygonizer::greyOrTraceColor(int level) const
{
    if (level < 240) {
        return meshGrey(level);
    }
    const int trace = level - 240;
    return _traceColors ? gnColor4f(_traceColors + 4 * trace).getPacked()
                        : gnReverseChannels(trace_rgba_index_table[trace]);
}
