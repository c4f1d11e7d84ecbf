/*
 * Keeps the choice of a part in step with the image it was made for. The outputs hold that image's
 * extents; when others arrive, followExtents resets the part to the whole. getSubVolume clamps on
 * reading and leaves the fields as they are.
 */
#include "SoGlintSubVolume.h"

void SoGlintSubVolume::watchChoices(SoGlintFieldWatcher& watcher, const SoSFKXImage& image)
{
    for (SoSFInt32* field :
         {&subVolOriginX, &subVolOriginY, &subVolOriginZ, &subVolSizeX, &subVolSizeY, &subVolSizeZ}) {
        watcher.watch({field}, [this, field, &image] {
            // Kept aside, as followExtents may overwrite this very field.
            const int chosen = field->getValue();
            if (image.isValid()) {
                int x = 0, y = 0, z = 0;
                image.getSize(x, y, z);
                followExtents(x, y, z);
            }
            setIfChanged(*field, chosen);
        });
    }
}

void SoGlintSubVolume::followExtents(int x, int y, int z)
{
    if (sizeOutputX.getValue() == x && sizeOutputY.getValue() == y && sizeOutputZ.getValue() == z) {
        return;
    }
    sizeOutputX = x;
    sizeOutputY = y;
    sizeOutputZ = z;
    subVolOriginX = 0;
    subVolOriginY = 0;
    subVolOriginZ = 0;
    subVolSizeX = x;
    subVolSizeY = y;
    subVolSizeZ = z;
}

gnBBox SoGlintSubVolume::getSubVolume(const SoGlintVolumeWrapper& volume) const
{
    const int extents[] = {volume.getSizeX(), volume.getSizeY(), volume.getSizeZ()};
    const int origins[] = {subVolOriginX.getValue(), subVolOriginY.getValue(), subVolOriginZ.getValue()};
    const int sizes[] = {subVolSizeX.getValue(), subVolSizeY.getValue(), subVolSizeZ.getValue()};
    int box[3][2];
    for (int axis = 0; axis < 3; ++axis) {
        // An empty axis counts as one voxel, or the clamps would get an invalid range.
        const int extent = std::max(extents[axis], 1);
        // With extent 10, origin 8 and size 99999 give the box from 8 to 10.
        const int origin = box[axis][0] = std::clamp(origins[axis], 0, extent - 1);
        box[axis][1] = origin + std::clamp(sizes[axis], 1, extent - origin);
    }
    return gnBBox(box);
}
