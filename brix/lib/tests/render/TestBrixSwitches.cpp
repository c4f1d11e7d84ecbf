// Run once for each BRIX_NO_... switch: whatever is asked for, the best that is left gives the reference's picture.

#include "RenderPaths.h"

#include <clocale>

namespace {

// It counts whether the variable is set, not what it holds: a value of 0 switches the feature off
// too.
bool isSwitchedOff(const std::string& feature)
{
    return std::getenv(("BRIX_NO_" + feature).c_str());
}

} // namespace

TEST(BrixSwitches, whatIsLeftGivesThePicture)
{
    // In a locale with a decimal comma, the C functions write and read 0.5 as "0,5", which would
    // spoil numbers in shader text.
    std::setlocale(LC_ALL, ""); // as Qt does
    Scene scene = plainScene();
    ReferenceMethod method;
    method.axisParallel = isSwitchedOff("3D_TEXTURES");
    // Color is looked up before filtering when either feature is missing. A missing GLSL alone
    // doesn't change the method.
    method.classifiesFirst = method.axisParallel || isSwitchedOff("ARB_FRAGMENT_PROGRAM");
    if (!method.classifiesFirst) {
        scene.mask = Grid({23, 30, 19}, 255, [](const Vec& p, int, int) { return p[0] / 10; });
        // Origin and spacing differ from the volume's, so a mask looked up by voxel index instead
        // of by place would show.
        scene.mask.origin = {3, -2, 4};
        scene.mask.spacing = 2.2;
        scene.settings.maskVolumeProperties.mask = scene.settings.maskVolumeProperties.interpolate = true;
        scene.settings.maskVolumeProperties.binary = false;
        scene.settings.maskVolumeProperties.insideColor[2] = 0;
    }
    const Picture reference = castReferenceRays(scene, method);

    Stage stage(scene);
    for (const Path wish : {GLSL, Rays, WholeSlices, WholeRays}) {
        choosePath(stage.scene.settings, wish);
        EXPECT_LE(shareOfDifferences(stage.draw(), reference), 0.01) << getPathName(wish);
        // The order of the cases matters: missing 3-D textures outweigh missing fragment programs,
        // which outweigh missing GLSL. The wish is granted if none of them applies.
        EXPECT_TRUE(tookPath(
            stage, method.axisParallel      ? Legacy2D
                   : method.classifiesFirst ? Legacy3D
                   : isSwitchedOff("GLSL")  ? ARB
                                            : wish));
    }
    // 21 lies between 16 and 32, so a card that needs powers of two gets 32.
    EXPECT_EQ(bxBaseTexture::getSizeFor(bxInt3(21)).x, isSwitchedOff("NONPOW2") ? 32 : 21);
    EXPECT_EQ(
        bxVolumeRenderer::getMaximumSupportedDataBits(bxVolumeRenderer::Intensity), method.classifiesFirst ? 8 : 16);
}

TEST(BrixSwitches, lightAndCubicFilterFindTheirTexels)
{
    if (isSwitchedOff("3D_TEXTURES") || isSwitchedOff("ARB_FRAGMENT_PROGRAM")) {
        GTEST_SKIP() << "no shaders are left";
    }
    Scene scene = plainScene();
    scene.volume = Grid(scene.volume.size, 4095, [](const Vec& place, int, int) { return phantom(place, false); });
    scene.padSize = 3;
    scene.settings.renderMode = bxVolumeRenderSettings::Illuminated;
    scene.settings.illuminationSettings.directionalLights[0] = {true, 1, 1, 1, 0.7f, {1, 1, 1}};
    scene.settings.filterVolumeData = isSwitchedOff("GLSL") ? FilterLinear : FilterCubic;
    scene.settings.renderQuality.samplingRate = 1;
    for (const bool onTheFly : {false, true}) {
        // The highest quality is held against a reference that takes its gradients on the fly, the
        // one below against a reference that does not.
        scene.settings.gradientQuality = onTheFly ? GradientQualityHighest : GradientQualityHigh;
        EXPECT_LE(shareOfDifferences(Stage(scene).draw(), castReferenceRays(scene, {false, false, onTheFly}), 8), 0.01);
    }
}
