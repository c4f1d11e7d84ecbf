// How a volume node is drawn, picked and measured. The model matrix is that of its voxels.

#include "SoBrixVolRenBase.h"

#include "brixMessages.h"
#include "brixQuiet.h"
#include "bxTimer.h"
#include "PendingInput.h"
#include "SoBrixDepthPeel.h"
#include "SoBrixDepthPeelElement.h"
#include "SoBrixExtension.h"
#include "SoBrixExtensionElement.h"
#include "SoBrixIncrementalUpdater.h"
#include "SoBrixIncrementalUpdaterElement.h"
#include "SoBrixShaderParameterCollector.h"
#include "SoGLGuards.h"
#include "SoRenderCountElement.h"
#include "SoUniformParameter.h"
#include "SoUniformShaderParameterElement.h"
#include "SoViewerElement.h"
#include "SoViewerProxy.h"
#include "YTStatus.h"

#include <algorithm>
#include <Inventor/actions/SoGetBoundingBoxAction.h>
#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/actions/SoRayPickAction.h>
#include <Inventor/elements/SoCacheElement.h>
#include <Inventor/elements/SoComplexityElement.h>
#include <Inventor/elements/SoPickStyleElement.h>
#include <utility>

namespace {

/// Runs a function on every way out of a scope.
template <class Function> class AtExit
{
public:
    explicit AtExit(Function function) : _function(function) {}
    ~AtExit() { _function(); }
    AtExit(const AtExit&) = delete;

private:
    Function _function;
};

/// The last reference outlasts the traversal, which still needs the node.
void releaseAfterTraversal(SoNode* node)
{
    if (node->getRefCount() > 1) {
        node->unref();
        return;
    }
    const auto release = [](void* data, SoSensor* self) {
        static_cast<SoNode*>(data)->unref();
        delete self;
    };
    (new SoOneShotSensor(release, node))->schedule();
}

/// Asks for the user's input during one frame. The driver only takes commands and draws later, so it is waited for now
/// and then: about ten times a second, by how long it took for the nodes since the last time.
class BreakCheck
{
public:
    static bool ask(void* self)
    {
        static_cast<BreakCheck*>(self)->waitForDriver();
        return hasPendingInput(PendingInput::Presses);
    }

private:
    void waitForDriver()
    {
        if (++_numNodes < _nodesPerWait) {
            return;
        }
        glFinish();
        // While nodes are only being loaded there is nothing to wait for, and nothing to learn from it.
        const double time = _timer.getValue();
        _nodesPerWait = time < 0.001 ? 1 : time < 0.05 ? 2 * _nodesPerWait : std::max(1, _nodesPerWait / 2);
        _numNodes = 0;
        _timer.reset();
    }

    int _numNodes = 0;
    int _nodesPerWait = 1;
    bxTimer _timer;
};

bool isLowComplexity(SoState* state)
{
    const SoViewerProxy* viewer = SoViewerElement::get(state);
    return SoComplexityElement::get(state) < 0.5f || (viewer && viewer->isInteracting());
}

void collectShaderParameters(SoState* state, bxVolumeRenderer& renderer)
{
    SoBrixShaderParameterCollector collector(*renderer.getClearedShaderInputList());
    const std::vector<SoUniformParameter*> parameters = SoUniformShaderParameterElement::get(state);
    for (auto next = parameters.rbegin(); next != parameters.rend(); ++next) {
        (*next)->passValue(collector);
    }
}

void disableClipPlanes()
{
    GLint count = 0;
    glGetIntegerv(GL_MAX_CLIP_PLANES, &count);
    for (GLint i = 0; i < count; ++i) {
        glDisable(GL_CLIP_PLANE0 + i);
    }
}

} // namespace

void SoBrixVolRenBase::actionCallback(void* self, SoAction* action)
{
    auto& node = *static_cast<SoBrixVolRenBase*>(self);
    try {
        if (action->isOfType(SoGLRenderAction::getClassTypeId())) {
            node.callbackGLRender(static_cast<SoGLRenderAction*>(action));
        } else if (action->isOfType(SoRayPickAction::getClassTypeId())) {
            node.callbackRayPick(static_cast<SoRayPickAction*>(action));
        } else if (action->isOfType(SoGetBoundingBoxAction::getClassTypeId())) {
            node.callbackGetBoundingBox(static_cast<SoGetBoundingBoxAction*>(action));
        }
    } catch (const std::exception& error) {
        if (std::exchange(node._lastFault, error.what()) != error.what()) {
            brixReportError("SoBrixVolRen: " + node._lastFault);
        }
    }
}

// Drawing

void SoBrixVolRenBase::callbackGLRender(SoGLRenderAction* action)
{
    SoCacheElement::invalidate(action->getState());
    if (_isLoading) {
        _hasSkippedFrame = true;
        return;
    }
    ref();
    const AtExit release([this] { releaseAfterTraversal(this); });
    if (loadVolumes(action->getState())) {
        render(action);
    } else {
        // Textures of what was freed go in their own context.
        _renderer.unlockContext(action->getCacheContext());
        _renderer.lockContext();
    }
}

/// False when nothing is to be drawn. Notification stays on, so that what changes meanwhile gets its frame.
bool SoBrixVolRenBase::loadVolumes(SoState* state)
{
    const std::vector<SoBrixExtension*> extensions = SoBrixExtensionElement::get(state);
    _slots.beginClaims();
    for (SoBrixExtension* extension : extensions) {
        extension->updateVolumes(*this);
    }
    _slots.endClaims();
    if (!updateVolume(false) || !on.getValue()) {
        return false;
    }

    const SoGLContextGuard context;
    _isLoading = true;
    const AtExit finish([this] {
        _isLoading = false;
        if (std::exchange(_hasSkippedFrame, false) || _slots.wasInterrupted()) {
            _redrawSensor.schedule();
        }
    });
    loadOwnVolume();
    for (SoBrixExtension* extension : extensions) {
        extension->loadVolumeDataIntoBrix(*this);
    }
    return true;
}

void SoBrixVolRenBase::render(SoGLRenderAction* action)
{
    SoState* const state = action->getState();
    const brixQuiet quiet(*this);
    if (_renderer.hasValidVolume()) {
        brixSetIfOther(currentTimePoint, std::min(currentTimePoint.getValue(), maxTimePoint.getValue()));
        const uint32_t count = SoRenderCountElement::get(state);
        const bool isSamePass = std::exchange(_lastRenderCount, count) == count && count != 0;
        SoBrixIncrementalUpdater& updater = *SoBrixIncrementalUpdaterElement::get(state);
        SoBrixIncrementalUpdaterSettings& shown = updater.settingsFor(action, _brixId);
        shown.participating = true;
        // A picture has this one frame to become fine, and leaves the refinement on the screen alone.
        const bool isPicture = YTStatus::_drawsPicture;
        SoBrixIncrementalUpdaterSettings pictured = shown;
        SoBrixIncrementalUpdaterSettings& record = isPicture ? pictured : shown;
        _updaterSettings = &record;
        const AtExit leave([this] { _updaterSettings = &_settingsOutsideFrames; });
        record.staticRenderingAfterInteractionOnly = staticRenderingAfterInteractionOnly.getValue();
        record.highQualityStaticUpdate = highQualityStaticUpdate.getValue();
        record.incrementalUpdate = incrementalUpdate.getValue();
        for (SoBrixExtension* extension : SoBrixExtensionElement::get(state)) {
            extension->setupUpdater(record);
        }
        if (isPicture) {
            record.frameOpen = true;
            record.incrementalUpdate = false;
            record.refineToFullDepth = record.highQualityStaticUpdate;
        }

        record.beginFrame(
            _slots.getGeneration(), isSamePass, updater.alarmFiredForThisFrame(action), isLowComplexity(state));
        draw(action);
        if (record.endFrame(_renderer.currentFeedback(), _renderer.getVolumeMaxDepth(), isSamePass)) {
            updater.scheduleRefresh();
        }
    }
    for (SoBrixExtension* extension : SoBrixExtensionElement::get(state)) {
        extension->postRendering(_renderer);
    }
}

void SoBrixVolRenBase::draw(SoGLRenderAction* action)
{
    SoState* const state = action->getState();
    RenderSettings settings;
    setupRenderSettings(action, settings);
    if (!_updaterSettings->incrementalUpdate) {
        settings.renderQuality.timeBudget = 1000;
    }
    if (SoBrixDepthPeel* layers = SoBrixDepthPeelElement::get(state)) {
        settings.depthPeelLayers = layers->getDepthPeelInterface();
    }
    updateLut(state);
    collectShaderParameters(state, _renderer);

    brixErrorListener errors;
    {
        _renderer.unlockContext(action->getCacheContext());
        // The renderer restores what it changes itself.
        glPushAttrib(GL_ENABLE_BIT | GL_LINE_BIT | GL_POLYGON_BIT);
        const AtExit leave([this] {
            _renderer.setBreakCheckCB(nullptr, nullptr);
            glPopAttrib();
            _renderer.lockContext();
        });
        glLineWidth(1);
        glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
        for (const GLenum leftOver : {GL_LIGHTING, GL_CULL_FACE, GL_POLYGON_STIPPLE}) {
            glDisable(leftOver);
        }
        if (!permitClipping.getValue()) {
            disableClipPlanes();
        }
        BreakCheck breakCheck;
        const bool mayGiveUp =
            YTStatus::abortIsHandled() && _updaterSettings->incrementalUpdate && !_updaterSettings->interactive;
        _renderer.setBreakCheckCB(mayGiveUp ? BreakCheck::ask : nullptr, &breakCheck);
        _renderer.applyRenderSettings(settings);
        _renderer.draw();
        if (_renderer.wasAborted()) {
            // The last picture stays, and the updater asks for this one again.
            YTStatus::setWasAborted(true);
            _updaterSettings->interactive = _updaterSettings->refinementPending = true;
        }
    }

    // The same complaint is news only about other voxels or another shader.
    const std::string fault = errors.finish();
    const std::string cause = std::to_string(_slots.getGeneration()) + settings.debugSettings.customGLSLShader +
                              settings.debugSettings.customGLSLVertexShader;
    if (std::exchange(_causeOfComplaints, cause) != cause) {
        _complaints.clear();
    }
    if (!fault.empty() && _complaints.insert(fault.substr(0, fault.find('\n'))).second) {
        brixReportError("SoBrixVolRen: " + fault);
    }
}

// Picking and the box

void SoBrixVolRenBase::callbackRayPick(SoRayPickAction* action)
{
    const SoPickStyleElement::Style style = SoPickStyleElement::get(action->getState());
    if (style == SoPickStyleElement::BOUNDING_BOX || style == SoPickStyleElement::UNPICKABLE || !rayPickingNeeded()) {
        return;
    }
    const brixQuiet quiet(*this);
    if (!on.getValue() || !updateVolume(false) || !_renderer.hasValidVolume()) {
        return;
    }
    RenderSettings settings;
    setupRenderSettings(action, settings);
    updateLut(action->getState());
    _renderer.applyRenderSettings(settings);
    action->setObjectSpace();
    doRayPicking(action);
}

void SoBrixVolRenBase::callbackGetBoundingBox(SoGetBoundingBoxAction* action)
{
    SoCacheElement::invalidate(action->getState());
    int start[3], end[3];
    if (!on.getValue() || !getVolumeSize(end[0], end[1], end[2])) {
        return;
    }
    getSubVolume(action->getState(), start, end);
    const SbBox3f box(start[0] - 0.5f, start[1] - 0.5f, start[2] - 0.5f, end[0] + 0.5f, end[1] + 0.5f, end[2] + 0.5f);
    action->extendBy(box);
    action->setCenter(box.getCenter(), TRUE);
}
