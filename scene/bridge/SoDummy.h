#pragma once

#include "sceneBridgeExport.h"

#include <Inventor/nodes/SoSubNode.h>

/// Does nothing; keeps a place in a group while there is no node for it.
class SCENEBRIDGE_EXPORT SoDummy : public SoNode
{
    using inherited = SoNode;
    SO_NODE_HEADER(SoDummy);

public:
    static void initClass();
    SoDummy();

protected:
    ~SoDummy() override;
};
