// Levels, budgets and interruption; and that a coarser level or another sampling rate shows the same matter.

#include "BrixFixtures.h"
#include "RenderPaths.h"
#include "TestFiles.h"

#include <filesystem>

namespace {

/// Seen along z, a pixel for each voxel; eight voxels thick and well inside the volume.
Scene blockScene(int padSize, double alpha)
{
    Scene scene = plainScene();
    // The faces of the block lie on multiples of 8. Two levels up a voxel is 4 wide, so the block
    // still consists of whole voxels there and coarser levels can be held to the same numbers.
    scene.volume = Grid({96, 96, 40}, 255, [](const Vec& p, int, int) {
        return p[0] > 16 && p[0] < 80 && p[1] > 24 && p[1] < 72 && p[2] > 16 && p[2] < 24;
    });
    // Red is 1 for each value, so the red of a picture is the opacity gathered along the ray,
    // while green shows the value itself.
    scene.table = Table(256, 1, [=](double v, int) { return Color{1, v, v, v > 0.5 ? alpha : 0}; });
    scene.nodeSize = 9;
    scene.padSize = padSize;
    scene.camera.yaw = scene.camera.pitch = 0;
    // Half of 96, which gives each voxel one pixel in a picture 96 pixels wide.
    scene.camera.halfWidth = 48;
    return scene;
}

// With minimum and maximum equal the renderer has no choice of level. The level is counted upwards
// from the leaves, 0 being the finest, and the depth comes from the renderer, so the stage must
// have its volume by then.
void fixLevel(Stage& stage, int levelsAboveLeaves)
{
    bxRenderQuality& quality = stage.scene.settings.renderQuality;
    quality.minimumLevel = quality.maximumLevel = stage.renderer.getVolumeMaxDepth() - levelsAboveLeaves;
}

/// 4 x 4 x 4 leaves of 4 KB on level 2, all of which show something.
Scene budgetScene()
{
    Scene scene = plainScene();
    // The value rises along x alone, from about 0.2 to 0.79, so a table can hide whole columns of
    // leaves.
    scene.volume = Grid({59, 59, 59}, 255, [](const Vec& p, int, int) { return 0.2 + p[0] / 100; });
    scene.table = Table(256, 1, [](double v, int) { return Color{1, v, 0, 0.1}; });
    scene.nodeSize = 15;
    // Default quality takes the place of what the plain scene sets. The huge time budget keeps the
    // speed of the machine from deciding the level.
    scene.settings.renderQuality = {};
    scene.settings.renderQuality.minimumLevel = 0;
    scene.settings.renderQuality.timeBudget = 1e6;
    return scene;
}

} // namespace

TEST(BrixLevels, aBlockHasTheOpacityOfItsThicknessAndNoSeams)
{
    for (const int padSize : {1, 3}) {
        Stage stage(blockScene(padSize, 0.3));
        for (const Path path : {GLSL, ARB, Rays, WholeSlices, WholeRays, Legacy3D, Legacy2D}) {
            choosePath(stage.scene.settings, path);
            // Interpolated colours would fade over a whole coarse voxel.
            stage.scene.settings.filterVolumeData = path & (Legacy3D | Legacy2D) ? FilterNearest : FilterLinear;
            // Nine rounds pair three sampling rates, 1, 2 and 4, with three heights, 0 to 2.
            // Opacity must be corrected for both the sampling distance and the voxel size, or the
            // block would change its density from round to round.
            for (int i = 0; i < 9; ++i) {
                stage.scene.settings.renderQuality.samplingRate = 1 << i % 3;
                fixLevel(stage, i / 3);
                const Picture picture = stage.draw();
                double worst = 0;
                // The pixels keep 4 away from the edges of the block, which is one voxel of the
                // coarsest level, so that blending at the border does not count.
                for (int y = 28; y < 68; ++y) {
                    for (int x = 20; x < 76; ++x) {
                        // Each voxel lets 0.7 of the light through, so eight of them give 1 -
                        // 0.7^8, about 0.942. Taking the worst pixel instead of a mean reveals a
                        // seam between bricks even if it is one pixel wide.
                        worst = std::max(worst, std::abs(picture[y * 96 + x][0] - (1 - std::pow(0.7, 8))));
                    }
                }
                EXPECT_LT(worst * 255, 2)
                    << getPathName(path) << ", pad " << padSize << ", rate " << (1 << i % 3) << ", height " << i / 3;
                // Row 10 passes outside the block, which begins at 24, and must stay exactly
                // black.
                EXPECT_EQ(picture[10 * 96 + 48][0], 0);
            }
        }
    }
}

TEST(BrixLevels, theEdgesOfABlockLieInTheirPlaces)
{
    for (const int padSize : {1, 3}) {
        Stage stage(blockScene(padSize, 1));
        // With the maximum shown, thickness and sampling rate have no influence and a pixel's
        // green is a plain value.
        stage.scene.settings.blendMode = bxVolumeRenderSettings::MIP;
        for (const Path path : {GLSL, Rays, WholeSlices, Legacy3D, Legacy2D}) {
            choosePath(stage.scene.settings, path);
            for (int height = 0; height < 3; ++height) {
                fixLevel(stage, height);
                const Picture picture = stage.draw();
                // Green is the value, so its sum from the middle outwards is the distance to the edge.
                double reach[4] = {};
                // Entries 0 and 1 run along row 48 to either side of the middle, 2 and 3 along
                // column 48.
                for (int i = 0; i < 48; ++i) {
                    reach[0] += picture[48 * 96 + i][1];
                    reach[1] += picture[48 * 96 + 48 + i][1];
                    reach[2] += picture[i * 96 + 48][1];
                    reach[3] += picture[(48 + i) * 96 + 48][1];
                }
                for (int edge = 0; edge < 4; ++edge) {
                    // The block reaches from 16 to 80 in x and from 24 to 72 in y, so from the
                    // middle at 48 it is 32 and 24 pixels to the edges. A level shifted by half of
                    // its own voxel would miss by 1 or more.
                    EXPECT_NEAR(reach[edge], edge < 2 ? 32 : 24, 0.25)
                        << getPathName(path) << ", pad " << padSize << ", height " << height;
                }
            }
        }
    }
}

TEST(BrixLevels, followBudgetAndLimits)
{
    // A node costs 4 KB on each level, so level 2 needs 64 * 4 = 256, level 1 needs 32 and level 0
    // needs 4. Only nodes that show something count: a subvolume that ends at x = 15 leaves one
    // column of 16 leaves, 64 KB, and a plane at x = 33 leaves two columns, 128 KB. The minimum
    // and maximum level go before the budget, and a minimum of 7 is held at the depth of 2.
    const struct
    {
        const char* what;
        std::function<void(Scene&, bxRenderQuality&)> change;
        int level;
        int numNodes;
    } cases[] = {
        {"all fits", [](Scene&, bxRenderQuality& q) { q.interactiveTextureBudget = 256; }, 2, 64},
        {"a byte short", [](Scene&, bxRenderQuality& q) { q.interactiveTextureBudget = 255; }, 1, 8},
        {"hardly any", [](Scene&, bxRenderQuality& q) { q.interactiveTextureBudget = 5; }, 0, 1},
        {"the static budget", [](Scene&, bxRenderQuality& q) { q.qualityMode = 1, q.staticTextureBudget = 100; }, 1, 8},
        {"the minimum over the budget",
         [](Scene&, bxRenderQuality& q) { q.interactiveTextureBudget = 5, q.minimumLevel = 7; }, 2, 64},
        {"the maximum over the budget", [](Scene&, bxRenderQuality& q) { q.maximumLevel = 1; }, 1, 8},
        {"small on the screen", [](Scene&, bxRenderQuality& q) { q.qualityMode = 2, q.projectedScale = 0.45f; }, 1, 8},
        {"little of interest",
         [](Scene& s, bxRenderQuality& q) { q.interactiveTextureBudget = 70, s.settings.subVolume[3] = 15; }, 2, 16},
        {"half is clipped",
         [](Scene& s, bxRenderQuality& q) { q.interactiveTextureBudget = 140, addClipPlane(s, {1, 0, 0}, {33, 0, 0}); },
         2, 32},
        {"the table hides most, so a level more fits",
         [](Scene& s, bxRenderQuality& q) {
             q.interactiveTextureBudget = 70;
             // Values below 0.3 lie at x < 10, within the first of the four columns of leaves, so
             // 16 * 4 = 64 KB fit into 70.
             s.table = Table(256, 1, [](double v, int) { return Color{1, 1, 1, v < 0.3 ? 0.1 : 0}; });
         },
         2, 16}};
    for (const auto& row : cases) {
        Scene scene = budgetScene();
        // The change must come before the stage is built, since it may replace the table as well
        // as settings.
        row.change(scene, scene.settings.renderQuality);
        Stage stage(scene);
        stage.render();
        EXPECT_EQ(stage.renderer.currentFeedback().reachedLevel, row.level) << row.what;
        // A level lowered by a budget or a limit is the intended result and does not count as a
        // missed target.
        EXPECT_FALSE(stage.renderer.currentFeedback().targetMissed) << row.what;
        EXPECT_EQ(stage.getLastFrame()._numNodesRendered, row.numNodes) << row.what;
    }
}

TEST(BrixLevels, aFrameOutOfTimeDrawsTheMinimumAndSaysSo)
{
    Stage stage(budgetScene());
    // A negative budget is used up before the frame begins, which makes the outcome independent of
    // the machine.
    stage.scene.settings.renderQuality.timeBudget = -1;
    stage.scene.settings.renderQuality.minimumLevel = 1;
    stage.render();
    const bxRenderQualityFeedback& feedback = stage.renderer.currentFeedback();
    // The minimum is drawn even without time, as level 1 with its 8 nodes. The limit still names
    // level 2, so a caller can see that a better picture is to be had.
    EXPECT_EQ(
        std::make_tuple(feedback.reachedLevel, feedback.levelLimit, feedback.targetMissed),
        std::make_tuple(1, 2, true));
    EXPECT_EQ(stage.getLastFrame()._numNodesRendered, 8);
    std::string info;
    stage.renderer.getRenderInfo(info);
    // The text is compared up to the frame rate, since what follows depends on measured times.
    EXPECT_EQ(
        info.substr(0, info.find("FPS: ")),
        "voi percentage: 100%\nvisible part: 100%\nvisibleVolume in level 1/2 : 0 / 0 MB\ngradient level: 1\n"
        "desired level: 2\ndesired gradient level: 2\ntimeLimit: -1\n");
}

TEST(BrixLevels, onlyStaticFramesAreInterrupted)
{
    Stage stage(budgetScene());
    int numCalls = 0;
    // The callback asks for a stop at its 20th call and at no other, and its counter runs on from
    // frame to frame. So one frame is broken off and the next one, starting with call 21, gets
    // through.
    stage.renderer.setBreakCheckCB([](void* count) { return ++*static_cast<int*>(count) == 20; }, &numCalls);
    const Picture whole = stage.draw();
    EXPECT_EQ(numCalls, 0);

    stage.scene.settings.renderQuality.qualityMode = 1;
    // An interrupted frame leaves the picture empty instead of half drawn.
    EXPECT_EQ(stage.draw(), Picture(whole.size()));
    EXPECT_TRUE(stage.renderer.wasAborted());
    EXPECT_TRUE(stage.renderer.currentFeedback().targetMissed);
    EXPECT_EQ(numCalls, 20);
    // The static picture that is completed equals the interactive one drawn first, to the last
    // bit.
    EXPECT_EQ(stage.draw(), whole);
    EXPECT_FALSE(stage.renderer.wasAborted());
}

TEST(BrixLevels, coarseGradientsLightTheSameBody)
{
    Scene scene = plainScene();
    scene.volume = Grid(scene.volume.size, 4095, [](const Vec& place, int, int) { return phantom(place, false); });
    scene.table = Table(4096, 1, [](double v, int) { return Color{1, 0.8, 0.6, v > 0.25 ? 0.5 : 0}; });
    scene.settings.renderMode = bxVolumeRenderSettings::Illuminated;
    scene.settings.illuminationSettings.directionalLights[0] = {true, 1, 0, 1, 0.7f, {1, 1, 1}};
    scene.settings.renderQuality = {};
    scene.settings.renderQuality.timeBudget = 1e6;
    // The reference comes from the test's own ray caster and serves each quality, so coarse
    // gradients have to light the body like fine ones.
    const Picture reference = castReferenceRays(scene);
    Stage stage(scene);
    // The two lower qualities take gradients from level 1, the others from level 2.
    for (const auto& [quality, gradientLevel] :
         {std::pair(GradientQualityLowest, 1),
          {GradientQualityLow, 1},
          {GradientQualityMedium, 2},
          {GradientQualityAutomatic, 2}}) {
        stage.scene.settings.gradientQuality = quality;
        EXPECT_LE(shareOfDifferences(stage.draw(), reference, 14), 0.01) << quality;
        EXPECT_EQ(stage.renderer.currentFeedback().reachedGradientLevel, gradientLevel) << quality;
    }
}

TEST(BrixLevels, aVolumeWiderThanAnyTextureIsDrawnFromItsFileWithinBothCaches)
{
    Scene scene = plainScene();
    // The body is moved to the far end of the long volume, where the camera looks. The sine makes
    // the value change along x, so that a brick put in the wrong place is noticed.
    scene.volume = Grid({2500, 40, 30}, 4095, [](const Vec& p, int, int) {
        return phantom({p[0] - 2430, p[1] + 10, p[2] + 7}, false) + 0.1 + 0.05 * std::sin(p[0]);
    });
    scene.camera.target = {2460, 20, 15};
    scene.camera.yaw = 0.2;
    const std::string file = scratchFile("wide.brix");
    GridLoader loader(scene.volume);
    ASSERT_TRUE(bxVolumeRenderer::writeCacheFile(loader, {}, file));
    scene.nodeSize = 31;
    const Picture reference = castReferenceRays(scene);
    Stage stage(scene);
    // This replaces the volume that the stage loaded from memory, so from here on voxels come from
    // the file.
    stage.renderer.loadDataFromCacheFile(bxVolumeRenderer::Intensity, file);

    const TextureLimit textureLimit(300000);
    const CacheLimit imageLimit(300000);
    uint64_t mostBytes = 0;
    // The watcher is called during a frame and keeps the largest fill of either cache, which a
    // look after the frame could miss. It returns false so that drawing goes on.
    const auto watch = [](void* most) {
        uint64_t& bytes = *static_cast<uint64_t*>(most);
        bytes = std::max(
            {bytes, bxTextureCache::instance()->getUsedBytes(), bxVolumeDataCacheManager::self()->getDroppableBytes()});
        return false;
    };
    stage.renderer.setBreakCheckCB(watch, &mostBytes);
    for (const int qualityMode : {1, 2}) {
        // One texture for all of it is refused, so bricks stand in.
        stage.scene.settings.useWholeVolumeTextureRenderer = qualityMode == 2;
        stage.scene.settings.renderQuality.qualityMode = qualityMode;
        stage.scene.settings.renderQuality.timeBudget = 1e6;
        EXPECT_LE(shareOfDifferences(stage.draw(), reference), 0.01);
        EXPECT_EQ(stage.renderer.currentFeedback().reachedLevel, stage.renderer.getVolumeMaxDepth());
        // The frame uses more texture bytes than the cache may hold. Without this the limit would
        // not be put to the test, as nothing would have to be dropped.
        EXPECT_GT(stage.getLastFrame()._numTextureBytes, 400000);
        EXPECT_LE(mostBytes, 300000u);
    }
}

TEST(BrixLevels, aFileThatIsCutWhileItIsShownIsReportedOnce)
{
    Stage stage(plainScene());
    const Picture whole = stage.draw();
    const std::string file = scratchFile("cut.brix");
    GridLoader loader(stage.scene.volume);
    ASSERT_TRUE(bxVolumeRenderer::writeCacheFile(loader, {}, file));
    stage.renderer.loadDataFromCacheFile(bxVolumeRenderer::Intensity, file);
    // The file is cut after loading, so the volume is known to the renderer but the voxels it has
    // yet to read are gone.
    std::filesystem::resize_file(file, 1000);

    testing::internal::CaptureStderr();
    // Two frames are drawn, yet just one line may appear, and it must name the file. The picture
    // has to differ, or the voxels would not have come from the file.
    stage.render();
    const Picture cut = stage.draw();
    const std::string text = testing::internal::GetCapturedStderr();
    EXPECT_GT(shareOfDifferences(cut, whole), 0.01);
    EXPECT_EQ(std::count(text.begin(), text.end(), '\n'), 1) << text;
    EXPECT_NE(text.find(file), text.npos) << text;
}
