/*
 * Turns a request for a finer frame into a delayed redraw, and makes one updater serve each scope.
 * A traversal puts the node into the element unless one is there already, and GLRender then takes
 * over the viewer's alarm mark. scheduleRefresh starts the alarm, which schedules a one-shot
 * sensor, whose callback marks the viewers and touches the node. The marks must be set before the
 * touch, because the next GLRender uses them up.
 */
#include "SoBrixIncrementalUpdater.h"

#include "SoBrixIncrementalUpdaterElement.h"

#include <Inventor/actions/SoCallbackAction.h>
#include <Inventor/actions/SoGetBoundingBoxAction.h>
#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/actions/SoHandleEventAction.h>
#include <Inventor/actions/SoPickAction.h>
#include <Inventor/SoSceneManager.h>
#include <set>
#include <utility>

namespace {

std::set<SoBrixIncrementalUpdater*>& allUpdaters()
{
    // Nodes may outlive static objects.
    static auto* const updaters = new std::set<SoBrixIncrementalUpdater*>;
    return *updaters;
}

} // namespace

SO_NODE_SOURCE(SoBrixIncrementalUpdater)

void SoBrixIncrementalUpdater::initClass()
{
    SO_NODE_INIT_CLASS(SoBrixIncrementalUpdater, SoNode, "Node");
    // doAction reads and sets the element in the action's state, so it must be enabled for every
    // action handled here.
    SO_ENABLE(SoGLRenderAction, SoBrixIncrementalUpdaterElement);
    SO_ENABLE(SoCallbackAction, SoBrixIncrementalUpdaterElement);
    SO_ENABLE(SoHandleEventAction, SoBrixIncrementalUpdaterElement);
    SO_ENABLE(SoGetBoundingBoxAction, SoBrixIncrementalUpdaterElement);
    SO_ENABLE(SoPickAction, SoBrixIncrementalUpdaterElement);
}

SoBrixIncrementalUpdater::SoBrixIncrementalUpdater() : _alarm(alarmCB, this), _framesDrawn(framesDrawnCB, this)
{
    SO_NODE_CONSTRUCTOR(SoBrixIncrementalUpdater);

    // A higher number runs later, so a redraw already queued goes before this sensor.
    _framesDrawn.setPriority(SoSceneManager::getDefaultRedrawPriority() + 1);
    allUpdaters().insert(this);
}

SoBrixIncrementalUpdater::~SoBrixIncrementalUpdater()
{
    // refresh follows the raw pointers in this set, so a dying node must leave it.
    allUpdaters().erase(this);
}

void SoBrixIncrementalUpdater::doAction(SoAction* action)
{
    if (!SoBrixIncrementalUpdaterElement::get(action->getState())) {
        SoBrixIncrementalUpdaterElement::set(action->getState(), this, this);
    }
}

void SoBrixIncrementalUpdater::callback(SoCallbackAction* action)
{
    doAction(action);
}

void SoBrixIncrementalUpdater::getBoundingBox(SoGetBoundingBoxAction* action)
{
    doAction(action);
}

void SoBrixIncrementalUpdater::handleEvent(SoHandleEventAction* action)
{
    doAction(action);
}

void SoBrixIncrementalUpdater::pick(SoPickAction* action)
{
    doAction(action);
}

void SoBrixIncrementalUpdater::GLRender(SoGLRenderAction* action)
{
    doAction(action);
    Viewer& viewer = _viewers[action];
    viewer.alarmFiredForThisFrame = std::exchange(viewer.alarmFired, false);
    // beginFrame sets the flag again for volumes still drawn, so the record of a removed volume no
    // longer asks for refreshes.
    for (auto& [id, record] : viewer.records) {
        record.participating = false;
    }
}

void SoBrixIncrementalUpdater::scheduleRefresh()
{
    // The delay counts from the latest call: requests at 0 and 0.2 seconds give one alarm at about
    // 0.53.
    if (_alarm.isScheduled()) {
        _alarm.unschedule();
    }
    _alarm.setTimeFromNow(SbTime(1.0 / 3));
    _alarm.schedule();
}

void SoBrixIncrementalUpdater::alarmCB(void* self, SoSensor*)
{
    static_cast<SoBrixIncrementalUpdater*>(self)->_framesDrawn.schedule();
}

void SoBrixIncrementalUpdater::framesDrawnCB(void* self, SoSensor*)
{
    auto* const updater = static_cast<SoBrixIncrementalUpdater*>(self);
    // A request made since the alarm went off has started a new delay, which replaces this
    // refresh.
    if (!updater->_alarm.isScheduled()) {
        updater->refresh();
    }
}

bool SoBrixIncrementalUpdater::wantsRefinement() const
{
    for (const auto& [action, viewer] : _viewers) {
        for (const auto& [id, record] : viewer.records) {
            if (record.participating && record.refinementPending) {
                return true;
            }
        }
    }
    return false;
}

void SoBrixIncrementalUpdater::refresh()
{
    if (!wantsRefinement()) {
        return;
    }
    for (SoBrixIncrementalUpdater* updater : allUpdaters()) {
        for (auto& [action, viewer] : updater->_viewers) {
            // A mark that no frame has used yet is kept.
            viewer.alarmFired = viewer.alarmFired || _viewers.count(action);
        }
    }
    touch();
}
