#pragma once

#include <Inventor/fields/SoFieldData.h>
#include <Inventor/fields/SoSFEnum.h>
#include <vector>

/// An enumeration as scene files and panels know it. Its numbers are the renderer's, unless its node says otherwise.
struct brixEnum
{
    const char* typeName;
    std::vector<std::pair<const char*, int>> values;
};

void brixDefineEnum(SoFieldData& data, SoSFEnum& field, const brixEnum& type);

namespace brixEnums {

extern const brixEnum blendMode;
extern const brixEnum renderMode;
extern const brixEnum illuminationMode;
extern const brixEnum nodeSize;
extern const brixEnum parentMethod;
extern const brixEnum filter;
extern const brixEnum gradientQuality;
extern const brixEnum gradientMethod;
extern const brixEnum legacyMode;
extern const brixEnum peelTagMode;
extern const brixEnum maskTagMode;
extern const brixEnum maskTransform;
extern const brixEnum volumeTransform;
extern const brixEnum visibility;
extern const brixEnum combineMode;
extern const brixEnum clipPlaneEffect;
extern const brixEnum triState;
extern const brixEnum blendEquation;
extern const brixEnum blendFunction;

} // namespace brixEnums
