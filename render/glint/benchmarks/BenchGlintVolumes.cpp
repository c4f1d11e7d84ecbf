// Frames of a ball of 256^3 voxels in a picture of 512^2, beside VTK's two ray casters; and what the textures weigh.

#include "BestTime.h"
#include "GlintPicture.h"
#include "gnLookUpTable.h"
#include "gnVolRen.h"

#include "BallAndPeer.h"

#include <malloc.h>
#include <vtkFixedPointVolumeRayCastMapper.h>

namespace {

double bytesPerVoxelInUse()
{
    const struct mallinfo2 heap = mallinfo2();
    return double(heap.uordblks + heap.hblkhd) / (edge * edge * edge);
}

} // namespace

int main()
{
    vtkNew<vtkImageData> image;
    unsigned char* const voxels = fillImage(image, ballVoxel);

    GlintPicture picture(pictureSide, pictureSide);
    picture.ortho(-halfView, halfView, -halfView, halfView);
    glRotatef(-20, 0, 1, 0);
    glTranslatef(-edge / 2, -edge / 2, -edge / 2);
    glEnable(GL_DEPTH_TEST);
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    gnLookUpTable table;
    table.multChannel(1, 1, 1, largestOpacity);
    gnVolRen renderer;
    renderer.setData(voxels, image->GetDimensions());
    renderer.setLut(&table);
    renderer.setRenderMode(GN_VOL_REN_RENDER_TEXTURE);
    const auto draw = [&] {
        picture.makeCurrent();
        picture.clear();
        renderer.draw(0, 1, 1, 1);
        glFinish();
    };
    bool tinted = false;
    const auto drawWithNewTable = [&] {
        tinted = !tinted;
        table.multChannel(tinted ? 0.5f : 2, 1, 1, 1);
        draw();
    };

    // The first frame also has the driver compile its programs, which it keeps.
    draw();
    renderer.updateData();
    const double before = bytesPerVoxelInUse();
    double most = 0;
    for (int frame = 0; frame < 60; ++frame) {
        draw();
        most = std::max(most, bytesPerVoxelInUse() - before);
    }
    const double settled = bytesPerVoxelInUse() - before;
    renderer.updateData();
    draw();
    renderer.updateData();
    std::printf(
        "bytes a voxel: at most %.2f while the three stacks are loaded, %.2f then, %.2f after updateData\n", most,
        settled, bytesPerVoxelInUse() - before);
    for (int frame = 0; frame < 60; ++frame) {
        draw();
    }
    picture.read().keep("ball-texture");

    vtkNew<vtkGPUVolumeRayCastMapper> gpuMapper;
    gpuMapper->SetAutoAdjustSampleDistances(0);
    gpuMapper->SetSampleDistance(1);
    PeerView gpu(image, gpuMapper);
    compareTimes("texture frame", "VTK GPU", draw, [&] { gpu.draw(); });
    compareTimes("frame after a change of the table", "no change", drawWithNewTable, draw);

    renderer.setRenderMode(GN_VOL_REN_RENDER_FSVR_COLOR);
    draw();
    picture.read().keep("ball-software");
    vtkNew<vtkFixedPointVolumeRayCastMapper> fixedPointMapper;
    fixedPointMapper->SetAutoAdjustSampleDistances(0);
    fixedPointMapper->SetSampleDistance(1);
    PeerView fixedPoint(image, fixedPointMapper);
    compareTimes("software frame", "VTK CPU", draw, [&] { fixedPoint.draw(); });
}
