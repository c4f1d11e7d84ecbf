/*
 * Keeps a box and a visibility for figures made of lines; the setters mark the figure dirty only
 * on a change. The coloured draws set the colour and go on to draw(), which hands the box to the
 * subclass's drawLines().
 */
#include "gnWireFigure.h"

#include "gnGLState.h"
#include "gnOutputs.h"

void gnWireFigure::setVisibility(short visible)
{
    if (visible != _visibility) {
        _visibility = visible;
        markDirty(1);
    }
}

void gnWireFigure::setExtends(float x1, float x2, float y1, float y2, float z1, float z2)
{
    // An exact comparison: a NaN equals nothing, so it marks the figure dirty on each call.
    if (const Extends extends{x1, x2, y1, y2, z1, z2}; extends != _extends) {
        _extends = extends;
        markDirty(1);
    }
}

void gnWireFigure::getExtends(float* x1, float* x2, float* y1, float* y2, float* z1, float* z2) const
{
    gnStoreEach({x1, x2, y1, y2, z1, z2}, _extends);
}

void gnWireFigure::draw(uint32_t color)
{
    if (_visibility) {
        gnUseColor(color);
        draw();
    }
}

void gnWireFigure::draw(float r, float g, float b, float a)
{
    if (_visibility) {
        glColor4f(r, g, b, a);
        draw();
    }
}

void gnWireFigure::draw()
{
    if (_visibility) {
        drawLines(_extends);
    }
}
