#pragma once

#include "SoNodeListElement.h"
#include "SoRenderKitExport.h"

class SoUniformParameter;

/// The values that the scene offers to shaders.
class SORENDERKIT_EXPORT SoUniformShaderParameterElement : public SoNodeListElement
{
    using inherited = SoNodeListElement;
    SO_ELEMENT_HEADER(SoUniformShaderParameterElement);

public:
    static void initClass();

    static void set(SoState* state, SoNode* node, SoUniformParameter* item);
    static std::vector<SoUniformParameter*> get(SoState* state);

protected:
    ~SoUniformShaderParameterElement() override;
};
