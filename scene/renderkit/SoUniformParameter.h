#pragma once

#include "SoRenderKitExport.h"
#include "SoUniformParameterBase.h"

#include <Inventor/fields/SoSFString.h>
#include <Inventor/nodes/SoNode.h>
#include <Inventor/nodes/SoSubNode.h>

/// Base of the nodes that offer a named value to the shaders of the nodes after them.
class SORENDERKIT_EXPORT SoUniformParameter : public SoNode
{
    using inherited = SoNode;
    SO_NODE_ABSTRACT_HEADER(SoUniformParameter);

public:
    static void initClass();

    SoSFString name;

    void GLRender(SoGLRenderAction* action) override;
    /// Calls one of the receiver's operations, or none when there is no value.
    virtual void passValue(SoUniformParameterBase& receiver) const = 0;

protected:
    SoUniformParameter();
    ~SoUniformParameter() override;
};
