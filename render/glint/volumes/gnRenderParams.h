#pragma once

#include "GlintExport.h"
#include "gnBBox.h"

#include <array>
#include <cstdint>

class gnMask;

/// Every setting of a volume's drawing but the voxels and the table.
///
/// The renderer, its texture volumes and their bricks each own one; values flow down through update(). A setter that
/// changes a value raises flags that say how much work follows: a redraw (dirty), new textures, or a new table.
/// Getters with output pointers skip those that are null.
class GLINT_EXPORT gnRenderParams
{
public:
    /// Any sum of these.
    enum GN_TEXEL_MODES : unsigned {
        GN_TEXEL_NEAREST = 0,
        GN_TEXEL_LINEAR = 1, ///< filtering
        GN_TEXEL_GREY = 2,   ///< luminance and alpha in place of RGBA
        GN_TEXEL_HALF = 4    ///< four bits a channel
    };

    gnRenderParams() = default;
    gnRenderParams(const gnRenderParams&) = default;
    gnRenderParams& operator=(const gnRenderParams&) = default;
    virtual ~gnRenderParams();

    /// Takes the values of `source` as the setters would, but for the texel mode and the preload switch.
    /// With `mergeFlags` its raised flags come along.
    void update(const gnRenderParams* source, short mergeFlags);

    void markDirty(short on) { _dirty = on; }
    void markReloadTextures(short on) { _reloadTextures = on; }
    void markUpdateTextureLut(short on) { _updateTextureLut = on; }
    void markAll(short dirty, short reloadTextures, short updateTextureLut);
    short isDirtyOn() const { return _dirty; }
    short isReloadTextureOn() const { return _reloadTextures; }
    short isUpdateTextureLutOn() const { return _updateTextureLut; }

    /// The voxels with min <= coordinate < max are drawn. A change to an empty range aborts.
    void setSubVolume(int xMin, int xMax, int yMin, int yMax, int zMin, int zMax);
    void setSubVolume(const gnBBox& box);
    void getSubVolume(int* xMin, int* xMax, int* yMin, int* yMax, int* zMin, int* zMax) const;
    gnBBox getSubVolume() const { return _subVolume; }

    /// Corrects the opacities for the distance between samples: step times voxel size.
    void setAlphaAdjust(short on);
    short isAlphaAdjustOn() const { return _alphaAdjust; }
    void setVoxelSize(float x, float y, float z);
    void setVoxelSize(const float size[3]) { setVoxelSize(size[0], size[1], size[2]); }
    void getVoxelSize(float* x, float* y, float* z) const;
    const float* getVoxelSize() const { return _voxelSize.data(); }
    float getVoxelSizeX() const { return _voxelSize[0]; }
    float getVoxelSizeY() const { return _voxelSize[1]; }
    float getVoxelSizeZ() const { return _voxelSize[2]; }

    /// Voxels whose mask word has one of the mask mask's bits are hidden. Textures show a zero element above 0 there.
    void setMaskVolume(gnMask* mask);
    gnMask* getMaskVolume() const { return _mask; }
    void setMaskMask(std::uint16_t bits);
    std::uint16_t getMaskMask() const { return _maskMask; }
    void setZeroElement(std::uint16_t value);
    std::uint16_t getZeroElement() const { return _zeroElement; }

    // Embossed textures, as if a lamp stood beside the volume: by factor 2, faces that are turned towards it gain light
    // and others lose it. With ambient shading all gain light of colour 1, and the relief has colour 2 and factor 1.

    void setShading(short on);
    short isShadingOn() const { return _shading; }
    void setAmbientShading(short on);
    short isAmbientShadingOn() const { return _ambientShading; }

    /// Where the lamp stands, seen from the volume, in turns: 1 is a full circle. The longitude leads from the x axis
    /// to the y axis, and the latitude down from there.
    void setShadingAngles(float longitude, float latitude);
    void setShadingLongitude(float longitude) { setShadingAngles(longitude, _latitude); }
    void setShadingLatitude(float latitude) { setShadingAngles(_longitude, latitude); }
    void getShadingAngles(float* longitude, float* latitude) const;
    float getShadingLongitude() const { return _longitude; }
    float getShadingLatitude() const { return _latitude; }

    /// With a third, a face that is turned right away is black.
    void setShadeFactors(float factor1, float factor2);
    void setShadeFactor1(float factor) { setShadeFactors(factor, _shadeFactor2); }
    void setShadeFactor2(float factor) { setShadeFactors(_shadeFactor1, factor); }
    void getShadeFactors(float* factor1, float* factor2) const;
    float getShadeFactor1() const { return _shadeFactor1; }
    float getShadeFactor2() const { return _shadeFactor2; }

    void setShadeColors(float r1, float g1, float b1, float a1, float r2, float g2, float b2, float a2);
    void setShadeColors(const float color1[4], const float color2[4]);
    void setShadeColor1(float r, float g, float b, float a);
    void setShadeColor2(float r, float g, float b, float a);
    void setShadeColor1(const float color[4]) { setShadeColor1(color[0], color[1], color[2], color[3]); }
    void setShadeColor2(const float color[4]) { setShadeColor2(color[0], color[1], color[2], color[3]); }
    void getShadeColors(float* r1, float* g1, float* b1, float* a1, float* r2, float* g2, float* b2, float* a2) const;
    void getShadeColor1(float* r, float* g, float* b, float* a) const;
    void getShadeColor2(float* r, float* g, float* b, float* a) const;
    void getShadeColor1(float color[4]) const { getShadeColor1(color, color + 1, color + 2, color + 3); }
    void getShadeColor2(float color[4]) const { getShadeColor2(color, color + 1, color + 2, color + 3); }
    const float* getShadeColor1() const { return _shadeColor1.data(); }
    const float* getShadeColor2() const { return _shadeColor2.data(); }

    // Textures

    /// How often each slice is drawn again on the way to the next. The opacities are not corrected for that.
    void setInterpolSlices(unsigned x, unsigned y, unsigned z);
    void setInterpolSlices(const unsigned slices[3]) { setInterpolSlices(slices[0], slices[1], slices[2]); }
    void getInterpolSlices(unsigned slices[3]) const;
    const unsigned* getInterpolSlices() const { return _interpolSlices.data(); }
    unsigned getInterpolSliceX() const { return _interpolSlices[0]; }
    unsigned getInterpolSliceY() const { return _interpolSlices[1]; }
    unsigned getInterpolSliceZ() const { return _interpolSlices[2]; }

    /// Aborts on a value above 7.
    void setTexelMode(GN_TEXEL_MODES mode);
    GN_TEXEL_MODES getTexelMode() const { return _texelMode; }
    void getTexelMode(GN_TEXEL_MODES* mode) const;
    short isLinear() const { return (_texelMode & GN_TEXEL_LINEAR) != 0; }
    short isGrey() const { return (_texelMode & GN_TEXEL_GREY) != 0; }
    unsigned short isHalf() const { return (_texelMode & GN_TEXEL_HALF) != 0; }

    /// Every frame also defines a few textures of the two axes that it does not draw.
    void setPartial2DPreload(bool on);
    bool isPartial2DPreloadOn() const { return _partial2DPreload; }
    void setMipMapping(short on);
    short isMipMappingOn() const { return _mipMapping; }

private:
    enum class Work { Redraw, Textures, TexturesAndTable };

    template <class Value> void change(Value& member, const Value& value, Work work = Work::Redraw);
    template <class Value> void changeShading(Value& member, const Value& value);
    void changeSubVolume(const gnBBox& box, const char* complaint);

    short _dirty = 1;
    short _updateTextureLut = 1;
    short _reloadTextures = 1;
    gnBBox _subVolume{0, 0, 0, 0, 0, 0};
    short _alphaAdjust = 1;
    gnMask* _mask = nullptr;
    std::uint16_t _maskMask = 1;
    std::uint16_t _zeroElement = 0;
    std::array<float, 3> _voxelSize{1, 1, 1};
    short _shading = 0;
    short _ambientShading = 1;
    float _longitude = 0;
    float _latitude = 0;
    float _shadeFactor1 = 0.1f;
    float _shadeFactor2 = 0.2f;
    std::array<float, 4> _shadeColor1{0.5f, 0.5f, 0.5f, 0.5f};
    std::array<float, 4> _shadeColor2{0.7f, 0.7f, 0.7f, 0.7f};
    std::array<unsigned, 3> _interpolSlices{};
    GN_TEXEL_MODES _texelMode = GN_TEXEL_LINEAR;
    bool _partial2DPreload = true;
    short _mipMapping = 0;
};
