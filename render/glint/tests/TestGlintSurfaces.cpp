/*
 * Checks surfaces and contour lines made from small synthetic volumes, by counting triangles and
 * edges, measuring volume and area, and reading back rendered pixels. A Field samples a function
 * into voxels and hands them to its polygonizer, which yields a mesh directly or serves as the
 * voxel source for a contour. Exported and ExportedLines pull the results out as plain arrays and
 * derive the measures from them, while BallPicture renders them at a known scale, so that expected
 * pixels follow from voxel coordinates. The random fields use fixed seeds, and several tests rely
 * on two separately built fields being equal. Drawing tests leave their OpenGL state in place from
 * one picture to the next, so the order of their steps matters.
 */
#include "GlintPicture.h"
#include "gnContourizer.h"
#include "gnMask.h"
#include "gnPolygonizer.h"

#include <gtest/gtest.h>
#include <Inventor/actions/SoGetPrimitiveCountAction.h>
#include <Inventor/actions/SoSearchAction.h>
#include <Inventor/nodes/SoSeparator.h>
#include <Inventor/nodes/SoVertexProperty.h>
#include <Inventor/SoDB.h>
#include <Inventor/SoInput.h>

#include <climits>
#include <map>
#include <memory>
#include <random>

namespace {

/// A cube of floats.
struct Field
{
    // The steps from outside to inside cross density 0, so in these fields positive values are
    // inside the surface and negative ones outside, unless a test sets another density.
    template <typename Value> Field(int edge, Value valueAt) : size(edge)
    {
        // x runs fastest, then y, then z, which is what the strides 1, size and size * size
        // describe. For size 10, index 123 is x 3, y 2, z 1. Functions that draw random numbers
        // also depend on this order.
        for (int i = 0; i < size * size * size; ++i) {
            voxels.push_back(valueAt(i % size, i / size % size, i / size / size));
        }
        polygonizer.setVolumeData(voxels.data());
        polygonizer.setVolumeExt(size, size, size);
        polygonizer.setStrides(1, size, size * size);
        polygonizer.setSnap(0);
        polygonizer.setDensity(0);
    }

    // Callers write ball().surface() and keep the mesh after the temporary Field is gone, so the
    // mesh must not refer back to the voxels.
    std::unique_ptr<gnTMesh> surface() const { return std::unique_ptr<gnTMesh>(polygonizer.perform(nullptr, nullptr)); }

    // Reads the voxels through the polygonizer's own callback, with the polygonizer as its data,
    // so both kinds of result come from the same values. The step applies to all three axes.
    std::unique_ptr<gnContour> contour(int step = 1)
    {
        const int steps[] = {step, step, step}, strides[] = {1, size, size * size};
        return std::unique_ptr<gnContour>(gnContourizer().perform(
            gnPolygonizer::_getVolumePixel, &polygonizer, size, size, size, 0, steps, nullptr, strides));
    }

    int size;
    std::vector<float> voxels;
    gnPolygonizer polygonizer;
};

// Off the grid in every coordinate, so the ball isn't symmetric to the voxels. With radius 20 it
// spans about 3.3 to 44.1 and stays clear of the borders of a volume of 48.
const gnPoint3d ballCenter(23.3f, 24.1f, 23.7f);

Field ball()
{
    // The value is the depth below the surface: 20 in the centre, 0 at radius 20, and falling by 1
    // for each voxel of distance.
    return {48, [](float x, float y, float z) { return 20 - gnVector3d(ballCenter, {x, y, z}).length(); }};
}

/// Random values within a border of low ones, so that all kinds of cubes occur.
Field noise(const std::vector<float>& oddValues = {})
{
    // Seeded anew in each call, so that calls with the same oddValues give the same field.
    // SmoothingFollowsItsModeAndRenewsTheNormals compares two such fields exactly.
    std::mt19937 random(5);
    return {20, [&](int x, int y, int z) {
                // The low border closes the surface inside the volume; without it the surface
                // would end at the volume's sides and have open edges there.
                if (std::min({x, y, z}) == 0 || std::max({x, y, z}) >= 18) {
                    return -1.0f;
                }
                // Each odd value gets about one voxel in 30, so two of them replace about one in
                // 15. The other voxels lie between 1 and 14 in magnitude, with random sign, and so
                // never come near density 0 by themselves.
                const size_t odd = random() % 30;
                return odd < oddValues.size() ? oddValues[odd]
                                              : (random() % 2 ? 1 : -1) * (1 + random() % 1000 / 77.0f);
            }};
}

/// Edges that are not run through as often in one direction as in the other.
int countOpenEdges(const gnTMesh& mesh)
{
    // The key is the edge regardless of direction, the value its runs upwards minus its runs
    // downwards. Triangles 0 1 2 and 2 1 3 share edge 1-2: the first adds 1, the second takes it
    // away, leaving 0. Neighbours with opposite winding would leave 2 or -2 and so count as open.
    // An edge from a corner to itself always counts -1, so a triangle with a repeated corner is
    // reported too.
    std::map<std::pair<unsigned, unsigned>, int> balance;
    for (const gnTMeshTriangle& triangle : mesh.getTriangleList()) {
        for (int i = 0; i < 3; ++i) {
            const unsigned from = triangle.corners()[i], to = triangle.corners()[(i + 1) % 3];
            balance[std::minmax(from, to)] += from < to ? 1 : -1;
        }
    }
    return int(std::count_if(balance.begin(), balance.end(), [](const auto& edge) { return edge.second != 0; }));
}

// Takes ownership of the arrays a mesh exports and measures the surface they describe.
struct Exported
{
    explicit Exported(const gnTMesh& mesh)
    {
        float *rawPoints, *rawNormals;
        int* rawFaces;
        EXPECT_TRUE(
            mesh.getVertexArray(rawPoints, vertexCount) && mesh.getNormalArray(rawNormals, vertexCount) &&
            mesh.getFaceArray(rawFaces, indexCount));
        points.reset(rawPoints);
        normals.reset(rawNormals);
        faces.reset(rawFaces);
        // A face takes four indices, three corners and a separator. The cross product of two sides
        // has twice the triangle's area as its length. Its dot product with a corner is six times
        // the signed volume of the tetrahedron to the origin; over a closed surface these sum to
        // the enclosed volume, wherever the origin lies.
        for (unsigned i = 0; i < indexCount; i += 4) {
            const gnVector3d normal =
                gnVector3d(point(faces[i]), point(faces[i + 1])).cross({point(faces[i]), point(faces[i + 2])});
            area += normal.length() / 2;
            volume += normal.dot(gnVector3d(point(faces[i]))) / 6;
        }
    }

    gnPoint3d point(int index) const { return gnPoint3d(&points[3 * index]); }

    std::unique_ptr<float[]> points, normals;
    std::unique_ptr<int[]> faces;
    unsigned vertexCount = 0, indexCount = 0;
    double area = 0;
    /// Positive when the faces look outwards.
    double volume = 0;
};

struct ExportedLines
{
    // The three flags choose the sets of contours by axis. The exported arrays are copied and then
    // released here with delete[].
    ExportedLines(const gnContour& contour, short x, short y, short z)
    {
        float* vertices;
        int* rawIndices;
        unsigned vertexCount, indexCount;
        EXPECT_TRUE(contour.getVertexAndIndexArray(vertices, vertexCount, rawIndices, indexCount, x, y, z));
        for (unsigned i = 0; i < vertexCount; ++i) {
            points.emplace_back(vertices + 3 * i);
        }
        indices.assign(rawIndices, rawIndices + indexCount);
        delete[] vertices;
        delete[] rawIndices;
    }

    // True if each point is the end of exactly two segments, which makes every line closed and
    // free of branches. Segments are triples of two point indices and a separator. No points at
    // all counts as failure, so an empty contour can't pass, and at() throws on an index outside
    // the points.
    bool areLoops() const
    {
        std::vector<int> uses(points.size());
        for (size_t i = 0; i < indices.size(); i += 3) {
            ++uses.at(indices[i]);
            ++uses.at(indices[i + 1]);
        }
        return !uses.empty() && uses == std::vector(points.size(), 2);
    }

    std::vector<gnPoint3d> points;
    std::vector<int> indices;
};

/// The ball in four pixels a voxel, lit from the eye.
struct BallPicture : GlintPicture
{
    BallPicture() : GlintPicture(192, 192)
    {
        // 48 voxels across 192 pixels: voxel coordinate 10 falls on pixel 40.
        ortho(0, 48, 0, 48);
        glEnable(GL_LIGHT0);
    }

    // Clears first, so that pictures don't add up, but keeps all other OpenGL state the caller has
    // set. glGetError also reports an error left over from calls made before this one.
    template <typename Draw> GlintImage of(Draw draw)
    {
        clear();
        draw();
        EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
        return read();
    }
};

// Asks for a stop at the very first call. The count shows whether it was asked while checking was
// off, or asked again after the stop.
short countAndBreak(void* calls)
{
    ++*static_cast<int*>(calls);
    return 1;
}

} // namespace

TEST(GlintSurfaces, ABallIsClosedAndHasItsVolumeAreaAndNormals)
{
    const auto mesh = ball().surface();
    EXPECT_EQ(countOpenEdges(*mesh), 0);
    // Euler's formula for a closed surface without handles: V - E + F = 2, and with three edges
    // per triangle, each shared by two, E = 3F / 2, hence F = 2V - 4.
    EXPECT_EQ(mesh->numTriangles(), 2 * mesh->numVertices() - 4);
    const Exported exported(*mesh);
    EXPECT_NEAR(exported.volume / (4 * M_PI / 3 * 8000), 1, 0.003);
    EXPECT_NEAR(exported.area / (4 * M_PI * 400), 1, 0.003);
    for (unsigned i = 0; i < exported.vertexCount; ++i) {
        // A dot product above 0.99 needs normals that point outwards, have about unit length and
        // deviate by no more than some 8 degrees from the radius.
        ASSERT_GT(
            gnVector3d(ballCenter, exported.point(i)).norm().dot(gnVector3d(gnPoint3d(&exported.normals[3 * i]))),
            0.99);
    }
}

TEST(GlintSurfaces, BoxesHaveTheirNumberOfTriangles)
{
    for (const std::array<int, 3> box : {std::array{1, 1, 1}, {2, 3, 4}, {7, 1, 5}}) {
        Field field(10, [&](int x, int y, int z) {
            return std::min({x, y, z}) > 0 && x <= box[0] && y <= box[1] && z <= box[2] ? 1 : -1;
        });
        const auto [a, b, c] = box;
        // Each grid edge from a high to a low voxel carries one vertex, 2(ab + bc + ca) in all,
        // and F = 2V - 4 gives the rest. A single voxel has 6 vertices and 8 triangles, an
        // octahedron; the box of 2, 3, 4 has 52 and 100.
        EXPECT_EQ(int(field.surface()->numTriangles()), 4 * (a * b + b * c + c * a) - 4);
    }
}

TEST(GlintSurfaces, NoiseLeavesNoHolesNorDoValuesThatAreNoNumbers)
{
    EXPECT_EQ(countOpenEdges(*noise().surface()), 0);
    EXPECT_TRUE(ExportedLines(*noise().contour(), 1, 1, 1).areLoops());

    // NaNs of both signs, as the sign bit may be looked at where a comparison isn't.
    Field odd = noise({NAN, -NAN});
    EXPECT_EQ(countOpenEdges(*odd.surface()), 0);
    Field worse = noise({NAN, INFINITY, -INFINITY, 0});
    const auto mesh = worse.surface();
    mesh->smooth(1, 2, gnTMesh::GN_SMOOTH_CORRECTED);
    // The area is a sum over all triangles, so a single corner with a coordinate that isn't finite
    // would spoil it.
    EXPECT_TRUE(std::isfinite(Exported(*mesh).area));
    EXPECT_TRUE(ExportedLines(*worse.contour(), 1, 1, 1).areLoops());
}

TEST(GlintSurfaces, SmoothingTearsNoHolesIntoASnappedSurface)
{
    // Values this close to 0 put crossings right beside a voxel: between 0.1 and -1 the surface
    // passes at 0.1 / 1.1 = 0.09 of the edge, within the snap of 0.1.
    Field field = noise({0.1f, -0.1f, 0.2f, -0.2f});
    field.polygonizer.setSnap(0.1f);
    const auto mesh = field.surface();
    // So far these are seams without width.
    ASSERT_GT(countOpenEdges(*mesh), 0);
    // Smoothing moves vertices, so seams that stayed unjoined would gape afterwards. The edges
    // must balance here although they didn't before.
    ASSERT_TRUE(mesh->smooth(0.5f, 3, gnTMesh::GN_SMOOTH_CORRECTED));
    EXPECT_EQ(countOpenEdges(*mesh), 0);
}

TEST(GlintSurfaces, StepsSnapAndCallbacks)
{
    Field slope(10, [](int x, int, int) { return x - 5.8f; });
    // Sets both step and snap each time, so the cuts don't depend on their order. Returns the
    // number of triangles and the plane's x in tenths of a voxel, or 0 for an empty mesh, which
    // has no first vertex to ask for.
    const auto cut = [&](int step, float snap) {
        slope.polygonizer.setSteps(step, step, step);
        slope.polygonizer.setSnap(snap);
        const auto mesh = slope.surface();
        // Reading voxels through the callback must give the same lists, in the same order, as
        // reading the data directly.
        const std::unique_ptr<gnTMesh> called(
            slope.polygonizer.perform(gnPolygonizer::_getVolumePixel, &slope.polygonizer));
        EXPECT_TRUE(
            called->getVertexList() == mesh->getVertexList() && called->getTriangleList() == mesh->getTriangleList());
        return std::pair(
            mesh->numTriangles(), mesh->numTriangles() ? std::round(mesh->getTriVertex(0)[0].x() * 10) : 0);
    };
    // Step 0 acts as 1: 9 x 9 cells with two triangles each make 162. The crossing at 5.8 is 0.2
    // of a step from voxel 6, too far to snap.
    EXPECT_EQ(cut(0, 0.1f), std::pair(162u, 58.0f));
    // Step 3 leaves 3 x 3 cells, thus 18 triangles. Between 3 and 6 the crossing is at 2.8 / 3 =
    // 0.93 of the step, so it snaps to 6: the snap is a fraction of the step, not of a voxel.
    EXPECT_EQ(cut(3, 0.1f), std::pair(18u, 60.0f));
    // No cell fits into such a step, and adding it to a coordinate must not overflow.
    EXPECT_EQ(cut(INT_MAX, 0), std::pair(0u, 0.0f));
    EXPECT_EQ(gnPolygonizer().perform(nullptr, nullptr), nullptr);
}

TEST(GlintSurfaces, ManyThreadsMakeWhatCubeAfterCubeMakes)
{
    // A column with all kinds of cubes, through a volume that is large enough to be shared out.
    std::mt19937 random(3);
    // The inner values are whole numbers from -4 to 4. None equals density 0.5, whereas about one
    // in nine equals density 0.
    Field column(80, [&](int x, int y, int z) {
        return std::min({x, y, z}) > 0 && std::max(x, y) < 12 && z < 79 ? float(random() % 9) - 4 : -1.0f;
    });
    // Points at 0 lie in the grid's corners, where many edges meet.
    for (float density : {0.5f, 0.0f}) {
        column.polygonizer.setDensity(density);
        const auto mesh = column.surface();
        const std::unique_ptr<gnTMesh> called(
            column.polygonizer.perform(gnPolygonizer::_getVolumePixel, &column.polygonizer));
        // The order of the lists has to match as well, so the result may not depend on how the
        // work was shared out.
        ASSERT_TRUE(mesh->getVertexList() == called->getVertexList());
        ASSERT_TRUE(mesh->getTriangleList() == called->getTriangleList());
        const Exported shared(*mesh), alone(*called);
        EXPECT_TRUE(std::equal(&shared.normals[0], &shared.normals[3 * shared.vertexCount], &alone.normals[0]));
        // At density 0 collapsed triangles may leave seams, as snapping does, so there only the
        // equality of both meshes is asked for.
        EXPECT_TRUE(density == 0 || countOpenEdges(*mesh) == 0);
    }
}

TEST(GlintSurfaces, VerticesAreGreyOrHaveTraceColours)
{
    const float ownTraces[16 * 4] = {1, 0, 0.5f, 1};
    const struct
    {
        GN_POLYGONIZER_NEIGH_CODE neighbours;
        GN_POLYGONIZER_TRACE_CODE traces;
        float high;
        const float* table;
        uint32_t word;
    } cases[] = {
        {GN_POLYGONIZER_NEIGH_MAX, GN_POLYGONIZER_TRACE_COLS_OFF, 242, nullptr, 0x3f3f3fff},
        {GN_POLYGONIZER_NEIGH_WHITE, GN_POLYGONIZER_TRACE_COLS_8_BIT, 242, nullptr, 0x3f3f3fff},
        {GN_POLYGONIZER_NEIGH_THRESH, GN_POLYGONIZER_TRACE_COLS_8_BIT, 242, nullptr, 0x646464ff},
        {GN_POLYGONIZER_NEIGH_MIN, GN_POLYGONIZER_TRACE_COLS_8_BIT, 242, nullptr, 0x101010ff},
        {GN_POLYGONIZER_NEIGH_MAX, GN_POLYGONIZER_TRACE_COLS_8_BIT, 242, nullptr, 0xdc002cff},
        {GN_POLYGONIZER_NEIGH_MAX, GN_POLYGONIZER_TRACE_COLS_16_BIT, 12799, nullptr, 0xffffff00},
        {GN_POLYGONIZER_NEIGH_MAX, GN_POLYGONIZER_TRACE_COLS_16_BIT, 20000, ownTraces, 0xff7f00ff},
    };
    for (const auto& row : cases) {
        // A single cell, with 16 on its low side and row.high on the other, cut at density 100.
        // The expected greys show two of the choices: 0x64 is 100, the density, and 0x10 is 16,
        // the low voxel.
        Field field(2, [&](int x, int, int) { return x ? row.high : 16; });
        field.polygonizer.setDensity(100);
        field.polygonizer.setVolumeMinMax(0, 400);
        field.polygonizer.setSurfNeighCode(row.neighbours);
        field.polygonizer.setSurfTraceCode(row.traces);
        field.polygonizer.setTraceColorTable(row.table);
        const auto mesh = field.surface();
        int steps[] = {1, 1, 1};
        mesh->applyNewColors(gnPolygonizer::_getVoxelFunctionCB, &field.polygonizer, steps);
        EXPECT_EQ(mesh->getVertexList().at(0).getColor(), row.word);
        // A step longer than the volume's two voxels. No colour is expected of it; the call merely
        // has to cope with neighbours that would lie outside.
        steps[2] = 5;
        mesh->applyNewColors(gnPolygonizer::_getVoxelFunctionCB, &field.polygonizer, steps);
    }
}

TEST(GlintSurfaces, SmoothingFollowsItsModeAndRenewsTheNormals)
{
    // The first corner is at height 1 and the middle of its two neighbours at height 0. Smoothing
    // takes it to 0, sharpening as far the other way, to 2. The weight of 7 has to act as 1,
    // otherwise the corner would overshoot.
    for (const auto& [mode, height] :
         {std::pair(gnTMesh::GN_SMOOTH_UNCORRECTED_NEIGHS, 0.0f),
          {gnTMesh::GN_SMOOTH_CORRECTED, 0.0f},
          {gnTMesh::GN_SMOOTH_SHARPEN, 2.0f}}) {
        gnTMesh mesh;
        mesh.addTriangle({}, {1, 1, 0}, {0, 0, 0}, {2, 0, 0}, 0, 0, 0);
        mesh.smooth(7, 1, mode);
        EXPECT_EQ(mesh.findVertex({1, height, 0}), 0u);
    }
    // Builds a new ball for each mode, since smooth changes the mesh in place. A positive result
    // means that the ball shrank.
    const auto lossOfVolume = [](gnTMesh::GN_SMOOTH_MODES mode) {
        const auto mesh = ball().surface();
        const double before = Exported(*mesh).volume;
        mesh->smooth(0.5f, 10, mode);
        return before - Exported(*mesh).volume;
    };
    EXPECT_LT(
        std::abs(lossOfVolume(gnTMesh::GN_SMOOTH_CORRECTED)), lossOfVolume(gnTMesh::GN_SMOOTH_UNCORRECTED_NEIGHS) / 5);
    // Sharpening pushes vertices away from their neighbours' middle, which could grow with each
    // pass; after 50 passes the volume must still be within 30 percent.
    for (float weight : {0.5f, 1.0f}) {
        const auto mesh = ball().surface();
        const double before = Exported(*mesh).volume;
        mesh->smooth(weight, 50, gnTMesh::GN_SMOOTH_SHARPEN);
        EXPECT_NEAR(Exported(*mesh).volume / before, 1, 0.3);
    }

    const auto seenBefore = noise().surface(), unseen = noise().surface();
    // Not read again, but needed: exporting makes this mesh deliver normals before it is smoothed.
    // Had smoothing kept them, they would differ from those of the mesh that was never asked.
    const Exported before(*seenBefore);
    seenBefore->smooth(0.5f, 1, gnTMesh::GN_SMOOTH_CORRECTED);
    unseen->smooth(0.5f, 1, gnTMesh::GN_SMOOTH_CORRECTED);
    const Exported first(*seenBefore), second(*unseen);
    EXPECT_TRUE(std::equal(&first.normals[0], &first.normals[0] + 3 * first.vertexCount, &second.normals[0]));
}

TEST(GlintSurfaces, SmoothingReachesAllOfALargeSurface)
{
    std::mt19937 random(9);
    // A nearly flat sheet at z 65, roughened by up to 0.45 voxels either way and large enough that
    // the work may be divided.
    const auto plain =
        Field(130, [&](int, int, int z) { return z - 65 + (random() % 901 / 1000.0f - 0.45f); }).surface();
    // The maximum over all vertices, so that even one part left out by the smoothing would keep it
    // high.
    const auto highest = [&] {
        float height = 0;
        for (const gnTMeshVertex& vertex : plain->getVertexList()) {
            height = std::max(height, std::abs(vertex.pnt().z() - 65));
        }
        return height;
    };
    EXPECT_GT(highest(), 0.4f);
    plain->smooth(0.5f, 5, gnTMesh::GN_SMOOTH_UNCORRECTED_NEIGHS);
    EXPECT_LT(highest(), 0.25f);
}

TEST(GlintSurfaces, AVertexMayHaveManyTrianglesAndCopiesAreDeep)
{
    auto fan = std::make_unique<gnTMesh>();
    for (float i = 0; i < 20; ++i) {
        // The tip alternates between 0 and -0, which must be taken for the same point. The 20
        // triangles then have 21 rim points and one tip, 22 vertices.
        fan->addTriangle({}, {int(i) % 2 ? 0.0f : -0.0f, 0, 0}, {i, 1, 0}, {i + 1, 1, 0}, 0, 0, 0);
        // Two equal corners: such a triangle must be dropped together with its new point, or the
        // vertex count would exceed 22.
        fan->addTriangle({}, {0, 0, 0}, {i, 7, 0}, {i, 7, 0}, 0, 0, 0);
    }
    const gnTMesh copy = *fan;
    // Whatever the copy shared with the original would be gone from here on.
    fan.reset();
    EXPECT_EQ(copy.numVertices(), 22u);
    unsigned *counts, *starts, *neighbours;
    ASSERT_TRUE(copy.getNeighbours(&counts, &starts, &neighbours));
    EXPECT_EQ(counts[0], 21u);
    // Vertices are numbered as they were added: 0 is the tip, 1 to 21 are the rim. Vertex 2
    // therefore touches the tip and the rim points 1 and 3.
    EXPECT_EQ(std::vector(neighbours + starts[2], neighbours + starts[2] + counts[2]), (std::vector{0u, 1u, 3u}));
    delete[] counts;
    delete[] starts;
    delete[] neighbours;
}

TEST(GlintSurfaces, ThinningKeepsTheShape)
{
    const auto mesh = ball().surface();
    // Factors of 0 or NaN must leave the mesh as fine as it was.
    const std::unique_ptr<gnTMesh> thin(mesh->scaleDown(4, 4, 4, 0)), same(mesh->scaleDown(0, 0, NAN, 1));
    EXPECT_LT(thin->numTriangles(), mesh->numTriangles() / 10);
    EXPECT_EQ(countOpenEdges(*thin), 0);
    EXPECT_NEAR(Exported(*thin).volume / Exported(*mesh).volume, 1, 0.03);
    EXPECT_EQ(thin->getVertexList()[5].getColor(), 0xffffffffu);
    EXPECT_EQ(same->numTriangles(), mesh->numTriangles());
}

TEST(GlintSurfaces, CoinReadsTheFile)
{
    SoDB::init();
    // Adopts the user's locale, which may write decimal commas; the file must be readable by Coin
    // even then.
    std::setlocale(LC_ALL, "");
    const auto mesh = ball().surface();
    FILE* file = std::tmpfile();
    // The title has a line break and the start of a node, so it would upset the scene or its
    // triangle count if its second line weren't kept out of it too.
    mesh->printToFile(file, "a ball\nCube {");
    std::rewind(file);
    SoInput input;
    input.setFilePointer(file);
    SoSeparator* root = SoDB::readAll(&input);
    ASSERT_TRUE(root);
    // Coin's nodes start without references, and an action that refers to the root and lets go of
    // it again would delete it. The matching unref comes after the last use of property.
    root->ref();
    SoGetPrimitiveCountAction counting;
    counting.setCanApproximate(false);
    counting.apply(root);
    EXPECT_EQ(unsigned(counting.getTriangleCount()), mesh->numTriangles());
    SoSearchAction search;
    search.setType(SoVertexProperty::getClassTypeId());
    search.apply(root);
    const auto* property = static_cast<SoVertexProperty*>(search.getPath()->getTail());
    for (int count : {property->vertex.getNum(), property->normal.getNum(), property->orderedRGBA.getNum()}) {
        EXPECT_EQ(unsigned(count), mesh->numVertices());
    }
    EXPECT_NEAR(property->normal[9][2], Exported(*mesh).normals[3 * 9 + 2], 0.001);
    root->unref();
    std::fclose(file);
}

TEST(GlintSurfaces, AreLitSortedAndRestricted)
{
    BallPicture picture;
    const auto mesh = ball().surface();
    const auto filled = [&] { return picture.of([&] { mesh->draw(gnTMesh::FILLED, 1, 0); }); };
    glEnable(GL_LIGHTING);
    glEnable(GL_DEPTH_TEST);
    mesh->setVecSign(-1);
    const GlintImage whole = filled();
    whole.keep("ball");
    // The ball's radius of 20 voxels is 80 pixels.
    EXPECT_NEAR(whole.countLit(), M_PI * 80 * 80, 100);
    // The pixel is near the ball's centre, where the normal faces the light. OpenGL's default
    // ambient light and material give 0.2 * 0.2, the diffuse part adds 0.8, together 0.84.
    EXPECT_NEAR(whole.at(93, 96).r, 255 * 0.84, 3);

    glDisable(GL_DEPTH_TEST);
    // Turns the view round, and without a depth test whatever is drawn last stays visible.
    // Unsorted, that is the far side, which faces away and gets only the ambient 0.04, about 10 of
    // 255. Sorting has to follow the current matrix to bring the near side to the front. The
    // scaling stays in force for the rest of the test.
    glScalef(1, 1, -1);
    EXPECT_LT(filled().at(93, 96).r, 20);
    mesh->sortingOn(1);
    EXPECT_NEAR(filled().at(93, 96).r, 255 * 0.84, 3);

    gnMask smaller(24, 24, 48);
    smaller.draw(GN_MASK_VOLUME, 4, GN_MASK_SET, 0);
    mesh->setMask(&smaller);
    const GlintImage masked = filled();
    // Pixels 70 and 120 are voxels 17 and 30. Only the quarter covered by the mask is hidden;
    // outside the smaller mask the surface stays visible.
    EXPECT_TRUE(!masked.at(70, 70).isLit() && masked.at(120, 70).isLit() && masked.at(70, 120).isLit());
    mesh->setMaskMask(3);
    mesh->setSubVolume(10, 30, 0, 47, 0, 47);
    mesh->subVolOn(1);
    for (int mode :
         {gnTMesh::VERTICES, gnTMesh::TRIANGLE_NORMALS, gnTMesh::OUTLINES, gnTMesh::FILLED, gnTMesh::VERTEX_NORMALS}) {
        const GlintImage::Bounds bounds = picture.of([&] { mesh->draw(mode, 0.5f, 1); }).litBounds();
        // The subvolume's x from 10 to 30 becomes pixels 40 to 119.
        EXPECT_NEAR(bounds.left, 40, 3) << mode;
        EXPECT_NEAR(bounds.right, 119, 3) << mode;
    }
    GLint polygonMode[2];
    glGetIntegerv(GL_POLYGON_MODE, polygonMode);
    EXPECT_EQ(polygonMode[0], GL_FILL);
}

TEST(GlintSurfaces, ABreakStopsMeshesAndContoursAndTheNextFrameIsWhole)
{
    BallPicture picture;
    const auto mesh = ball().surface();
    const auto contour = ball().contour();
    // Draws whole, broken, and whole again. The last picture must equal the first, so a break may
    // leave nothing behind. Checking has to be off before this returns, because the callback's
    // counter is a local variable.
    const auto check = [&](gnRestrictedDrawing& drawing, auto draw) {
        int calls = 0;
        drawing.setBreakCallback(countAndBreak, &calls);
        const GlintImage whole = picture.of(draw);
        drawing.breakCheckingOn(1);
        EXPECT_LT(picture.of(draw).countLit(), whole.countLit());
        drawing.breakCheckingOn(0);
        EXPECT_EQ(picture.of(draw).maxDifference(whole), 0);
        EXPECT_EQ(calls, 1);
    };
    // Two kinds of drawing at once: as one call is all that is allowed, a break in the first must
    // also keep the second from starting.
    check(*mesh, [&] { mesh->draw(gnTMesh::OUTLINES | gnTMesh::VERTEX_NORMALS, -3, 0); });
    check(*contour, [&] { contour->draw(1, 1, 1, gnContour::POINTS | gnContour::LINES, 1, 0); });
    check(*contour, [&] { contour->draw(1, 1, 1, gnContour::LINES, 1, 0); });
}

TEST(GlintContours, OfABallAreLoopsInTheirPlanesThroughSmoothingAndThinning)
{
    auto original = ball().contour(0);
    const gnContour copy = *original;
    const auto check = [](const gnContour& contour, float tolerance) {
        for (int set = 0; set < 3; ++set) {
            const ExportedLines lines(contour, set == 0, set == 1, set == 2);
            EXPECT_TRUE(lines.areLoops());
            EXPECT_EQ(lines.points.size(), contour.getNumPoints(set));
            for (const gnPoint3d& point : lines.points) {
                // Each set of contours lies in grid planes across its own axis, so that coordinate
                // must be whole, even after smoothing and thinning.
                ASSERT_EQ(point[set], std::round(point[set]));
                ASSERT_NEAR(gnVector3d(ballCenter, point).length(), 20, tolerance);
                ASSERT_TRUE(contour.findvertex(set, point));
            }
        }
    };
    original->smoothContours(0.3f, 5);
    check(*original, 0.2f);
    original->reduceContours(60, 2);
    check(*original, 0.2f);
    EXPECT_LT(original->getNumPoints(7), copy.getNumPoints(7) / 2);
    original.reset();
    // The copy must have survived the changes and the end of the original. Its tolerance is
    // tighter, as only linear interpolation is off here, by about 1 / (8 * 20) = 0.006.
    check(copy, 0.01f);
}

TEST(GlintContours, StraightLinesKeepTheirEndsAndBranchesLeaveNoLooseLinks)
{
    gnContour line;
    for (float x = 0; x < 9; ++x) {
        line.addEdge(1, {x, 0, 0}, {x + 1, 0, 0});
    }
    const std::unique_ptr<gnContour> branched(line.copy());
    line.smoothContours(1, 3);
    line.reduceContours(0, 5);
    EXPECT_EQ(line.getNumPoints(1), 10u);
    line.reduceContours(10, 1);
    const ExportedLines ends(line, 1, 1, 1);
    // All inner points are on the straight line and go, leaving one segment between the ends.
    ASSERT_EQ(ends.indices, (std::vector{0, 1, -1}));
    EXPECT_TRUE(ends.points[0].x() == 0 && ends.points[1].x() == 9);

    branched->addEdge(1, {4, 5, 0}, {4, 0, 0});
    // Nine edges and the branch make 10 segments of three indices. Point (4, 0, 0) has three of
    // them, so removing it leaves 7, or 21 indices.
    EXPECT_EQ(ExportedLines(*branched, 0, 1, 0).indices.size(), 30u);
    EXPECT_TRUE(branched->removeVertex(1, {4, 0, 0}));
    EXPECT_EQ(ExportedLines(*branched, 0, 1, 0).indices.size(), 21u);
}

TEST(GlintContours, AreDrawnUnlitAndRestricted)
{
    BallPicture picture;
    const auto contour = ball().contour(4);
    glEnable(GL_LIGHTING);
    glColor3f(1, 0, 0);
    gnMask smaller(48, 24, 48);
    smaller.draw(GN_MASK_VOLUME, 4, GN_MASK_SET, 0);
    contour->setMask(&smaller);
    contour->setMaskMask(4);
    const GlintImage image = picture.of([&] { contour->draw(0, 0, 1, gnContour::LINES, 2, 1); });
    image.keep("contours");
    // The mask hides y below 24, which is pixel 96. The ball's top at 24.1 + 20 = 44.1 is pixel
    // 176.
    EXPECT_NEAR(image.litBounds().bottom, 96, 1);
    EXPECT_NEAR(image.litBounds().top, 176, 1);
    // Every lit pixel is the plain colour, so lighting had no part in it, although it must be on
    // again afterwards.
    EXPECT_TRUE(std::count(image.pixels.begin(), image.pixels.end(), GlintPixel{255, 0, 0, 255}) == image.countLit());
    EXPECT_TRUE(glIsEnabled(GL_LIGHTING));
}
