#include "brixSharedSettings.h"

SbMatrix
brixPlaceImage(const SoSFKXImage& image, const SbVec3f& center, const SbVec3f& scale, const SbRotation& rotation)
{
    int x = 0, y = 0, z = 0;
    image.getSize(x, y, z);
    SbVec3f ownCenter;
    image.mapVoxelToWorld(SbVec3f(x, y, z) / 2, ownCenter);
    SbMatrix fromCenter, unturn, unscale, toOwnCenter, toVoxels;
    fromCenter.setTranslate(-center);
    unturn.setRotate(rotation.inverse());
    unscale.setScale(SbVec3f(1 / scale[0], 1 / scale[1], 1 / scale[2]));
    toOwnCenter.setTranslate(ownCenter);
    image.getWorldToVoxelMatrix(toVoxels);
    return fromCenter * unturn * unscale * toOwnCenter * toVoxels;
}
