#include "SoGlintScene.h"

#include "gnBreakChecker.h"
#include "kxSystemInfo.h"
#include "SoCrossHair.h"
#include "SoGlintAxis.h"
#include "SoGlintIntensityProfile.h"
#include "SoGlintIsoSurface.h"
#include "SoGlintLookUpTable.h"
#include "SoGlintMask.h"
#include "SoGlintVolRen.h"
#include "SoSelection2.h"
#include "YTStatus.h"

#include <gtest/gtest.h>
#include <Inventor/actions/SoGetBoundingBoxAction.h>
#include <Inventor/actions/SoHandleEventAction.h>
#include <Inventor/actions/SoRayPickAction.h>
#include <Inventor/actions/SoWriteAction.h>
#include <Inventor/events/SoMouseButtonEvent.h>
#include <Inventor/lists/SoFieldList.h>
#include <Inventor/nodes/SoClipPlane.h>
#include <Inventor/nodes/SoCube.h>
#include <Inventor/sensors/SoSensorManager.h>
#include <Inventor/SoDB.h>
#include <Inventor/SoInput.h>
#include <Inventor/SoPickedPoint.h>

#include <thread>
#include <utility>

namespace {
uint64_t freeMemory = UINT64_MAX;
} // namespace

bool kx::SystemInfo::hasFreeMemoryOrSwap(uint64_t bytes)
{
    return bytes <= freeMemory;
}

namespace {

constexpr int edge = 32;

/// A column of x and y from 8 to 23: 102 for z from 4 to 9, and 255 for z from 20 to 24.
int twoBoxes(int x, int y, int z)
{
    const bool isInColumn = x >= 8 && x < 24 && y >= 8 && y < 24;
    return !isInColumn ? 0 : z >= 4 && z < 10 ? 102 : z >= 20 && z < 25 ? 255 : 0;
}

SbBox3f boxOf(SoNode* node)
{
    SoGetBoundingBoxAction action(SbViewportRegion(edge, edge));
    action.apply(node);
    return action.getBoundingBox();
}

class SoGlintShapes : public testing::Test, public SoGlintScene
{
protected:
    SoGlintShapes() : SoGlintScene(edge) {}
    ~SoGlintShapes() override
    {
        KXHostSetProgressCB(nullptr, nullptr);
        gnBreakChecker::setInputProbe(nullptr);
    }

    template <class Node> Node* show(const char* fields = nullptr)
    {
        Node* const node = add<Node>(fields);
        phantom.feed(node->image);
        return node;
    }

    /// Runs once, in the middle of the next drawing, as the event loop might.
    static void whileDrawing(std::function<void()> work)
    {
        static std::function<void()> waiting;
        waiting = std::move(work);
        KXHostSetProgressCB(nullptr, [](void*, const char*, const char* status) {
            if (waiting && status == std::string("drawing")) {
                std::exchange(waiting, nullptr)();
            }
        });
    }

    int grey(int x = 16, int y = 16) { return draw().at(x, y).r; }

    Phantom phantom{edge, twoBoxes};
};

const char* const whiteOfTenPercent = "greyCenter 0.1 greyWidth 0.01 alphaCenter 0.1 alphaWidth 0.01 alphaFactor 0.1";

} // namespace

TEST_F(SoGlintShapes, LayersComposeAsArithmeticSays)
{
    auto* const volume = show<SoGlintVolRen>(whiteOfTenPercent);
    const auto layers = [](int n) { return 255 * (1 - std::pow(1 - 25.0 / 255, n)); };
    EXPECT_NEAR(grey(), layers(11), 3);
    EXPECT_EQ(grey(3, 3), 0);
    volume->set("subVolOriginZ 21 subVolSizeZ 3");
    EXPECT_NEAR(grey(), layers(3), 2);

    volume->set("blendMode BLEND_MAXIMUM greyCenter 0.5 greyWidth 1 subVolOriginZ -5 subVolSizeZ 15");
    EXPECT_NEAR(grey(), 102, 1);
    volume->subVolSizeZ = INT32_MAX;
    EXPECT_EQ(grey(), 255);
    EXPECT_EQ(messages, std::vector<std::string>());
}

TEST_F(SoGlintShapes, APartThatIsChosenAfterTheImageStays)
{
    auto* const volume = show<SoGlintVolRen>(whiteOfTenPercent);
    volume->set("subVolOriginX 3 subVolSizeX 7");
    render();
    phantom.fill(edge + 8, twoBoxes);
    volume->set("subVolOriginZ 21 subVolSizeZ 3");
    render();
    const SoSFInt32* const fields[] = {&volume->subVolOriginX, &volume->subVolSizeX,   &volume->subVolOriginY,
                                       &volume->subVolSizeY,   &volume->subVolOriginZ, &volume->subVolSizeZ};
    const int expected[] = {0, edge + 8, 0, edge + 8, 21, 3};
    for (int i = 0; i < 6; ++i) {
        EXPECT_EQ(fields[i]->getValue(), expected[i]) << i;
    }
    phantom.fill(edge, twoBoxes);
    render();
    EXPECT_EQ(volume->subVolSizeZ.getValue(), edge);
}

TEST_F(SoGlintShapes, EveryModeShowsTheNearestBox)
{
    auto* const volume = show<SoGlintVolRen>("greyWidth 1 alphaCenter 0.1 alphaWidth 0.01 highRes 0");
    for (int mode = 0; mode < 9; ++mode) {
        volume->renderMode = mode;
        camera->set("position 16 16 1000 orientation 0 1 0 0");
        EXPECT_NEAR(grey(), 255, 3) << mode;
        camera->set("position 16 16 -1000 orientation 0 1 0 3.14159265");
        EXPECT_NEAR(grey(), 102, 3) << mode;
    }
}

TEST_F(SoGlintShapes, TableNodeGivesTheColoursOfTheOwnRamps)
{
    const char* const ramps = "greyCenter 0.4 greyWidth 0.7 alphaCenter 0.3 alphaWidth 0.5 alphaFactor 0.2 "
                              "colorFactor 1 0.5 0.25";
    auto* const volume = show<SoGlintVolRen>(ramps);
    const GlintImage own = draw();
    auto* const table = new SoGlintLookUpTable;
    root->insertChild(table, 2);
    EXPECT_GT(draw().maxDifference(own), 50);
    table->set(ramps);
    EXPECT_LE(draw().maxDifference(own), 2);
    EXPECT_FALSE(volume->localLutOn.getValue());
}

TEST_F(SoGlintShapes, SurfaceOfABoxHasItsTrianglesAndIsLitFromOutside)
{
    auto* const surface = show<SoGlintIsoSurface>("threshold 128 staticSteps 0 interactiveSteps 1");
    EXPECT_EQ(draw().countLit(), 0);
    surface->createSurface.touch();
    // Two a cube on the faces and edges, one at each corner.
    const int a = 15, b = 15, c = 4, triangles = 4 * (a * b + b * c + a * c) + 8 * (a + b + c) + 8;
    EXPECT_EQ(surface->info.getValue(), SbString().sprintf("(%d/%d) polygons created", triangles, triangles));
    EXPECT_GT(grey(), 200);
    surface->invert = TRUE;
    EXPECT_LT(grey(), 60);

    surface->threshold = 100;
    EXPECT_EQ(draw().countLit(), 0);
    EXPECT_EQ(surface->info.getValue(), "No surface is built");
    surface->threshold = 128;
    surface->createSurface.touch();

    surface->useInvTree = TRUE;
    EXPECT_NEAR(boxOf(root).getMax()[2], 25, 0.01);
    EXPECT_GT(grey(), 200);

    surface->autoLoad = TRUE;
    const std::string former = surface->info.getValue().getString();
    int reports = 0;
    SoGlintFieldWatcher watcher;
    watcher.watch({&surface->info}, [&] { ++reports; });
    surface->threshold = 50;
    draw();
    draw();
    EXPECT_EQ(reports, 1);
    EXPECT_NE(former, surface->info.getValue().getString());
    EXPECT_LT(boxOf(root).getMin()[2], 4);
}

TEST_F(SoGlintShapes, EverySettingOfTheSurfaceBuildsItAnew)
{
    auto* const surface = show<SoGlintIsoSurface>("threshold 128 staticSteps 0 autoLoad TRUE numSmoothes 8");
    for (const char* setting :
         {"threshold 50", "snap 0.5", "smoothMode GN_POLYGONIZER_SMOOTH_UNCORRECTED_NEIGHS", "smoothFactor 0.2",
          "numSmoothes 1"}) {
        const GlintImage before = draw();
        surface->set(setting);
        EXPECT_GT(draw().maxDifference(before), 0) << setting;
    }
}

TEST_F(SoGlintShapes, ASurfaceFollowsItsChannel)
{
    phantom.fill(edge, [](int x, int y, int z) { return twoBoxes(x / 3 + 4 * (x % 3), y, z); }, 3);
    auto* const surface = show<SoGlintIsoSurface>("threshold 128 staticSteps 0 autoLoad TRUE");
    const GlintImage before = draw();
    surface->inputChannel = 2;
    EXPECT_GT(draw().maxDifference(before), 50);
}

TEST_F(SoGlintShapes, MaskCutsAPlacedFigureAndTakesItBack)
{
    auto* const mask = add<SoGlintMask>("autoDraw FALSE size 32 32 32");
    SbMatrix diagonalBar;
    diagonalBar.setTransform({16, 16, 16}, SbRotation({0, 0, 1}, float(M_PI / 4)), {40, 3, 40});
    mask->transform = diagonalBar;
    for (const bool isVolume : {true, false}) {
        SoNode* const shape = isVolume
                                  ? static_cast<SoNode*>(show<SoGlintVolRen>("useMask TRUE"))
                                  : show<SoGlintIsoSurface>("useMask TRUE autoLoad TRUE staticSteps 1 threshold 50");
        const auto isCut = [&] { return grey(13, 13) == 0 && grey(19, 19) == 0 && grey(10, 21) > 0; };
        EXPECT_GT(grey(13, 13), 0);
        mask->draw.touch();
        EXPECT_TRUE(isCut());
        mask->undo.touch();
        EXPECT_GT(grey(13, 13), 0);
        EXPECT_EQ(std::pair(mask->numUndos.getValue(), mask->numRedos.getValue()), std::pair(0u, 1u));
        mask->redo.touch();
        EXPECT_TRUE(isCut());

        mask->size.setValue(16, 16, 16);
        mask->draw.touch();
        EXPECT_GT(grey(13, 13), 0);
        mask->size.setValue(32, 32, 32);
        root->removeChild(shape);
    }
    EXPECT_EQ(messages.size(), 0u);

    for (const char* bad :
         {"size -1 2 2", "size 2000 2000 2000", "size 4 4 4 transform 0 0 0 0 0 1 0 0 0 0 1 0 0 0 0 1"}) {
        messages.clear();
        mask->set(bad);
        mask->draw.touch();
        mask->undo.touch();
        EXPECT_EQ(messages.size(), 1u) << bad;
    }
}

TEST_F(SoGlintShapes, OnlyTheFirstFigureOfAMaskNeedsMemory)
{
    auto* const mask = add<SoGlintMask>("autoDraw FALSE size 32 32 32");
    const auto drawWith = [&](uint64_t bytes) {
        freeMemory = bytes;
        mask->draw.touch();
        freeMemory = UINT64_MAX;
        return mask->numUndos.getValue();
    };
    EXPECT_EQ(drawWith(1000), 0u);
    EXPECT_EQ(messages.size(), 1u);
    EXPECT_EQ(drawWith(1 << 16), 1u);
    mask->undo.touch();
    EXPECT_EQ(drawWith(1000), 1u);
}

TEST_F(SoGlintShapes, MasksAndPartsCutSurfacesBetweenVoxels)
{
    constexpr int zoom = 8;
    SoGlintScene scene(edge * zoom, zoom);
    const auto* const mask = scene.add<SoGlintMask>("autoDraw FALSE size 32 32 32");
    for (unsigned i = 0; i < edge * edge; ++i) {
        for (unsigned x = 0; x < 11; ++x) {
            mask->getMaskVolume()->maskSet(x, i % edge, i / edge, 1);
        }
    }
    auto* const surface = scene.add<SoGlintIsoSurface>("autoLoad TRUE useMask TRUE useSubVol TRUE threshold 50");
    phantom.feed(surface->image);
    scene.render();
    for (const int steps : {1, 3}) {
        surface->staticSteps = steps;
        for (const bool isSorted : {false, true}) {
            surface->depthSort = isSorted;
            surface->set("useMask FALSE useSubVol FALSE");
            const GlintImage whole = scene.draw();
            surface->set("useMask TRUE useSubVol TRUE subVolOriginY 13 subVolSizeY 4");
            const GlintImage part = scene.draw();
            for (int x = 11 * zoom; x < 15 * zoom; ++x) {
                EXPECT_NEAR(part.at(x, 13 * zoom).r, whole.at(x, 13 * zoom).r, 8) << x;
            }
            const GlintImage::Bounds bounds = part.litBounds();
            EXPECT_EQ(bounds.left, 11 * zoom) << steps;
            EXPECT_EQ(bounds.bottom, 13 * zoom) << steps;
            EXPECT_EQ(bounds.top, 17 * zoom - 1) << steps;
        }
    }
}

TEST_F(SoGlintShapes, RestoredMaskHoldsWhatWasDrawn)
{
    const auto wordsOf = [](const SoGlintMask* mask) {
        const uint16_t* words = mask->getMaskVolume()->getMaskData();
        return std::vector(words, words + mask->getMaskVolume()->getSize());
    };
    for (const bool isAutomatic : {true, false}) {
        auto* const saved = add<SoGlintMask>("autoDraw FALSE operation GN_MASK_XOR size 8 8 8");
        saved->autoDraw = isAutomatic;
        for (int i = 0; i < 4; ++i) {
            SbMatrix place;
            place.setTransform({float(2 * i), 3, 3}, SbRotation::identity(), {1.5f, 1.5f, 2.1f});
            saved->transform = place;
            saved->draw.touch();
        }
        saved->undo.touch();
        saved->shift.setValue(1, 0, 0);
        saved->transform = SbMatrix::identity();
        saved->draw.touch();
        saved->clear.touch();
        saved->draw.touch();
        saved->undo.touch();
        // As a network does it: one field after the other, in the node's order.
        auto* const restored = add<SoGlintMask>();
        SoFieldList from, to;
        saved->getFields(from);
        restored->getFields(to);
        for (int i = 0; i < from.getLength(); ++i) {
            if (!from[i]->isDefault() && from[i] != &saved->numUndos && from[i] != &saved->numRedos) {
                to[i]->copyFrom(*from[i]);
            }
        }
        EXPECT_EQ(wordsOf(restored), wordsOf(saved));
        EXPECT_GT(restored->numUndos.getValue(), 0u);
        restored->size.setValue(9, 8, 8);
        restored->size.setValue(8, 8, 8);
        EXPECT_EQ(restored->numUndos.getValue(), unsigned(isAutomatic));
    }
}

TEST_F(SoGlintShapes, ClicksFindTheVoxelsOfEveryMode)
{
    auto* const selection = add<SoSelection2>();
    auto* const volume = new SoGlintVolRen;
    volume->set("alphaWidth 1");
    phantom.feed(volume->image);
    selection->addChild(volume);
    const struct
    {
        int mode;
        float threshold, first, last;
    } cases[] = {{1, 0.2f, 31, 31}, {2, 0.2f, 24, 24}, {3, 1, 31, 31}, {4, 110, 24, 24}, {5, 0, 31, 31}, {6, 0, 24, 24},
                 {7, 0, 31, 31},    {8, 0, 24, 24},    {9, 0, 31, 31}, {10, 0, 0, 0},    {11, 0, 31, 0}};
    for (const bool isCentered : {false, true}) {
        const SbVec3f origin = SbVec3f(-16, -16, -16) * isCentered;
        volume->drawCentered = isCentered;
        for (const auto& [mode, threshold, first, last] : cases) {
            volume->selectMode = mode;
            volume->selectionOpacity = threshold;
            SoRayPickAction pick(action.getViewportRegion());
            pick.setRay(SbVec3f(16, 16, 100) + origin, {0, 0, -1});
            pick.apply(selection);
            ASSERT_TRUE(pick.getPickedPoint()) << mode;
            const SbVec3f toMiddle = SbVec3f(0.5f, 0.5f, 0.5f) * (mode < 9);
            EXPECT_EQ(pick.getPickedPoint()->getPoint(), SbVec3f(16, 16, first) + toMiddle + origin) << mode;
            EXPECT_EQ(volume->selectedPoint12.getValue(), SbVec3f(16, 16, last)) << mode;
        }
    }

    const auto click = [&] {
        SoMouseButtonEvent event;
        event.setButton(SoMouseButtonEvent::BUTTON1);
        event.setPosition({12, 12});
        for (const auto state : {SoButtonEvent::DOWN, SoButtonEvent::UP}) {
            event.setState(state);
            SoHandleEventAction handle(action.getViewportRegion());
            handle.setEvent(&event);
            handle.apply(root);
        }
    };
    volume->set("drawCentered FALSE selectMode VOLUME_MAX_VALUE_SELECTION");
    click();
    EXPECT_EQ(selection->objectVoxel.getValue(), SbVec3f(12.5f, 12.5f, 24.5f));

    auto* const cube = new SoCube;
    cube->set("width 100 height 100 depth 100");
    selection->insertChild(cube, 0);
    volume->selectedPoint1.setValue(0, 0, 0);
    click();
    EXPECT_NEAR(selection->objectWorld.getValue()[2], 50, 0.01);
    EXPECT_EQ(volume->selectedPoint1.getValue(), SbVec3f(12, 12, 24));

    selection->removeAllChildren();
    auto* const surface = new SoGlintIsoSurface;
    surface->set("useInvTree TRUE autoLoad TRUE staticSteps 1 threshold 50");
    phantom.feed(surface->image);
    selection->addChild(surface);
    click();
    EXPECT_NEAR(selection->objectWorld.getValue()[0], 12, 0.01);
    EXPECT_TRUE(selection->objectVoxel.getValue().equals(selection->objectWorld.getValue(), 0.0001f));
    EXPECT_EQ(messages, std::vector<std::string>());
}

TEST_F(SoGlintShapes, ClicksHitWhatIsSeenOfAShape)
{
    auto* const plane = add<SoClipPlane>("plane 0 0 -1 -15");
    auto* const surface = show<SoGlintIsoSurface>("autoLoad TRUE staticSteps 1 threshold 50");
    const auto hit = [&](float x, float viewer = 100) {
        SoRayPickAction pick(action.getViewportRegion());
        pick.setRay({x, 16, viewer}, {0, 0, -1});
        pick.apply(root);
        return pick.getPickedPoint() ? pick.getPickedPoint()->getPoint()[2] : -1;
    };
    EXPECT_EQ(hit(16), 9.5f);
    EXPECT_EQ(hit(4), -1);
    plane->on = FALSE;
    EXPECT_EQ(hit(16), 24.5f);
    EXPECT_EQ(surface->selectionPoint.getValue(), SbVec3f(16, 16, 24));
    EXPECT_EQ(hit(16, 14), 9.5f);
    root->removeChild(surface);

    auto* const volume = show<SoGlintVolRen>("selectMode VOLUME_HIGHER_VALUE_SELECTION selectionOpacity 50");
    plane->on = TRUE;
    EXPECT_EQ(hit(16), 9.5f);
    volume->permitClipping = FALSE;
    for (const auto& [x, z] : {std::pair(7.8f, -1.f), {8.2f, 24.5f}, {23.8f, 24.5f}, {24.2f, -1.f}}) {
        EXPECT_EQ(hit(x), z) << x;
    }
    volume->subVolSizeZ = 24;
    EXPECT_EQ(hit(16), 23.5f);
}

TEST_F(SoGlintShapes, BadInputHarmsNothingAndGoodInputFollows)
{
    auto* const volume = add<SoGlintVolRen>("numSuperSamplesZ -3 inputChannel 7");
    auto* const surface = add<SoGlintIsoSurface>("autoLoad TRUE surfNeighCode GN_POLYGONIZER_NEIGH_THRESH");
    auto* const profile = add<SoGlintIntensityProfile>("steps 0 coloringMode ORIGINAL");
    EXPECT_EQ(draw().countLit(), 0);
    phantom.fill(8, [](int, int, int) { return 7; });
    for (SoSFKXImage* image : {&volume->image, &surface->image, &profile->image}) {
        phantom.feed(*image);
    }
    draw();
    EXPECT_STREQ(surface->info.getValue().getString(), "(0/0) polygons created");
    phantom.load("/nowhere");
    EXPECT_EQ(draw().countLit(), 0);
    phantom.fill(edge, twoBoxes);
    EXPECT_EQ(grey(), 255);

    EXPECT_EQ(messages, std::vector<std::string>());

    // A second viewer is opened and closed, twice.
    for (int i = 0; i < 2; ++i) {
        SoGlintScene other(edge);
        other.root->addChild(volume);
        EXPECT_EQ(other.draw().at(16, 16).r, 255);
        EXPECT_EQ(grey(), 255);
        other.draw();
    }
    EXPECT_EQ(grey(), 255);
}

TEST_F(SoGlintShapes, ColourImageShowsOneChannel)
{
    phantom.fill(edge, [](int x, int, int) { return x % 3 * 255 / 2; }, 3);
    auto* const volume = show<SoGlintVolRen>("blendMode BLEND_MAXIMUM greyWidth 1");
    for (const auto& [channel, expected] : {std::pair(0, 0), {1, 127}, {7, 255}}) {
        volume->inputChannel = channel;
        EXPECT_NEAR(grey(), expected, 1) << channel;
    }
}

TEST_F(SoGlintShapes, EventsDuringADrawingHarmNothing)
{
    auto* const mask = add<SoGlintMask>("autoDraw FALSE size 32 32 32");
    auto* const volume = show<SoGlintVolRen>("useMask TRUE renderMode GN_VOL_REN_RENDER_POLY_GRID");
    SoGlintScene other(edge);
    other.root->addChild(volume);
    whileDrawing([&] {
        phantom.fill(48, [](int x, int, int) { return x < 6 ? 255 : 0; });
        volume->loadVolume.touch();
        mask->size.setValue(2, 2, 2);
        other.draw();
    });
    EXPECT_EQ(grey(), 255);
    EXPECT_EQ(grey(), 0);
    EXPECT_EQ(grey(2, 16), 255);

    other.root->removeChild(volume);
    whileDrawing([&] { root->removeChild(volume); });
    draw();
    SoDB::getSensorManager()->processDelayQueue(true);
    EXPECT_EQ(draw().countLit(), 0);

    phantom.fill(edge, [](int, int, int z) { return z % 2 * 255; });
    auto* const surface = show<SoGlintIsoSurface>("autoLoad TRUE staticSteps 1 threshold 100");
    whileDrawing([&] {
        surface->cleanUpAll.touch();
        root->removeChild(surface);
    });
    EXPECT_GT(draw().countLit(), 900);
    SoDB::getSensorManager()->processDelayQueue(true);
    EXPECT_EQ(draw().countLit(), 0);
}

TEST_F(SoGlintShapes, InputEndsALongDrawingWhichIsAskedForAgain)
{
    auto* const volume = show<SoGlintVolRen>("renderMode GN_VOL_REN_RENDER_POLY_GRID");
    draw();
    gnBreakChecker::setInputProbe([] {
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
        return true;
    });
    YTStatus::_drawsPicture = true;
    EXPECT_EQ(grey(), 255);
    YTStatus::_drawsPicture = false;
    EXPECT_EQ(grey(), 0);
    const SbUniqueId before = volume->getNodeId();
    for (int i = 0; i < 2000 && volume->getNodeId() == before; ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        SoDB::getSensorManager()->processTimerQueue();
    }
    EXPECT_NE(volume->getNodeId(), before);
    volume->drawingInterrupts = FALSE;
    EXPECT_EQ(grey(), 255);

    const SbUniqueId idle = root->getNodeId();
    draw();
    EXPECT_EQ(root->getNodeId(), idle);
}

TEST_F(SoGlintShapes, ProfileAxesAndCrossHairFollowTheirFields)
{
    auto* const profile = show<SoGlintIntensityProfile>("startZ 5 heightScale 10 steps 2");
    EXPECT_TRUE(boxOf(profile).getMin().equals({0, 0, -4}, 1e-6f));
    EXPECT_EQ(boxOf(profile).getMax(), SbVec3f(30, 30, 0));
    EXPECT_GT(grey(), 200);
    camera->set("position 16 16 -1000 orientation 0 1 0 3.14159265");
    static_cast<SoDirectionalLight*>(root->getChild(1))->direction.setValue(0, 0, 1);
    EXPECT_GT(grey(), 200);

    auto* const axes = add<SoGlintAxis>();
    phantom.feed(axes->inputImage);
    EXPECT_EQ(axes->axisStepSizes.getValue(), SbVec3f(3.2f, 3.2f, 3.2f));

    auto* const cross = add<SoCrossHair>("position 5 6 7 useDragger TRUE");
    cross->position.setValue(1, 1, 1);
    EXPECT_EQ(cross->positionOut.getValue(), SbVec3f(5, 6, 7));
    SoRayPickAction pick(action.getViewportRegion());
    pick.setRay({5, 16, 100}, {0, 0, -1});
    pick.apply(cross);
    EXPECT_FALSE(pick.getPickedPoint());
    cross->scale.setValue(50, 50, 50);
    EXPECT_EQ(cross->positionOut.getValue(), SbVec3f(5, 6, 7));
    pick.apply(cross);
    EXPECT_TRUE(pick.getPickedPoint());
    cross->scale.setValue(2, 2, 2);
    cross->useDragger = FALSE;
    EXPECT_EQ(boxOf(cross).getMax(), SbVec3f(3, 3, 3));
}

TEST_F(SoGlintShapes, AxesLeaveOtherShapesTheirColour)
{
    add<SoGlintAxis>("axis3Color 0 0 1");
    add<SoCube>("width 20 height 20");
    add<SoCrossHair>(); // ends each frame without light
    render();
    const GlintPixel side = draw().at(8, 5);
    EXPECT_GT(side.r, 200);
    EXPECT_EQ(side.r, side.b);
}

TEST_F(SoGlintShapes, FilesAndCopiesHoldFieldsAndNoChildren)
{
    add<SoCrossHair>("position 5 6 7");
    add<SoGlintIsoSurface>("threshold 9");
    add<SoGlintIntensityProfile>();
    add<SoGlintLookUpTable>("rangeMin 100 rangeMax 300");
    SoOutput output;
    output.setBuffer(std::malloc(64), 64, std::realloc);
    SoWriteAction(&output).apply(root);
    void* text;
    size_t size;
    output.getBuffer(text, size);
    SoInput input;
    input.setBuffer(text, size);
    for (SoGroup* twin : {static_cast<SoGroup*>(SoDB::readAll(&input)), static_cast<SoGroup*>(root->copy())}) {
        ASSERT_TRUE(twin);
        twin->ref();
        for (int i = 2; i < 5; ++i) {
            EXPECT_EQ(
                static_cast<SoGroup*>(twin->getChild(i))->getNumChildren(),
                static_cast<SoGroup*>(root->getChild(i))->getNumChildren());
        }
        EXPECT_EQ(boxOf(twin->getChild(2)).getCenter(), SbVec3f(5, 6, 7));
        auto *table = static_cast<SoGlintLookUpTable*>(twin->getChild(5)),
             *original = static_cast<SoGlintLookUpTable*>(root->getChild(5));
        EXPECT_EQ(table->rangeMin.getValue(), 100);
        EXPECT_EQ(table->widthMax.getValue(), 200);
        EXPECT_NE(table->outputLUT.getValue(), original->outputLUT.getValue());
        EXPECT_NE(table->outputChannelEditor.getValue(), original->outputChannelEditor.getValue());
        twin->unref();
    }
    std::free(text);
}
