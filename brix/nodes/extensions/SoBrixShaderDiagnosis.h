#pragma once

#include "SoBrixExtension.h"

#include <Inventor/fields/SoSFBool.h>
#include <Inventor/fields/SoSFString.h>

/// Shows the shaders of the last frame, and what the compiler said of them.
class SoBrixShaderDiagnosis : public SoBrixExtension
{
    using inherited = SoBrixExtension;
    SO_NODE_HEADER(SoBrixShaderDiagnosis);

public:
    static void initClass();
    SoBrixShaderDiagnosis();

    SoSFBool enabled;
    SoSFString fragmentShader;
    SoSFString vertexShader;
    SoSFString fragmentShaderLog;
    SoSFString vertexShaderLog;
    SoSFString programLinkLog;

    void postRendering(bxVolumeRenderer& renderer) override;

protected:
    ~SoBrixShaderDiagnosis() override;
};
