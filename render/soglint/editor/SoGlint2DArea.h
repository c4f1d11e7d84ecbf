#pragma once

#include "SoGlintSupport.h"

#include <Inventor/fields/SoSFBool.h>
#include <Inventor/fields/SoSFVec3f.h>

class SbViewportRegion;
class SoEvent;

/// The base of nodes that draw flat over a viewer's picture, whatever its camera: in a box that fills the window, or in
/// pixels. The origin lies below on the left.
class SOGLINT_EXPORT SoGlint2DArea : public SoNode
{
    using inherited = SoNode;
    SO_NODE_HEADER(SoGlint2DArea);

public:
    static void initClass();
    /// In pixels.
    SoGlint2DArea();
    SoGlint2DArea(float xMin, float xMax, float yMin, float yMax, float zMin, float zMax);
    SoGlint2DArea(const SbVec3f& lowerCorner, const SbVec3f& upperCorner);
    /// A box of the viewport's size in pixels.
    SoGlint2DArea(const SbViewportRegion& region, float zMin, float zMax);

    SoSFVec3f lowerLeftNear;
    SoSFVec3f upperRightFar;
    SoSFBool useDeviceCoordinates;

protected:
    ~SoGlint2DArea() override;

    void GLRender(SoGLRenderAction* action) override;
    void handleEvent(SoHandleEventAction* action) override;

    /// Whatever it changes in OpenGL is undone.
    virtual void drawScene(SoGLRenderAction*) {}
    virtual void evaluateEvent(SoHandleEventAction*, const SoEvent*) {}

private:
    void myInit(const SbVec3f& lowerCorner, const SbVec3f& upperCorner, bool inPixels);
};
