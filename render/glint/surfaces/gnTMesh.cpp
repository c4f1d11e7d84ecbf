#include "gnTMesh.h"

#include "gnFailure.h"
#include "gnOutputs.h"

#include <sys/mman.h>

#include <cstring>
#include <memory>
#include <utility>

namespace {

uint64_t hashOfPosition(const gnPoint3d& point)
{
    uint64_t hash = 0;
    for (int axis = 0; axis < 3; ++axis) {
        const float coordinate = point[axis] + 0.0f; // -0 equals 0
        uint32_t bits;
        std::memcpy(&bits, &coordinate, sizeof bits);
        hash = (hash ^ bits) * 0x9e3779b97f4a7c15;
        hash ^= hash >> 32;
    }
    return hash;
}

/// Touching the fresh memory of a large mesh in small pages takes longer than finding its triangles.
template <typename Item> void reserveInLargePages(std::vector<Item>& items, size_t count)
{
    constexpr uintptr_t largePage = 2 << 20;
    items.reserve(count);
    const uintptr_t start = (reinterpret_cast<uintptr_t>(items.data()) + largePage - 1) / largePage * largePage;
    const uintptr_t end = reinterpret_cast<uintptr_t>(items.data() + items.capacity()) / largePage * largePage;
    if (start < end) {
        madvise(reinterpret_cast<void*>(start), end - start, MADV_HUGEPAGE);
    }
}

std::unique_ptr<unsigned[]> arrayCopyOf(const unsigned* values, size_t count)
{
    auto array = std::make_unique<unsigned[]>(count);
    std::copy_n(values, count, array.get());
    return array;
}

/// The vertices that scaleDown makes into one, each as often as it has triangles.
struct VertexCluster
{
    gnVector3d positionSum;
    gnVector3d normalSum;
    int count = 0;

    gnPoint3d position(const gnPoint3d& cellCenter, const gnPoint3d& cellSize) const
    {
        gnPoint3d mean;
        for (int axis = 0; axis < 3; ++axis) {
            const float half = cellSize[axis] / 2;
            mean[axis] = std::clamp(positionSum[axis] / count, cellCenter[axis] - half, cellCenter[axis] + half);
        }
        return mean;
    }
};

gnPoint3d centerOfCell(gnPoint3d point, const gnPoint3d& cellSize)
{
    for (int axis = 0; axis < 3; ++axis) {
        if (const float rounded = std::round(point[axis] / cellSize[axis]) * cellSize[axis]; std::isfinite(rounded)) {
            point[axis] = rounded;
        }
    }
    return point;
}

} // namespace

// Building

gnTMeshVertex& gnTMesh::getVertex(unsigned index)
{
    _index = {};
    return _vertices[index];
}

gnTriVertex gnTMesh::getTriVertex(unsigned index) const
{
    const gnTMeshTriangle& triangle = _triangles[index];
    return {_vertices[triangle.v1()].pnt(), _vertices[triangle.v2()].pnt(), _vertices[triangle.v3()].pnt()};
}

void gnTMesh::prepareIndex(size_t vertices) const
{
    if (_index.size() > 2 * vertices) {
        return;
    }
    size_t size = 64;
    while (size <= 2 * vertices) {
        size *= 2;
    }
    reserveInLargePages(_index, size);
    _index.assign(size, noVertex);
    for (unsigned vertex = 0; vertex < numVertices(); ++vertex) {
        indexSlotOf(_vertices[vertex].pnt()) = vertex;
    }
}

unsigned& gnTMesh::indexSlotOf(const gnPoint3d& point) const
{
    for (uint64_t slot = hashOfPosition(point);; ++slot) {
        unsigned& vertex = _index[slot & (_index.size() - 1)];
        if (vertex == noVertex || _vertices[vertex] == point) {
            return vertex;
        }
    }
}

short gnTMesh::reserve(size_t vertices, size_t triangles)
{
    return gnOrNothing([&]() -> short {
        reserveInLargePages(_vertices, vertices);
        reserveInLargePages(_triangles, triangles);
        prepareIndex(std::max(vertices, _vertices.size()));
        return 1;
    });
}

unsigned gnTMesh::addVertex(const gnPoint3d& origin, const gnPoint3d& point, uint32_t color, short* ok)
{
    const bool isAdded = gnOrNothing([&] {
        prepareIndex(_vertices.size() + 1);
        _vertices.emplace_back(origin, point, color);
        indexSlotOf(_vertices.back().pnt()) = numVertices() - 1;
        return true;
    });
    gnStore(ok, isAdded);
    return isAdded ? numVertices() - 1 : noVertex;
}

unsigned gnTMesh::findVertex(const gnPoint3d& point) const
{
    prepareIndex(_vertices.size());
    return indexSlotOf(point);
}

unsigned gnTMesh::findOrAddVertex(const gnPoint3d& origin, const gnPoint3d& point, uint32_t color)
{
    prepareIndex(_vertices.size() + 1);
    unsigned& vertex = indexSlotOf(point);
    if (vertex == noVertex) {
        _vertices.emplace_back(origin, point, color);
        vertex = numVertices() - 1;
    }
    return vertex;
}

short gnTMesh::addTriangle(
    const gnPoint3d& origin, const gnPoint3d& p1, const gnPoint3d& p2, const gnPoint3d& p3, uint32_t c1, uint32_t c2,
    uint32_t c3)
{
    const float doubleAreaSquared = gnVector3d(p1, p2).cross(gnVector3d(p1, p3)).length2();
    // Copies: the points may be those of vertices, which move when the list grows.
    return gnOrNothing([&, origin, p1, p2, p3]() -> short {
        if (doubleAreaSquared >= 4e-38f) {
            return linkTriangle(
                {findOrAddVertex(origin, p1, c1), findOrAddVertex(origin, p2, c2), findOrAddVertex(origin, p3, c3)});
        }
        if (!(p1 == p2 || p2 == p3 || p3 == p1)) {
            _flatTriangles.push_back({p1, p2, p3});
        }
        return 1;
    });
}

bool gnTMesh::linkTriangle(const std::array<unsigned, 3>& corners)
{
    _triangles.emplace_back(corners, _vertices);
    return std::all_of(corners.begin(), corners.end(), [this](unsigned corner) {
        return _vertices[corner].addTriangle(numTriangles() - 1);
    });
}

bool gnTMesh::addFlatTriangles()
{
    for (const auto& [p1, p2, p3] : std::exchange(_flatTriangles, {})) {
        const std::array corners{findVertex(p1), findVertex(p2), findVertex(p3)};
        // Where a corner is missing, the surface has shrunk to a line and leaves no gap.
        if (!std::count(corners.begin(), corners.end(), noVertex) && !linkTriangle(corners)) {
            return false;
        }
    }
    return true;
}

// Changing

gnTMesh::Neighbours gnTMesh::findNeighbours() const
{
    Neighbours found;
    found.starts.reserve(_vertices.size() + 1);
    found.list.reserve(3 * _triangles.size());
    for (unsigned vertex = 0; vertex < numVertices(); ++vertex) {
        const size_t start = found.starts.emplace_back(unsigned(found.list.size()));
        std::for_each_n(_vertices[vertex].triangleIndices(), _vertices[vertex]._triangleCount, [&](unsigned triangle) {
            for (unsigned corner : _triangles[triangle].corners()) {
                if (corner != vertex && !std::count(found.list.begin() + start, found.list.end(), corner)) {
                    found.list.push_back(corner);
                }
            }
        });
    }
    found.starts.push_back(unsigned(found.list.size()));
    return found;
}

bool gnTMesh::getNeighbours(unsigned** counts, unsigned** starts, unsigned** neighbours) const
{
    *counts = *starts = *neighbours = nullptr;
    return gnOrNothing([&] {
        const Neighbours found = findNeighbours();
        auto list = arrayCopyOf(found.list.data(), found.list.size());
        auto firsts = arrayCopyOf(found.starts.data(), numVertices());
        *counts = new unsigned[numVertices()];
        std::transform(found.starts.begin() + 1, found.starts.end(), found.starts.begin(), *counts, std::minus<>());
        *starts = firsts.release();
        *neighbours = list.release();
        return true;
    });
}

std::vector<gnVector3d> gnTMesh::smoothingStep(const Neighbours& neighbours, float weight, GN_SMOOTH_MODES mode) const
{
    std::vector<gnVector3d> displacements(_vertices.size());
    for (unsigned vertex = 0; vertex < numVertices(); ++vertex) {
        const auto first = neighbours.list.begin() + neighbours.starts[vertex];
        const unsigned count = neighbours.starts[vertex + 1] - neighbours.starts[vertex];
        if (count == 0) {
            continue;
        }
        gnVector3d mean;
        std::for_each_n(first, count, [&](unsigned neighbour) { mean += _vertices[neighbour].pnt(); });
        gnVector3d excess(_vertices[vertex].pnt());
        (excess -= (mean /= float(count))) *= weight;
        displacements[vertex] -= excess;
        if (mode == GN_SMOOTH_CORRECTED) {
            displacements[vertex] += excess /= float(count);
            std::for_each_n(first, count, [&](unsigned neighbour) { displacements[neighbour] += excess; });
        }
    }
    return displacements;
}

short gnTMesh::smooth(float weight, unsigned iterations, GN_SMOOTH_MODES mode)
{
    if (iterations == 0 || _triangles.empty() || !(weight > 0)) {
        return 1;
    }
    const short isDone = gnOrNothing([&]() -> short {
        if (!addFlatTriangles()) {
            return 0;
        }
        _index = {};
        const Neighbours neighbours = findNeighbours();
        std::vector<gnPoint3d> former(mode == GN_SMOOTH_SHARPEN ? _vertices.size() : 0);
        std::transform(_vertices.begin(), _vertices.begin() + former.size(), former.begin(), [](const auto& vertex) {
            return vertex.pnt();
        });
        for (unsigned i = 0; i < iterations; ++i) {
            const std::vector<gnVector3d> displacements = smoothingStep(neighbours, std::min(weight, 1.0f), mode);
            for (unsigned vertex = 0; vertex < numVertices(); ++vertex) {
                _vertices[vertex].moveBy(displacements[vertex]);
            }
        }
        for (size_t vertex = 0; vertex < former.size(); ++vertex) {
            _vertices[vertex].moveBy(gnVector3d(_vertices[vertex].pnt(), former[vertex]) *= 2);
        }
        return 1;
    });
    for (gnTMeshTriangle& triangle : _triangles) {
        triangle.recalcNormalAndArea(_vertices);
    }
    return isDone;
}

gnTMesh* gnTMesh::scaleDown(float fx, float fy, float fz, int keepPositions) const
{
    const gnPoint3d cellSize(std::abs(fx), std::abs(fy), std::abs(fz));
    return gnOrNothing([&]() -> gnTMesh* {
        // One vertex at the centre of each cluster's cell, with the origin and colour of its first member.
        gnTMesh cells;
        std::vector<VertexCluster> clusters;
        std::vector<unsigned> clusterOfVertex(_vertices.size(), noVertex);
        for (const gnTMeshTriangle& triangle : _triangles) {
            for (unsigned corner : triangle.corners()) {
                const gnTMeshVertex& vertex = _vertices[corner];
                const gnPoint3d key = keepPositions ? vertex.pnt() : centerOfCell(vertex.pnt(), cellSize);
                clusterOfVertex[corner] = cells.findOrAddVertex(vertex.origPnt(), key, vertex.getColor());
                clusters.resize(cells.numVertices());
                VertexCluster& cluster = clusters[clusterOfVertex[corner]];
                cluster.positionSum += vertex.pnt();
                cluster.normalSum += vertex.vec(_triangles);
                ++cluster.count;
            }
        }
        const auto positionOf = [&](unsigned cluster) {
            return clusters[cluster].position(cells._vertices[cluster].pnt(), cellSize);
        };

        auto result = std::make_unique<gnTMesh>();
        for (const gnTMeshTriangle& triangle : _triangles) {
            if (!result->addTriangle(
                    {}, positionOf(clusterOfVertex[triangle.v1()]), positionOf(clusterOfVertex[triangle.v2()]),
                    positionOf(clusterOfVertex[triangle.v3()]), 0, 0, 0)) {
                return nullptr;
            }
        }
        for (unsigned cluster = 0; cluster < clusters.size(); ++cluster) {
            if (const unsigned index = result->findVertex(positionOf(cluster)); index != noVertex) {
                gnVector3d& normal = clusters[cluster].normalSum;
                result->_vertices[index].origPnt(cells._vertices[cluster].origPnt());
                result->_vertices[index].setColor(cells._vertices[cluster].getColor());
                result->_vertices[index].vec(normal.length() > 1e-9f ? normal.norm() : normal);
            }
        }
        return result.release();
    });
}

void gnTMesh::applyNewColors(ColorCallback callback, void* userData, int values[3])
{
    for (gnTMeshVertex& vertex : _vertices) {
        float origin[3];
        vertex.origPnt().getVec(origin);
        vertex.setColor(callback(this, userData, origin, values));
    }
}
