#pragma once

#include "ReferenceRayCaster.h"
#include "Stage.h"

#include <gtest/gtest.h>

/// The ways to draw a scene, as bits.
enum Path : unsigned {
    GLSL = 1,
    ARB = 2,
    Rays = 4,
    WholeSlices = 8,
    WholeRays = 16,
    Legacy3D = 32,
    Legacy2D = 64,
    AnyGLSL = GLSL | Rays | WholeSlices | WholeRays,
    AnyShader = AnyGLSL | ARB,
    AnyPath = AnyShader | Legacy3D | Legacy2D
};

inline std::string getPathName(Path path)
{
    static const char* const names[] = {"GLSL", "ARB", "Rays", "WholeSlices", "WholeRays", "Legacy3D", "Legacy2D"};
    return names[__builtin_ctz(path)];
}

inline void choosePath(bxVolumeRenderSettings& settings, Path path)
{
    settings.debugSettings.allowGLSLShaders = path != ARB;
    settings.useRayCasting = path & (Rays | WholeRays);
    settings.useWholeVolumeTextureRenderer = path & (WholeSlices | WholeRays);
    settings.useLegacyRenderer = path & (Legacy3D | Legacy2D);
    settings.use3DTextures = path != Legacy2D;
}

/// Whether the last frame went that way, as far as its texts and counters tell.
inline bool tookPath(Stage& stage, Path path)
{
    std::string info;
    stage.renderer.getRenderModeInfo(info);
    const auto says = [&](const char* text) { return info.find(text) != info.npos; };
    if (path & (Legacy3D | Legacy2D | ARB)) {
        return says(path == ARB ? "!!ARBfp1.0" : path == Legacy3D ? "3D Textures" : "2D Textures");
    }
    const bool isWhole = stage.getLastFrame()._numNodesRendered == 0;
    return says("texMin") == bool(path & (Rays | WholeRays)) && isWhole == bool(path & (WholeSlices | WholeRays));
}

/// Draws the stage's scene on each of the paths. 99% of the pixels must be within the tolerance of the reference.
/// Returns the picture of the first.
inline Picture expectReferencePicture(Stage& stage, unsigned paths, const std::string& name, double tolerance = 3)
{
    std::map<std::tuple<bool, bool, bool>, Picture> references;
    Picture first;
    for (unsigned bit = 1; bit <= paths; bit *= 2) {
        const Path path = Path(bit & paths);
        if (!path) {
            continue;
        }
        const bxVolumeRenderSettings& settings = stage.scene.settings;
        ReferenceMethod method;
        method.classifiesFirst = path & (Legacy3D | Legacy2D);
        method.axisParallel = path == Legacy2D;
        method.onTheFlyGradients =
            settings.renderMode == settings.Illuminated &&
            (path & (WholeSlices | WholeRays) || settings.gradientQuality == GradientQualityHighest);
        Picture& reference = references[{method.classifiesFirst, method.axisParallel, method.onTheFlyGradients}];
        if (reference.empty()) {
            reference = castReferenceRays(stage.scene, method);
            keepPicture(reference, name + "-" + getPathName(path) + "-reference");
            EXPECT_GT(shareOfDifferences(reference, Picture(reference.size(), stage.scene.background), 20), 0.04)
                << "too faint to prove much";
        }

        choosePath(stage.scene.settings, path);
        const Picture picture = stage.draw();
        keepPicture(picture, name + "-" + getPathName(path));
        EXPECT_LE(shareOfDifferences(picture, reference, tolerance), 0.01) << getPathName(path);
        EXPECT_TRUE(tookPath(stage, path)) << getPathName(path);
        first = first.empty() ? picture : first;
    }
    return first;
}

inline void addPlane(float (*planes)[4], int& count, const Vec& normal, const Vec& point)
{
    const Vec n = unit(normal);
    std::copy_n(n.begin(), 3, planes[count]);
    planes[count++][3] = float(dot(n, point));
}

inline void addClipPlane(Scene& scene, const Vec& normal, const Vec& point)
{
    addPlane(scene.settings.clipPlanes, scene.settings.numClipPlanes, normal, point);
}
