#pragma once

#include "GlintExport.h"
#include "gnVector.h"

#include <array>
#include <cstdint>
#include <vector>

using gnGradientDirections = std::array<std::array<float, 4>, 123>;

/// No direction, then 122 unit vectors that cover the sphere evenly, by rising x. Their fourth component is 0.
extern GLINT_EXPORT const gnGradientDirections gnGradientMap;
/// The same by falling z.
extern GLINT_EXPORT const gnGradientDirections gnGradientMap2;

/// Lights volumes whose voxels carry their gradient: an intensity in bits 0 to 8, an index into gnGradientMap in
/// bits 9 to 15. A table of 512 colours becomes one for each direction, which the whole voxel then indexes.
///
/// The words that it writes have red in the highest byte.
class GLINT_EXPORT gnGradShader
{
public:
    static constexpr int numDirections = 123;
    static constexpr int numIntensities = 512;

    virtual ~gnGradShader() = default;

    virtual void markDirty(short dirty) { _dirty = dirty; }
    virtual short isDirty() const { return _dirty; }
    virtual void shadingOn(short on);
    virtual short isShadingOn() const { return _shading; }
    virtual void setAmbientColor(float r, float g, float b);
    virtual void getAmbientColor(float* r, float* g, float* b) const;
    virtual void setDiffuseColor(float r, float g, float b);
    virtual void getDiffuseColor(float* r, float* g, float* b) const;
    virtual void setSpecularColor(float r, float g, float b);
    virtual void getSpecularColor(float* r, float* g, float* b) const;
    /// A hundredth of the specular exponent.
    virtual void setShininess(float shininess);
    virtual float getShininess() const { return _shininess; }
    /// Towards the light. A vector without length is ignored.
    virtual void setLightSourceDir(float x, float y, float z);
    virtual void getLightSourceDir(float* x, float* y, float* z) const;

    /// Computes the light for a view, as OpenGL gives its matrix, and clears the dirty flag.
    virtual void updateLUTLookup(const float matrix[16]);
    /// Writes 123 x 512 words from 512 x 4 channels of nine bits, in the light of the last updateLUTLookup.
    virtual void shadeLut(uint32_t* out, const uint16_t* lut9) const;
    /// The same without light, for channels of eight bits.
    virtual void create9of16Lut(uint32_t* out, const uint16_t* lut9) const;

    /// Adds the gradients to a volume, and keeps only the bits of keepMask. Without rescale its values are below 512.
    static void codeGradients(uint16_t* data, int sizeX, int sizeY, int sizeZ, short rescale, uint16_t keepMask);
    /// A direction near the vector's; 0 for one shorter than 0.001.
    static uint16_t getGradientIndex(float x, float y, float z);
    /// The same from a grid of answers: coarser, but without a search.
    static uint16_t hashGradientIndex(float x, float y, float z);
    /// Fills that grid now rather than at its first use.
    static void createSearchTab();

private:
    uint32_t shadedChannel(int direction, int channel, uint16_t value) const;

    short _dirty = 1;
    short _shading = 1;
    gnVector3d _light{1, 1, 1};
    gnVector3d _ambient{0.2f, 0.2f, 0.2f};
    gnVector3d _diffuse{0.8f, 0.8f, 0.8f};
    gnVector3d _specular{1, 1, 1};
    float _shininess = 0.2f;
    /// What the last update found: the factors on red, green and blue for each direction, and what is added to them.
    /// There are no factors without shading.
    std::vector<gnVector3d> _factors;
    gnVector3d _summand;
};
