#pragma once

#include "sceneBridgeGUIExport.h"

#include "SoViewerProxy.h"

class SoAction;
class SoQtRenderArea;

/// Shows on a render area the cursor that a node asked for while it handled an event.
///
/// Shapes and their cursors are the process's; the 40 predefined ones are loaded when the first cursor is shown, from
/// the application property "OverrideCursorDirectory" where it has a file for them.
class SCENEBRIDGEGUI_EXPORT SoQtViewerProxy : public SoViewerProxy
{
public:
    explicit SoQtViewerProxy(SoQtRenderArea* renderArea);

    /// The shape asked for since the last reset, -1 for none.
    int getCursor() const;
    void setCursor(int shape) override;
    bool hasShape(int shape) override;
    /// A negative shape takes the next free one. A shape that exists keeps its cursor.
    int defineCursor(const char* fileName, int hotSpotX, int hotSpotY, int shape) override;
    /// Replaces the shape's cursor. False when the image can't be read.
    static bool forceDefineCursor(int shape, const char* fileName, int hotSpotX, int hotSpotY);

    bool isInteracting() const override { return _isInteracting; }
    void setInteracting(bool on) { _isInteracting = on; }

    /// To be called before and after an event's way through the scene, with the proxy as user data.
    static void resetCursorCB(void* proxy, SoAction* action);
    static void evaluateCursorCB(void* proxy, SoAction* action);

private:
    SoQtRenderArea* _renderArea;
    int _cursor = -1;
    bool _isInteracting = false;
};
