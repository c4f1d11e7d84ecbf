#pragma once

#include "bxShaderInputList.h"
#include "SoUniformParameterBase.h"

#include <set>

/// Hands the scene's values to the renderer's custom shader. Of two with one name it takes the one it gets first.
class SoBrixShaderParameterCollector : public SoUniformParameterBase
{
public:
    explicit SoBrixShaderParameterCollector(bxShaderInputList& target) : _target(target) {}

    void setFloats(const SbString& name, const float* values, int count) override;
    void setInts(const SbString& name, const int* values, int count) override;
    void setMatrix(const SbString& name, const float* values, int size) override;
    void setSampler(const SbString& name, Sampler kind, unsigned texture) override;

private:
    bool isNew(const SbString& name) { return _names.insert(name.getString()).second; }

    bxShaderInputList& _target;
    std::set<std::string> _names;
};
