/*
 * Checks picking against a plain second implementation that walks the ray through the arrays of
 * the scene. For a pick, findBorder gives the two ends of the shown part of the ray, readAt says
 * what each record on it must hold, and the test itself then chooses the winner by the rule of the
 * blend mode. The remaining tests cover rays without a result, planes, time and u points, and wide
 * tags. Settings changed on a stage reach the renderer through apply, which therefore comes before
 * each pick that depends on them.
 */
#include "BrixFixtures.h"
#include "RenderPaths.h"

#include <random>

namespace {

using Settings = bxVolumeRenderSettings;

/// Noise, so that any other voxel than the right one shows.
Scene noisyScene()
{
    // The remainder is a whole stored number, and the unit turns it into the fraction of the
    // maximum that a grid expects: 1 / 4095 for values, 1 / 255 for tags and mask.
    const auto noise = [](int seed, int numValues, double unit) {
        return
            [=](const Vec& p, int, int) { return noiseAt(int(p[0]), int(p[1]), int(p[2]), seed) % numValues * unit; };
    };
    Scene scene = plainScene();
    scene.volume = Grid(scene.volume.size, 4095, noise(1, 4096, 1 / 4095.0));
    scene.tags = Grid(scene.volume.size, 255, noise(2, 3, 1 / 255.0));
    scene.mask = Grid({20, 20, 20}, 255, noise(3, 256, 1 / 255.0));
    // The mask has its own grid, from 4.25 to 54.25 in x, while the subvolume goes on to 66. So
    // some records meet no mask at all.
    scene.mask.origin = {4.25, 6.25, -3.25};
    scene.mask.spacing = 2.5;
    // Picks and records are in voxels, so this uneven size must not influence them; readAt ignores
    // it.
    scene.voxelSize = {0.5, 1, 2};
    // Tags go from 0 to 2 and the inside of the mask adds one, which needs four rows. Each row has
    // its own green and alpha, so a wrong row shows in the colour.
    scene.table = Table(256, 4, [](double v, int row) { return Color{v, row / 4.0, 1, v * v * v / (row + 1)}; });
    scene.padSize = 3;
    std::copy_n(std::array{5, 0, 7, 66, 52, 45}.data(), 6, scene.settings.subVolume);
    addClipPlane(scene, {1, 2, -1}, {15, 15, 30});
    bxMaskVolumeProperties& mask = scene.settings.maskVolumeProperties;
    mask.mask = true;
    mask.binaryThreshold = 0.5f;
    mask.outsideAlpha = 0.5f;
    mask.tagMode = mask.SetAsTagValue;
    mask.insideTagValue = 1;
    return scene;
}

// The borders themselves count as shown. One clip plane is looked at, so the scene must have
// exactly one.
bool isShown(const Scene& scene, const Vec& place)
{
    const Settings& settings = scene.settings;
    const float* plane = settings.clipPlanes[0];
    for (int axis = 0; axis < 3; ++axis) {
        if (place[axis] < settings.subVolume[axis] || place[axis] > settings.subVolume[axis + 3]) {
            return false;
        }
    }
    return dot({plane[0], plane[1], plane[2]}, place) >= plane[3];
}

/// By small steps and then by halving: where the ray's shown part begins or ends. Negative for a miss.
double findBorder(const Scene& scene, const Vec& start, const Vec& direction, bool isEnd)
{
    const double step = isEnd ? -0.01 : 0.01;
    double t = isEnd ? 250 : 0;
    for (; !isShown(scene, start + direction * t); t += step) {
        if (t < 0 || t > 250) {
            return -1;
        }
    }
    // Moves outwards by ever smaller halves, but only onto places that are still shown, so the
    // result lies on the inner side of the border. A ray that starts inside has its border at 0
    // and is not followed backwards.
    for (double half = step / 2; t > 0 && std::abs(half) > 1e-9; half /= 2) {
        t -= isShown(scene, start + direction * (t - half)) ? half : 0;
    }
    return t;
}

/// The mask leaves it no opacity.
bool isHidden(const Scene& scene, uint32_t maskValue)
{
    return maskValue <= 127 && scene.settings.maskVolumeProperties.outsideAlpha == 0;
}

/// Value, tag, mask value and colour.
std::array<uint32_t, 4> readAt(const Scene& scene, const Vec& place)
{
    int voxel[3], inMask[3];
    bool meetsMask = true;
    for (int axis = 0; axis < 3; ++axis) {
        // A place on the upper border belongs to the last voxel: x = 66 has the floor 66 but is
        // read from voxel 65.
        voxel[axis] = std::clamp(
            int(std::floor(place[axis])), scene.settings.subVolume[axis], scene.settings.subVolume[axis + 3] - 1);
        // The floor is needed for places before the mask: -0.2 must become -1, which is outside,
        // where a plain cast would give 0.
        inMask[axis] = int(std::floor((place[axis] - scene.mask.origin[axis]) / scene.mask.spacing));
        meetsMask &= inMask[axis] >= 0 && inMask[axis] < 20;
    }
    const uint32_t value = scene.volume.at(voxel[0], voxel[1], voxel[2]),
                   tag = scene.tags.at(voxel[0], voxel[1], voxel[2]);
    // Beside the mask its value is 0, so such a place is treated as outside of it.
    const uint32_t mask = meetsMask ? scene.mask.at(inMask[0], inMask[1], inMask[2]) : 0;
    // Mask values above 127 are inside and use the next row of the table. The 4096 values share
    // 256 columns, 16 to each.
    const float* entry = &scene.table.entries[4 * ((tag + (mask > 127)) * 256 + value / 16)];
    uint32_t color = 0;
    for (int channel = 0; channel < 4; ++channel) {
        const float factor = channel == 3 && mask <= 127 ? scene.settings.maskVolumeProperties.outsideAlpha : 1;
        // The channel is cut to a byte before the mask weakens it: an alpha of 0.9 gives 229 and,
        // with an outside alpha of 0.5, 114. Red lands in the lowest byte.
        color |= uint32_t(uint32_t(entry[channel] * 255) * factor) << 8 * channel;
    }
    return {value, tag, mask, color};
}

} // namespace

TEST(BrixPicking, randomPicksEqualAWalkThroughThePlainArrays)
{
    Stage stage(noisyScene());
    const Scene& scene = stage.scene;
    std::mt19937 random(5);
    const auto within = [&](double low, double high) {
        // Rounded to float, since pickVolume takes floats; both sides then start from the same
        // point.
        return double(float(std::uniform_real_distribution<>(low, high)(random)));
    };
    int numHits = 0, numMisses = 0;
    for (int pick = 0; pick < 1000; ++pick) {
        // Remainders by 3 and by 2 together give each of the three blend modes both outside
        // alphas.
        stage.scene.settings.blendMode = Settings::BlendModeConstants(pick % 3);
        stage.scene.settings.maskVolumeProperties.outsideAlpha = pick % 2 ? 0.5f : 0;
        stage.apply();
        const Vec start = {within(-30, 100), within(-30, 90), within(-20, 65)};
        // The renderer gets the vector in its full length while the reference uses the unit
        // vector, so a pick that forgot to normalise would put its records elsewhere.
        const Vec towards = Vec{within(-5, 75), within(-5, 65), within(-5, 50)} - start, direction = unit(towards);
        bxPickVoxel chosen;
        bxPickResult result;
        const bool isHit = stage.renderer.pickVolume(
            start[0], start[1], start[2], towards[0], towards[1], towards[2], 0.4f, chosen, result);

        const double entry = findBorder(scene, start, direction, false),
                     exit = findBorder(scene, start, direction, true);
        if (entry < 0) {
            ++numMisses;
            // A miss must also empty the list, which the same result object would otherwise carry
            // on to a caller.
            EXPECT_FALSE(isHit) << pick;
            EXPECT_TRUE(result.voxels.empty()) << pick;
            continue;
        }
        // Records lie one voxel apart, beginning at the entry: from 3.2 to 6.9 there are four, at
        // 3.2, 4.2, 5.2 and 6.2.
        ASSERT_EQ(result.voxels.size(), size_t(std::ceil(exit - entry))) << pick;
        const bxPickVoxel* best = nullptr;
        for (const bxPickVoxel& voxel : result.voxels) {
            const Vec place = {voxel.position.x, voxel.position.y, voxel.position.z};
            const Vec error = place - (start + direction * (entry + (&voxel - result.voxels.data())));
            ASSERT_LT(dot(error, error), 1e-6) << pick;
            // Read at the record's own place, so that rounding decides no voxel.
            const auto expected = readAt(scene, place);
            ASSERT_EQ((std::array<uint32_t, 4>{voxel.value, voxel.tag, voxel.maskValue, voxel.color}), expected)
                << pick;
            ASSERT_EQ(voxel.originalValue, expected[0]);
            // In the order of the blend modes: the first record whose alpha byte exceeds 0.4 * 255
            // = 102, the largest value, the smallest value. The comparisons are strict, so among
            // equals the one nearest to the start wins.
            const bool isBetter[] = {
                !best && expected[3] >> 24 > 102, !best || expected[0] > best->value,
                !best || expected[0] < best->value};
            // A record without opacity is listed in the result but cannot be chosen.
            best = isBetter[pick % 3] && !isHidden(scene, expected[2]) ? &voxel : best;
        }
        ASSERT_EQ(isHit, best != nullptr) << pick;
        EXPECT_TRUE(!best || chosen.position == best->position) << pick;
        numHits += isHit;
    }
    // Guards against a test that passes because nearly all rays hit or nearly all miss.
    EXPECT_GT(numHits, 500);
    EXPECT_GT(numMisses, 100);
}

TEST(BrixPicking, raysThatCannotHitGiveFalse)
{
    bxPickVoxel voxel;
    bxPickResult result;
    // A renderer without a volume has to refuse instead of reading from it.
    EXPECT_FALSE(bxVolumeRenderer().pickVolume(0, 0, 0, 1, 1, 1, 0, voxel, result));

    Stage stage(plainScene());
    stage.apply();
    bxVolumeRenderer& renderer = stage.renderer;
    EXPECT_TRUE(renderer.pickVolume(-9, 30, 20, 1, 0, 0, 0, voxel, result));
    EXPECT_EQ(result.voxels.size(), 70u);
    // In turn: a ray that leads away, one without direction, a start that is no number, and a
    // threshold of 1, which no alpha can exceed.
    EXPECT_FALSE(renderer.pickVolume(-9, 30, 20, -1, 0, 0, 0, voxel, result));
    EXPECT_FALSE(renderer.pickVolume(30, 30, 20, 0, 0, 0, 0, voxel, result));
    EXPECT_FALSE(renderer.pickVolume(30, NAN, 20, 1, 0, 0, 0, voxel, result));
    EXPECT_FALSE(renderer.pickVolume(-9, 30, 20, 1, 0, 0, 1, voxel, result));

    // A sum has no single voxel to blame, so nothing is chosen, yet the records along the ray are
    // still delivered.
    stage.scene.settings.blendMode = Settings::Add;
    stage.apply();
    EXPECT_FALSE(renderer.pickVolume(-9, 30, 20, 1, 0, 0, 0, voxel, result));
    EXPECT_EQ(result.voxels.size(), 70u);
}

TEST(BrixPicking, aVolumeOnPlanesIsPickedOnThem)
{
    Stage stage(plainScene());
    // An alpha of 0.01 stays below the threshold of 0.2 used here, so a hit shows that a plane is
    // picked whatever its opacity.
    stage.scene.table = Table(4096, 1, [](double, int) { return Color{1, 1, 1, 0.01}; });
    // The stage was built with another table, so the new one has to be loaded explicitly.
    stage.loadTables();
    // The farther plane is added first: the pick must go by distance along the ray, not by the
    // order of the list, and gives one record for each plane.
    addPlane(stage.scene.settings.drawPlanes, stage.scene.settings.numDrawPlanes, {1, 0, 0}, {50.7, 0, 0});
    addPlane(stage.scene.settings.drawPlanes, stage.scene.settings.numDrawPlanes, {1, 0, 0}, {40.3, 0, 0});
    stage.apply();
    bxPickVoxel voxel;
    bxPickResult result;
    ASSERT_TRUE(stage.renderer.pickVolume(-9, 30.5f, 20.5f, 1, 0, 0, 0.2f, voxel, result));
    EXPECT_FLOAT_EQ(voxel.position.x, 40.3f);
    EXPECT_EQ(result.voxels.size(), 2u);
    // This ray runs parallel to both planes and meets neither.
    EXPECT_FALSE(stage.renderer.pickVolume(50, -9, 20.5f, 0, 1, 0, 0.2f, voxel, result));
}

TEST(BrixPicking, timeAndUPointAreCheckedForEachVolume)
{
    FormulaLoader values({9, 9, 9}, Voxels::Bytes, 3, 2), tags({9, 9, 9}, Voxels::Bytes, 2, 1);
    // The added 1 keeps 0 out of the data, so an empty read cannot pass for a result. Time 2 and u
    // 1 give 22.
    values.formula = tags.formula = [](const bxInt3&, int t, int u) { return 10 * t + u + 1; };
    bxVolumeRenderer renderer;
    renderer.loadData(renderer.Intensity, values, {});
    renderer.loadData(renderer.Tag, tags, {});
    Settings settings;
    settings.blendMode = Settings::MIP;
    // A point that the intensity volume lacks falls back to 0 for both volumes: time 3 reads as 0,
    // giving 2 and 1. A point that just the tag volume lacks takes its last one: time 2 and u 1
    // read tags at time 1 and u 0, giving 11.
    const int cases[][4] = {{1, 0, 11, 11}, {2, 1, 22, 11}, {3, 1, 2, 1}, {-1, 2, 1, 1}};
    for (const auto& [t, u, value, tag] : cases) {
        settings.currentTimePoint = t;
        settings.uPoint = u;
        renderer.applyRenderSettings(settings);
        bxPickVoxel voxel;
        bxPickResult result;
        ASSERT_TRUE(renderer.pickVolume(4, 4, 4, 1, 0, 0, 0, voxel, result));
        EXPECT_EQ(std::pair(int(voxel.value), int(voxel.tag)), std::pair(value, tag)) << t << ", " << u;
    }
}

TEST(BrixPicking, tagsOfTwoBytesAreScaledAsInThePicture)
{
    Scene scene = plainScene();
    // Twelve bits become eight by dropping the lowest four: 0xc81 gives 0xc8, which is 200.
    // Scaling by 255 / 4095 would give 199 and so another row of the table.
    scene.tags = Grid(scene.volume.size, 4095, [](const Vec& p, int, int) { return (p[1] > 30 ? 0xc81 : 0) / 4095.0; });
    Stage stage(scene);
    stage.apply();
    bxPickVoxel voxel;
    bxPickResult result;
    ASSERT_TRUE(stage.renderer.pickVolume(-9, 30.5f, 20, 1, 0, 0, 0, voxel, result));
    EXPECT_EQ(voxel.tag, 0xc8);
}
