#pragma once

#include "SliceShape.h"

#include <map>

namespace kx {

enum BodyRegion { Head, CompleteHead, Neck, UpperLung, LowerLung, Liver, Abdomen, LowerBones, Legs, NumBodyRegions };

/// In cm².
struct SliceAreas
{
    float dense; ///< fat and all that is denser
    float lung;
    float fat;
    float tissue; ///< between fat and bone
    float bone;
    float hardBone; ///< the densest part of the bone
};

struct BodySlice
{
    SliceAreas areas;
    SliceShape shape;
};

/// The regions that slices show, each with the index of its middle slice. The slices lie `distance` millimetres apart,
/// the lowest first.
std::map<BodyRegion, size_t> findBodyRegions(std::vector<BodySlice> slices, double distance);

} // namespace kx
