#pragma once

#include "sceneBridgeGUIExport.h"

/// The part of the scene-graph bridge that needs a user interface: start-up of the viewers' toolkit, the main loop
/// and the viewer nodes. Handles and messages are those of sceneBridge.h.

/// Returns whether the event was consumed (non-zero). `event` is the viewer's QEvent.
using InvViewerEventCB = int(void* userData, void* viewerNode, void* event);
/// Asks for a movie from the recorded frames: first two texts and count name the frame files, then frames per
/// second and the movie file.
using InvGenerateMovieCB = void(
    void* userData, void* viewerNode, const char* prefix, const char* suffix, int count, float rate, const char* file);
using InvBreakCheckCB = int();

extern "C" {

/// Starts the scene graph, its viewers and all types of the bridge. Needs a QApplication; returns 0.
SCENEBRIDGEGUI_EXPORT int InvInitToolkit();
/// Runs the application's event loop and returns its exit code.
SCENEBRIDGEGUI_EXPORT int InvRunMainLoop();
SCENEBRIDGEGUI_EXPORT void InvSetBreakCheckCallback(InvBreakCheckCB* callback);

/// `parent` is the QWidget that receives the viewer. Null when the node can't make viewers.
SCENEBRIDGEGUI_EXPORT void* InvViewerNodeCreateViewer(void* viewerNode, void* parent, void* scene);
SCENEBRIDGEGUI_EXPORT int InvViewerNodeIsViewerCreated(void* viewerNode);
SCENEBRIDGEGUI_EXPORT void InvViewerNodeDeleteViewer(void* viewerNode, void* viewer);
/// Takes over the other node's viewer settings.
SCENEBRIDGEGUI_EXPORT void InvViewerNodeSyncFromViewerNode(void* viewerNode, void* other);

/// Null callbacks take the earlier ones away.
SCENEBRIDGEGUI_EXPORT void InvViewerNodeSetHandleEventCB(void* viewerNode, InvViewerEventCB* callback, void* userData);
SCENEBRIDGEGUI_EXPORT void InvViewerNodeSetKeyCB(void* viewerNode, InvViewerEventCB* callback, void* userData);
SCENEBRIDGEGUI_EXPORT void
InvViewerNodeSetGenerateMovieCB(void* viewerNode, InvGenerateMovieCB* callback, void* userData);

/// Kept for callers that bind them; they do nothing.
SCENEBRIDGEGUI_EXPORT void InvComponentSetWindowCloseCB(void* component, void* callback, void* userData);
SCENEBRIDGEGUI_EXPORT void InvRenderAreaSendMouseWheelEvent(void* renderArea, void* event);

} // extern "C"
