#pragma once

#include "sceneBridgeExport.h"

/// The viewer as nodes see it: somebody who can change the mouse cursor. This base has no viewer.
///
/// Cursor shapes are numbers. 0 to 39 are predefined, others are made with defineCursor.
class SCENEBRIDGE_EXPORT SoViewerProxy
{
public:
    virtual ~SoViewerProxy();

    virtual void setCursor(int shape);
    virtual bool hasShape(int shape);
    /// Makes a cursor of an image file. Returns its shape, -1 when there is none.
    virtual int defineCursor(const char* cursorName, int hotSpotX, int hotSpotY, int shape);

    static int getNextFreeShapeID();
};
