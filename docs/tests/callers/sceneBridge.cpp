// A scan lies in a scene where the scanner saw it.

#include "expect.h"

#include <Inventor/actions/SoGetBoundingBoxAction.h>
#include <Inventor/nodes/SoCube.h>
#include <Inventor/nodes/SoSeparator.h>
#include <kxCAPI.h>
#include <sceneBridge.h>
#include <SoKXTransform.h>
#include <string>

int main(int, char** arguments)
{
    // && keeps the order: a step runs only after the one before it has succeeded.
    EXPECT(KXInit(1, 8, 23) && KXLoadLibrary("KXImageLoad") == 0 && InvInitInventor());
    void* const load = KXCreateModuleFromName("ImageLoad");
    auto* const scene = new SoSeparator;
    auto* const place = new SoKXTransform;
    // Nodes start with a count of zero, so without this reference apply() would delete the scene
    // when it lets go of it.
    scene->ref();
    // A transform acts on the siblings after it, so it must precede the cube.
    scene->addChild(place);
    scene->addChild(new SoCube);
    place->image.connectFromKX(KXModuleGetField(load, "output0"));
    KXFieldSetValue(KXModuleGetField(load, "filename"), (arguments[1] + std::string("/HeadCT")).c_str());

    int x = 0, y = 0, z = 0;
    place->image.getSize(x, y, z);
    EXPECT(x == 256 && y == 256 && z == 14);
    short voxel = 0;
    const int signed16Bit = 2;
    // Reads the one voxel in the middle, as 128 is half of 256 and 7 half of 14.
    EXPECT(place->image.getTile3D(&voxel, signed16Bit, 128, 128, 7, 1, 1, 1) && voxel > 0 && voxel < 100);

    // The cube is two voxels wide, and the scanner was tilted a little.
    SoGetBoundingBoxAction action(SbViewportRegion(100, 100));
    action.apply(scene);
    float width = 0, height = 0, depth = 0, voxelWidth = 0, voxelHeight = 0, voxelDepth = 0;
    action.getBoundingBox().getSize(width, height, depth);
    place->image.getVoxelSize(voxelWidth, voxelHeight, voxelDepth);
    // The box follows the scene's axes, so a tilted cube fills more depth; hence the wider
    // tolerance there.
    EXPECT(std::abs(width - 2 * voxelWidth) < 0.01 && std::abs(depth - 2 * voxelDepth) < 1);

    place->image.disconnectFromKX();
    EXPECT(!place->image.isValid());
    KXDeleteModule(load);
    scene->unref();
}
