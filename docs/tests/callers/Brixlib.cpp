// A volume that is fed slice by slice, read and drawn.

#include "Canvas.h"

#include <bxVolumeDataCreatorInterface.h>
#include <bxVolumeRenderer.h>
#include <cmath>

constexpr int width = 100, height = 80, depth = 60;

/// A bright box in the middle of the left half.
uint16_t voxelAt(int x, int y, int z)
{
    const bool isInside = x >= 10 && x < 40 && y >= 20 && y < 60 && z >= 10 && z < 50;
    return uint16_t(isInside ? 4000 : x + y + z);
}

std::vector<uint16_t> sliceAt(int z)
{
    std::vector<uint16_t> slice;
    for (int i = 0; i < width * height; ++i) {
        slice.push_back(voxelAt(i % width, i / width, z));
    }
    return slice;
}

bool build(int numSlices)
{
    bxImageLoader::ImageAttributes attributes;
    attributes.size[attributes.X] = width;
    attributes.size[attributes.Y] = height;
    attributes.size[attributes.Z] = depth;
    attributes.numBytesPerChannel = 2;
    attributes.dataType = bxImage::UInt16;
    attributes.maxValue = 4095;
    bxVolumeDataCreatorInterface creator;
    EXPECT(creator.setup(attributes, {}, "volume.brix"));
    for (int z = 0; z < numSlices; ++z) {
        EXPECT(creator.addSlice(sliceAt(z).data()));
    }
    return creator.finish();
}

int main()
{
    bxVolumeDataInterface volume;
    EXPECT(!build(depth - 1) && !volume.loadDataFromCacheFile("volume.brix"));
    EXPECT(build(depth) && volume.loadDataFromCacheFile("volume.brix"));

    std::vector<uint16_t> slice(width * height);
    EXPECT(volume.getSubImage(slice.data(), volume.getMaxDepth(), 0, 0, 30, width, height, 1, 0, 0));
    EXPECT(slice == sliceAt(30));

    // Seen along z, one voxel is two pixels wide.
    const Canvas canvas(200);
    glMatrixMode(GL_PROJECTION);
    glOrtho(0, 100, 0, 100, 0, 100);
    glMatrixMode(GL_MODELVIEW);
    glTranslatef(0, 0, -80);
    std::vector<float> table(4 * 4096);
    std::fill(table.end() - 4 * 1096, table.end(), 1.0f);
    const bxColorTableProviderPointer colors(new bxRGBAColorTableTextureProvider);
    colors->setName("lutTexture");
    colors->setRGBALut(4096, 1, 1, table.data());
    bxVolumeRenderer::RenderSettings settings;
    settings.modelViewMatrix[11] = -80;
    settings.renderQuality.qualityMode = 2;

    bxVolumeRenderer renderer;
    renderer.unlockContext(1);
    renderer.loadDataFromVolumeDataInterface(renderer.Intensity, &volume);
    renderer.setColorTables({colors});
    renderer.applyRenderSettings(settings);
    EXPECT(renderer.draw());
    renderer.lockContext();
    EXPECT(std::abs(canvas.getLitShare() - 0.3 * 0.4) < 0.01);
}
