#pragma once

#include "SoSFKXBase.h"
#include "SoToolboxExport.h"

#include <Inventor/nodes/SoSubNode.h>

namespace kx {
class LUTFunction;
}

/// Makes a lookup table of the kernel the current one for the nodes that follow. Without a table it changes nothing.
class SOTOOLBOX_EXPORT SoKXLUT : public SoNode
{
    using inherited = SoNode;
    SO_NODE_HEADER(SoKXLUT);

public:
    static void initClass();
    SoKXLUT();

    SoSFKXBase inLUT;

    /// Null when the field is empty or holds another kind of object.
    kx::LUTFunction* getLut() const;

    void doAction(SoAction* action) override;
    void GLRender(SoGLRenderAction* action) override;
    void callback(SoCallbackAction* action) override;
    void getBoundingBox(SoGetBoundingBoxAction* action) override;
    void pick(SoPickAction* action) override;

protected:
    ~SoKXLUT() override;
};
