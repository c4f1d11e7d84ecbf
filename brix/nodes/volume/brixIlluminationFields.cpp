#include "brixIlluminationFields.h"

#include <cmath>

void brixIlluminationFields::addIlluminationFields(SoFieldContainer& node, SoFieldData& data)
{
    const auto add = [&](const char* name, auto& field, auto... value) {
        field.setValue(value...);
        field.setContainer(&node);
        data.addField(&node, name, &field);
    };
    add("enhancementAlphaMix", enhancementAlphaMix, 0.25f);
    add("boundaryEnhancement", boundaryEnhancement, FALSE);
    add("boundaryEnhancementFactor", boundaryEnhancementFactor, 1);
    add("boundaryEnhancementExponent", boundaryEnhancementExponent, 1);
    add("boundaryEnhancementGradientBias", boundaryEnhancementGradientBias, 0);
    add("silhouetteEnhancement", silhouetteEnhancement, FALSE);
    add("silhouetteEnhancementExponent", silhouetteEnhancementExponent, 1);
    add("silhouetteEnhancementFactor", silhouetteEnhancementFactor, 1);
    add("toneShading", toneShading, FALSE);
    add("toneShadingWarmColor", toneShadingWarmColor, 172 / 255.f, 136 / 255.f, 36 / 255.f);
    add("toneShadingColdColor", toneShadingColdColor, 0, 0, 0.4f);
    add("toneShadingWarmDiffuse", toneShadingWarmDiffuse, 0.6f);
    add("toneShadingColdDiffuse", toneShadingColdDiffuse, 0.2f);
    add("toneShadingAngle", toneShadingAngle, 45);
    add("materialAmbient", materialAmbient, 0.6f);
    add("materialDiffuse", materialDiffuse, 1);
    add("materialSpecular", materialSpecular, 1);
    add("materialSpecularity", materialSpecularity, 32);
    add("light1Enabled", light1Enabled, TRUE);
    add("light1DiffuseIntensity", light1DiffuseIntensity, 1);
    add("light1SpecularIntensity", light1SpecularIntensity, 1);
    add("light1Color", light1Color, 1, 1, 1);
    add("light1PolarPhi", light1PolarPhi, 0);
    add("light1PolarRho", light1PolarRho, 0);
    add("light2Enabled", light2Enabled, FALSE);
    add("light2DiffuseIntensity", light2DiffuseIntensity, 1);
    add("light2SpecularIntensity", light2SpecularIntensity, 1);
    add("light2Color", light2Color, 1, 1, 1);
    add("light2PolarPhi", light2PolarPhi, 45);
    add("light2PolarRho", light2PolarRho, 45);
    add("light3Enabled", light3Enabled, FALSE);
    add("light3DiffuseIntensity", light3DiffuseIntensity, 1);
    add("light3SpecularIntensity", light3SpecularIntensity, 1);
    add("light3Color", light3Color, 1, 1, 1);
    add("light3PolarPhi", light3PolarPhi, -45);
    add("light3PolarRho", light3PolarRho, 0);
}

bxVolumeIlluminationSettings brixIlluminationFields::getIllumination() const
{
    const auto radians = [](const SoSFFloat& degrees) { return float(degrees.getValue() * M_PI / 180); };
    const auto light = [&](const SoSFBool& on, const SoSFFloat& diffuse, const SoSFFloat& specular,
                           const SoSFColor& color, const SoSFFloat& phi, const SoSFFloat& rho) {
        bxDirectionalLightProperties result = {
            bool(on.getValue()), diffuse.getValue(), specular.getValue(), radians(phi), radians(rho)};
        brixCopyColor(color, result.color);
        return result;
    };
    bxVolumeIlluminationSettings settings;
    settings.enhancementAlphaMix = enhancementAlphaMix.getValue();
    settings.boundaryEnhancement = {
        bool(boundaryEnhancement.getValue()), boundaryEnhancementFactor.getValue(),
        boundaryEnhancementExponent.getValue(), boundaryEnhancementGradientBias.getValue()};
    settings.silhouetteEnhancement = {
        bool(silhouetteEnhancement.getValue()), silhouetteEnhancementExponent.getValue(),
        silhouetteEnhancementFactor.getValue()};
    bxToneShadingProperties& tone = settings.toneShading;
    tone.enabled = toneShading.getValue();
    brixCopyColor(toneShadingWarmColor, tone.warmColor);
    brixCopyColor(toneShadingColdColor, tone.coldColor);
    tone.warmDiffuse = toneShadingWarmDiffuse.getValue();
    tone.coldDiffuse = toneShadingColdDiffuse.getValue();
    tone.angle = radians(toneShadingAngle);
    settings.material = {
        materialAmbient.getValue(), materialDiffuse.getValue(), materialSpecular.getValue(),
        materialSpecularity.getValue()};
    settings.directionalLights[0] = light(
        light1Enabled, light1DiffuseIntensity, light1SpecularIntensity, light1Color, light1PolarPhi, light1PolarRho);
    settings.directionalLights[1] = light(
        light2Enabled, light2DiffuseIntensity, light2SpecularIntensity, light2Color, light2PolarPhi, light2PolarRho);
    settings.directionalLights[2] = light(
        light3Enabled, light3DiffuseIntensity, light3SpecularIntensity, light3Color, light3PolarPhi, light3PolarRho);
    return settings;
}
