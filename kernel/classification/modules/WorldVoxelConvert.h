#pragma once

#include "ClassifierModule.h"

namespace kx {

/// Gives "worldPos" in the voxels of its input; 0 without an image.
class WorldVoxelConvert : public ClassifierModule
{
    KX_CLASS(WorldVoxelConvert, BaseOp)
public:
    WorldVoxelConvert();

protected:
    void handleNotification(Field* changed) override;
};

} // namespace kx
