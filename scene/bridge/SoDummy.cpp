#include "SoDummy.h"

#include "SoGlobalTraceBuffer.h"

SO_NODE_SOURCE(SoDummy);

void SoDummy::initClass()
{
    SO_TRACE("SoDummy.cpp:SoDummy::initClass");
    if (classTypeId == SoType::badType()) {
        SO_NODE_INIT_CLASS(SoDummy, SoNode, "Node");
    }
}

SoDummy::SoDummy()
{
    SO_TRACE("SoDummy.cpp:SoDummy::SoDummy");
    SO_NODE_CONSTRUCTOR(SoDummy);
}

SoDummy::~SoDummy()
{
    SO_TRACE("SoDummy.cpp:SoDummy::~SoDummy");
}
