/*
 * Gives a subclass a flat drawing space that ignores the viewer's camera, and passes events on to
 * it. GLRender() saves the OpenGL state in guards, sets up the projection that the fields ask for
 * and calls drawScene(); the guards restore the state on return.
 */
#include "SoGlint2DArea.h"

#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/actions/SoHandleEventAction.h>
#include <Inventor/elements/SoCacheElement.h>

SO_NODE_SOURCE(SoGlint2DArea)

void SoGlint2DArea::initClass()
{
    SO_NODE_INIT_CLASS(SoGlint2DArea, SoNode, "Node");
}

SoGlint2DArea::SoGlint2DArea()
{
    // GLRender() does not read the corners while pixels are on, so this unit box counts only once
    // useDeviceCoordinates is switched off.
    myInit({0, 0, 0}, {1, 1, 1}, true);
}

SoGlint2DArea::SoGlint2DArea(const SbVec3f& lowerCorner, const SbVec3f& upperCorner)
{
    myInit(lowerCorner, upperCorner, false);
}

SoGlint2DArea::SoGlint2DArea(float xMin, float xMax, float yMin, float yMax, float zMin, float zMax)
    : SoGlint2DArea({xMin, yMin, zMin}, {xMax, yMax, zMax})
{
}

SoGlint2DArea::SoGlint2DArea(const SbViewportRegion& region, float zMin, float zMax)
    : SoGlint2DArea(0, region.getViewportSizePixels()[0], 0, region.getViewportSizePixels()[1], zMin, zMax)
{
}

SoGlint2DArea::~SoGlint2DArea() = default;

void SoGlint2DArea::myInit(const SbVec3f& lowerCorner, const SbVec3f& upperCorner, bool inPixels)
{
    SO_NODE_CONSTRUCTOR(SoGlint2DArea);
    SO_NODE_ADD_FIELD(lowerLeftNear, (lowerCorner));
    SO_NODE_ADD_FIELD(upperRightFar, (upperCorner));
    SO_NODE_ADD_FIELD(useDeviceCoordinates, (inPixels));
}

void SoGlint2DArea::GLRender(SoGLRenderAction* action)
{
    SOGLINT_TRACE(SoGlint2DArea::GLRender);
    // Render caches above this node become invalid, so drawScene() runs in each traversal instead
    // of being replayed.
    SoCacheElement::invalidate(action->getState());
    const gnAttribGuard attributes(GL_ALL_ATTRIB_BITS);
    const gnMatrixGuard projection(GL_PROJECTION);
    glLoadIdentity();
    const gnMatrixGuard modelView;
    glLoadIdentity();
    glDisable(GL_LIGHTING);
    switchOffSceneEffects();
    if (useDeviceCoordinates.getValue()) {
        const SbVec2s window = action->getViewportRegion().getWindowSize();
        glOrtho(0, window[0], 0, window[1], -1000, 1000);
    } else {
        const SbVec3f low = lowerLeftNear.getValue(), high = upperRightFar.getValue();
        // The last two are distances along the negative z axis: with 0 and 1, points from z = 0
        // down to z = -1 are visible.
        glOrtho(low[0], high[0], low[1], high[1], low[2], high[2]);
    }
    drawScene(action);
}

void SoGlint2DArea::handleEvent(SoHandleEventAction* action)
{
    evaluateEvent(action, action->getEvent());
}
