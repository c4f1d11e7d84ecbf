#pragma once

#include "SoRenderKitExport.h"
#include "SoUniformParameter.h"

#include <Inventor/fields/SoSFInt32.h>
#include <Inventor/fields/SoSFMatrix.h>

/// A mat3 or mat4 for shaders, which moves their vectors as `value` moves points of the scene.
class SORENDERKIT_EXPORT SoUniformMatrix : public SoUniformParameter
{
    using inherited = SoUniformParameter;
    SO_NODE_HEADER(SoUniformMatrix);

public:
    static void initClass();
    SoUniformMatrix();

    SoSFInt32 size;
    SoSFMatrix value;

    void passValue(SoUniformParameterBase& receiver) const override;

protected:
    ~SoUniformMatrix() override;
};
