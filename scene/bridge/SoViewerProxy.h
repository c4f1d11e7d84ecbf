#pragma once

#include "sceneBridgeExport.h"

/// The viewer as nodes see it: somebody who can change the mouse cursor and knows of drags. This base has no viewer.
///
/// Cursor shapes are numbers. 0 to 39 are predefined and have names, others are made with defineCursor.
class SCENEBRIDGE_EXPORT SoViewerProxy
{
public:
    enum Shape {
        defaultCursor,
        forbiddenCursor,
        pointingHandCursor,
        openHandCursor,
        closedHandCursor,
        moveAllCursor,
        moveHoriCursor,
        moveVertCursor,
        moveFDiagCursor,
        moveBDiagCursor,
        moveInOutCursor,
        rotateXCursor,
        rotateYCursor,
        rotateZCursor,
        rotateXYCursor,
        zoomCursor,
        zoomInCursor,
        zoomOutCursor,
        crossCursor,
        crossPlusCursor,
        crossMinusCursor,
        crossMoveCursor,
        crossRotateCursor,
        crossRectCursor,
        crossOvalCursor,
        crossVectorCursor,
        crossFreeFormCursor,
        crossPointCursor,
        crossLineCursor,
        crossCurveCursor,
        crossPolyLineCursor,
        crossPolygonCursor,
        crossFillCursor,
        crossLinkCursor,
        cross0Cursor,
        cross1Cursor,
        cross2Cursor,
        cross3Cursor,
        lutCursor,
        slicingCursor,
    };

    virtual ~SoViewerProxy();

    virtual void setCursor(int shape);
    virtual bool hasShape(int shape);
    /// Makes a cursor of an image file. Returns its shape, -1 when there is none.
    virtual int defineCursor(const char* cursorName, int hotSpotX, int hotSpotY, int shape);

    /// The user is moving the camera.
    virtual bool isInteracting() const { return false; }

    static int getNextFreeShapeID();
};
