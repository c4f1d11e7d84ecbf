#include "SoUniformInt.h"

#include <algorithm>

SO_NODE_SOURCE(SoUniformInt)

void SoUniformInt::initClass()
{
    SO_NODE_INIT_CLASS(SoUniformInt, SoUniformParameter, "SoUniformParameter");
}

SoUniformInt::SoUniformInt()
{
    SO_NODE_CONSTRUCTOR(SoUniformInt);
    SO_NODE_ADD_FIELD(components, (1));
    SO_NODE_ADD_FIELD(value, (0));
}

SoUniformInt::~SoUniformInt() = default;

void SoUniformInt::passValue(SoUniformParameterBase& receiver) const
{
    int values[4] = {};
    std::copy_n(value.getValues(0), std::min(value.getNum(), 4), values);
    receiver.setInts(name.getValue(), values, std::clamp(components.getValue(), 1, 4));
}
