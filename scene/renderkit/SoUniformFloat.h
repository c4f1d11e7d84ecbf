#pragma once

#include "SoRenderKitExport.h"
#include "SoUniformParameter.h"

#include <Inventor/fields/SoMFFloat.h>
#include <Inventor/fields/SoSFInt32.h>

/// A float, vec2, vec3 or vec4 for shaders. Numbers that `value` lacks are 0.
class SORENDERKIT_EXPORT SoUniformFloat : public SoUniformParameter
{
    using inherited = SoUniformParameter;
    SO_NODE_HEADER(SoUniformFloat);

public:
    static void initClass();
    SoUniformFloat();

    SoSFInt32 components;
    SoMFFloat value;

    void passValue(SoUniformParameterBase& receiver) const override;

protected:
    ~SoUniformFloat() override;
};
