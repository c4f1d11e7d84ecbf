#pragma once

#include "SoGlintSupport.h"

#include <Inventor/nodes/SoSwitch.h>

/// Draws its first child below a complexity and its second from there on. Other actions see what was drawn last.
/// It has no type of its own.
class SOGLINT_EXPORT SoGlintComplexitySwitch : public SoSwitch
{
public:
    virtual void setComplexityThreshold(float threshold);
    virtual float getComplexityThreshold() const { return _threshold; }
    void setWhichChildQuietly(int child) { setWhichChildQuietly(this, child); }
    /// A notification during a frame would ask for the next one.
    static void setWhichChildQuietly(SoSwitch* node, int child);

    void GLRender(SoGLRenderAction* action) override;

private:
    float _threshold = 0.4f;
};
