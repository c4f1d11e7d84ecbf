/*
 * Turns calls on volumes, frames and picks into calls on one bxVastcubeRenderer. Octree volumes
 * come from a loader, a cache file or a handle and go through setVolume, which chooses the slot by
 * type; the mask is loaded as a plain image instead. draw opens the shared texture cache for the
 * frame, renders, closes it again if it was locked, and then books the time. The log file follows
 * the render settings, and draw adds to it while _logFile has a name.
 */
#include "bxVolumeRenderer.h"

#include "bxAsyncJobManager.h"
#include "bxBits.h"
#include "bxLog.h"
#include "bxPicking.h"
#include "bxSystemInfo.h"
#include "bxTextureCache.h"
#include "bxTimer.h"
#include "bxVolumeDataCacheManager.h"
#include "bxVolumeDataFactory.h"

#include <iostream>
#include <malloc.h>

namespace {

// The factory is asked for its fault before it goes out of scope. A given string is overwritten
// after a success too, so callers must judge by the returned pointer.
bxVolumeDataPointer buildVolume(
    bxImageLoader& loader, const bxOctreeCreationSettings& settings, const std::string& fileName, std::string* fault)
{
    bxVolumeDataFactory factory;
    const bxVolumeDataPointer volume = factory.createVolume(loader, settings, fileName);
    if (fault) {
        *fault = factory.getFault();
    }
    return volume;
}

} // namespace

// The library

bool bxVolumeRenderer::globalInit()
{
    // The exchange lets exactly one caller through, even when several threads create renderers at
    // once; each later call ends here with false.
    static std::atomic<bool> isDone{false};
    if (isDone.exchange(true)) {
        return false;
    }
    // Activating the own context replaces the caller's, so the caller's is noted first and made
    // current again before the own one is destroyed. If no context can be had, the queries are
    // skipped, but the two managers are still started.
    const kx::GLContext callers = kx::GLContext::current();
    kx::GLContext own = kx::GLContext::create();
    if (own.isValid() && kx::GLContext::activate(own)) {
        kx::OpenGL::isReady();
        bxSystemInfo::instance();
        kx::GLContext::activate(callers);
    }
    kx::GLContext::destroy(own);
    bxAsyncJobManager::init();
    bxVolumeDataCacheManager::init();
    return true;
}

int bxVolumeRenderer::getMaximumSupportedLutBits()
{
    globalInit();
    const bxSystemInfo& system = bxSystemInfo::instance();
    // An emulated table has to fit along one side of a texture: a limit of 16384 texels gives 14
    // bits.
    return system.canEmulateColorTable() ? bxCeilLog2(system.getMaxTextureSize()) : 16;
}

int bxVolumeRenderer::getMaximumSupportedDataBits(VolumeType type)
{
    globalInit();
    return (type == Intensity || type == Secondary) && bxSystemInfo::instance().canEmulateColorTable() ? 16 : 8;
}

bool bxVolumeRenderer::supports3DTexturesInHardware()
{
    globalInit();
    return bxSystemInfo::instance().supports3DTexturesInHardware();
}

bool bxVolumeRenderer::writeCacheFile(
    bxImageLoader& loader, const bxOctreeCreationSettings& settings, const std::string& fileName, std::string* fault)
{
    // An empty name is what createVolumeFromLoader passes on to build a volume without naming a
    // file, so it must not get as far as buildVolume.
    if (fileName.empty()) {
        const char* const reason = "a cache file needs a name";
        std::cerr << "BRIX: " << reason << std::endl;
        if (fault) {
            *fault = reason;
        }
        return false;
    }
    // The returned pointer is a temporary that ends with this statement, so its hold on the volume
    // is gone before the heap is trimmed.
    const bool isWritten = bool(buildVolume(loader, settings, fileName, fault));
    // The bricks came from the build thread's heap, where they are of no use to whoever reads the file next.
    malloc_trim(0);
    return isWritten;
}

bxVolumeDataInterface* bxVolumeRenderer::createVolumeFromLoader(
    bxImageLoader& loader, const bxOctreeCreationSettings& settings, std::string* fault)
{
    const bxVolumeDataPointer volume = buildVolume(loader, settings, {}, fault);
    // The local pointer keeps the volume alive until the new handle has taken its own share.
    return volume ? new bxVolumeDataInterface(volume.get()) : nullptr;
}

bxVolumeRenderer::bxVolumeRenderer() : _renderer(std::make_unique<bxVastcubeRenderer>())
{
    globalInit();
}

bxVolumeRenderer::~bxVolumeRenderer()
{
    updateLogFile({});
}

// Volumes

void bxVolumeRenderer::setVolume(VolumeType type, bxVolumeData* volume, int index)
{
    // A null volume empties the slot, which is how freeData works. The mask accepts nothing but
    // null here, because it is no octree. A volume for the mask, or a secondary index such as 4 or
    // -1, ends in the last branch, which changes nothing but tells so on the error stream.
    if (type == Intensity) {
        _renderer->setVolumeData(volume);
    } else if (type == Tag) {
        _renderer->setTagVolumeData(volume);
    } else if (type == Gradient) {
        _renderer->setGradientVolumeData(volume);
    } else if (type == Secondary && index >= 0 && index < RenderSettings::numSecondaryVolumes) {
        _renderer->setSecondaryVolumeData(index, volume);
    } else if (type == Mask && !volume) {
        _renderer->getMask().clear();
    } else {
        std::cerr << "BRIX: unknown volume type" << std::endl;
    }
}

void bxVolumeRenderer::freeData(VolumeType type, int index)
{
    setVolume(type, nullptr, index);
}

void bxVolumeRenderer::loadData(
    VolumeType type, bxImageLoader& loader, const bxOctreeCreationSettings& settings, int index)
{
    // Freeing first means that the old volume need not stay in memory while the new one is built,
    // unless a handle still shares it. It also leaves the slot empty if the build fails.
    freeData(type, index);
    if (type == Mask) {
        _renderer->getMask().load(loader, "bxVolumeRenderer: could not create mask image");
    } else {
        // The temporary pointer lives until the end of the statement, so the raw pointer stays
        // valid while setVolume hands it on.
        setVolume(type, bxVolumeDataFactory().createVolume(loader, settings).get(), index);
    }
}

void bxVolumeRenderer::loadDataFromCacheFile(VolumeType type, const std::string& fileName, int index)
{
    freeData(type, index);
    bxVolumeDataInterface volume;
    // The result can be ignored: after a failure the handle is empty, and setVolume then gets null
    // for a slot that is already free.
    volume.loadDataFromCacheFile(fileName);
    setVolume(type, volume.getInternalVolumeData(), index);
}

void bxVolumeRenderer::loadDataFromVolumeDataInterface(VolumeType type, const bxVolumeDataInterface* volume, int index)
{
    // setVolume refuses a handle's volume as a mask without touching the old mask, so that one is
    // cleared here. The other types need no such step, since the new volume replaces the old.
    if (type == Mask) {
        freeData(type);
    }
    setVolume(type, volume ? volume->getInternalVolumeData() : nullptr, index);
}

bxVolumeDataInterface bxVolumeRenderer::getHandle() const
{
    return bxVolumeDataInterface(_renderer->getVolumeData());
}

bool bxVolumeRenderer::hasValidVolume() const
{
    return _renderer->getVolumeData();
}

void bxVolumeRenderer::getVolumeSize(int& x, int& y, int& z) const
{
    int numChannels = 0;
    getHandle().getVolumeSize(x, y, z, numChannels);
}

void bxVolumeRenderer::getWorldToVoxelMatrix(float matrix[16]) const
{
    // The handle promises an identity just for the opposite matrix, so the fallback for this one
    // is made here.
    std::copy_n(hasValidVolume() ? _renderer->getVolumeData()->getMatrix().m : SMLMatrix4f::IDENTITY.m, 16, matrix);
}

int bxVolumeRenderer::getRequiredLutBits() const
{
    const bxVolumeData* volume = _renderer->getVolumeData();
    if (!volume) {
        return getMaximumSupportedLutBits();
    }
    // Wider values need as many bits as their mask asks for, up to what the hardware takes. With a
    // limit of 14, a 12-bit volume gets 12 and a 16-bit one 14, a table of 16384 entries.
    const int bits = volume->getNumBytesPerChannel() == 1 ? 8 : bxBaseTexture::getValueBits(volume->getValueMask());
    return std::min(bits, getMaximumSupportedLutBits());
}

// The frame

void bxVolumeRenderer::unlockContext(unsigned contextID)
{
    kx::OpenGL::isReady();
    // The cache must know which context is current before textures are flushed, so the identifier
    // is set first.
    bxTextureCache::instance()->setContextID(contextID);
    _renderer->flushTextures();
}

void bxVolumeRenderer::lockContext()
{
    bxTextureCache::instance()->lockContext();
}

void bxVolumeRenderer::setColorTables(const std::vector<bxColorTableProviderPointer>& providers)
{
    _renderer->setColorTables(providers);
}

void bxVolumeRenderer::setTransformedVolumes(const std::vector<bxTransformedVolumePointer>& volumes)
{
    _renderer->setTransformedVolumes(volumes);
}

bxShaderInputList* bxVolumeRenderer::getClearedShaderInputList()
{
    _renderer->getShaderInputList().clear();
    return &_renderer->getShaderInputList();
}

void bxVolumeRenderer::applyRenderSettings(const RenderSettings& settings)
{
    if (hasValidVolume()) {
        _renderer->setRenderSettings(settings);
        updateLogFile(settings);
    }
}

void bxVolumeRenderer::updateLogFile(const RenderSettings& settings)
{
    const std::string fileName = !settings.writeLogFile     ? ""
                                 : settings.logFile.empty() ? "BRIX_Renderer.log"
                                                            : settings.logFile;
    // Stores the new name and compares the old one in a single step. Settings come with each
    // frame, and the file is bound anew only when the name changes; switching the log off gives an
    // empty name, which is bound without a heading.
    if (std::exchange(_logFile, fileName) == fileName) {
        return;
    }
    bxLog& log = bxLog::instance();
    const std::lock_guard lock(log.getMutex());
    log.bindToFile(fileName);
    if (!fileName.empty()) {
        std::string hardware;
        getHardwareInfo(hardware);
        log.writeTimeStamp();
        log << bxEndl << hardware << bxEndl;
    }
}

void bxVolumeRenderer::setBreakCheckCB(bool (*callback)(void*), void* userData)
{
    // The callback and its data are copied into the function, so userData must stay valid until
    // another callback is set. A null callback becomes a check that answers false.
    _renderer->setBreakCheck([=] { return callback && callback(userData); });
}

bool bxVolumeRenderer::draw()
{
    if (!hasValidVolume() || !kx::OpenGL::isReady()) {
        return false;
    }
    bxTextureCache& cache = *bxTextureCache::instance();
    const bool wasLocked = cache.isContextLocked();
    // unlockContext opens the cache through setContextID, so setting the identifier it already has
    // opens it for this frame. A caller who had locked it finds it locked again afterwards.
    cache.setContextID(cache.getContextID());
    const bxTimer timer;
    bool isDrawn = false;
    // Exceptions stop here, so that the lock is put back and the statistics move on even after a
    // broken frame; the caller just sees false.
    try {
        _renderer->render();
        isDrawn = true;
    } catch (const std::exception& error) {
        std::cerr << "BRIX: the frame was not finished: " << error.what() << std::endl;
    } catch (...) {
        std::cerr << "BRIX: the frame was not finished" << std::endl;
    }
    if (wasLocked) {
        cache.lockContext();
    }

    _lastFrameTime = timer.getValue();
    // The rate has to be entered before nextFrame, while this frame is still the current one. 0.02
    // seconds give 50. logFrame comes after that and reads the frame one step back.
    _renderer->getRenderStatistics().currentFrame()._framesPerSecond = 1 / _lastFrameTime;
    _renderer->getRenderStatistics().nextFrame();
    if (!_logFile.empty()) {
        logFrame();
    }
    return isDrawn;
}

bool bxVolumeRenderer::wasAborted() const
{
    return _renderer->wasAborted();
}

const bxRenderQualityFeedback& bxVolumeRenderer::currentFeedback() const
{
    return _renderer->getFeedback();
}

bool bxVolumeRenderer::pickVolume(
    float x, float y, float z, float directionX, float directionY, float directionZ, float alphaThreshold,
    bxPickVoxel& voxel, bxPickResult& result)
{
    result.voxels.clear();
    if (!hasValidVolume()) {
        return false;
    }
    _renderer->takeVolume();
    bxPicking(*_renderer).pickRayVoxels(SMLRay({x, y, z}, {directionX, directionY, directionZ}, 100000), result);
    if (result.voxels.empty()) {
        return false;
    }
    const RenderSettings& settings = _renderer->getRenderSettings();
    if (settings.debugSettings.debugPicking) {
        _renderer->getLastPick() = result;
    }

    // Stays -1 when no voxel qualifies or the blend mode is none of the three below. Then voxel is
    // left as it was, while result still holds what the ray met.
    int index = -1;
    if (settings.blendMode == RenderSettings::Blend) {
        index = result.findFirstAboveAlpha(alphaThreshold);
        // A plane is one sample thick, and can be faint all over.
        if (index < 0 && !_renderer->getView().drawPlanes.empty()) {
            // With a threshold of 0.1, a plane whose sample has an alpha of 0.03 is missed at
            // first and found by this second search.
            index = result.findFirstAboveAlpha(0);
        }
    } else if (settings.blendMode == RenderSettings::MIP) {
        index = result.findMaxValue();
    } else if (settings.blendMode == RenderSettings::MinIP) {
        index = result.findMinValue();
    }
    if (index >= 0) {
        voxel = result.voxels[index];
    }
    return index >= 0;
}
