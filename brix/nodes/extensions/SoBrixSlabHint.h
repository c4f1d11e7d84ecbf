#pragma once

#include "SoBrixExtension.h"

#include <Inventor/fields/SoSFBool.h>

/// Says that the last two clip planes bound a slab facing the viewer, which then gets one slice for each voxel.
class SoBrixSlabHint : public SoBrixExtension
{
    using inherited = SoBrixExtension;
    SO_NODE_HEADER(SoBrixSlabHint);

public:
    static void initClass();
    SoBrixSlabHint();

    SoSFBool enabled;
    SoSFBool enableZBuffer;

    void GLRender(SoGLRenderAction* action) override;
    void setupRenderSettings(RenderSettings& settings, SoBrixVolRenBase& volume) override;

protected:
    ~SoBrixSlabHint() override;
};
