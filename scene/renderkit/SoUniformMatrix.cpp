#include "SoUniformMatrix.h"

SO_NODE_SOURCE(SoUniformMatrix)

void SoUniformMatrix::initClass()
{
    SO_NODE_INIT_CLASS(SoUniformMatrix, SoUniformParameter, "SoUniformParameter");
}

SoUniformMatrix::SoUniformMatrix()
{
    SO_NODE_CONSTRUCTOR(SoUniformMatrix);
    SO_NODE_ADD_FIELD(size, (4));
    SO_NODE_ADD_FIELD(value, (SbMatrix::identity()));
}

SoUniformMatrix::~SoUniformMatrix() = default;

void SoUniformMatrix::passValue(SoUniformParameterBase& receiver) const
{
    const int count = size.getValue() == 3 ? 3 : 4;
    float values[16];
    for (int i = 0; i < count * count; ++i) {
        values[i] = value.getValue()[i / count][i % count];
    }
    receiver.setMatrix(name.getValue(), values, count);
}
