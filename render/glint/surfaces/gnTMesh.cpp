#include "gnTMesh.h"

#include "gnFailure.h"
#include "gnForEachPart.h"
#include "gnOutputs.h"

#include <cstring>
#include <memory>
#include <numeric>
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
    // Copies: the points may be those of vertices, which move when the list grows.
    return gnOrNothing([&, origin, p1, p2, p3]() -> short {
        if (hasArea(p1, p2, p3)) {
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
    if (_flatTriangles.empty()) {
        return true;
    }
    // Their corners are few, and found among all vertices sooner than these are indexed.
    gnTMesh points;
    for (const gnTriVertex& triangle : _flatTriangles) {
        for (const gnPoint3d& point : triangle) {
            points.findOrAddVertex({}, point, 0);
        }
    }
    std::vector<unsigned> vertices(points.numVertices(), noVertex);
    for (unsigned vertex = 0; vertex < numVertices(); ++vertex) {
        if (const unsigned point = points.findVertex(_vertices[vertex].pnt()); point != noVertex) {
            vertices[point] = vertex;
        }
    }
    const auto vertexAt = [&](const gnPoint3d& point) { return vertices[points.findVertex(point)]; };
    for (const auto& [p1, p2, p3] : std::exchange(_flatTriangles, {})) {
        const std::array corners{vertexAt(p1), vertexAt(p2), vertexAt(p3)};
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
    const auto forEachList = [this](auto visit) {
        gnForEachPart(_vertices.size(), [&](size_t first, size_t end) {
            std::vector<unsigned> list;
            for (size_t vertex = first; vertex < end; ++vertex) {
                list.clear();
                const gnTMeshVertex& center = _vertices[vertex];
                std::for_each_n(center.triangleIndices(), center._triangleCount, [&](unsigned triangle) {
                    for (unsigned corner : _triangles[triangle].corners()) {
                        if (corner != vertex && !std::count(list.begin(), list.end(), corner)) {
                            list.push_back(corner);
                        }
                    }
                });
                visit(vertex, list);
            }
        });
    };
    Neighbours found;
    found.starts.resize(_vertices.size() + 1);
    forEachList([&](size_t vertex, const auto& list) { found.starts[vertex + 1] = unsigned(list.size()); });
    found.starts[0] = 0;
    std::partial_sum(found.starts.begin(), found.starts.end(), found.starts.begin());
    found.list.resize(found.starts.back());
    forEachList([&](size_t vertex, const auto& list) {
        std::copy(list.begin(), list.end(), found.list.begin() + found.starts[vertex]);
    });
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

void gnTMesh::smoothingStep(const Neighbours& neighbours, float weight, GN_SMOOTH_MODES mode)
{
    const auto countOf = [&](size_t vertex) { return neighbours.starts[vertex + 1] - neighbours.starts[vertex]; };
    // What each vertex has to move back by.
    gnLargeArray<gnVector3d> excesses(_vertices.size());
    gnForEachPart(_vertices.size(), [&](size_t start, size_t end) {
        for (size_t vertex = start; vertex < end; ++vertex) {
            gnVector3d excess;
            if (const unsigned count = countOf(vertex)) {
                gnVector3d mean;
                std::for_each_n(neighbours.list.begin() + neighbours.starts[vertex], count, [&](unsigned neighbour) {
                    mean += _vertices[neighbour].pnt();
                });
                excess = gnVector3d(_vertices[vertex].pnt());
                (excess -= (mean /= float(count))) *= weight;
            }
            excesses[vertex] = excess;
        }
    });
    gnForEachPart(_vertices.size(), [&](size_t start, size_t end) {
        std::vector<unsigned> sources;
        for (size_t vertex = start; vertex < end; ++vertex) {
            gnVector3d displacement;
            if (mode != GN_SMOOTH_CORRECTED) {
                displacement -= excesses[vertex];
            } else if (const unsigned count = countOf(vertex)) {
                // Sums depend on the order of what is added: always that of the vertices.
                const auto first = neighbours.list.begin() + neighbours.starts[vertex];
                sources.assign(first, first + count);
                sources.push_back(unsigned(vertex));
                std::sort(sources.begin(), sources.end());
                for (unsigned source : sources) {
                    if (source == vertex) {
                        displacement -= excesses[vertex];
                    }
                    displacement += gnVector3d(excesses[source]) /= float(countOf(source));
                }
            }
            _vertices[vertex].moveBy(displacement);
        }
    });
}

short gnTMesh::smooth(float weight, unsigned iterations, GN_SMOOTH_MODES mode)
{
    if (iterations == 0 || _triangles.empty() || !(weight > 0)) {
        return 1;
    }
    const bool isDone = gnOrNothing([&] {
        if (!addFlatTriangles()) {
            return false;
        }
        _index = {};
        const Neighbours neighbours = findNeighbours();
        std::vector<gnPoint3d> former(mode == GN_SMOOTH_SHARPEN ? _vertices.size() : 0);
        std::transform(_vertices.begin(), _vertices.begin() + former.size(), former.begin(), [](const auto& vertex) {
            return vertex.pnt();
        });
        for (unsigned i = 0; i < iterations; ++i) {
            smoothingStep(neighbours, std::min(weight, 1.0f), mode);
        }
        for (size_t vertex = 0; vertex < former.size(); ++vertex) {
            _vertices[vertex].moveBy(gnVector3d(_vertices[vertex].pnt(), former[vertex]) *= 2);
        }
        return true;
    });
    return gnOrNothing([&] {
        gnForEachPart(_triangles.size(), [this](size_t first, size_t end) {
            for (size_t triangle = first; triangle < end; ++triangle) {
                _triangles[triangle].recalcNormalAndArea(_vertices);
            }
        });
        gnForEachPart(_vertices.size(), [this](size_t first, size_t end) {
            for (size_t vertex = first; vertex < end; ++vertex) {
                _vertices[vertex].calcV(_triangles);
            }
        });
        return isDone;
    });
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
