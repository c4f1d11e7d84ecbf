#pragma once

#include "SoBrixExtension.h"

#include <Inventor/fields/SoSFBool.h>

/// Says that the last two clip planes bound a slab, which then gets one slice for each voxel unless it is seen from the
/// side.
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
