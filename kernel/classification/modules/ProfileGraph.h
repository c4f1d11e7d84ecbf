#pragma once

#include "CurveModule.h"

namespace kx {

/// By growing CT value. The first stands for all from Fat on.
enum Material {
    AllDense,
    Background,
    Air,
    Lung,
    Fat,
    Water,
    SoftTissue,
    EnhancedTissue,
    EnhancedVessel,
    Bone,
    HardBone,
    Metal,
    NumMaterials
};

constexpr const char* axisModes[] = {"sliceNumber"};

/// On "computeCurves", measures how much of each material the slices of a patient hold.
///
/// "outputFractionCurves" has 12 curves of area in cm² over the slice number, in the order of Material; it is null
/// until then, after a new image, and after a failure, which "status" names. Voxels at the image's minimum are outside.
/// "output0" is the material of each voxel, 0 outside.
class ProfileGraph : public ClassifierModule
{
    KX_CLASS(ProfileGraph, BaseOp)
public:
    ProfileGraph();

protected:
    void handleNotification(Field* changed) override;
    void calcOutImageProps(int output) override;
    void calcInSubImageProps(int input, SubImg* inProps, int output) override;
    void calcOutSubImage(SubImg* out, int output, SubImg* in) override;

private:
    /// The material of each CT value, found by the value's bits.
    std::vector<uint8_t> materialTable(short outside) const;
    /// Gives an error code.
    int measure(Curves& curves);

    ListOutput<CurveList> _curves;
    std::vector<uint8_t> _pageMaterials;
};

} // namespace kx
