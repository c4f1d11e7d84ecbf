// The nodes, known by their names only, against the reference ray-caster.

#include "NodeStage.h"
#include "RenderPaths.h"
#include "YTStatus.h"

#include <Inventor/actions/SoGetBoundingBoxAction.h>
#include <Inventor/actions/SoRayPickAction.h>
#include <Inventor/actions/SoWriteAction.h>
#include <Inventor/fields/SoFields.h>
#include <Inventor/sensors/SoNodeSensor.h>
#include <Inventor/SoPickedPoint.h>
#include <Inventor/SoSceneManager.h>
#include <thread>
#include <unistd.h>

namespace {

using Settings = bxVolumeRenderSettings;

const char* const tablePoints = "0 .9 .4 .6 0; .1 .9 .4 .6 0; 1 .9 1 .1 .6;  0 0 .2 1 0 1; 1 0 .2 1 .4 1";

Scene nodeScene(int maxValue = 1023)
{
    Scene scene = plainScene();
    scene.volume = Grid(scene.volume.size, maxValue, [](const Vec& p, int, int) { return phantom(p, false); });
    scene.voxelSize = {1, 1.1, 1.4};
    scene.padSize = 3;
    scene.camera.halfWidth = 42.3;
    scene.settings.correctAnisotropy = true;
    scene.table = Table(1024, 2, [](double v, int row) {
        const double s = std::max(0.0, v - 0.1) / 0.9;
        return row ? Color{0, 0.2, 1, 0.4 * v} : Color{0.9, 0.4 + 0.6 * s, 0.6 - 0.5 * s, 0.6 * s};
    });
    return scene;
}

struct ColoredStage : NodeStage
{
    explicit ColoredStage(const std::string& nodes = "", const Scene& base = nodeScene()) : NodeStage(base, nodes)
    {
        setTable("table", tablePoints);
    }
};

void light(NodeStage& s, const char* node)
{
    s.set(node, "renderMode Illuminated materialAmbient 0.3 materialSpecular 0.2 light1PolarPhi 30 light1PolarRho 50");
    s.scene.settings.renderMode = Settings::Illuminated;
    bxVolumeIlluminationSettings& lights = s.scene.settings.illuminationSettings;
    lights.material = {0.3f, 1, 0.2f, 32};
    lights.directionalLights[0] = {true, 1, 1, float(M_PI / 6), float(M_PI * 50 / 180)};
}

void addTags(NodeStage& s, const char* node)
{
    s.scene.tags = Grid(s.scene.volume.size, 1, [](const Vec& p, int, int) { return p[0] > 30; });
    s.connect(node, s.scene.tags);
    s.scene.tags.maxValue = 255;
}

void addMask(NodeStage& s, const char* node)
{
    s.scene.mask = Grid({20, 25, 12}, 255, [](const Vec& p, int, int) { return int(p[0] / 4 + p[1] / 6) % 2; });
    s.scene.mask.origin = {9.3, -4, 6};
    s.scene.mask.spacing = 2.5;
    s.scene.settings.maskVolumeProperties.mask = true;
    s.scene.settings.maskVolumeProperties.outsideAlpha = 0;
    s.connect(node, s.scene.mask);
}

OtherVolume& addOther(NodeStage& s, const char* node, bool isTransformed)
{
    OtherVolume& other = s.scene.others.emplace_back();
    other.grid = Grid({40, 40, 30}, 255, [](const Vec& p, int, int) {
        return 1 - dot(p - Vec{20, 20, 15}, p - Vec{20, 20, 15}) / 150;
    });
    other.grid.origin = {28, -3, 12};
    other.isTransformed = isTransformed;
    other.table = Table(256, 1, [](double v, int) { return Color{0, 1, 0.5, 0.3 * v}; });
    s.connect("lut", s.connect(node, other.grid));
    s.setTable("lut", "0 0 1 .5 0; 1 0 1 .5 .3");
    return other;
}

std::string planeText(const SbMatrix& fromVoxels, const Vec& normal, const Vec& point)
{
    SbPlane plane(toSb(normal), toSb(point));
    plane.transform(fromVoxels);
    return "plane " + toText(plane.getNormal()) + std::to_string(plane.getDistanceFromOrigin());
}

/// A box along the line of sight, which has flat layers.
void addBox(NodeStage& s, double outsideAlpha, bool isShown)
{
    for (const double distance : {190.2, 204.2}) {
        const double depth = s.scene.getWindowDepth(distance), half = 20 / s.scene.camera.halfWidth * 48;
        s.scene.layers.push_back(
            [=](int x, int y) { return std::max(std::abs(x - 47.5), std::abs(y - 47.5)) < half ? depth : 1; });
    }
    s.scene.layerProperties.outsideAlpha = float(outsideAlpha);
    s.scene.layerProperties.drawLayers = isShown;
    s.set("node", "outsideAlpha " + std::to_string(outsideAlpha) + (isShown ? "" : " drawLayers FALSE"));
}

const std::string box =
    "DEF node SoBrixDepthPeel { ResetTransform {} LightModel { model BASE_COLOR } Material { diffuseColor .2 .4 1 "
    "transparency .6 } Translation { translation 0 0 -197.2 } Cube { width 40 height 40 depth 14 } }";
const std::string lut = "DEF lut SoBrixSecondaryLUT {} ";

struct Effect
{
    const char* name;
    /// The one named "node" is switched off in the end, which must change the picture.
    std::string nodes;
    std::function<void(NodeStage&)> add;
};

const Effect effects[] = {
    {"Illumination", "DEF node SoBrixIlluminationSettings {}", [](NodeStage& s) { light(s, "node"); }},
    {"MIP", "DEF node SoBrixIlluminationSettings { renderMode MIP }",
     [](NodeStage& s) { s.scene.settings.blendMode = Settings::MIP; }},
    {"Tags", "DEF node SoBrixTagVolume {}", [](NodeStage& s) { addTags(s, "node"); }},
    {"TagStyle",
     "DEF tags SoBrixTagVolume {} DEF node SoBrixTagObjectStyle { numObjects 2 perObjectParameters [0 0 0 0, 1 0 0 0] "
     "}",
     [](NodeStage& s) {
         addTags(s, "tags"), light(s, "volume");
         bxTaggedObjectsProperties& objects = s.scene.settings.taggedObjectsProperties;
         objects.enabled = true, objects.numObjects = 2, objects.parameters[1][0] = 255;
     }},
    {"Gradient", "DEF node SoBrixGradientVolume {}",
     [](NodeStage& s) {
         light(s, "volume"), s.set("volume", "boundaryEnhancement TRUE enhancementAlphaMix 0");
         s.scene.settings.illuminationSettings.boundaryEnhancement = {true, 1, 1, 0};
         s.connect("node", s.scene.magnitudes = Grid(s.scene.volume.size, 255, [](const Vec& p, int, int) {
                               return p[0] / 70;
                           }));
     }},
    {"Mask", "DEF node SoBrixMaskVolume {}", [](NodeStage& s) { addMask(s, "node"); }},
    {"MovedMask",
     "DEF mask SoBrixMaskVolume {} DEF node SoBrixMaskSettings { modifyWorldCoordinates TRUE worldRotation 0 0 1 0 "
     "worldScale .8 .8 .8 }",
     [](NodeStage& s) {
         addMask(s, "mask"), s.connect("node", s.scene.mask);
         s.set("node", "worldCenter " + toText(s.world({32.2, 30.1, 20.3})));
         s.scene.mask.spacing = 2, s.scene.mask.origin = {12.2, 5.1, 8.3};
     }},
    {"Secondary", lut + "DEF node SoBrixSecondaryVolume {}", [](NodeStage& s) { addOther(s, "node", false); }},
    {"SecondarySettings",
     lut + "DEF other SoBrixSecondaryVolume { enableRendering FALSE } DEF node SoBrixSecondaryVolumeSettings {}",
     [](NodeStage& s) { addOther(s, "other", false); }},
    {"Transformed", lut + "DEF node SoBrixTransformedVolume {}", [](NodeStage& s) { addOther(s, "node", true); }},
    {"TransformedSettings",
     lut + "DEF other SoBrixTransformedVolume {} DEF node SoBrixTransformedVolumeSettings { modifyWorldCoordinates "
           "TRUE worldRotation 0 0 1 0 }",
     [](NodeStage& s) {
         Grid& grid = addOther(s, "other", true).grid;
         s.connect("node", grid), s.set("node", "worldCenter " + toText(s.world({22, 21, 18})));
         grid.origin = {2, 1, 3};
     }},
    {"SubVolume", "DEF node SoBrixSubVolumeSettings { useWorldPositions TRUE }",
     [](NodeStage& s) {
         s.set(
             "node", "worldStartPosition " + toText(s.world({41.5, 20.5, 5.5})) + "worldEndPosition " +
                         toText(s.world({12.5, 70, 33.5})));
         std::copy_n(std::array{12, 20, 5, 41, 61, 33}.data(), 6, s.scene.settings.subVolume);
     }},
    {"ClipPlane", "DEF node ClipPlane {}",
     [](NodeStage& s) {
         s.set("node", planeText(s.toWorld, {1, 0.3, -0.5}, {30, 30, 22})),
             addClipPlane(s.scene, {1, 0.3, -0.5}, {30, 30, 22});
     }},
    {"DrawPlane", "DEF node SoBrixDrawOnPlane {}",
     [](NodeStage& s) {
         s.set("node", planeText(s.toEye, {0.1, 0.2, 1}, {30, 30, 22}));
         addPlane(s.scene.settings.drawPlanes, s.scene.settings.numDrawPlanes, {0.1, 0.2, 1}, {30, 30, 22});
     }},
    {"Quality",
     "DEF node SoBrixQualitySettings { incrementalUpdate FALSE filterVolumeData FilterNearest staticSamplingRate 0.06 "
     "}",
     [](NodeStage& s) {
         s.scene.settings.filterVolumeData = FilterNearest, s.scene.settings.renderQuality.samplingRate = 0.12f;
     }},
    {"Debug", "DEF node SoBrixDebug { correctAlpha FALSE }",
     [](NodeStage& s) { s.scene.settings.correctAlpha = false; }},
    {"Framebuffer",
     "DEF node SoBrixFramebufferSettings { enableBlendEquation TRUE blendEquation MAX } DEF mode "
     "SoBrixIlluminationSettings { renderMode Direct blendMode MinIP }",
     [](NodeStage& s) {
         s.setTable("table", "0 0 0 0 1; 1 1 1 1 1");
         s.scene.table = Table(1024, 1, [](double v, int) { return Color{v, v, v, 1}; });
         s.scene.settings.blendMode = Settings::MIP;
     }},
    {"Cut", box, [](NodeStage& s) { addBox(s, 0, false); }},
    {"TranslucentBox", box, [](NodeStage& s) { addBox(s, 1, true); }}};

class Effects : public testing::TestWithParam<size_t>
{
};

std::string writeScene(SoNode* root)
{
    SoOutput output;
    output.setBuffer(std::malloc(64), 64, std::realloc);
    SoWriteAction(&output).apply(root);
    void* buffer = nullptr;
    size_t size = 0;
    output.getBuffer(buffer, size);
    const std::string text(static_cast<char*>(buffer), size);
    std::free(buffer);
    return text;
}

} // namespace

TEST_P(Effects, changeThePictureAsInTheReference)
{
    const Effect& effect = effects[GetParam()];
    ColoredStage stage(effect.nodes);
    effect.add(stage);
    const Picture picture = stage.draw(), reference = castReferenceRays(stage.scene);
    keepPicture(picture, effect.name);
    keepPicture(reference, effect.name + std::string("-reference"));
    EXPECT_LE(
        shareOfDifferences(picture, reference, stage.scene.settings.renderMode == Settings::Direct ? 3 : 8), 0.01);

    SoNode* const node = SoNode::getByName("node");
    const char* const name = node->getField("enabled") ? "enabled" : "on";
    if (node->getField(name)) {
        stage.set("node", name + std::string(" FALSE"));
    } else {
        stage.root->removeChild(node);
    }
    const Picture without = stage.draw();
    EXPECT_GT(shareOfDifferences(picture, without, 10), 0.01);
    if (effect.nodes.find("DEF") == effect.nodes.rfind("DEF") && effect.name != std::string("Gradient")) {
        static const Picture plain = castReferenceRays(nodeScene());
        EXPECT_LE(shareOfDifferences(without, plain), 0.01);
    }
    EXPECT_EQ(stage.messages, std::vector<std::string>());
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
}

INSTANTIATE_TEST_SUITE_P(SoBrix, Effects, testing::Range<size_t>(0, std::size(effects)), [](const auto& row) {
    return effects[row.param].name;
});

TEST(SoBrix, TheLocalTableFitsEveryRange)
{
    for (const int maxValue : {1, 128, 256, 1000, 65535}) {
        NodeStage stage(nodeScene(maxValue));
        stage.set("volume", "alphaFactor 0.2 filterVolumeData FilterNearest");
        stage.scene.settings.filterVolumeData = FilterNearest;
        stage.scene.table = Table(maxValue + 1, 1, [](double v, int) {
            const double ramp = std::clamp(2 * v - 0.5, 0.0, 1.0);
            return Color{ramp, ramp, ramp, 0.2 * ramp};
        });
        EXPECT_LE(shareOfDifferences(stage.draw(), castReferenceRays(stage.scene), 5), 0.01) << maxValue;
    }
}

TEST(SoBrix, EachLightHasItsOwnFields)
{
    for (int i = 0; i < 3; ++i) {
        ColoredStage stage;
        light(stage, "volume");
        const std::string name = "light" + std::to_string(i + 1);
        stage.set(
            "volume", "light1Enabled FALSE " + name + "Enabled TRUE " + name + "PolarPhi 30 " + name + "PolarRho 50");
        auto& lights = stage.scene.settings.illuminationSettings.directionalLights;
        std::swap(lights[0], lights[i]);
        EXPECT_LE(shareOfDifferences(stage.draw(), castReferenceRays(stage.scene), 8), 0.01) << name;
    }
}

TEST(SoBrix, ATableOfValuesFollowsTheRangeOfTheImage)
{
    const auto show = [](NodeStage& stage) {
        stage.set("volume", "force8bit TRUE");
        stage.setTable("table", "0 0 0 0 0; 1000 1 1 1 .5", false);
        return stage.draw();
    };
    const Scene other = nodeScene(2000);
    NodeStage stage(nodeScene(1000));
    const Picture before = show(stage);
    stage.connect("volume", other.volume);
    const Picture changed = stage.draw();
    NodeStage fresh(other);
    EXPECT_LE(shareOfDifferences(changed, show(fresh), 5), 0.01);
    EXPECT_GT(shareOfDifferences(changed, before, 5), 0.01);
}

TEST(SoBrix, ACustomShaderReadsTheScene)
{
    ColoredStage stage(
        R"(SoUniformFloat { name red value 0.1 } SoUniformFloat { name red value 0.75 } DEF picture SoUniformImage { name picture } DEF diagnosis SoBrixShaderDiagnosis {}
        SoBrixDebug { customGLSLShader "uniform float red; uniform sampler2D picture; void main() { gl_FragColor = vec4(red, texture2D(picture, vec2(.5)).r, 0, 1); }" })");
    stage.connect("picture", Grid({3, 3, 1}, 200, [](const Vec&, int, int) { return 0.25; }));
    const Color middle = stage.draw()[48 * 96 + 48];
    EXPECT_NEAR(middle[0], 0.75, 0.01);
    EXPECT_NEAR(middle[1], 0.25, 0.01);
    EXPECT_GT(stage.field<SoSFString>("diagnosis", "fragmentShader").getValue().find("picture"), 0);
}

TEST(SoBrix, ASphereCutsABallOutOfABlock)
{
    Scene scene = nodeScene();
    scene.volume = Grid(scene.volume.size, 255, [](const Vec&, int, int) { return 1; });
    NodeStage stage(
        scene, "SoBrixDepthPeel { drawLayers FALSE ResetTransform {} Complexity { value 1 } Translation { translation "
               "0 0 -200 } Sphere { radius 20 } }");
    stage.set("volume", "alphaFactor 0.03");
    for (const int side : {-1, 1}) {
        stage.scene.layers.push_back([&scene, side](int x, int y) {
            const double square = 400 - std::pow(std::hypot(x - 47.5, y - 47.5) * scene.camera.halfWidth / 48, 2);
            return square > 0 ? scene.getWindowDepth(200 + side * std::sqrt(square)) : 1;
        });
    }
    stage.scene.layerProperties.outsideAlpha = 0;
    stage.scene.layerProperties.drawLayers = false;
    stage.scene.table = Table(256, 1, [](double, int) { return Color{1, 1, 1, 0.03}; });
    EXPECT_LE(shareOfDifferences(stage.draw(), castReferenceRays(stage.scene), 5), 0.01);
}

TEST(SoBrix, ASlabGetsOneSliceForEachVoxel)
{
    ColoredStage stage("DEF near ClipPlane {} DEF far ClipPlane {} SoBrixSlabHint {} SoBrixOptimizations { "
                       "useLUTHistogramForNodeVisibilityCheck BRIX_OFF }");
    const Vec ahead = unit({-stage.toEye[0][2], -stage.toEye[1][2], -stage.toEye[2][2]}), middle = {35, 30, 22};
    stage.set("near", planeText(stage.toWorld, ahead, middle - ahead * 3.4));
    stage.set("far", planeText(stage.toWorld, ahead * -1, middle + ahead * 3.4));
    addClipPlane(stage.scene, ahead, middle - ahead * 3.4);
    addClipPlane(stage.scene, ahead * -1, middle + ahead * 3.4);
    const Picture unhinted = castReferenceRays(stage.scene);
    stage.scene.settings.slabMode = true;
    const Picture picture = stage.draw();
    EXPECT_LE(shareOfDifferences(picture, castReferenceRays(stage.scene)), 0.01);
    EXPECT_GT(shareOfDifferences(picture, unhinted), 0.01);

    // From the side it is a strip.
    const double distance = stage.scene.camera.distance;
    stage.set("camera", "orientation 0 1 0 1.5708 position " + toText(toSb({distance, 0, -distance})));
    const Picture side = stage.draw();
    EXPECT_GT(shareOfDifferences(side, Picture(side.size()), 10), 0.02);
    EXPECT_LT(shareOfDifferences(side, Picture(side.size()), 10), 0.15);
}

TEST(SoBrix, ImageKernelVolumeAndCacheFileLookTheSameAndMayGoBetweenFrames)
{
    ColoredStage stage;
    const Picture fromImage = stage.draw(), nothing(fromImage.size());
    const auto feed = [&](const char* type) {
        void* const module = KXCreateModuleFromName(type);
        KXFieldConnectFrom(KXModuleGetField(module, "input0"), stage.image->getOutput());
        return module;
    };
    const auto field = [](void* module, const char* name) {
        return static_cast<kx::Field*>(KXModuleGetField(module, name));
    };
    auto& image = stage.field<SoSFKXImage>("volume", "image");
    image.disconnectFromKX();
    image.touch();
    EXPECT_EQ(shareOfDifferences(stage.draw(), nothing), 0);

    void* const builder = feed("BrixImageToVolume");
    field(builder, "update")->notifyAttachments();
    auto& inVolume = stage.field<SoSFKXBase>("volume", "inVolume");
    inVolume.setValue(static_cast<kx::BaseField*>(field(builder, "outVolume"))->getBaseValue());
    stage.set("volume", "useImageCacheFile TRUE");
    EXPECT_LE(shareOfDifferences(stage.draw(), fromImage, 5), 0.01);
    inVolume.setValue(nullptr);
    KXDeleteModule(builder);
    EXPECT_EQ(shareOfDifferences(stage.draw(), nothing), 0);

    const std::string file = testing::TempDir() + "TestSoBrix" + std::to_string(getpid()) + ".brix";
    void* const saver = feed("BrixVolumeSave");
    field(saver, "filename")->setStringValue(file);
    field(saver, "save")->notifyAttachments();
    KXDeleteModule(saver);
    stage.set("volume", "imageCacheFilename \"" + file + '"');
    EXPECT_LE(shareOfDifferences(stage.draw(), fromImage, 5), 0.01);
    std::remove(file.c_str());
}

TEST(SoBrix, APickFindsTheFirstOpaqueVoxelOrGeometryBeforeIt)
{
    Scene scene = nodeScene();
    scene.volume = Grid(scene.volume.size, 255, [](const Vec& p, int, int) { return p[2] < 30; });
    NodeStage stage(
        scene, "DEF front Switch { Separator { ResetTransform {} Translation { translation 0 0 -20 } Cube {} } }");
    stage.set("volume", "selectionActive TRUE");
    stage.draw();
    SoRayPickAction pick({96, 96});
    pick.setNormalizedPoint({0.5f, 0.5f});
    pick.apply(stage.root);
    const Vec eye = scene.toVoxels({}), along = scene.toVoxels({0, 0, -1}) - eye;
    const Vec surface = eye + along * ((30 - eye[2]) / along[2]);
    const auto& voxel = stage.field<SoSFVec3f>("volume", "selectedPoint1");
    const SbVec3f found = voxel.getValue();
    EXPECT_LT((found - toSb(surface)).length(), 1.01);
    EXPECT_LT(
        (stage.field<SoSFVec3f>("volume", "selectedWorldPoint1").getValue() - stage.world(surface)).length(), 1.5);
    ASSERT_TRUE(pick.getPickedPoint());

    pick.setNormalizedPoint({-1, 0});
    pick.apply(stage.root);
    EXPECT_FALSE(pick.getPickedPoint());
    EXPECT_EQ(voxel.getValue(), found);

    stage.set("front", "whichChild 0");
    pick.setNormalizedPoint({0.5f, 0.5f});
    pick.apply(stage.root);
    EXPECT_NEAR(pick.getPickedPoint()->getPoint()[2], -19, 0.01);
}

TEST(SoBrix, OnlyTheFirstPlaneIsKeptFromCuttingByAStyleThatIsOn)
{
    ColoredStage stage(
        "DEF first ClipPlane {} DEF second ClipPlane {} DEF tags SoBrixTagVolume {} "
        "DEF style SoBrixTagObjectStyle { clipPlaneEffect CLIP_EFFECT_SET_TO_TAG clipPlaneEffectValue 1 }");
    addTags(stage, "tags");
    const std::pair<const char*, Vec> planes[] = {{"first", {0.2, 1, 0.1}}, {"second", {1, 0.3, -0.5}}};
    for (const auto& [name, normal] : planes) {
        stage.set(name, planeText(stage.toWorld, normal, {30, 30, 22}));
        addClipPlane(stage.scene, normal, {30, 30, 22});
    }
    bxTaggedObjectsProperties& objects = stage.scene.settings.taggedObjectsProperties;
    objects.clipPlaneEffect = objects.CLIP_EFFECT_SET_TO_TAG;
    objects.clipPlaneEffectValue = 1;
    for (const bool isOn : {true, false}) {
        objects.enabled = isOn;
        stage.set("style", isOn ? "enabled TRUE" : "enabled FALSE");
        EXPECT_LE(shareOfDifferences(stage.draw(), castReferenceRays(stage.scene)), 0.01) << isOn;
    }
}

TEST(SoBrix, APickOfAVolumeOnAPlaneLiesOnThePlane)
{
    ColoredStage stage("DEF plane SoBrixDrawOnPlane {}");
    stage.set("plane", planeText(stage.toEye, {0, 0, 1}, {0, 0, 20.3}));
    stage.set("volume", "selectionActive TRUE");
    stage.draw();
    SoRayPickAction pick({96, 96});
    pick.setNormalizedPoint({0.5f, 0.5f});
    pick.apply(stage.root);
    ASSERT_TRUE(pick.getPickedPoint());
    EXPECT_NEAR(stage.field<SoSFVec3f>("volume", "selectedPoint1").getValue()[2], 20.3, 0.01);
}

TEST(SoBrix, TwoViewersOfTwoVolumesShowChangesFirstAndComeToRest)
{
    ColoredStage stage("SoBrixDiagnosis {} SoBrixShaderDiagnosis {} DEF second SoBrixVolRen { alphaFactor 0 }");
    stage.connect("second", *stage.image);
    const Picture sharp = stage.draw();
    stage.set("volume", "incrementalUpdate TRUE interactiveSamplingRate 0.05");
    stage.set("second", "interactiveSamplingRate 0.05");
    SoGLRenderAction viewers[] = {SoGLRenderAction({}), SoGLRenderAction({})};
    std::vector<Picture> frames;
    std::function<void()> draw = [&] {
        for (SoGLRenderAction& viewer : viewers) {
            stage.render(viewer);
            frames.push_back(Canvas::standard().read());
        }
    };
    draw();
    // A picture is sharp at once, and the viewers refine theirs all the same.
    YTStatus::_drawsPicture = true;
    stage.render(viewers[0]);
    YTStatus::_drawsPicture = false;
    EXPECT_EQ(shareOfDifferences(Canvas::standard().read(), sharp), 0);
    SoNodeSensor redraw([](void* self, SoSensor*) { (*static_cast<std::function<void()>*>(self))(); }, &draw);
    redraw.setPriority(SoSceneManager::getDefaultRedrawPriority());
    redraw.attach(stage.root);
    // Each round waits for all alarms that are set, however slow the machine is.
    for (int round = 0; round < 4; ++round) {
        std::this_thread::sleep_for(std::chrono::milliseconds(350));
        if (round == 0) {
            stage.root->touch();
        }
        SoDB::getSensorManager()->processTimerQueue();
        SoDB::getSensorManager()->processDelayQueue(true);
    }
    ASSERT_EQ(frames.size(), 6u);
    EXPECT_GT(shareOfDifferences(frames[2], sharp), 0.01);
    EXPECT_GT(shareOfDifferences(frames[3], sharp), 0.01);
    EXPECT_EQ(shareOfDifferences(frames[4], sharp), 0);
    EXPECT_EQ(shareOfDifferences(frames[5], sharp), 0);
}

TEST(SoBrix, EachFaultIsToldOnceAndCanBeMended)
{
    std::string nodes = "DEF debug SoBrixDebug {} DEF fifth SoBrixSecondaryVolume { enabled FALSE }";
    for (int i = 0; i < 4; ++i) {
        nodes += " SoBrixSecondaryVolume {}";
    }
    ColoredStage stage(nodes);
    const Picture sound = stage.draw();
    const std::pair<const char*, std::function<void()>> faults[] = {
        {"/no/such.brix", [&] { stage.set("volume", "useImageCacheFile TRUE imageCacheFilename \"/no/such.brix\""); }},
        {"/bin/sh", [&] { stage.set("volume", "useImageCacheFile TRUE imageCacheFilename \"/bin/sh\""); }},
        {"c==2", [&] { stage.connect("volume", Grid({8, 8, 8}, 255, [](const Vec&, int, int) { return 1; }, 2)); }},
        {"could not load", [&] { stage.connect("volume", stage.scene.volume).isUnreadable = true; }},
        {"too many secondary volumes: 4", [&] { stage.set("fifth", "enabled TRUE"); }},
        {"compile error", [&] { stage.set("debug", "customGLSLShader nonsense"); }}};
    for (const auto& [text, cause] : faults) {
        stage.messages.clear();
        cause();
        stage.draw();
        stage.draw();
        ASSERT_EQ(stage.messages.size(), 1u) << text;
        EXPECT_NE(stage.messages[0].find(text), std::string::npos) << stage.messages[0];
        stage.set("volume", "useImageCacheFile FALSE imageCacheFilename \"\"");
        stage.set("fifth", "enabled FALSE");
        stage.set("debug", "customGLSLShader \"\"");
        stage.connect("volume", *stage.image);
        EXPECT_EQ(shareOfDifferences(stage.draw(), sound), 0) << text;
    }
}

TEST(SoBrix, EachLabelKeepsItsRowOfTheTable)
{
    for (const bool isFloat : {false, true}) {
        for (const auto& [firstLabel, lastLabel] : {std::pair(0, 3), {0, 300}, {1, 3}}) {
            NodeStage stage(nodeScene(), "DEF tags SoBrixTagVolume {}");
            stage.setTable(
                "table", "0 1 1 1 0 0; 1 1 1 1 .5 0;  0 1 0 0 0 1; 1 1 0 0 .5 1;  0 0 1 0 0 2; 1 0 1 0 .5 2;"
                         "  0 0 0 1 0 3; 1 0 0 1 .5 3");
            stage.scene.table = Table(1024, 4, [](double v, int row) {
                return Color{double(row < 2), double(row % 2 == 0), double(row % 3 == 0), 0.5 * v};
            });
            const auto labels = [first = firstLabel, last = lastLabel](double maxValue) {
                return [=](const Vec& p, int, int) {
                    return (dot(p, p) < 1 ? last : std::clamp(int(p[0] / 12), first, 3)) / maxValue;
                };
            };
            GridImage& image = stage.connect("tags", Grid(stage.scene.volume.size, lastLabel, labels(lastLabel)));
            image.isFloat = isFloat;
            image.minValue = firstLabel;
            stage.connect("tags", image);
            stage.scene.tags = Grid(stage.scene.volume.size, 255, labels(255));
            EXPECT_LE(shareOfDifferences(stage.draw(), castReferenceRays(stage.scene)), 0.01) << lastLabel << isFloat;
            ASSERT_EQ(stage.messages.size(), size_t(lastLabel > 255));
            EXPECT_TRUE(lastLabel < 256 || stage.messages[0].find("from 256 to 300") != std::string::npos);

            void* const builder = KXCreateModuleFromName("BrixImageToVolume");
            KXFieldConnectFrom(KXModuleGetField(builder, "input0"), image.getOutput());
            static_cast<kx::Field*>(KXModuleGetField(builder, "update"))->notifyAttachments();
            auto* const built = static_cast<kx::BaseField*>(KXModuleGetField(builder, "outVolume"));
            auto& inVolume = stage.field<SoSFKXBase>("tags", "inVolume");
            inVolume.setValue(built->getBaseValue());
            EXPECT_LE(shareOfDifferences(stage.draw(), castReferenceRays(stage.scene)), 0.01) << lastLabel << isFloat;
            EXPECT_EQ(stage.messages.size(), size_t(2 * (lastLabel > 255)));
            inVolume.setValue(nullptr);
            KXDeleteModule(builder);
        }
    }
}

TEST(SoBrix, ASceneFileKeepsPictureSubVolumeAndTimePoint)
{
    Scene scene = nodeScene();
    scene.volume = Grid(scene.volume.size, 1023, [](const Vec& p, int, int t) { return t * phantom(p, false); }, 1, 2);
    ColoredStage stage("", scene);
    stage.set("volume", "subVolumeEndX 33 currentTimePoint 7");
    stage.scene.settings.subVolume[3] = 33;
    stage.scene.settings.currentTimePoint = 1;
    const Picture reference = castReferenceRays(stage.scene);
    EXPECT_LE(shareOfDifferences(stage.draw(), reference), 0.01);
    EXPECT_EQ(stage.field<SoSFUInt32>("volume", "currentTimePoint").getValue(), 1);

    stage.read(writeScene(stage.root));
    stage.setTable("table", tablePoints);
    stage.connect("volume", *stage.image);
    EXPECT_LE(shareOfDifferences(stage.draw(), reference), 0.01);
    auto* const volume = static_cast<SoGroup*>(SoNode::getByName("volume"));
    EXPECT_EQ(volume->getNumChildren(), 3);
    auto* const copy = static_cast<SoGroup*>(volume->copy());
    copy->ref();
    EXPECT_EQ(copy->getNumChildren(), 3);
    copy->unref();
}

TEST(SoBrix, OneMaskServesTwoVolumesAndOnlyNewImagesAreRead)
{
    ColoredStage stage(
        "DEF node SoBrixMaskVolume {} DEF first SoBrixVolRen { subVolumeEndX 1 incrementalUpdate FALSE }");
    stage.connect("first", Grid({4, 4, 4}, 255, [](const Vec&, int, int) { return 0; }));
    GridImage& empty = stage.connect("node", Grid({4, 4, 4}, 255, [](const Vec&, int, int) { return 0; }));
    stage.draw();
    // What the kernel has cached would hide a reading.
    for (GridImage* image : {&empty, stage.image}) {
        image->getOutImg(0)->clearPages();
        image->numPagesRead = 0;
    }
    stage.set("node", "modifyWorldCoordinates TRUE");
    stage.set("volume", "light1PolarPhi 3");
    stage.setTable("table", tablePoints);
    stage.draw();
    EXPECT_EQ(empty.numPagesRead + stage.image->numPagesRead, 0);

    stage.set("node", "modifyWorldCoordinates FALSE");
    addMask(stage, "node");
    EXPECT_LE(shareOfDifferences(stage.draw(), castReferenceRays(stage.scene)), 0.01);
}

TEST(SoBrix, EverySourceMayGoBetweenTwoFrames)
{
    ColoredStage stage(
        lut +
        "DEF tags SoBrixTagVolume {} DEF mask SoBrixMaskVolume {} DEF gradient SoBrixGradientVolume {} DEF second "
        "SoBrixSecondaryVolume {} DEF moved SoBrixTransformedVolume {} DEF uniform SoUniformImage { name picture }");
    const Picture plain = stage.draw();
    const Grid grid(stage.scene.volume.size, 255, [](const Vec& p, int, int) { return p[0] > 30; });
    stage.setTable("lut", tablePoints);
    for (const char* node : {"tags", "mask", "gradient", "second", "moved", "uniform", "lut"}) {
        auto source = std::make_unique<GridImage>(grid, stage.toWorld);
        stage.connect(node, *source);
        stage.draw();
        stage.field<SoSFKXImage>(node, "image").disconnectFromKX();
        stage.field<SoSFKXImage>(node, "image").touch();
        source.reset();
        EXPECT_EQ(shareOfDifferences(stage.draw(), plain), 0) << node;
    }
}

TEST(SoBrix, LitAndTexturedGeometryAfterTheVolumeIsUnchanged)
{
    ColoredStage stage("DEF mask SoBrixMaskVolume { outsideAlpha 1 } DirectionalLight {} Texture2 { image 2 2 3 "
                       "0xff0000 0xff00 0xff 0xffffff } Material { diffuseColor 1 .8 .6 }");
    stage.connect("mask", stage.scene.volume);
    stage.set("volume", "renderMode Illuminated");
    const std::string text =
        "#Inventor V2.1 ascii\nResetTransform {} Translation { translation 0 0 -50 } Cube { width 60 height 60 }";
    SoInput input;
    input.setBuffer(text.data(), text.size());
    stage.root->addChild(SoDB::readAll(&input));
    const Picture with = stage.draw();
    stage.set("volume", "on FALSE");
    const Picture without = stage.draw();
    for (const int pixel : {30 * 96 + 30, 30 * 96 + 66, 66 * 96 + 48}) {
        EXPECT_GT(without[pixel][0] + without[pixel][1] + without[pixel][2], 0.3);
        EXPECT_EQ(with[pixel], without[pixel]);
    }
}

TEST(SoBrix, TheParameterFieldsEditOneEntryOfTheList)
{
    NodeStage stage(nodeScene(), "DEF style SoBrixTagObjectStyle {}");
    const auto edit = [&](const char* values) {
        stage.set("style", values);
        SoDB::getSensorManager()->processDelayQueue(true);
    };
    const auto& list = stage.field<SoMFVec4f>("style", "perObjectParameters");
    for (const char* change : {"currentObject 2", "parameter1 .2", "currentObject 5", "parameter1 .5"}) {
        stage.set("style", change);
    }
    edit("currentObject 0");
    EXPECT_EQ(list[2], SbVec4f(0.2f, 0, 0, 0));
    EXPECT_EQ(list[5], SbVec4f(0.5f, 0, 0, 0));
    edit("perObjectParameters [1 0 0 0, 0 0 .5 0] numObjects 3 currentObject 1");
    EXPECT_EQ(stage.field<SoSFFloat>("style", "parameter3").getValue(), 0.5f);
    edit("parameter2 1");
    edit("currentObject -4 parameter1 0.3");
    ASSERT_EQ(list.getNum(), 3);
    EXPECT_EQ(list[0], SbVec4f(1, 0, 0, 0));
    EXPECT_EQ(list[1], SbVec4f(0, 1, 0.5f, 0));
    edit("numObjects 9999");
    EXPECT_EQ(list.getNum(), 256);
}
