/*
 * Turns a world position into voxel coordinates as soon as the position or the input image
 * changes. It has no output image; the results are written to fields, as a vector and as single
 * numbers.
 */
#include "WorldVoxelConvert.h"

namespace kx {

KX_CLASS_SOURCE(WorldVoxelConvert)

WorldVoxelConvert::WorldVoxelConvert() : ClassifierModule(1, 0)
{
    addFields<BoolField>("intVoxelCoords voxelMode worldMode");
    addFields<FloatField>("voxelX voxelY voxelZ worldX worldY worldZ");
    addFields<Vec3fField>("voxelPos worldPos");
    addFields<StringField>("keepConstant");
    handleNotificationOn();
}

void WorldVoxelConvert::handleNotification(Field* changed)
{
    // The fields written below notify too; this test ends those calls at once, so they cannot
    // start another conversion.
    if (changed != getInputField(0) && changed->getName() != "worldPos") {
        return;
    }
    const Tvec3 world = field<Vec3fField>("worldPos").getVectorValue();
    const PagedImg* const image = getUpdatedInImg(0);
    const Tvec3 voxel = image ? image->getToVoxelMatrix().transformPoint(world) : Tvec3();
    for (size_t axis = 0; axis < 3; ++axis) {
        field<FloatField>(std::string("world") + "XYZ"[axis]).setDoubleValue(world[axis]);
        field<FloatField>(std::string("voxel") + "XYZ"[axis]).setDoubleValue(voxel[axis]);
    }
    field<Vec3fField>("voxelPos").setVectorValue(voxel);
}

} // namespace kx
