#pragma once

#include "sceneBridgeExport.h"

#include <Inventor/SbVec2s.h>

/// What nodes tell the user and ask about: progress, abort, and cursor and mouse of the active viewer.
///
/// All state is the process's. The user interface installs the callbacks; without them nothing happens.
class SCENEBRIDGE_EXPORT YTStatus
{
public:
    using BreakCB = int();
    /// A null cursor means the normal one.
    using CursorCB = void(void* viewer, void* cursor);
    /// Writes the mouse position in the viewer and the viewer's size; false when the mouse is elsewhere.
    using MouseCB = bool(void* viewer, SbVec2s& position, SbVec2s& size);

    static void updateProgress(const char* source, const char* status);

    static void setBreakCheckCallback(BreakCB* callback);
    static bool wasAborted();
    static void setWasAborted(bool flag);
    static bool abortIsHandled();
    static void setAbortIsHandled(bool flag);

    static void setActiveViewer(void* viewer, CursorCB* cursorCallback, MouseCB* mouseCallback);
    static void unsetActiveViewer();
    static void setCursor(void* cursor);
    static void setNormalCursor();
    static bool getMouseOverPosition(SbVec2s& position, SbVec2s& size);

    static bool _wasAborted;
    static bool _abortIsHandled;
    /// The frame is for a picture and has to be whole and fine at once, for none will follow.
    static bool _drawsPicture;
    static void* _activeViewer;
    static BreakCB* _breakCallback;
    static CursorCB* _cursorCallback;
    static MouseCB* _mouseCallback;

private:
    static bool shouldTerminate();
};
