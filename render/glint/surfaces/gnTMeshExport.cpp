// gnTMesh as arrays and as a file.

#include "gnClassicNumbers.h"
#include "gnFailure.h"
#include "gnForEachPart.h"
#include "gnTMesh.h"

#include <memory>
#include <string>

namespace {

/// fill(index, place) writes the numbers of one item.
template <typename Number, typename Fill> void fillItems(Number* out, size_t items, int numbersPerItem, Fill fill)
{
    gnForEachPart(items, [&](size_t first, size_t end) {
        for (size_t i = first; i < end; ++i) {
            fill(unsigned(i), out + i * size_t(numbersPerItem));
        }
    });
}

template <typename Number>
short exportArray(const gnTMesh& mesh, void (gnTMesh::*fill)(Number*) const, size_t numbers, Number*& out)
{
    out = nullptr;
    return gnOrNothing([&]() -> short {
        std::unique_ptr<Number[]> array(new Number[numbers]);
        (mesh.*fill)(array.get());
        out = array.release();
        return 1;
    });
}

template <typename Print> void printSeparated(FILE* file, unsigned items, Print print)
{
    const gnClassicNumbers classic;
    for (unsigned i = 0; i < items; ++i) {
        std::fputs(i ? "," : "", file);
        print(i);
    }
}

void printCoordinates(FILE* file, const gnComponents<3>& triple)
{
    std::fprintf(file, "%.3f %.3f %.3f", triple.x(), triple.y(), triple.z());
}

} // namespace

gnVector3d gnTMesh::exportedNormal(unsigned vertex) const
{
    return gnVector3d(_vertices[vertex].vec(_triangles)) *= -1;
}

void gnTMesh::fillVertices(float* out) const
{
    fillItems(out, numVertices(), 3, [this](unsigned i, float* place) { _vertices[i].pnt().getVec(place); });
}

void gnTMesh::fillNormals(float* out) const
{
    fillItems(
        out, numVertices(), 3, [this](unsigned i, float* place) { std::copy_n(exportedNormal(i).data(), 3, place); });
}

void gnTMesh::fillOrderedRGBA(uint32_t* out) const
{
    fillItems(out, numVertices(), 1, [this](unsigned i, uint32_t* place) { *place = _vertices[i].getColor(); });
}

void gnTMesh::fillFaces(int* out) const
{
    fillItems(out, numTriangles(), 4, [this](unsigned i, int* place) {
        const int face[] = {int(_triangles[i].v1()), int(_triangles[i].v3()), int(_triangles[i].v2()), -1};
        std::copy_n(face, 4, place);
    });
}

short gnTMesh::getVertexArray(float*& out, unsigned& count) const
{
    const short ok = exportArray(*this, &gnTMesh::fillVertices, size_t(3) * numVertices(), out);
    count = ok ? numVertices() : 0;
    return ok;
}

short gnTMesh::getNormalArray(float*& out, unsigned& count) const
{
    const short ok = exportArray(*this, &gnTMesh::fillNormals, size_t(3) * numVertices(), out);
    count = ok ? numVertices() : 0;
    return ok;
}

short gnTMesh::getOrderedRGBAArray(uint32_t*& out, unsigned& count) const
{
    const short ok = exportArray(*this, &gnTMesh::fillOrderedRGBA, numVertices(), out);
    count = ok ? numVertices() : 0;
    return ok;
}

short gnTMesh::getFaceArray(int*& out, unsigned& count) const
{
    const short ok = exportArray(*this, &gnTMesh::fillFaces, size_t(4) * numTriangles(), out);
    count = ok ? 4 * numTriangles() : 0;
    return ok;
}

void gnTMesh::printVertices(FILE* file) const
{
    printSeparated(file, numVertices(), [&](unsigned i) { printCoordinates(file, _vertices[i].pnt()); });
}

void gnTMesh::printNormals(FILE* file) const
{
    printSeparated(file, numVertices(), [&](unsigned i) { printCoordinates(file, exportedNormal(i)); });
}

void gnTMesh::printOrderedRGBA(FILE* file) const
{
    printSeparated(file, numVertices(), [&](unsigned i) { std::fprintf(file, "0x%x", _vertices[i].getColor()); });
}

void gnTMesh::printFaces(FILE* file) const
{
    printSeparated(file, numTriangles(), [&](unsigned i) {
        std::fprintf(file, "%u,%u,%u,-1", _triangles[i].v1(), _triangles[i].v3(), _triangles[i].v2());
    });
}

void gnTMesh::printToFile(FILE* file, const char* label) const
{
    // After a line break the label would be read as part of the scene.
    std::string comment = label ? label : "";
    std::replace_if(comment.begin(), comment.end(), [](char c) { return c == '\n' || c == '\r'; }, ' ');
    std::fprintf(
        file,
        "#Inventor V2.1 ascii\n"
        "\n"
        "# Label is '%s'\n"
        "# %6u vertices     in VertexProperty\n"
        "# %6u normals      in VertexProperty\n"
        "# %6u texCoords    in VertexProperty\n"
        "# %6u orderedRGBAs in VertexProperty\n"
        "# %6u faces        in IndexedFaceSet\n"
        "\n"
        "Group {\n"
        "    Group {\n"
        "        VertexProperty {\n"
        "            vertex           [ ",
        comment.c_str(), numVertices(), numVertices(), 0u, numVertices(), numTriangles());
    printVertices(file);
    std::fputs(
        " ]\n"
        "            normal           [ ",
        file);
    printNormals(file);
    std::fputs(
        " ]\n"
        "            texCoord         [  ]\n"
        "            orderedRGBA      [ ",
        file);
    printOrderedRGBA(file);
    std::fputs(
        " ]\n"
        "            materialBinding  PER_VERTEX_INDEXED\n"
        "            normalBinding    PER_VERTEX_INDEXED\n"
        "        }\n"
        "        IndexedFaceSet {\n"
        "            coordIndex        [ ",
        file);
    printFaces(file);
    std::fputs(
        " ]\n"
        "            materialIndex     [ -1 ]\n"
        "            normalIndex       [ -1 ]\n"
        "            textureCoordIndex [ -1 ]\n"
        "        }\n"
        "    }\n"
        "}\n",
        file);
}
