// What the nodes add to Glint's frames, and their frames and surfaces beside VTK's.

#include "SoGlintScene.h"

#include "BallAndPeer.h"
#include "BestTime.h"
#include "SoGlintIsoSurface.h"
#include "SoGlintLookUpTable.h"
#include "SoGlintVolRen.h"

#include <Inventor/nodes/SoRotation.h>
#include <Inventor/nodes/SoTranslation.h>
#include <vtkMarchingCubes.h>
#include <vtkPolyData.h>

#include <fstream>

namespace {

/// The peer's view.
struct TurnedScene : SoGlintScene
{
    // The quotient is the number of pixels per unit in a picture that spans 2 * halfView units.
    TurnedScene() : SoGlintScene(pictureSide, pictureSide / halfView / 2)
    {
        camera->position.setValue(0, 0, 1000);
        // The angle is -20 degrees in radians. Turn and shift match the glRotatef() and
        // glTranslatef() calls in compareVolumes(), given an edge of 256, so a change here needs
        // one there.
        add<SoRotation>("rotation 0 1 0 -0.34906585");
        add<SoTranslation>("translation -128 -128 -128");
    }
};

// Times the volume node against a bare gnVolRen with the same voxels, table and view, then the
// node after a change of its table against VTK's ray caster.
void compareVolumes()
{
    vtkNew<vtkImageData> image;
    unsigned char* const voxels = fillImage(image, ballVoxel);
    const Phantom phantom(edge, ballVoxel);
    TurnedScene scene;
    auto* const table = scene.add<SoGlintLookUpTable>();
    table->alphaFactor = largestOpacity;
    phantom.feed(scene.add<SoGlintVolRen>()->image);

    GlintPicture picture(pictureSide, pictureSide);
    picture.ortho(-halfView, halfView, -halfView, halfView);
    glRotatef(-20, 0, 1, 0);
    glTranslatef(-edge / 2, -edge / 2, -edge / 2);
    glEnable(GL_DEPTH_TEST);
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    gnVolRen renderer;
    renderer.setData(voxels, image->GetDimensions());
    renderer.setLut(table->getLut(8));
    renderer.setRenderMode(GN_VOL_REN_RENDER_TEXTURE);
    const auto drawWithGlint = [&] {
        picture.makeCurrent();
        picture.clear();
        renderer.draw(0, 1, 1, 1);
        // Waits for the graphics card, since OpenGL calls may return before their drawing is done
        // and the time would come out too short.
        glFinish();
    };
    compareTimes("frame of the volume node", "gnVolRen", [&] { scene.render(); }, drawWithGlint);

    vtkNew<vtkGPUVolumeRayCastMapper> mapper;
    // Automatic adjustment would let VTK trade sampling for speed; a fixed distance keeps its
    // frames alike.
    mapper->SetAutoAdjustSampleDistances(0);
    mapper->SetSampleDistance(1);
    PeerView peer(image, mapper);
    const auto drawWithNewTable = [&] {
        // A new value for each run, so that every timed frame follows a change of the table node.
        table->greyCenter = table->greyCenter.getValue() + 0.01f;
        scene.render();
    };
    compareTimes("frame after a change of the table node", "VTK GPU", drawWithNewTable, [&] { peer.draw(); }, 8);
}

// A gyroid that repeats every 64 voxels. The sum of products lies between -1.5 and 1.5, so the
// values span 127.5 - 127.5 = 0 to 127.5 + 127.5 = 255.
int gyroidVoxel(int i, int j, int k)
{
    const double x = i * M_PI / 32, y = j * M_PI / 32, z = k * M_PI / 32;
    return int(127.5 + 85 * (std::sin(x) * std::cos(y) + std::sin(y) * std::cos(z) + std::sin(z) * std::cos(x)));
}

// Both extractors get the same voxels and the threshold 152.5, which no whole-numbered voxel can
// equal, so each voxel is clearly inside or outside.
void compareSurfaces()
{
    vtkNew<vtkImageData> image;
    fillImage(image, gyroidVoxel);
    const Phantom phantom(edge, gyroidVoxel);
    TurnedScene scene;
    auto* const surface = scene.add<SoGlintIsoSurface>("staticSteps 1 threshold 152.5 snap 0");
    phantom.feed(surface->image);
    const auto build = [&] {
        surface->cleanUpAll.touch();
        surface->createSurface.touch();
    };
    // Declared outside the lambda because the extractor and its output are gone at the end of each
    // run.
    long long triangles = 0;
    const auto buildWithPeer = [&] {
        vtkNew<vtkMarchingCubes> extractor;
        extractor->SetInputData(image);
        extractor->SetValue(0, 152.5);
        extractor->ComputeNormalsOn();
        extractor->ComputeScalarsOff();
        extractor->Update();
        triangles = extractor->GetOutput()->GetNumberOfPolys();
    };
    compareTimes("createSurface", "VTK cubes", build, buildWithPeer, 3);
    std::printf("    %s; the peer has %lld\n", surface->info.getValue().getString(), triangles);

    const auto draw = [&](bool asShapes) {
        surface->useInvTree = asShapes;
        scene.render();
    };
    compareTimes("surface drawn directly", "as shapes", [&] { draw(false); }, [&] { draw(true); }, 8);
}

double residentMegabytes()
{
    // The file starts with the total and the resident size, both in pages; the total is read only
    // to get past it.
    double total = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> total >> resident;
    return resident * getpagesize() / 1e6;
}

void measureGrowth()
{
    // Doubled coordinates take every second voxel of the ball, which shrinks it to half its size.
    const Phantom phantom(128, [](int x, int y, int z) { return ballVoxel(2 * x, 2 * y, 2 * z); });
    SoGlintScene scene(128);
    double before = 0;
    // The first round loads the driver and fills the kernel's cache.
    for (int round = 0; round <= 100; ++round) {
        auto* const volume = scene.add<SoGlintVolRen>();
        phantom.feed(volume->image);
        scene.render();
        scene.root->removeChild(volume);
        // Round 0 sets the baseline after its node is removed; the 100 rounds that follow make up
        // the growth.
        before = round == 0 ? residentMegabytes() : before;
    }
    std::printf("growth over 100 volume nodes of 128^3: %.1f MB\n", residentMegabytes() - before);
}

} // namespace

int main()
{
    // Runs first, while the process holds none of the volumes and pictures of the comparisons.
    measureGrowth();
    compareVolumes();
    compareSurfaces();
}
