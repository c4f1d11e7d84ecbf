// Blend modes, filters, formats and views: on every path the picture is that of the reference ray-caster.

#include "RenderPaths.h"

namespace {

using Settings = bxVolumeRenderSettings;

struct View
{
    const char* name;
    std::function<void(Scene&)> change;
    unsigned paths = AnyPath;
};

void useBytes(Scene& scene, int numChannels)
{
    const auto formula = [](const Vec& place, int channel, int) {
        return phantom(place + Vec{4.0 * channel, 0, -3.0 * channel}, true) * (1 + 0.2 * channel);
    };
    scene.volume = Grid(scene.volume.size, 255, formula, numChannels);
    scene.table =
        Table(256, 1, [](double v, int) { return Color{1 - v * v, v, 0.5 + 0.5 * std::cos(5 * v), 0.25 * v * v}; });
}

void useMode(Scene& scene, Settings::BlendModeConstants mode, double brightness, double background)
{
    scene.settings.blendMode = mode;
    scene.background = {background, background, background, 1};
    scene.table = Table(4096, 1, [=](double v, int) { return Color{v, std::sqrt(v), 1 - v, 0.1} * brightness; });
}

/// Up to the first value they are black.
void useRisingColors(Scene& scene, double first, double last)
{
    scene.settings.blendMode = Settings::MIP;
    scene.table = Table(4096, 1, [=](double v, int) {
        const double brightness = std::clamp((v - first) / (last - first), 0.0, 1.0);
        return Color{brightness, std::sqrt(brightness), 0.5 * brightness, 1};
    });
}

void look(Scene& scene, double yaw, double pitch, int padSize)
{
    scene.camera.yaw = yaw;
    scene.camera.pitch = pitch;
    scene.padSize = padSize;
}

/// The card interpolates the fixed-function paths' colours in eight bits. Along an axis all samples of a ray round the
/// same way, which faint material would add up.
void lookAlongAxis(Scene& scene, double yaw, double pitch, int padSize)
{
    look(scene, yaw, pitch, padSize);
    scene.table = Table(4096, 1, [](double v, int) {
        return Color{0.2 + 0.8 * v, 0.5 + 0.4 * std::sin(7 * v), 1 - v, v > 0.4 ? 0.5 : 0.02};
    });
}

void usePerspective(Scene& scene, double distance, double halfWidth)
{
    scene.camera.perspective = true;
    scene.camera.distance = distance;
    scene.camera.halfWidth = halfWidth;
}

/// Voxels that differ much from their neighbours, and a table with a narrow band: here the filters differ.
void useFilter(Scene& scene, bxFilterMode filter)
{
    scene.volume = Grid({24, 22, 9}, 4095, [](const Vec& p, int, int) {
        const bool isInner = std::min({p[0], p[1], p[2], 24 - p[0], 22 - p[1], 9 - p[2]}) > 2;
        return isInner * (0.5 + 0.5 * std::sin(1.3 * p[0]) * std::cos(0.9 * p[1] + 0.4 * p[2]));
    });
    scene.table =
        Table(4096, 1, [](double v, int) { return Color{v, 1 - v, 0.5, 0.6 * std::exp(-40 * (v - 0.6) * (v - 0.6))}; });
    scene.nodeSize = 10;
    scene.padSize = filter == FilterCubic ? 3 : 1;
    scene.camera.halfWidth = 15.1;
    scene.settings.filterVolumeData = filter;
}

const View views[] = {
    {"Oblique", [](Scene&) {}},
    {"Pad3", [](Scene& s) { look(s, 2.5, 0.7, 3); }},
    {"Perspective", [](Scene& s) { usePerspective(s, 90.3, 55); }},
    {"EyeInside", [](Scene& s) { usePerspective(s, 9.3, 4); }},
    {"EyeInTheFaceOfABrick",
     [](Scene& s) { look(s, 0, -1.57, 1), usePerspective(s, 1e-6, 2.5e-7), s.camera.target = {35, 14, 20.5}; }},
    {"CutByNearAndFarPlane", [](Scene& s) { s.camera.nearPlane = 192.3, s.camera.farPlane = 210.7; }},
    {"AlongMinusZ", [](Scene& s) { lookAlongAxis(s, 0, 0, 1); }},
    {"AlongZ", [](Scene& s) { lookAlongAxis(s, M_PI, 0, 3); }},
    {"AlongX", [](Scene& s) { lookAlongAxis(s, M_PI / 2, 0, 1); }},
    {"AlongMinusX", [](Scene& s) { lookAlongAxis(s, -M_PI / 2, 0, 3); }},
    {"AlongMinusY", [](Scene& s) { lookAlongAxis(s, 0, M_PI / 2, 3); }},
    {"AlongY", [](Scene& s) { lookAlongAxis(s, 0, -M_PI / 2, 1); }},
    {"SlicesInTheFacesOfBricks", [](Scene& s) { lookAlongAxis(s, 0, 0, 1), s.camera.distance = 200; },
     AnyShader | Legacy3D},
    {"LongVoxels", [](Scene& s) { s.voxelSize = {0.6, 1, 2.2}, look(s, 0.3, 1.1, 1); }},
    {"LongVoxelsCorrected", [](Scene& s) { s.voxelSize = {0.8, 1, 2}, s.settings.correctAnisotropy = true; }},
    {"Mirrored", [](Scene& s) { s.camera.mirrored = true; }},
    {"MirroredPerspective", [](Scene& s) { s.camera.mirrored = true, usePerspective(s, 70, 30); }},
    {"Bytes", [](Scene& s) { useBytes(s, 1); }},
    {"RGB", [](Scene& s) { useBytes(s, 3); }},
    {"Forced8Bit", [](Scene& s) { s.settings.force8bit = true; }},
    {"OneSlice",
     [](Scene& s) { s.volume = Grid({70, 61, 1}, 4095, [](const Vec& p, int, int) { return 0.5 + p[0] / 140; }); }},
    {"OddRateUncorrected",
     [](Scene& s) { s.settings.renderQuality.samplingRate = 0.7f, s.settings.correctAlpha = false; }},
    {"FrontToBack", [](Scene& s) { s.settings.debugSettings.frontToBackRendering = true; }},
    {"OpaqueWall", [](Scene& s) { s.wall = [](int x, int y) { return y < 30 ? 1 : 0.45 + 0.001 * x; }; }},
    {"MIP", [](Scene& s) { useMode(s, Settings::MIP, 1, 0); }},
    {"MIPOfRisingColors", [](Scene& s) { useRisingColors(s, 0.3, 1); }, AnyShader},
    {"MinIP", [](Scene& s) { useMode(s, Settings::MinIP, 1, 1); }},
    {"Add", [](Scene& s) { useMode(s, Settings::Add, 0.02, 0), s.settings.renderQuality.samplingRate = 1; }},
    {"ReverseSubtract",
     [](Scene& s) { useMode(s, Settings::ReverseSubtract, 0.02, 1), s.settings.renderQuality.samplingRate = 1; }},
    {"Subtract",
     [](Scene& s) {
         useMode(s, Settings::Subtract, 1, 0.2), s.settings.renderQuality.samplingRate = 0.25,
                                                 s.settings.filterVolumeData = FilterNearest;
     },
     AnyPath & ~(Rays | WholeRays)},
    {"Nearest", [](Scene& s) { useFilter(s, FilterNearest); }},
    {"Linear", [](Scene& s) { useFilter(s, FilterLinear); }},
    {"PreClassified", [](Scene& s) { useFilter(s, FilterLinearPreClass); }},
    {"Cubic", [](Scene& s) { useFilter(s, FilterCubic); }, AnyPath & ~ARB}};

class Pictures : public testing::TestWithParam<size_t>
{
};

} // namespace

TEST_P(Pictures, equalTheReference)
{
    const View& view = views[GetParam()];
    Scene scene = plainScene();
    view.change(scene);
    Stage stage(scene);
    expectReferencePicture(stage, view.paths, view.name);
}

INSTANTIATE_TEST_SUITE_P(Brix, Pictures, testing::Range<size_t>(0, std::size(views)), [](const auto& row) {
    return views[row.param].name;
});

TEST(BrixPictures, aMaximumOfRisingColorsIsThatOfItsSlices)
{
    const std::pair<const char*, std::function<void(Scene&)>> cases[] = {
        {"half black", [](Scene& s) { useRisingColors(s, 0.5, 0.7); }},
        {"never black", [](Scene& s) { useRisingColors(s, -0.2, 1); }},
        {"dark",
         [](Scene& s) {
             useRisingColors(s, 0, 1);
             s.table = Table(256, 1, [](double v, int) { return Color{0, 0, 0.5, 0.5} * std::max(v - 0.3, 0.0); });
         }},
        {"bytes in perspective",
         [](Scene& s) { useBytes(s, 1), usePerspective(s, 90.3, 55), useRisingColors(s, 0.3, 1); }},
        {"from inside", [](Scene& s) { usePerspective(s, 9.3, 4), useRisingColors(s, 0.3, 1); }},
        {"lit",
         [](Scene& s) { useRisingColors(s, 0.3, 1), s.settings.optimizationSettings.requiresGradients = BRIX_ON; }},
        {"outlined", [](Scene& s) { useRisingColors(s, 0.3, 1), s.settings.debugSettings.showOctree = true; }},
        {"cut and cubic", [](Scene& s) {
             useFilter(s, FilterCubic), addClipPlane(s, {1, 0, 0.5}, {12, 11, 4}), useRisingColors(s, 0.3, 1);
         }}};
    Canvas buffer(GL_RGBA8), window(0);
    const struct
    {
        const char* name;
        Canvas& canvas;
        Path path;
        /// Its left and lower edge.
        int viewport;
    } targets[] = {
        {"buffer", buffer, GLSL, 70}, {"buffer, whole slices", buffer, WholeSlices, 0}, {"window", window, GLSL, 0}};

    const int size = Canvas::windowSize;
    std::vector<float> depths(size * size);
    // Of two slices that are nearly as bright, rounding may choose either.
    const auto isWithinASlice = [](float a, float b) { return std::abs(a - b) < 0.002F; };
    for (const auto& [name, change] : cases) {
        for (const auto& target : targets) {
            Scene scene = plainScene();
            change(scene);
            scene.pictureSize = size;
            scene.background = {0.1, 0.3, 0.2, 0.3};
            scene.wall = [](int x, int y) { return y < 150 ? 1 : 0.45 + 0.0002 * x; };
            choosePath(scene.settings, target.path);
            Stage stage(scene);
            stage.beforeDraw = [&] {
                glViewport(target.viewport, target.viewport, size - target.viewport, size - target.viewport);
                glScissor(0, 0, 250, size);
                glEnable(GL_SCISSOR_TEST);
                glColorMask(GL_FALSE, GL_TRUE, GL_TRUE, GL_TRUE);
            };
            stage.afterDraw = [&] {
                glViewport(0, 0, size, size);
                glDisable(GL_SCISSOR_TEST);
                glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
                glReadPixels(0, 0, size, size, GL_DEPTH_COMPONENT, GL_FLOAT, depths.data());
            };
            const Picture picture = stage.draw(target.canvas);
            const std::vector<float> pictureDepths = depths;

            // A text of one's own gives each sample its colour.
            bxShaderDiagnosis diagnosis;
            stage.renderer.getShaderDiagnosis(diagnosis);
            stage.scene.settings.debugSettings.customGLSLShader = diagnosis.fragmentShader;
            EXPECT_EQ(shareOfDifferences(picture, stage.draw(target.canvas), 0), 0) << name << ", " << target.name;
            EXPECT_TRUE(std::equal(depths.begin(), depths.end(), pictureDepths.begin(), isWithinASlice))
                << name << ", " << target.name;
        }
    }
}

TEST(BrixOpacity, isThatOfTheWayThroughTheMaterial)
{
    Canvas window(GL_RGBA8);
    for (const double opacity : {0.001, 0.0232, 0.0236, 0.06, 0.2, 0.7}) {
        for (const int thickness : {1, 5}) {
            Scene scene = plainScene();
            scene.volume = Grid({80, 80, 80 / thickness}, 255, [](const Vec&, int, int) { return 0.5; });
            scene.voxelSize[2] = thickness;
            scene.table = Table(256, 1, [=](double v, int) { return Color{1, 1, 1, v > 0.3 ? opacity : 0}; });
            scene.settings.correctAnisotropy = true;
            Stage stage(scene);
            for (const auto& [yaw, way] : {std::pair{0.0, 80.0}, {M_PI / 4, 80 * std::sqrt(2)}, {M_PI / 2, 80.0}}) {
                for (const int quality : {0, 1}) {
                    for (const float rate : {1.f, 4.f, 8.f}) {
                        stage.scene.camera.yaw = yaw;
                        stage.scene.camera.pitch = 0;
                        stage.scene.settings.renderQuality.qualityMode = quality;
                        stage.scene.settings.renderQuality.samplingRate = rate;
                        EXPECT_NEAR(stage.draw(window)[48 * 96 + 48][0], 1 - std::pow(1 - opacity, way), 0.03)
                            << opacity << " in slices of " << thickness << " at rate " << rate << ", yaw " << yaw;
                    }
                }
            }
        }
    }
}

TEST(BrixOpacity, aMaximumHidesOnlyWhatItCovers)
{
    Scene scene = plainScene();
    scene.volume = Grid(scene.volume.size, 4095, [](const Vec& p, int, int) { return phantom(p, false); });
    useMode(scene, Settings::MIP, 1, 0);
    scene.table.entries[2] = 0; // air is black
    Stage stage(scene);
    std::vector<float> depths(scene.pictureSize * scene.pictureSize);
    stage.afterDraw = [&] {
        glReadPixels(0, 0, scene.pictureSize, scene.pictureSize, GL_DEPTH_COMPONENT, GL_FLOAT, depths.data());
    };
    for (const Path path : {GLSL, ARB, Rays, WholeSlices}) {
        choosePath(stage.scene.settings, path);
        const Picture picture = stage.draw();
        int numHidden = 0;
        for (size_t i = 0; i < picture.size(); ++i) {
            const bool isCovered = std::max({picture[i][0], picture[i][1], picture[i][2]}) > 0;
            ASSERT_EQ(depths[i] < 1, isCovered) << getPathName(path) << " at pixel " << i;
            numHidden += isCovered;
        }
        EXPECT_GT(numHidden, 1000);
        EXPECT_LT(numHidden, 8000);
    }
}
