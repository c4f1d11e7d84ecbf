#include "sceneBridgeGUI.h"

#include "sceneBridge.h"
#include "SceneBridgeMessages.h"
#include "SceneTextures.h"
#include "SoViewerNode.h"
#include "ViewerPrograms.h"
#include "YTStatus.h"

#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QOpenGLContext>

#include <Inventor/errors/SoDebugError.h>
#include <Inventor/Qt/SoQt.h>
#include <Inventor/sensors/SoOneShotSensor.h>
#include <Inventor/sensors/SoSensorManager.h>
#include <Inventor/SoDB.h>

namespace {

SoViewerNode* viewerNodeOf(void* handle)
{
    return static_cast<SoViewerNode*>(handle);
}

/// The scene graph keeps quiet about sensors that one of priority 0 has scheduled, and viewers would wait for them.
void announceWaitingSensors()
{
    if (SoDB::getSensorManager()->isDelaySensorPending()) {
        SoOneShotSensor announcement;
        announcement.schedule();
        announcement.unschedule();
    }
}

} // namespace

int InvInitToolkit()
{
    // Ahead of SoQt, which would start the scene graph without its guards.
    InvInit();
    // First: SoQt has a reader of its own, which a picture of 40,000 rows ends with an exception.
    readTexturesWithQt();
    // Some builds of it end the program when they are started twice.
    if (!SoQt::getTopLevelWidget()) {
        SoQt::init("Orvane", "Inventor");
    }
    separateViewerPrograms();
    SoViewerNode::initClass();
    // Panels and connectors need the bridge's types at once. This also routes the scene graph's messages.
    InvInitInventor();
    return 0;
}

int InvRunMainLoop()
{
    // An idle program isn't woken twelve times a second.
    const QObject whileRunning;
    QObject::connect(
        QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::aboutToBlock, &whileRunning,
        InvRunClockOnDemand);
    // Scripts that run the events in between never block.
    for (const auto signal : {&QAbstractEventDispatcher::aboutToBlock, &QAbstractEventDispatcher::awake}) {
        QObject::connect(QAbstractEventDispatcher::instance(), signal, &whileRunning, announceWaitingSensors);
    }
    return QApplication::exec();
}

void InvSetBreakCheckCallback(InvBreakCheckCB* callback)
{
    YTStatus::_breakCallback = callback;
}

void* InvViewerNodeCreateViewer(void* viewerNode, void* parent, void* scene)
{
    if (sceneBridgeIsNull(viewerNode, __func__)) {
        return nullptr;
    }
    const QOpenGLContext* const shared = QOpenGLContext::globalShareContext();
    if (shared && !shared->isValid()) {
        // SoQt would end the program.
        SoDebugError::post("SceneBridge", "A viewer can't be shown: this display has no OpenGL.");
        return nullptr;
    }
    return viewerNodeOf(viewerNode)->createViewer(parent, static_cast<SoNode*>(scene));
}

int InvViewerNodeIsViewerCreated(void* viewerNode)
{
    return !sceneBridgeIsNull(viewerNode, __func__) && viewerNodeOf(viewerNode)->getCurrentViewer();
}

void InvViewerNodeDeleteViewer(void* viewerNode, void* viewer)
{
    if (!sceneBridgeIsNull(viewerNode, __func__)) {
        viewerNodeOf(viewerNode)->deleteViewer(viewer);
    }
}

void InvViewerNodeSyncFromViewerNode(void* viewerNode, void* other)
{
    if (!sceneBridgeIsNull(viewerNode, __func__) && !sceneBridgeIsNull(other, __func__)) {
        viewerNodeOf(viewerNode)->syncFromViewerNode(viewerNodeOf(other));
    }
}

void InvViewerNodeSetHandleEventCB(void* viewerNode, InvViewerEventCB* callback, void* userData)
{
    if (!sceneBridgeIsNull(viewerNode, __func__)) {
        viewerNodeOf(viewerNode)->setHandleEventCB(callback, userData);
    }
}

void InvViewerNodeSetKeyCB(void* viewerNode, InvViewerEventCB* callback, void* userData)
{
    if (!sceneBridgeIsNull(viewerNode, __func__)) {
        viewerNodeOf(viewerNode)->setKeyPressedCB(callback, userData);
    }
}

void InvViewerNodeSetGenerateMovieCB(void* viewerNode, InvGenerateMovieCB* callback, void* userData)
{
    if (!sceneBridgeIsNull(viewerNode, __func__)) {
        viewerNodeOf(viewerNode)->setGenerateMovieCB(callback, userData);
    }
}

void InvComponentSetWindowCloseCB(void*, void*, void*) {}

void InvRenderAreaSendMouseWheelEvent(void*, void*) {}
