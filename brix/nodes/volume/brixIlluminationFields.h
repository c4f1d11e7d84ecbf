#pragma once

#include "bxEffectSettings.h"

#include <Inventor/fields/SoFieldData.h>
#include <Inventor/fields/SoSFBool.h>
#include <Inventor/fields/SoSFColor.h>
#include <Inventor/fields/SoSFFloat.h>

/// The fields of light and shading, for the two nodes that have them. Angles are degrees.
class brixIlluminationFields
{
public:
    SoSFFloat enhancementAlphaMix;
    SoSFBool boundaryEnhancement;
    SoSFFloat boundaryEnhancementFactor;
    SoSFFloat boundaryEnhancementExponent;
    SoSFFloat boundaryEnhancementGradientBias;
    SoSFBool silhouetteEnhancement;
    SoSFFloat silhouetteEnhancementExponent;
    SoSFFloat silhouetteEnhancementFactor;
    SoSFBool toneShading;
    SoSFColor toneShadingWarmColor;
    SoSFColor toneShadingColdColor;
    SoSFFloat toneShadingWarmDiffuse;
    SoSFFloat toneShadingColdDiffuse;
    SoSFFloat toneShadingAngle;
    SoSFFloat materialAmbient;
    SoSFFloat materialDiffuse;
    SoSFFloat materialSpecular;
    SoSFFloat materialSpecularity;
    SoSFBool light1Enabled;
    SoSFFloat light1DiffuseIntensity;
    SoSFFloat light1SpecularIntensity;
    SoSFColor light1Color;
    SoSFFloat light1PolarPhi;
    SoSFFloat light1PolarRho;
    SoSFBool light2Enabled;
    SoSFFloat light2DiffuseIntensity;
    SoSFFloat light2SpecularIntensity;
    SoSFColor light2Color;
    SoSFFloat light2PolarPhi;
    SoSFFloat light2PolarRho;
    SoSFBool light3Enabled;
    SoSFFloat light3DiffuseIntensity;
    SoSFFloat light3SpecularIntensity;
    SoSFColor light3Color;
    SoSFFloat light3PolarPhi;
    SoSFFloat light3PolarRho;

protected:
    /// For the constructor of the node that this is a part of.
    void addIlluminationFields(SoFieldContainer& node, SoFieldData& data);
    bxVolumeIlluminationSettings getIllumination() const;
};

inline void brixCopyColor(const SoSFColor& field, float color[3])
{
    field.getValue().getValue(color[0], color[1], color[2]);
}
