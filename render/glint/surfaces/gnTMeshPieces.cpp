// gnTMesh from the pieces that several threads have made.

#include "gnFailure.h"
#include "gnMeshPiece.h"
#include "kxWorkers.h"

#include <utility>

namespace {

/// Where a piece goes in the mesh.
struct Part
{
    /// The piece's vertices that the piece below has too, each with its number there.
    std::vector<std::pair<unsigned, unsigned>> shared;
    /// The mesh's numbers of the piece's vertices. Those that the piece adds follow each other from the first on.
    std::vector<unsigned> vertices;
    unsigned firstVertex = 0;
    unsigned endVertex = 0;
    unsigned firstTriangle = 0;
    /// Later triangles have no shared vertex.
    unsigned endOfSharing = 0;
};

template <typename Visit> void forEachVertexAt(float height, const gnMeshPiece& piece, Visit visit)
{
    for (unsigned vertex = 0; vertex < piece.vertices.count; ++vertex) {
        if (piece.vertices[vertex].point.z() == height) {
            visit(vertex, piece.vertices[vertex].point);
        }
    }
}

std::vector<std::pair<unsigned, unsigned>> findShared(const gnMeshPiece& lower, const gnMeshPiece& upper)
{
    gnTMesh seam;
    std::vector<unsigned> lowerNumbers;
    forEachVertexAt(upper.bottom, lower, [&](unsigned vertex, const gnPoint3d& point) {
        short ok = 0;
        seam.addVertex({}, point, 0, &ok);
        if (!ok) {
            throw std::bad_alloc();
        }
        lowerNumbers.push_back(vertex);
    });
    std::vector<std::pair<unsigned, unsigned>> shared;
    forEachVertexAt(upper.bottom, upper, [&](unsigned vertex, const gnPoint3d& point) {
        if (const unsigned found = seam.findVertex(point); found != gnTMesh::noVertex) {
            shared.emplace_back(vertex, lowerNumbers[found]);
        }
    });
    return shared;
}

} // namespace

void gnTMesh::join(const std::vector<gnMeshPiece>& pieces)
{
    const auto forEachPiece = [&](auto work) {
        kx::Workers::get().run(kx::Workers::numCores(), pieces.size(), [&](size_t i, int) { work(i); });
    };
    std::vector<Part> parts(pieces.size());
    forEachPiece([&](size_t i) {
        if (i > 0) {
            parts[i].shared = findShared(pieces[i - 1], pieces[i]);
        }
    });

    unsigned nextVertex = 0, nextTriangle = 0;
    for (size_t i = 0; i < pieces.size(); ++i) {
        Part& part = parts[i];
        part.firstVertex = nextVertex;
        part.firstTriangle = nextTriangle;
        nextTriangle += unsigned(pieces[i].triangles.count);
        part.vertices.assign(pieces[i].vertices.count, noVertex);
        for (const auto& [vertex, lower] : part.shared) {
            part.vertices[vertex] = parts[i - 1].vertices[lower];
        }
        for (unsigned& vertex : part.vertices) {
            vertex = vertex == noVertex ? nextVertex++ : vertex;
        }
        part.endVertex = nextVertex;
        _flatTriangles.insert(_flatTriangles.end(), pieces[i].flatTriangles.begin(), pieces[i].flatTriangles.end());
    }
    // Smoothing adds the flat ones.
    _triangles.reserve(nextTriangle + _flatTriangles.size());
    _triangles.resize(nextTriangle);
    _vertices.resize(nextVertex);

    forEachPiece([&](size_t i) {
        const gnMeshPiece& piece = pieces[i];
        Part& part = parts[i];
        for (size_t vertex = 0; vertex < piece.vertices.count; ++vertex) {
            if (part.vertices[vertex] >= part.firstVertex) {
                const auto& [origin, point] = piece.vertices[vertex];
                new (&_vertices[part.vertices[vertex]]) gnTMeshVertex(origin, point, 0xffffffff);
            }
        }
        unsigned next = part.firstTriangle;
        for (const auto& [a, b, c] : piece.triangles) {
            const std::array corners{part.vertices[a], part.vertices[b], part.vertices[c]};
            new (&_triangles[next])
                gnTMeshTriangle(corners, piece.vertices[a].point, piece.vertices[b].point, piece.vertices[c].point);
            for (unsigned corner : corners) {
                if (corner >= part.firstVertex) {
                    _vertices[corner].appendTriangle(next);
                    _vertices[corner]._normal += _triangles[next].vec();
                } else {
                    part.endOfSharing = next + 1;
                }
            }
            ++next;
        }
        for (unsigned vertex = part.firstVertex; vertex < part.endVertex; ++vertex) {
            _vertices[vertex].setNormalFromSum(_vertices[vertex]._normal);
        }
    });
    // A vertex knows its triangles in their order, so those of the piece above come last.
    forEachPiece([&](size_t i) {
        const Part& part = parts[i];
        for (unsigned triangle = part.firstTriangle; triangle < part.endOfSharing; ++triangle) {
            for (unsigned corner : _triangles[triangle].corners()) {
                if (corner < part.firstVertex) {
                    _vertices[corner].appendTriangle(triangle);
                }
            }
        }
        for (const auto& [vertex, lower] : part.shared) {
            _vertices[part.vertices[vertex]].calcV(_triangles);
        }
    });
}
