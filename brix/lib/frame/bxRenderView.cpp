/*
 * Derives the geometry of a frame from the settings: eye, directions, lights and planes. The
 * inverse of the model-view matrix brings points and directions from eye space to voxels.
 * Directions meant for gradients are then stretched to the world's proportions and normalised.
 * Planes get normals of length 1, so that their distances are measured in voxels.
 */
#include "bxRenderView.h"

#include "bxImageStatistics.h"

#include <algorithm>
#include <cmath>

namespace {

std::vector<SMLPlane> toUnitPlanes(const float (*planes)[4], int count, int maxCount)
{
    // A negative count gives no planes, and one that is too large stops at the end of the
    // settings' array.
    std::vector<SMLPlane> result(std::clamp(count, 0, maxCount));
    for (size_t i = 0; i < result.size(); ++i) {
        const SMLVec3f normal(planes[i]);
        result[i].normal = normal.Normalized();
        // Dividing both parts by the same length leaves the plane where it is: (0, 0, 2, -10)
        // becomes (0, 0, 1, -5). A zero normal keeps its d, to avoid a division by zero.
        result[i].d = normal.Length() > 0 ? planes[i][3] / normal.Length() : planes[i][3];
    }
    return result;
}

std::vector<SMLPlane> toFrustumPlanes(const bxViewFrustum& frustum)
{
    // The side planes are spanned by the far corners, as the near ones may lie too close to each other for floats.
    static const int faces[6][3] = {{4, 5, 0}, {7, 6, 3}, {5, 6, 1}, {4, 7, 0}, {4, 7, 5}, {4, 7, 5}};
    SMLVec3f centre;
    for (const auto& corner : frustum.corners) {
        centre += SMLVec3f(corner) / 8;
    }
    std::vector<SMLPlane> planes;
    for (const auto& face : faces) {
        SMLPlane plane(
            SMLVec3f(frustum.corners[face[0]]), SMLVec3f(frustum.corners[face[1]]), SMLVec3f(frustum.corners[face[2]]));
        // After the four sides, the fifth plane takes the far plane's normal and passes through
        // near corner 0. This takes near and far to be parallel.
        if (planes.size() == 4) {
            plane = SMLPlane(plane.normal, SMLVec3f(frustum.corners[0]));
        }
        // A mirroring matrix turns the winding of the corners round.
        if (plane.Distance(centre) > 0) {
            plane.normal = -plane.normal;
            plane.d = -plane.d;
        }
        // Written as a negation so that NaN fails too. A flat frustum has its centre on a plane,
        // and then no planes are returned.
        if (!(plane.Distance(centre) < 0)) {
            return {};
        }
        planes.push_back(plane);
    }
    return planes;
}

} // namespace

bxRenderView::bxRenderView(const bxVolumeRenderSettings& settings, const bxFloat3& voxelSize)
    : frustum(settings.viewFrustum), frustumPlanes(toFrustumPlanes(frustum)),
      clipPlanes(toUnitPlanes(settings.clipPlanes, settings.numClipPlanes, settings.maxClipPlanes)),
      drawPlanes(toUnitPlanes(settings.drawPlanes, settings.numDrawPlanes, settings.maxDrawPlanes))
{
    SMLMatrix4f inverse;
    isValid = inverse.Invert(SMLMatrix4f(settings.modelViewMatrix));
    inverse.TransformPoint(SMLVec3f::ZERO, eyePosition);
    rayDirection = inverse.TransformDirection({0, 0, -1}).Normalized();
    // The third row of the matrix gives a voxel's z in eye space.
    const SMLVec3f planeNormal = -SMLVec3f(settings.modelViewMatrix + 8).Normalized();
    // Slices parallel to the view plane need its normal; otherwise the middle ray serves.
    viewDirection = settings.geometryMode == settings.ViewPlaneParallel ? planeNormal : rayDirection;

    const bxFloat3 relative = 1.f / bxImageStatistics::getSlopeScale(voxelSize);
    const auto scaled = [&](const SMLVec3f& v) {
        return SMLVec3f(v.x * relative.x, v.y * relative.y, v.z * relative.z);
    };
    const auto fromEyeSpace = [&](const SMLVec3f& v) { return scaled(inverse.TransformDirection(v)).Normalized(); };
    sightDirection = fromEyeSpace({0, 0, -1});
    // A plane's normal scales inversely to its points, hence the division. If relative is (1, 1,
    // 3) and the view goes along z, the length is 1/3 and the anisotropy 3.
    const SMLVec3f inWorld(viewDirection.x / relative.x, viewDirection.y / relative.y, viewDirection.z / relative.z);
    anisotropy = std::max(1.f, 1 / inWorld.Length());
    if (clipPlanes.size() >= 2) {
        const SMLVec3f& normal = clipPlanes.back().normal;
        const float slope = normal.Dot(rayDirection);
        // Both normals have length 1, so the slope is a cosine, and 0.7 allows about 45 degrees.
        // The cross product's length is the sine between the two planes, near zero for parallel
        // ones.
        if (std::abs(slope) > 0.7f && normal.Cross(clipPlanes[clipPlanes.size() - 2].normal).Length() < 1e-3f) {
            slabNormal = slope > 0 ? normal : -normal;
        }
    }

    const bxVolumeIlluminationSettings& illumination = settings.illuminationSettings;
    for (int i = 0; i < illumination.numLights; ++i) {
        const float phi = illumination.directionalLights[i].phi, rho = illumination.directionalLights[i].rho;
        // Rho is the angle from the viewing axis and phi turns around it. With rho = 0 the light
        // goes along the view, and half equals sightDirection.
        lights[i].light = fromEyeSpace({std::cos(phi) * std::sin(rho), std::sin(phi) * std::sin(rho), -std::cos(rho)});
        lights[i].half = (lights[i].light + sightDirection).Normalized();
    }
    const float angle = illumination.toneShading.angle;
    // The light lies in the plane of the screen: angle 0 gives (0, -1, 0) in eye space.
    toneShadingLight = fromEyeSpace({-std::sin(angle), -std::cos(angle), 0});
}
