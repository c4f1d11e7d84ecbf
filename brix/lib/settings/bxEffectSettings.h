#pragma once

#include <cstdint>
#include <string>

// What the effects of a frame look like. Plain values; colours and opacities run from 0 to 1, angles are radians.

/// Opacity is multiplied by factor * (gradient magnitude + gradientBias) ^ exponent.
struct bxBoundaryEnhancementSettings
{
    bool enabled = false;
    float factor = 1;
    float exponent = 1;
    float gradientBias = 1;
};

/// Opacity is multiplied by factor * (1 - |gradient . view direction|) ^ exponent.
struct bxSilhouetteEnhancementSettings
{
    bool enabled = false;
    float exponent = 1;
    float factor = 1;
};

/// The light comes from the eye-space direction (-sin angle, -cos angle, 0).
struct bxToneShadingProperties
{
    bool enabled = false;
    float warmColor[3] = {1, 1, 0};
    float coldColor[3] = {0, 0, 1};
    float warmDiffuse = 0.5f;
    float coldDiffuse = 0.5f;
    float angle = 0;
};

struct bxMaterialProperties
{
    float ambient = 0.5f;
    float diffuse = 0.5f;
    float specular = 0.2f;
    float specularity = 16;
};

/// The light travels along (cos phi sin rho, sin phi sin rho, -cos rho) in eye space.
struct bxDirectionalLightProperties
{
    bool enabled = false;
    float diffuseIntensity = 1;
    float specularIntensity = 1;
    float phi = 0;
    float rho = 0;
    float color[3] = {1, 1, 1};
};

struct bxVolumeIlluminationSettings
{
    static constexpr int numLights = 3;

    /// Added to the product of both enhancements: the share of the opacity that they leave alone.
    float enhancementAlphaMix = 0;
    bxBoundaryEnhancementSettings boundaryEnhancement;
    bxSilhouetteEnhancementSettings silhouetteEnhancement;
    bxToneShadingProperties toneShading;
    bxMaterialProperties material;
    bxDirectionalLightProperties directionalLights[numLights];
};

/// Weights of the lighting effects for each tag.
struct bxTaggedObjectsProperties
{
    /// What happens to the tag behind the first clip plane, which then cuts nothing away.
    enum ClipPlaneEffect { CLIP_EFFECT_OFF, CLIP_EFFECT_SET_TO_TAG, CLIP_EFFECT_ADD_OFFSET };

    bool enabled = false;
    /// Between two tags the weights are blended.
    bool interpolateParameters = false;
    int numObjects = 0;
    /// For each tag the weights of light 0, light 1, tone shading and enhancement; 255 is the whole effect.
    std::uint8_t parameters[256][4] = {};
    ClipPlaneEffect clipPlaneEffect = CLIP_EFFECT_OFF;
    int clipPlaneEffectValue = 0;
};

/// What a sample gets on the two sides of a mask or of closed geometry.
struct bxInsideOutsideProperties
{
    enum TagMode { Off, SetAsTagValue };

    /// Whether the tag values below are added to the sample's tag.
    TagMode tagMode = Off;
    /// Whether the sample's colour and opacity are multiplied by those below.
    bool modifyRGBA = true;
    float insideColor[3] = {1, 1, 1};
    float outsideColor[3] = {1, 1, 1};
    float insideAlpha = 1;
    float outsideAlpha = 1;
    int insideTagValue = 0;
    int outsideTagValue = 0;
};

struct bxMaskVolumeProperties : bxInsideOutsideProperties
{
    enum TransformMode { ScaleToImage, UseWorldCoordinates };

    /// Null unless the mask has a place of its own.
    const float* getOwnMatrix() const { return transformMode == UseWorldCoordinates ? worldToVoxelMatrix : nullptr; }

    TransformMode transformMode = ScaleToImage;
    /// The mask image takes part.
    bool mask = false;
    /// Kept for stored networks; it has no effect.
    bool packedBinary = false;
    /// Inside is where the mask reaches the threshold; otherwise its value blends the two sides.
    bool binary = true;
    float binaryThreshold = 0.001f;
    bool interpolate = false;
    /// For UseWorldCoordinates; row by row.
    float worldToVoxelMatrix[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
};

/// Inside is behind the layers 0, 2, 4 and so on.
struct bxDepthPeelProperties : bxInsideOutsideProperties
{
    /// Set by whoever fills the record.
    bool enabled = false;
    /// The layers' own colours are drawn between the parts of the volume.
    bool drawLayers = true;
    /// Only so many passes and layers are drawn; 0 for all.
    int debugLayers = 0;
};

/// Translucent geometry, peeled into layers from the nearest (0) to the farthest.
class bxDepthPeelInterface
{
public:
    virtual ~bxDepthPeelInterface() = default;

    /// Binds a 2-D depth texture on the active unit that compares with GL_GREATER, and holds 1 where the layer is
    /// empty.
    virtual void bindDepthLayer(int layer) = 0;
    /// Binds a 2-D texture on the active unit; its colours are not multiplied by their alpha.
    virtual void bindColorLayer(int layer) = 0;
    virtual int getNumLayers() = 0;
    /// The size of the textures. The flag is not used.
    virtual void getLayerSize(int& width, int& height, bool& flag) = 0;
    virtual void getProperties(bxDepthPeelProperties& properties) = 0;
};

enum bxCombineMode { CombineBlend, CombineAdd, CombineMax };

/// Which bricks are drawn for a secondary volume's sake.
enum bxSecondaryVolumeVisibility {
    VolumeAlwaysVisible,
    VolumeSameVisibilityAsMainVolume,
    VolumeVisibleWithSecondaryLUT
};

struct bxSecondaryVolumeSettings
{
    bool filterData = true;
    bool enableRendering = false;
    bxSecondaryVolumeVisibility visibility = VolumeVisibleWithSecondaryLUT;
    /// The name of its sampler in the shader: a GLSL identifier that nothing else has.
    std::string volumeName;
    /// The name of the colour table; without one the values are the colours.
    std::string associatedLutName;
    bxCombineMode combineMode = CombineBlend;
};
