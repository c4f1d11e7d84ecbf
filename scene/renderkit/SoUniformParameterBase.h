#pragma once

#include "SoRenderKitExport.h"

#include <Inventor/SbString.h>

/// Whoever has a shader and wants the scene's values for it.
class SoUniformParameterBase
{
public:
    enum class Sampler { TwoD = 1, ThreeD };

    virtual ~SoUniformParameterBase() = default;

    /// One to four numbers.
    virtual void setFloats(const SbString& name, const float* values, int count) = 0;
    virtual void setInts(const SbString& name, const int* values, int count) = 0;
    /// Of 3 or 4 columns, column by column.
    virtual void setMatrix(const SbString& name, const float* values, int size) = 0;
    virtual void setSampler(const SbString& name, Sampler kind, unsigned texture) = 0;

protected:
    SoUniformParameterBase() = default;
};
