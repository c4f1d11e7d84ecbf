// Flies into a volume in a cache file, lit, and watches both caches. Without a file it builds one of 2500 x 2500 x 100
// voxels, wider than a 3-D texture; BenchBrixLargeFile leaves one of 5 GiB.
//
//     tools/bench BrixFlight [FILE]

#include "BrixFixtures.h"
#include "bxTimer.h"
#include "Stage.h"
#include "TestFiles.h"

#include <sys/resource.h>

namespace {

/// Balls of 60 voxels in rows, with ripples that only the finest level has.
std::string buildWideVolume()
{
    // Values run from 1 to 4001 and so stay below the maxValue of 4095.
    FormulaLoader loader({2500, 2500, 100}, Voxels::Words);
    loader.attributes.maxValue = 4095;
    loader.formula = [](const bxInt3& at, int, int) {
        // Each ball repeats every 100 voxels in x and y, with its centre at 50. The parabola falls
        // to 0 where the squared radius is 2000, about 45 voxels out. The term in at.x % 3 lowers
        // it by 0, 90 or 180. At (50, 50, 50) that gives 4000 - 180 + 1 + 0 = 3821. Outside the
        // balls, 1 and 2 alternate, so that empty space is not of one value either.
        const bxInt3 p(at.x % 100 - 50, at.y % 100 - 50, at.z - 50);
        return std::max(0, 4000 - 2 * (p.x * p.x + p.y * p.y + p.z * p.z) - 90 * (at.x % 3)) + 1 + (at.x + at.y) % 2;
    };
    const std::string file = scratchFile("wide.brix");
    // An empty name stands for a failed build; main then relies on hasValidVolume.
    return bxVolumeRenderer::writeCacheFile(loader, {}, file) ? file : "";
}

struct Peaks
{
    uint64_t textures = 0;
    uint64_t images = 0;
};

// Runs as the renderer's break check, so it sees the caches in the middle of a frame, not just at
// its end. It only records and answers false each time.
bool watchCaches(void* data)
{
    Peaks& peaks = *static_cast<Peaks*>(data);
    peaks.textures = std::max(peaks.textures, bxTextureCache::instance()->getUsedBytes());
    peaks.images = std::max(peaks.images, bxVolumeDataCacheManager::self()->getUsedBytes());
    return false;
}

} // namespace

int main(int argc, char** argv)
{
    // Both limits are set before the stage exists and last until main returns. The test at the end
    // uses the same numbers.
    const CacheLimit imageLimit(100 << 20);
    const TextureLimit textureLimit(200 << 20);
    Stage stage(plainScene());
    stage.renderer.loadDataFromCacheFile(bxVolumeRenderer::Intensity, argc > 1 ? argv[1] : buildWideVolume());
    if (!stage.renderer.hasValidVolume()) {
        return 1;
    }
    Scene& scene = stage.scene;
    stage.renderer.getVolumeSize(scene.volume.size[0], scene.volume.size[1], scene.volume.size[2]);
    scene.table = Table(1 << stage.renderer.getRequiredLutBits(), 1, [](double v, int) {
        return Color{1, v, 0.4, v > 0.55 ? 0.4 : 0};
    });
    stage.loadTables();
    scene.pictureSize = 512;
    scene.camera.perspective = true;
    scene.settings.renderMode = bxVolumeRenderSettings::Illuminated;
    scene.settings.illuminationSettings.directionalLights[0].enabled = true;
    scene.settings.renderQuality = {};
    scene.settings.renderQuality.qualityMode = 1;
    scene.settings.renderQuality.samplingRate = 1;
    scene.settings.renderQuality.timeBudget = 1000;
    Peaks peaks;
    stage.renderer.setBreakCheckCB(watchCaches, &peaks);

    for (int distance = 4096; distance >= 16; distance /= 2) {
        scene.camera.distance = distance;
        // Width grows with distance, so the angle of view stays the same: 1638.4 at 4096, 6.4 at
        // 16.
        scene.camera.halfWidth = distance * 0.4;
        // From 64 voxels on, twice the distance would be less than 200, and the minimum takes
        // over.
        scene.camera.farPlane = std::max(2 * distance, 200);
        const bxTimer timer;
        keepPicture(stage.draw(), "flight-" + std::to_string(distance));
        std::printf(
            "from %4d voxels: level %d of %d, %5ld bricks, %5.1f s\n", distance,
            stage.renderer.currentFeedback().reachedLevel, stage.renderer.getVolumeMaxDepth(),
            long(stage.getLastFrame()._numNodesRendered), timer.getValue());
    }
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    std::printf(
        "between bricks at most %.1f of 200 MB of textures and %.1f of 100 MB of images; the process took %ld MB\n",
        peaks.textures / 1048576.0, peaks.images / 1048576.0, usage.ru_maxrss / 1024);
    // The feedback is that of the last picture, from 16 voxels. The run fails unless that one got
    // down to the finest level.
    const bool hasKeptLimits = peaks.textures <= 200 << 20 && peaks.images <= 100 << 20;
    return hasKeptLimits && stage.renderer.currentFeedback().reachedLevel == stage.renderer.getVolumeMaxDepth() ? 0 : 1;
}
