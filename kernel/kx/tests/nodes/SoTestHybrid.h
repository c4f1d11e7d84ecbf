#pragma once

#include "SoSFKXBase.h"

#include <Inventor/fields/SoSFString.h>
#include <Inventor/nodes/SoSubNode.h>

/// A scene node with a kernel module inside, whose fields the environment shows as the node's own.
class SoTestHybrid : public SoNode
{
    using inherited = SoNode;
    SO_NODE_HEADER(SoTestHybrid);

public:
    static void initClass();
    SoTestHybrid();

    SoSFString label;
    SoSFKXBase outputKXModule; ///< a "TestFields" module that the node owns

protected:
    ~SoTestHybrid() override;
};
