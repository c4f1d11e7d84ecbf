/*
 * Runs a frame from settings to feedback. Setters mostly store what they get and note changes;
 * render then takes the volume over, brings its nodes up to date and draws. A volume's nodes carry
 * the textures of one renderer at a time, the one the volume names, so code that touches them
 * checks this first. Within a frame the order is setup, culling, choice of levels, traversal.
 */
#include "bxVastcubeRenderer.h"

#include "bxGLStateGuard.h"
#include "bxLevelChoice.h"
#include "bxQualifyRenderTraverser.h"
#include "bxRenderDecorators.h"
#include "bxRenderModeDirect.h"
#include "bxRenderModeIlluminated.h"
#include "bxSystemInfo.h"
#include "bxTimer.h"
#include "bxVolumeDataCacheManager.h"

#include <cmath>

namespace {

/// More would change no pixel, and a mistyped number would never finish.
constexpr float maxSamplingRate = 256;
/// Along voxels that are much longer than wide. Between two of them the values only rise or fall.
constexpr float maxSlicesPerLongVoxel = 32;

/// All that decides what a node's geometry and textures are like.
auto getNodeFormat(const bxVolumeRenderSettings& settings)
{
    // A setting that changes textures or geometry belongs in this list; otherwise nodes would keep
    // what they made under the old value.
    const bxSecondaryVolumeSettings* secondary = settings.secondaryVolumeSettings;
    return std::make_tuple(
        settings.renderMode, settings.use3DTextures, settings.force8bit, settings.filterVolumeData,
        settings.filterTagData, secondary[0].filterData, secondary[1].filterData, secondary[2].filterData,
        secondary[3].filterData);
}

template <class Pointer> std::vector<Pointer> withoutNullsAndRepeats(const std::vector<Pointer>& pointers)
{
    std::vector<Pointer> result;
    for (const Pointer& pointer : pointers) {
        // The first occurrence stays in place, so order is kept: A, null, B, A becomes A, B. The
        // search is linear, which suits short lists.
        if (pointer && std::find(result.begin(), result.end(), pointer) == result.end()) {
            result.push_back(pointer);
        }
    }
    return result;
}

} // namespace

bxVastcubeRenderer::bxVastcubeRenderer()
    : _renderMode(std::make_unique<bxRenderModeDirect>(*this)),
      _traverser(std::make_unique<bxQualifyRenderTraverser>(*this))
{
    _statistics.makeCurrent();
}

bxVastcubeRenderer::~bxVastcubeRenderer()
{
    // The volume may live on and must not keep a pointer to this object.
    releaseVolume();
}

// Volumes and tables

void bxVastcubeRenderer::setVolumeData(const bxVolumeDataPointer& volume)
{
    if (volume != _volumes.intensity) {
        // The release works on the stored volume, so it has to precede the assignment. The new
        // volume is taken over when the next frame is rendered.
        releaseVolume();
        _volumes.intensity = volume;
    }
}

void bxVastcubeRenderer::setTagVolumeData(const bxVolumeDataPointer& volume)
{
    // The exchange returns the old pointer for the comparison, and the |= keeps a change noted
    // earlier. The nodes are updated in takeVolume.
    _haveVolumesChanged |= std::exchange(_volumes.tag.data, volume) != volume;
}

void bxVastcubeRenderer::setSecondaryVolumeData(int index, const bxVolumeDataPointer& volume)
{
    _haveVolumesChanged |= std::exchange(_volumes.secondary[index].data, volume) != volume;
}

void bxVastcubeRenderer::setGradientVolumeData(const bxVolumeDataPointer& volume)
{
    if (std::exchange(_volumes.gradient, volume) != volume) {
        invalidateGradients();
    }
}

void bxVastcubeRenderer::invalidateGradients()
{
    // If another renderer holds the volume, its nodes are left alone; takeVolume deals with them
    // later.
    if (_volumes.intensity && _volumes.intensity->getRenderer() == this) {
        _volumes.removeGradientInfo();
        _haveVolumesChanged = true;
    }
}

bool bxVastcubeRenderer::hasOwnGradients() const
{
    // Sobel gradients without a gradient volume are not counted as own, so they may stay in the
    // nodes when the volume changes hands.
    return _volumes.gradient || _settings.gradientComputationMethod != GradientMethodSobel;
}

void bxVastcubeRenderer::releaseVolume()
{
    // This must run while the volume still names this renderer, or the nodes' geometry would be
    // skipped. Whole-volume textures go in either case.
    freeNodeGeometry();
    if (!_volumes.intensity || _volumes.intensity->getRenderer() != this) {
        return;
    }
    _volumes.removeCompanionInfo();
    if (hasOwnGradients()) {
        _volumes.removeGradientInfo();
    }
    _volumes.intensity->setRenderer(nullptr);
}

void bxVastcubeRenderer::takeVolume()
{
    bxVolumeData& volume = *_volumes.intensity;
    if (volume.getRenderer() != this) {
        if (volume.getRenderer()) {
            // The other renderer cleans up by its own settings, and the volume is then free to
            // take.
            volume.getRenderer()->releaseVolume();
        }
        volume.setRenderer(this);
        if (hasOwnGradients()) {
            _volumes.removeGradientInfo();
        }
        _haveVolumesChanged = true;
    }
    if (std::exchange(_haveVolumesChanged, false)) {
        // The order matters: old geometry and companion data go first, because updateVolumes does
        // not overwrite nodes for companions that are missing or not aligned.
        freeNodeGeometry();
        _volumes.removeCompanionInfo();
        _volumes.updateVolumes();
        _renderMode->setVisibilityOutdated();
    }
    _volumes.setTimePoint(_settings.currentTimePoint, _settings.uPoint);

    const auto clamped = [&](const int* voxel) {
        // Each coordinate is brought into 0 to the size: with a size of 256, -5 becomes 0 and 300
        // becomes 256.
        return bxInt3::maximum(bxInt3::minimum({voxel[0], voxel[1], voxel[2]}, volume.getSize()), bxInt3());
    };
    const bxIntBox voi(clamped(_settings.subVolume), clamped(_settings.subVolume + 3));
    if (voi != volume.getVOI()) {
        volume.setVOI(voi);
    }
}

void bxVastcubeRenderer::freeNodeGeometry()
{
    _traverser->clearWholeVolumeTextures();
    if (_volumes.intensity && _volumes.intensity->getRenderer() == this) {
        _volumes.freeNodeGeometry();
    }
}

void bxVastcubeRenderer::flushTextures()
{
    // The mark is not cleared here, so the next frame still does the full update.
    if (_haveVolumesChanged) {
        freeNodeGeometry();
    }
}

void bxVastcubeRenderer::setTransformedVolumes(const std::vector<bxTransformedVolumePointer>& volumes)
{
    _transformedVolumes = withoutNullsAndRepeats(volumes);
}

void bxVastcubeRenderer::setColorTables(const std::vector<bxColorTableProviderPointer>& providers)
{
    _colorTables = withoutNullsAndRepeats(providers);
}

bxRGBAColorTableTextureProvider* bxVastcubeRenderer::findColorTableProvider(const std::string& name) const
{
    for (const bxColorTableProviderPointer& provider : _colorTables) {
        // A provider without a table is passed over, so a caller that gets one can rely on its
        // table.
        if (provider->name() == name && provider->colorTable()) {
            return provider.get();
        }
    }
    return nullptr;
}

// Settings

bxVastcubeRenderer::Settings bxVastcubeRenderer::restrictToHardware(const Settings& settings) const
{
    const bxSystemInfo& system = bxSystemInfo::instance();
    const bool usesShaders = system.supportsIllumination() && !settings.useLegacyRenderer;
    Settings possible = settings;
    possible.renderMode = usesShaders ? Settings::Illuminated : Settings::Direct;
    possible.use3DTextures = usesShaders || (settings.use3DTextures && system.supports3DTexturesInHardware());
    // Shaders fix the slices parallel to the view plane, and 2D textures fix them along the axes.
    // Only the path with 3D textures but no shaders keeps the mode asked for.
    if (usesShaders || !possible.use3DTextures) {
        possible.geometryMode = usesShaders ? Settings::ViewPlaneParallel : Settings::AxisParallel;
    }
    // Depends on the geometry mode just decided, so it cannot move up.
    possible.correctAnisotropy &= system.canEmulateColorTable() && possible.geometryMode == Settings::ViewPlaneParallel;
    possible.debugSettings.allowGLSLShaders &= system.hasGLSL();
    // As unsigned, a negative mode becomes a huge number and is caught by the same test.
    if (unsigned(settings.blendMode) > Settings::Subtract) {
        possible.blendMode = Settings::Blend;
    }
    return possible;
}

void bxVastcubeRenderer::setRenderSettings(const Settings& settings)
{
    const Settings before = std::exchange(_settings, restrictToHardware(settings));
    // Taken from the request, as the restricted mode is Illuminated wherever shaders are used,
    // even if Direct was asked for.
    _isIlluminationAllowed = settings.renderMode == Settings::Illuminated;
    if (_settings.renderMode != before.renderMode) {
        if (_settings.renderMode == Settings::Illuminated) {
            _renderMode = std::make_unique<bxRenderModeIlluminated>(*this);
        } else {
            _renderMode = std::make_unique<bxRenderModeDirect>(*this);
        }
    }
    if (getNodeFormat(_settings) != getNodeFormat(before)) {
        freeNodeGeometry();
    }
    if (_settings.gradientComputationMethod != before.gradientComputationMethod) {
        invalidateGradients();
    }
    // A frozen view is kept only if it is valid. The new one reads the voxel size, so an intensity
    // volume must be set before the settings.
    if (!_settings.freezeLastViewDirection || !_view.isValid) {
        _view = bxRenderView(_settings, _volumes.intensity->getVoxelSize());
    }
}

float bxVastcubeRenderer::getOpacityStep() const
{
    const float rate = std::min(_settings.renderQuality.samplingRate, maxSamplingRate);
    // At rate 2 the step is 0.5 for cubic voxels. With an anisotropy of 40 the long voxels are cut
    // into 32 slices instead, which gives 40 / 32 = 1.25. A rate of 0 or less yields infinity or a
    // negative step.
    return rate > 0 ? std::max(1 / rate, getAnisotropy() / std::max(rate, maxSlicesPerLongVoxel)) : 1 / rate;
}

std::vector<SMLPlane> bxVastcubeRenderer::getCuttingPlanes() const
{
    // The shader handles the first clip planes, and the rest are left for cutting. There must be
    // at least as many planes as the shader claims.
    return {_view.clipPlanes.begin() + _renderMode->getNumPlanesInShader(), _view.clipPlanes.end()};
}

// The frame

bool bxVastcubeRenderer::checkForBreak()
{
    // Once true, the answer stays true for the frame and the callback is not asked again. Quality
    // mode 0 cannot be interrupted.
    if (!_wasAborted && _settings.renderQuality.qualityMode != 0 && _breakCheck) {
        _wasAborted = _breakCheck();
    }
    return _wasAborted;
}

void bxVastcubeRenderer::render()
{
    // One counter serves all renderers, so the numbers in one renderer's records may have gaps.
    static int64_t numFrames = 0;
    _statistics.makeCurrent();
    _statistics.currentFrame()._frameNumber = numFrames++;
    _wasAborted = false;
    _logText.clear();
    _feedback = {};
    _feedback.frameQualityMode = _settings.renderQuality.qualityMode;

    takeVolume();
    // Created before the first drawing call and alive until the method returns, so it spans the
    // whole frame.
    const bxGLStateGuard guard;
    drawFrame();
}

bool bxVastcubeRenderer::canDrawVolume() const
{
    const bxDebugSettings& debug = _settings.debugSettings;
    // The finiteness test is needed because infinity is also greater than 0. NaN already fails the
    // comparison.
    return (debug.showVolume || debug.traverseVolume) && _view.isValid && findColorTableProvider() &&
           getSliceDistance() > 0 && std::isfinite(getSliceDistance()) && !getVolumeData()->getVOI().isEmpty();
}

void bxVastcubeRenderer::drawFrame()
{
    const bxTimer timer;
    bxFrameRecord& frame = _statistics.currentFrame();
    bxDrawDecorators(*this);
    if (canDrawVolume() && setupFrame(true)) {
        frame._setupTime = timer.getValue();
        const float visibleFraction = cullNodes();
        frame._preSetupTime = timer.getValue();
        // Both times count from the start of the frame, so culling is their difference: 3 ms and 5
        // ms make 2 ms.
        frame._cullTime = frame._preSetupTime - frame._setupTime;
        bxGLStateGuard::disableClipPlanes(_renderMode->getNumPlanesInShader());
        qualifyAndRender(visibleFraction);
    }
    // The overlays are drawn even when the volume could not be.
    bxDrawDebugOverlays(*this);
}

bool bxVastcubeRenderer::setupFrame(bool allowWholeVolume)
{
    const bxTimer timer;
    const bool correctsAlpha = _settings.correctAlpha && _settings.geometryMode == Settings::ViewPlaneParallel;
    for (const bxColorTableProviderPointer& provider : _colorTables) {
        // The correction is for view-parallel slices; in other cases the tables get a distance of
        // 1.
        provider->setSliceDistance(correctsAlpha ? getOpacityStep() : 1);
        provider->setMaxDepth(getVolumeData()->getMaxDepth());
    }

    const bxDebugSettings& debug = _settings.debugSettings;
    // This may be the second setup of a frame, and units or blending from the first must not
    // remain.
    _renderState = {};
    _renderState.texturing = _settings.texturingOn;
    _renderState.wireFrame = debug.showWireFrame;
    _renderState.depthTest = _settings.zbuffer;
    _renderState.blendMode = _settings.blendMode;
    // When blending, a fragment without opacity adds nothing and can go. In other modes, such as
    // the minimum, it may still change the result.
    _renderState.alphaTest = _settings.blendMode == Settings::Blend;
    if (debug.enableBlendFunc) {
        _renderState.blendFunctionOverride.emplace(debug.blendFuncSrc, debug.blendFuncDst);
    }
    if (debug.enableBlendEquation) {
        _renderState.blendEquationOverride = debug.blendEquation;
    }
    const bool isReady = _renderMode->beginFrame(allowWholeVolume);
    // Added rather than assigned, since a frame can be set up twice.
    _statistics.currentFrame()._renderModeSetupFrameTime += timer.getValue();
    return isReady;
}

float bxVastcubeRenderer::cullNodes()
{
    if (!_settings.enableCulling) {
        // Flags from an earlier frame would otherwise keep nodes hidden after culling is switched
        // off.
        bxClearNodeFlagVisitor(getRootNode(), bxNodeFlag::culled | bxNodeFlag::subtreeVisible);
        return 1;
    }
    _culler.setFrustumPlanes(_view.frustumPlanes);
    _culler.setClipPlanes(isSlabMode() ? std::vector<SMLPlane>() : getCuttingPlanes());
    _culler.setDrawPlanes(_view.drawPlanes);
    _culler.setPadding(bxInt3(getVolumeData()->getPadSize()));
    return _culler.cull(getRootNode());
}

void bxVastcubeRenderer::qualifyAndRender(float visibleFraction)
{
    bxLevelChoice choice(*this, visibleFraction);
    if (_renderMode->drawsWholeVolume() &&
        !bxWholeVolumeTextureRenderer::canHold(_volumes, choice.parameters.intensityDepth)) {
        // The whole volume does not fit at the chosen depth, so the mode is set up again to draw
        // by nodes. If that fails, nothing is drawn and the feedback stays as render reset it.
        if (!setupFrame(false)) {
            return;
        }
        // The first choice was made for the whole-volume setup and no longer applies.
        choice = bxLevelChoice(*this, visibleFraction);
    }
    const bxRenderQuality& quality = _settings.renderQuality;
    // With equal minimum and maximum levels, or one texture for everything, there is no finer
    // level to work up to.
    if (quality.qualityMode == 2 || quality.minimumLevel == quality.maximumLevel || _renderMode->drawsWholeVolume()) {
        _traverser->renderSinglePass(choice.parameters);
    } else {
        _traverser->renderProgressive(choice.parameters);
    }
    bxVolumeDataCacheManager::self()->flush();
    // The traverser receives the parameters by reference and can change them, so feedback and log
    // are read only after it has run.
    _feedback = choice.getFeedback();
    _logText = choice.getLogText();
}
