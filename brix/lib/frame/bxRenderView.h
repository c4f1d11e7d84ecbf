#pragma once

#include "bxVolumeRenderSettings.h"
#include "SMLMatrix4f.h"
#include "SMLPlane.h"
#include "TTuple3.h"

#include <vector>

/// The camera, lights and planes of a frame, in the voxels of the intensity volume.
struct bxRenderView
{
    /// Both of length 1, in the space of the gradients: along the voxel axes, but to the world's scale.
    struct bxDirectionalLightVector
    {
        SMLVec3f light;
        SMLVec3f half;
    };

    bxRenderView() = default;
    bxRenderView(const bxVolumeRenderSettings& settings, const bxFloat3& voxelSize);

    /// False for a singular matrix; then the vectors mean nothing.
    bool isValid = false;
    bxViewFrustum frustum;
    SMLVec3f eyePosition;
    /// The normal of the slices, away from the eye.
    SMLVec3f viewDirection;
    /// Of the ray through the middle of the screen. With long voxels it is not the normal of the view plane.
    SMLVec3f rayDirection;
    /// Between planes that lie one voxel apart along viewDirection: their distance in the world, in units of the
    /// voxels' shortest side.
    float anisotropy = 1;
    bxDirectionalLightVector lights[bxVolumeIlluminationSettings::numLights];
    // In the same space, and of length 1.
    SMLVec3f toneShadingLight;
    SMLVec3f sightDirection;
    /// With normals that point outwards. None when the corners span no space.
    std::vector<SMLPlane> frustumPlanes;
    std::vector<SMLPlane> clipPlanes;
    /// Of the slab between the last two clip planes, away from the eye. Zero without one, and for one that is seen more
    /// from the side than from the front.
    SMLVec3f slabNormal;
    std::vector<SMLPlane> drawPlanes;
};
