#pragma once

#include "SoRenderKitExport.h"
#include "SoUniformParameter.h"

#include <Inventor/fields/SoMFInt32.h>
#include <Inventor/fields/SoSFInt32.h>

/// A int, ivec2, ivec3 or ivec4 for shaders. Numbers that `value` lacks are 0.
class SORENDERKIT_EXPORT SoUniformInt : public SoUniformParameter
{
    using inherited = SoUniformParameter;
    SO_NODE_HEADER(SoUniformInt);

public:
    static void initClass();
    SoUniformInt();

    SoSFInt32 components;
    SoMFInt32 value;

    void passValue(SoUniformParameterBase& receiver) const override;

protected:
    ~SoUniformInt() override;
};
