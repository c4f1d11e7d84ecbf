#pragma once

#include "kxBrixVolumeToImage.h"
#include "kxOrthoCoord.h"

#include <array>

namespace kx {

/// Gives one level of a volume three times: outputs 0, 1 and 2 have its slices along z, y and x. By the world
/// coordinates each picture has the head up and the patient's right on the left, and is never a mirror image. Every
/// voxel keeps its place in the world. Gradients have no such views.
class BrixVolumeToOrthoImages : public BrixVolumeToImage
{
    KX_CLASS(BrixVolumeToOrthoImages, BrixVolumeToImage)
public:
    BrixVolumeToOrthoImages();

protected:
    void calcOutImageProps(int output) override;
    void calcOutSubImage(SubImg* out, int output, SubImg* in) override;

private:
    ImageVector
    getOutPageExt(const ImageVector& sourceExtent, const ImageVector& sourcePageExtent, int dataType, int output) const;

    struct View
    {
        OrthoCoordTrafo transform;
        bool mirrors[2] = {}; ///< its x and y
    };
    std::array<View, 3> _views;
};

} // namespace kx
