/*
 * Sorts the scene's values by type and component count into the matching calls of the renderer's
 * input list. All four setters enter the name in one shared set first, so a float and a matrix
 * with the same name compete too, and the later one is dropped without a message.
 */
#include "SoBrixShaderParameterCollector.h"

void SoBrixShaderParameterCollector::setFloats(const SbString& name, const float* values, int count)
{
    if (!isNew(name)) {
        return;
    }
    if (count == 1) {
        _target.add1f(name.getString(), values[0]);
    } else if (count == 2) {
        _target.add2f(name.getString(), values);
    } else if (count == 3) {
        _target.add3f(name.getString(), values);
    } else {
        // A count other than 1, 2 or 3 ends here, so the caller must then supply four values.
        _target.add4f(name.getString(), values);
    }
}

void SoBrixShaderParameterCollector::setInts(const SbString& name, const int* values, int count)
{
    if (!isNew(name)) {
        return;
    }
    if (count == 1) {
        _target.add1i(name.getString(), values[0]);
    } else if (count == 2) {
        _target.add2i(name.getString(), values);
    } else if (count == 3) {
        _target.add3i(name.getString(), values);
    } else {
        _target.add4i(name.getString(), values);
    }
}

void SoBrixShaderParameterCollector::setMatrix(const SbString& name, const float* values, int size)
{
    if (isNew(name)) {
        // A size other than 3 is taken as a 4 by 4 matrix.
        const auto add = size == 3 ? &bxShaderInputList::addMatrix3f : &bxShaderInputList::addMatrix4f;
        (_target.*add)(name.getString(), values, false);
    }
}

void SoBrixShaderParameterCollector::setSampler(const SbString& name, Sampler kind, unsigned texture)
{
    if (isNew(name)) {
        const auto add = kind == Sampler::TwoD ? &bxShaderInputList::addSampler2D : &bxShaderInputList::addSampler3D;
        (_target.*add)(name.getString(), texture);
    }
}
