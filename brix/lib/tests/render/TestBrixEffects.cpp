// Every effect changes the picture, and changes it as the reference ray-caster does.

#include "RenderPaths.h"

namespace {

using Settings = bxVolumeRenderSettings;
using Objects = bxTaggedObjectsProperties;

// What the effects are added to

void plain(Scene&) {}

/// Clear up to the faces of the volume, where gradients see zeros.
void solid(Scene& scene)
{
    static const Grid volume(scene.volume.size, 4095, [](const Vec& place, int, int) { return phantom(place, false); });
    scene.volume = volume;
    scene.table = Table(
        4096, 1, [](double v, int) { return Color{0.9, 0.4 + 0.5 * v, 0.6 - 0.5 * v, std::clamp(v - 0.1, 0.0, 0.3)}; });
    scene.settings.renderMode = Settings::Illuminated;
    scene.settings.gradientQuality = GradientQualityHigh;
    scene.settings.renderQuality.samplingRate = 1;
    scene.camera.halfWidth = 40.3;
}

void solidOnTheFly(Scene& scene)
{
    solid(scene);
    scene.padSize = 3;
    scene.settings.gradientQuality = GradientQualityHighest;
}

void bright(Scene& scene)
{
    scene.settings.blendMode = Settings::MIP;
    scene.table = Table(4096, 1, [](double v, int) { return Color{v, std::sqrt(v), 0.3 * v, 1}; });
}

void dark(Scene& scene)
{
    bright(scene);
    scene.settings.blendMode = Settings::MinIP;
    scene.background = {1, 1, 1, 1};
}

/// Ten bits, and a table with a row for each tag. Neighbouring rows differ much.
void rows(Scene& scene)
{
    solid(scene);
    scene.volume = Grid(scene.volume.size, 1023, [](const Vec& place, int, int) { return phantom(place, false); });
    scene.table = Table(1024, 256, [](double v, int row) {
        return Color{row % 2 ? 0.1 : 0.9, row % 3 * 0.4 + 0.2 * v, row % 5 * 0.2, std::clamp(v - 0.1, 0.0, 0.3)};
    });
}

/// Seen from the side, where slices as thick as these matter most.
void thickSlices(Scene& scene)
{
    scene.voxelSize = {1, 1, 2.5};
    scene.camera.pitch = -1.1;
    scene.camera.halfWidth = 60.3;
}

void addLight(Scene& scene, int index)
{
    static const bxDirectionalLightProperties lights[] = {
        {true, 1, 1, 0.3f, 0.4f, {1, 1, 1}},
        {true, 1.2f, 3, 2.5f, 1.1f, {0.3f, 1, 0.6f}},
        {true, 0.9f, 0, -1.2f, 0.9f, {1, 0.2f, 0.4f}}};
    scene.settings.illuminationSettings.directionalLights[index] = lights[index];
}

void addTone(Scene& scene)
{
    scene.settings.illuminationSettings.material.ambient = 0.1f;
    scene.settings.illuminationSettings.toneShading = {true, {0.5f, 0.4f, 0}, {0, 0.1f, 0.5f}, 0.3f, 0.1f, 0.8f};
}

void addBoundary(Scene& scene)
{
    scene.settings.illuminationSettings.boundaryEnhancement = {true, 4, 1.5f, 0.05f};
    scene.settings.illuminationSettings.enhancementAlphaMix = 0.05f;
}

void addSilhouette(Scene& scene)
{
    scene.settings.illuminationSettings.silhouetteEnhancement = {true, 3, 0.8f};
}

/// Some bricks have no tag, some only one.
double tagAt(const Vec& p, int, int)
{
    return (p[0] < 24 ? 0 : p[1] > 39 ? 200 : p[0] + p[2] < 58 ? 1 : 2) / 255.0;
}

void addTags(Scene& scene)
{
    scene.tags = Grid(scene.volume.size, 255, tagAt);
}

void litWithTags(Scene& scene)
{
    solid(scene);
    addTags(scene);
    addLight(scene, 0);
    addLight(scene, 1);
    addTone(scene);
    addSilhouette(scene);
}

void addWeights(Scene& scene)
{
    Objects& objects = scene.settings.taggedObjectsProperties;
    objects.enabled = true;
    objects.numObjects = 202;
    const std::pair<int, std::array<uint8_t, 4>> weights[] = {
        {0, {255, 0, 0, 0}},
        {1, {0, 200, 0, 255}},
        {2, {100, 0, 255, 0}},
        {200, {0, 0, 128, 128}},
        {201, {255, 255, 0, 0}}};
    for (const auto& [tag, values] : weights) {
        std::copy_n(values.begin(), 4, objects.parameters[tag]);
    }
}

void tagged(Scene& scene)
{
    rows(scene);
    addTags(scene);
}

void addClipEffect(Scene& scene, Objects::ClipPlaneEffect effect, int value)
{
    addClipPlane(scene, {-0.2, -1, -0.4}, {35, 28, 22});
    scene.settings.taggedObjectsProperties.enabled = true;
    scene.settings.taggedObjectsProperties.clipPlaneEffect = effect;
    scene.settings.taggedObjectsProperties.clipPlaneEffectValue = value;
}

void setSides(bxInsideOutsideProperties& sides, bool withTags)
{
    sides.modifyRGBA = !withTags;
    sides.tagMode = withTags ? sides.SetAsTagValue : sides.Off;
    sides.insideColor[1] = sides.outsideColor[0] = 0.3f;
    sides.outsideAlpha = 0.2f;
    sides.insideTagValue = 3;
    sides.outsideTagValue = 1;
}

bxMaskVolumeProperties& addMask(Scene& scene, bool withTags = false)
{
    const auto& size = scene.volume.size;
    scene.mask = Grid(size, 255, [](const Vec& p, int, int) {
        return 0.5 + std::sin(0.12 * p[0] + 0.05 * p[2]) * std::cos(0.1 * p[1]);
    });
    bxMaskVolumeProperties& mask = scene.settings.maskVolumeProperties;
    mask.mask = true;
    mask.binaryThreshold = 0.45f;
    setSides(mask, withTags);
    return mask;
}

void placeMask(Scene& scene, const Vec& origin, std::array<int, 3> size, double spacing)
{
    addMask(scene);
    scene.mask = Grid(size, 255, [](const Vec& p, int, int) { return int(p[0] / 4 + p[1] / 6) % 2; });
    scene.mask.origin = origin;
    scene.mask.spacing = spacing;
}

/// The two sides of a lens, and a sheet behind a part of it.
void addLayers(Scene& scene, bool withTags = false)
{
    const auto bulge = [](int x, int y) { return 1 - ((x - 44) * (x - 44) + (y - 50) * (y - 50)) / 900.0; };
    const double middle = scene.getWindowDepth(scene.camera.distance),
                 radius = scene.getWindowDepth(scene.camera.distance + 12) - middle;
    scene.layers = {
        [=](int x, int y) { return bulge(x, y) > 0 ? middle - radius * bulge(x, y) : 1; },
        [=](int x, int y) { return bulge(x, y) > 0 ? middle + radius * bulge(x, y) / 2 : 1; },
        [=](int x, int y) { return bulge(x, y) > 0 && x < 40 ? middle + radius * 0.77 : 1; }};
    setSides(scene.layerProperties, withTags);
}

/// A ball that lies partly where the intensity volume shows nothing.
OtherVolume& addOther(Scene& scene, std::array<int, 3> size, int maxValue, const Vec& origin = {})
{
    OtherVolume& other = scene.others.emplace_back();
    const Vec centre = {size[0] * 0.75, size[1] * 0.25, size[2] * 0.7};
    const double radius = std::min({size[0] * 0.24, size[1] * 0.24, size[2] * 0.29});
    other.grid =
        Grid(size, maxValue, [=](const Vec& p, int, int) { return 1 - dot(p - centre, p - centre) / radius / radius; });
    other.grid.origin = origin;
    const double hue = 0.3 * scene.others.size();
    other.table =
        Table(maxValue + 1, 1, [=](double v, int) { return Color{0.1, 1 - v * 0.5, std::fmod(hue, 1), 0.4 * v}; });
    other.name = "volume" + std::to_string(scene.others.size());
    return other;
}

void addCombined(Scene& scene, bxCombineMode mode)
{
    OtherVolume& other = addOther(scene, scene.volume.size, 255);
    other.combineMode = mode;
    other.table = Table(256, 1, [](double v, int) { return Color{0, 1, 0.5, 0.2 * v}; });
}

void addTransformed(Scene& scene, const Vec& origin, double spacing, std::array<int, 3> size)
{
    OtherVolume& other = addOther(scene, size, 4095, origin);
    other.grid.spacing = spacing;
    other.isTransformed = true;
}

void addColored(Scene& scene, bool isTransformed)
{
    OtherVolume& other = addOther(scene, scene.volume.size, 255);
    other.grid = Grid(scene.volume.size, 255, [](const Vec& p, int channel, int) { return p[channel] / 70; }, 3);
    other.table = Table(256, 1, [](double v, int) { return Color{0, 0, 0, 0.04 * v}; });
    other.isTransformed = isTransformed;
}

void addScaledTags(Scene& scene)
{
    addTags(scene);
    scene.table.height = 5;
    scene.table.entries.resize(4 * 5 * scene.table.width);
    scene.settings.scaleTagDataToLutHeight = true;
}

/// The angle is that between the slab's normal and the line of sight.
void addSlab(Scene& scene, double angle)
{
    const Vec across = scene.toVoxels({std::sin(angle), 0, -std::cos(angle)}) - scene.toVoxels({});
    addClipPlane(scene, across, Vec{35, 30, 22} - across * 3.4);
    addClipPlane(scene, across * -1, Vec{35, 30, 22} + across * 3.4);
    scene.settings.slabMode = true;
}

void addDrawPlanes(Scene& scene)
{
    scene.table = Table(1024, 256, [](double v, int row) { return Color{v, row % 2 * 0.8, 1 - v, 0.6}; });
    scene.settings.renderQuality.samplingRate = 3;
    const Vec normals[] = {{1, 0, 0},    {0, 1, 0},    {0.1, 0.2, 1}, {1, 1, 0.1},
                           {-1, 1, 0.3}, {0.2, 1, -1}, {1, 0.3, 1},   {-1, 0.1, 0.4}};
    for (const Vec& normal : normals) {
        addPlane(scene.settings.drawPlanes, scene.settings.numDrawPlanes, normal, Vec{33.3, 30.2, 21.1} + normal * 4);
    }
}

void fourDimensional(Scene& scene)
{
    rows(scene);
    scene.volume = Grid(
        scene.volume.size, 1023,
        [](const Vec& p, int, int t) { return phantom({p[0], t == 2 ? 61 - p[1] : p[1], p[2]}, false); }, 1, 3);
    scene.tags = Grid(scene.volume.size, 255, [](const Vec& p, int, int t) { return t * tagAt(p, 0, 0); }, 1, 2);
}

void addAll(Scene& scene)
{
    addWeights(scene);
    addMask(scene);
    addLayers(scene);
    addOther(scene, scene.volume.size, 255);
    addOther(scene, {50, 50, 40}, 4095, {-12, 20, 3});
    addTransformed(scene, {-8, 2, -3}, 1.5, {30, 30, 30});
    scene.padSize = 3;
    scene.settings.filterVolumeData = FilterCubic;
    // One shader for all bricks: each of this size takes the software renderer seconds to compile.
    scene.settings.optimizationSettings.allowEmptyTagImages = BRIX_OFF;
    scene.settings.optimizationSettings.allowSpecializedPerTagEffectShaders = BRIX_OFF;
}

struct Effect
{
    const char* name;
    void (*base)(Scene&);
    std::function<void(Scene&)> add;
    unsigned paths = AnyShader;
};

constexpr unsigned Bricks = GLSL | Rays;

const Effect effects[] = {
    {"Light0", solid, [](Scene& s) { addLight(s, 0); }},
    {"Light1", solid, [](Scene& s) { addLight(s, 1); }, GLSL | ARB},
    {"Light2", solid, [](Scene& s) { addLight(s, 2); }, GLSL | ARB},
    {"LightOnClassifiedVoxels", solid,
     [](Scene& s) {
         // Few voxels, so that one sees how they are filtered.
         s.volume = Grid({18, 16, 12}, 4095, [](const Vec& p, int, int) { return phantom(p * 4, false); });
         s.camera.halfWidth = 10, s.settings.filterVolumeData = FilterLinearPreClass, addLight(s, 0);
     },
     GLSL | ARB},
    {"LightsOnTheFly", solidOnTheFly, [](Scene& s) { addLight(s, 0), addLight(s, 1), addLight(s, 2); }, Bricks | ARB},
    {"LightMirroredInPerspective", solid,
     [](Scene& s) { addLight(s, 1), s.camera.mirrored = s.camera.perspective = true; }, GLSL},
    {"ThickSlices", solid,
     [](Scene& s) { thickSlices(s), addLight(s, 0), addTone(s), addBoundary(s), addSilhouette(s); }, GLSL | ARB},
    {"ThickSlicesOnTheFly", solidOnTheFly,
     [](Scene& s) { thickSlices(s), addLight(s, 0), addTone(s), addBoundary(s), addSilhouette(s); }, GLSL | ARB},
    {"Tone", solid, addTone, GLSL | ARB},
    {"ToneOnTheFly", solidOnTheFly, addTone, GLSL | ARB},
    {"Boundary", solid, addBoundary, GLSL | ARB},
    {"BoundaryOnTheFly", solidOnTheFly, addBoundary, GLSL | ARB},
    {"Silhouette", solid, addSilhouette, GLSL | ARB},
    {"SilhouetteOnTheFly", solidOnTheFly, addSilhouette, GLSL | ARB},
    {"GradientVolume", solid,
     [](Scene& s) {
         addBoundary(s), s.magnitudes = Grid(s.volume.size, 255, [](const Vec& p, int, int) { return p[0] / 140; });
     },
     GLSL},
    {"Tags", rows, addTags},
    {"TagsOfAnotherLayout", rows, [](Scene& s) { s.tags = Grid({50, 45, 30}, 255, tagAt), s.tags.origin = {-7, 5, 9}; },
     GLSL | WholeSlices},
    {"TagsOfOtherVoxels", rows,
     [](Scene& s) {
         const auto tagOfBlock = [](const Vec& p, int, int) { return (int(p[0]) + int(p[1]) + int(p[2])) % 3 / 255.0; };
         s.tags = Grid({9, 7, 5}, 255, tagOfBlock), s.tags.origin = {-7, 5, 9}, s.tags.spacing = 8;
     },
     GLSL | WholeSlices},
    {"TagsScaledToTheTable", rows, addScaledTags, GLSL | ARB},
    {"TagWeights", litWithTags, addWeights, Bricks | ARB | WholeSlices},
    {"TagWeightsInterpolated", litWithTags,
     [](Scene& s) { addWeights(s), s.settings.taggedObjectsProperties.interpolateParameters = true; }, GLSL},
    {"ClipSetsTag", tagged, [](Scene& s) { addClipEffect(s, Objects::CLIP_EFFECT_SET_TO_TAG, 255); }, Bricks | ARB},
    {"ClipSetsTag0", tagged, [](Scene& s) { addClipEffect(s, Objects::CLIP_EFFECT_SET_TO_TAG, 0); }, GLSL},
    {"ClipSetsTagWhileOthersCut", tagged,
     [](Scene& s) {
         addClipEffect(s, Objects::CLIP_EFFECT_SET_TO_TAG, 255), addClipPlane(s, {1, 0.3, -0.5}, {30, 30, 22});
     },
     Bricks | ARB},
    {"ClipEffectSwitchedOff", tagged,
     [](Scene& s) {
         addClipEffect(s, Objects::CLIP_EFFECT_SET_TO_TAG, 255), s.settings.taggedObjectsProperties.enabled = false;
     },
     Bricks | ARB},
    {"ClipAddsOffset", tagged, [](Scene& s) { addClipEffect(s, Objects::CLIP_EFFECT_ADD_OFFSET, 7); }, Bricks | ARB},
    {"BinaryMask", plain, [](Scene& s) { addMask(s); }},
    {"BlendingMask", plain,
     [](Scene& s) {
         auto& mask = addMask(s);
         mask.binary = false, mask.interpolate = true;
     },
     GLSL | ARB},
    {"MaskInMIP", bright, [](Scene& s) { addMask(s).outsideAlpha = 0; }},
    {"MaskInMinIP", dark, [](Scene& s) { addMask(s).outsideAlpha = 0; }, GLSL | ARB},
    {"MaskInMIPWithAnotherVolume", bright,
     [](Scene& s) { addMask(s).outsideAlpha = 0, addTransformed(s, {-10.5, 3.2, -8}, 2.1, {37, 33, 30}); }, Bricks},
    {"MaskAsTag", tagged, [](Scene& s) { addMask(s, true); }, GLSL | ARB},
    {"StretchedMask", plain, [](Scene& s) { s.volume.size[1] = 60, placeMask(s, {}, {14, 12, 9}, 5); }, GLSL | ARB},
    {"MaskInTheWorld", plain, [](Scene& s) { placeMask(s, {9.3, -4, 6}, {20, 25, 1}, 2.5), s.mask.origin[2] = 20; },
     Bricks | ARB},
    {"DepthPeeling", plain, [](Scene& s) { addLayers(s); }},
    {"DepthPeelingWithoutZBuffer", plain,
     [](Scene& s) { s.camera.perspective = true, addLayers(s), s.settings.zbuffer = false; }, Bricks | ARB},
    {"DepthPeelingInMIP", bright,
     [](Scene& s) { addLayers(s), s.layerProperties.outsideAlpha = 0, s.layerProperties.drawLayers = false; },
     Bricks | ARB},
    {"DepthPeelingCutsNoOtherVolume", solid,
     [](Scene& s) {
         addLayers(s), s.layerProperties.outsideAlpha = 0, addTransformed(s, {-10.5, 3.2, -8}, 2.1, {37, 33, 30});
     },
     Bricks},
    {"DepthPeelingAsTag", tagged, [](Scene& s) { addLayers(s, true), s.layerProperties.drawLayers = false; },
     GLSL | ARB},
    {"Secondary", solid, [](Scene& s) { addOther(s, s.volume.size, 4095); }, Bricks},
    {"SecondaryAdded", solid, [](Scene& s) { addCombined(s, CombineAdd); }, GLSL},
    {"SecondaryMaximum", solid, [](Scene& s) { addCombined(s, CombineMax); }, GLSL},
    {"SecondaryMaximumInMIP", bright, [](Scene& s) { addCombined(s, CombineMax); }, GLSL},
    {"SecondaryOfAnotherLayout", solid, [](Scene& s) { addOther(s, {80, 70, 50}, 255, {-9, 6, -4}); }, Bricks},
    {"SecondaryOfOtherVoxels", solid,
     [](Scene& s) { addOther(s, {37, 33, 30}, 4095, {-10.5, 3.2, -8}).grid.spacing = 2.1; }, Bricks},
    {"SecondaryElsewhere", solid, [](Scene& s) { addOther(s, s.volume.size, 4095, {-20.5, 12, 3}); }, GLSL},
    {"SecondaryInColor", solid, [](Scene& s) { addColored(s, false); }, GLSL},
    {"TransformedInColor", solid, [](Scene& s) { addColored(s, true); }, GLSL},
    {"Transformed", solid, [](Scene& s) { addTransformed(s, {-10.5, 3.2, -8}, 2.1, {37, 33, 30}); }, AnyGLSL},
    {"TransformedStretched", solid, [](Scene& s) { addTransformed(s, {}, 1, s.volume.size); }, GLSL},
    {"ClipPlanes", plain,
     [](Scene& s) { addClipPlane(s, {1, 0.3, -0.5}, {30, 30, 22}), addClipPlane(s, {0, -1, 0}, {0, 44.2, 0}); },
     AnyPath},
    {"Slab", plain, [](Scene& s) { addSlab(s, 0); }, AnyShader | Legacy3D},
    {"SlabObliquely", plain, [](Scene& s) { addSlab(s, 0.5); }, Bricks | ARB},
    {"SlabFromTheSide", plain, [](Scene& s) { addSlab(s, 1.4); }, Bricks | ARB},
    {"DrawPlanes", tagged, addDrawPlanes, GLSL | ARB | WholeSlices},
    {"DrawPlanesInPerspective", tagged,
     [](Scene& s) { addDrawPlanes(s), s.camera.perspective = true, s.camera.distance = 80; }, GLSL},
    {"VolumeOfInterest", plain,
     [](Scene& s) { std::copy_n(std::array{12, 20, 5, 41, 70, 33}.data(), 6, s.settings.subVolume); }, AnyPath},
    {"TimePoint", fourDimensional, [](Scene& s) { s.settings.currentTimePoint = 2; }},
    {"MoreThanEightUnits", litWithTags, addAll, Bricks}};

class Effects : public testing::TestWithParam<size_t>
{
};

} // namespace

TEST_P(Effects, changeThePictureAsInTheReference)
{
    const Effect& effect = effects[GetParam()];
    Scene scene = plainScene();
    effect.base(scene);
    Stage stage(scene);
    const Picture before = stage.draw();

    effect.add(stage.scene);
    stage.loadVolumes();
    stage.loadTables();
    // Gradients have eight bits.
    const Picture after = expectReferencePicture(stage, effect.paths, effect.name, isLit(stage.scene) ? 8 : 3);
    EXPECT_GT(shareOfDifferences(before, after, 12), 0.02);
}

INSTANTIATE_TEST_SUITE_P(Brix, Effects, testing::Range<size_t>(0, std::size(effects)), [](const auto& row) {
    return effects[row.param].name;
});
