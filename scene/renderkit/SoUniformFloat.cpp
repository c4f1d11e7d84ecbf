/*
 * Passes up to four floats to a shader parameter under the node's name.
 */
#include "SoUniformFloat.h"

#include <algorithm>

SO_NODE_SOURCE(SoUniformFloat)

void SoUniformFloat::initClass()
{
    SO_NODE_INIT_CLASS(SoUniformFloat, SoUniformParameter, "SoUniformParameter");
}

SoUniformFloat::SoUniformFloat()
{
    SO_NODE_CONSTRUCTOR(SoUniformFloat);
    SO_NODE_ADD_FIELD(components, (1));
    SO_NODE_ADD_FIELD(value, (0));
}

SoUniformFloat::~SoUniformFloat() = default;

void SoUniformFloat::passValue(SoUniformParameterBase& receiver) const
{
    float values[4] = {};
    // Values {1, 2} with 3 components arrive as 1, 2, 0. A fifth value is dropped, and components
    // outside 1 to 4 are clamped.
    std::copy_n(value.getValues(0), std::min(value.getNum(), 4), values);
    receiver.setFloats(name.getValue(), values, std::clamp(components.getValue(), 1, 4));
}
