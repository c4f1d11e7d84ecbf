#pragma once

#include "gnRestrictedDrawing.h"
#include "gnTMeshTriangle.h"

#include <cstdio>

struct gnMeshPiece;

using gnTriVertex = std::array<gnPoint3d, 3>;

/// Triangles that share the vertices at equal positions: an iso-surface, to be smoothed, thinned, drawn and exported.
///
/// Colour words have red in the highest byte, as in Inventor. The triangles of gnPolygonizer face the higher values;
/// all exports turn both the normals and the winding, and so face the lower ones.
/// A result of 0, false or null means that memory ran out. Arrays are made with new[] and belong to the caller.
class GLINT_EXPORT gnTMesh : public gnRestrictedDrawing
{
public:
    enum GN_SMOOTH_MODES : int {
        /// Vertices move towards the mean of their neighbours; the mesh shrinks.
        GN_SMOOTH_UNCORRECTED_NEIGHS = 1,
        /// The neighbours give way, which keeps the volume.
        GN_SMOOTH_CORRECTED,
        /// Vertices move as far as smoothing would move them, the other way: no detail grows to more than twice its
        /// height.
        GN_SMOOTH_SHARPEN
    };
    /// Outlines win over filling.
    enum DrawModes : int { VERTICES = 1, TRIANGLE_NORMALS = 2, OUTLINES = 4, FILLED = 8, VERTEX_NORMALS = 16 };
    using ColorCallback = uint32_t (*)(gnTMesh* mesh, void* userData, float origin[3], int values[3]);

    static constexpr unsigned noVertex = ~0u;

    gnTMesh() : gnRestrictedDrawing(0xffff) {}

    unsigned numVertices() const { return unsigned(_vertices.size()); }
    unsigned numTriangles() const { return unsigned(_triangles.size()); }
    const gnTMeshTriangle::Vertices& getVertexList() const { return _vertices; }
    const gnTMeshVertex::Triangles& getTriangleList() const { return _triangles; }
    /// For changing a vertex. The reference holds until the mesh's next call.
    gnTMeshVertex& getVertex(unsigned index);
    gnTriVertex getTriVertex(unsigned index) const;

    /// Appends a vertex even if there is one at the point.
    unsigned addVertex(const gnPoint3d& origin, const gnPoint3d& point, uint32_t color, short* ok);
    /// The newest vertex at exactly this point, or noVertex.
    unsigned findVertex(const gnPoint3d& point) const;
    /// Leaves out a triangle without area. Origin and colours go to those vertices that are new.
    short addTriangle(
        const gnPoint3d& origin, const gnPoint3d& p1, const gnPoint3d& p2, const gnPoint3d& p3, uint32_t c1,
        uint32_t c2, uint32_t c3);
    /// Whether addTriangle adds it.
    static bool hasArea(const gnPoint3d& p1, const gnPoint3d& p2, const gnPoint3d& p3)
    {
        return gnVector3d(p1, p2).cross(gnVector3d(p1, p3)).length2() >= 4e-38f;
    }
    /// Makes an empty mesh what addTriangle would make of the triangles of all pieces, which lie one on the other. The
    /// vertices are white. Throws std::bad_alloc.
    void join(const std::vector<gnMeshPiece>& pieces);

    /// The neighbours of vertex i are counts[i] entries of neighbours, from starts[i] on.
    bool getNeighbours(unsigned** counts, unsigned** starts, unsigned** neighbours) const;
    /// The weight is 0 to 1. Triangles that were left out for lying on a line are added now: they would become holes.
    short smooth(float weight, unsigned iterations, GN_SMOOTH_MODES mode);
    /// A new mesh, the caller's, in which the vertices in each cell of this size have become one.
    gnTMesh* scaleDown(float fx, float fy, float fz, int keepPositions) const;
    /// The values are only passed on.
    void applyNewColors(ColorCallback callback, void* userData, int values[3]);

    /// Three floats a vertex; count is the number of vertices.
    short getVertexArray(float*& out, unsigned& count) const;
    short getNormalArray(float*& out, unsigned& count) const;
    short getOrderedRGBAArray(uint32_t*& out, unsigned& count) const;
    /// Three indices and -1 a triangle; count is the number of all these.
    short getFaceArray(int*& out, unsigned& count) const;
    /// The same numbers, for memory that the caller has. They throw std::bad_alloc.
    void fillVertices(float* out) const;
    void fillNormals(float* out) const;
    void fillOrderedRGBA(uint32_t* out) const;
    void fillFaces(int* out) const;

    /// Writes an Open Inventor 2.1 text file. Whether that worked, the stream tells.
    void printToFile(FILE* file, const char* label) const;
    void printVertices(FILE* file) const;
    void printNormals(FILE* file) const;
    void printOrderedRGBA(FILE* file) const;
    void printFaces(FILE* file) const;

    /// Draws triangles from back to front.
    void sortingOn(short on) { _sortingOn = on; }
    short sortingOn() const { return _sortingOn; }
    /// A factor on the normals that light the drawing.
    void setVecSign(double sign) { _normalSign = float(sign); }
    double getVecSign() const { return _normalSign; }
    /// modes is a sum of DrawModes, and size the length of the normals' lines. Without coloring the current colour
    /// holds.
    void draw(int modes, float size, short coloring) const;

private:
    struct Neighbours
    {
        /// One more than there are vertices.
        gnLargeArray<unsigned> starts;
        gnLargeArray<unsigned> list;
    };

    void prepareIndex(size_t vertices) const;
    unsigned& indexSlotOf(const gnPoint3d& point) const;
    unsigned findOrAddVertex(const gnPoint3d& origin, const gnPoint3d& point, uint32_t color);
    bool linkTriangle(const std::array<unsigned, 3>& corners);
    bool addFlatTriangles();
    Neighbours findNeighbours() const;
    void smoothingStep(const Neighbours& neighbours, float weight, GN_SMOOTH_MODES mode);
    gnVector3d exportedNormal(unsigned vertex) const;
    /// Triangles with their nearness.
    std::vector<std::pair<float, unsigned>> drawingOrder() const;
    bool drawFaces(short coloring) const;
    bool drawTriangles(int modes, float size, short coloring) const;

    gnTMeshTriangle::Vertices _vertices;
    gnTMeshVertex::Triangles _triangles;
    /// Left out, with three different corners on one line.
    std::vector<gnTriVertex> _flatTriangles;
    /// Finds vertices by position: an open hash table, at most half full. Dropped when vertices move.
    mutable gnLargeArray<unsigned> _index;
    short _sortingOn = 0;
    float _normalSign = 1;
};
