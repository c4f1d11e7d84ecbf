/*
 * Ties the names of enumerations to their numbers and makes them known to fields. A node's
 * constructor adds its enum field and then passes it, with one of the tables here, to
 * brixDefineEnum, which registers the pairs with the node class and with that field. The number,
 * not the place in the table, is what a field holds, so entries may stand in any order, but a
 * changed number changes what nodes pass on. The tables hold vectors filled during static
 * initialization, so other static initializers must not rely on them.
 */
#include "brixEnums.h"

#include <GL/glew.h>
#include <Inventor/SbName.h>

void brixDefineEnum(SoFieldData& data, SoSFEnum& field, const brixEnum& type)
{
    // Two parallel arrays, as setEnums wants them: names[i] belongs to numbers[i]. For blendMode
    // they begin with Blend, Add, MIP and 0, 3, 1.
    std::vector<SbName> names;
    std::vector<int> numbers;
    for (const auto& [name, number] : type.values) {
        data.addEnumValue(type.typeName, name, number);
        names.emplace_back(name);
        numbers.push_back(number);
    }
    field.setEnums(int(names.size()), numbers.data(), names.data());
}

namespace brixEnums {

const brixEnum blendMode = {
    "bxVolumeRenderer::RenderSettings::BlendModeConstants",
    {{"Blend", 0}, {"Add", 3}, {"MIP", 1}, {"MinIP", 2}, {"ReverseSubtract", 4}, {"Subtract", 5}}};
const brixEnum renderMode = {"bxVolumeRenderer::RenderSettings::RenderMode", {{"Direct", 1}, {"Illuminated", 2}}};
// Numbered differently from renderMode: 2 is MIP here but Illuminated there, so a value of one
// must not be passed as the other.
const brixEnum illuminationMode = {"RenderMode", {{"MIP", 2}, {"Direct", 1}, {"Illuminated", 0}}};
const brixEnum nodeSize = {"NodeSizeEnumType", {{"NODE_SIZE_16", 0}, {"NODE_SIZE_32", 1}, {"NODE_SIZE_64", 2}}};
const brixEnum parentMethod = {"bxResizeComputationMethod", {{"Average", 0}, {"Rank", 1}}};
const brixEnum filter = {
    "bxFilterMode", {{"FilterNearest", 0}, {"FilterLinear", 1}, {"FilterLinearPreClass", 2}, {"FilterCubic", 3}}};
const brixEnum gradientQuality = {
    "bxGradientQuality",
    {{"GradientQualityAutomatic", 0},
     {"GradientQualityLowest", 1},
     {"GradientQualityLow", 2},
     {"GradientQualityMedium", 3},
     {"GradientQualityHigh", 4},
     {"GradientQualityHighest", 5}}};
const brixEnum gradientMethod = {
    "bxGradientComputationMethod",
    {{"GradientMethodSobel", 0}, {"GradientMethodForwardDifferences", 2}, {"GradientMethodCentralDifferences", 1}}};
// Has to agree with SoBrixDebug::LegacyRenderMode, whose names stand for the same numbers: off 0,
// 2D 1, 3D 2.
const brixEnum legacyMode = {
    "LegacyRenderMode", {{"LegacyRendererOff", 0}, {"LegacyRendererTexture3D", 2}, {"LegacyRendererTexture2D", 1}}};
const brixEnum peelTagMode = {"bxDepthPeelProperties::TagMode", {{"SetAsTagValue", 1}, {"Off", 0}}};
const brixEnum maskTagMode = {"bxMaskVolumeProperties::TagMode", {{"SetAsTagValue", 1}, {"Off", 0}}};
const brixEnum maskTransform = {
    "bxMaskVolumeProperties::TransformMode", {{"UseWorldCoordinates", 1}, {"ScaleToImage", 0}}};
const brixEnum volumeTransform = {
    "bxTransformedVolumeSettings::TransformMode", {{"UseWorldCoordinates", 1}, {"ScaleToImage", 0}}};
const brixEnum visibility = {
    "bxSecondaryVolumeVisibility",
    {{"VolumeAlwaysVisible", 0}, {"VolumeSameVisibilityAsMainVolume", 1}, {"VolumeVisibleWithSecondaryLUT", 2}}};
const brixEnum combineMode = {"bxCombineMode", {{"CombineAdd", 1}, {"CombineMax", 2}, {"CombineBlend", 0}}};
const brixEnum clipPlaneEffect = {
    "bxTaggedObjectsProperties::ClipPlaneEffect",
    {{"CLIP_EFFECT_OFF", 0}, {"CLIP_EFFECT_ADD_OFFSET", 2}, {"CLIP_EFFECT_SET_TO_TAG", 1}}};
// Off is 2, not 0, so a plain test for non-zero would take it for on.
const brixEnum triState = {"bxTriState", {{"BRIX_AUTO", 0}, {"BRIX_ON", 1}, {"BRIX_OFF", 2}}};
// The numbers are OpenGL's own constants, so a field's value needs no translation.
const brixEnum blendEquation = {
    "BlendEquationValues",
    {{"FUNC_ADD", GL_FUNC_ADD},
     {"FUNC_SUBTRACT", GL_FUNC_SUBTRACT},
     {"FUNC_REVERSE_SUBTRACT", GL_FUNC_REVERSE_SUBTRACT},
     {"MIN", GL_MIN},
     {"MAX", GL_MAX}}};
const brixEnum blendFunction = {
    "BlendFunctionValues",
    {{"ZERO", GL_ZERO},
     {"ONE", GL_ONE},
     {"SRC_COLOR", GL_SRC_COLOR},
     {"ONE_MINUS_SRC_COLOR", GL_ONE_MINUS_SRC_COLOR},
     {"DST_COLOR", GL_DST_COLOR},
     {"ONE_MINUS_DST_COLOR", GL_ONE_MINUS_DST_COLOR},
     {"SRC_ALPHA", GL_SRC_ALPHA},
     {"ONE_MINUS_SRC_ALPHA", GL_ONE_MINUS_SRC_ALPHA},
     {"DST_ALPHA", GL_DST_ALPHA},
     {"ONE_MINUS_DST_ALPHA", GL_ONE_MINUS_DST_ALPHA},
     {"SRC_ALPHA_SATURATE", GL_SRC_ALPHA_SATURATE},
     {"CONSTANT_COLOR", GL_CONSTANT_COLOR},
     {"ONE_MINUS_CONSTANT_COLOR", GL_ONE_MINUS_CONSTANT_COLOR},
     {"CONSTANT_ALPHA", GL_CONSTANT_ALPHA},
     {"ONE_MINUS_CONSTANT_ALPHA", GL_ONE_MINUS_CONSTANT_ALPHA}}};

} // namespace brixEnums
