#include "gnRenderParams.h"

#include "gnFailure.h"
#include "gnOutputs.h"

#include <algorithm>

template <class Value> void gnRenderParams::change(Value& member, const Value& value, Work work)
{
    if (member == value) {
        return;
    }
    member = value;
    _dirty = 1;
    if (work != Work::Redraw) {
        _reloadTextures = 1;
    }
    if (work == Work::TexturesAndTable) {
        _updateTextureLut = 1;
    }
}

template <class Value> void gnRenderParams::changeShading(Value& member, const Value& value)
{
    change(member, value, _shading ? Work::Textures : Work::Redraw);
}

gnRenderParams::~gnRenderParams() = default;

void gnRenderParams::update(const gnRenderParams* source, short mergeFlags)
{
    setSubVolume(source->_subVolume);
    setAlphaAdjust(source->_alphaAdjust);
    setMaskVolume(source->_mask);
    setMaskMask(source->_maskMask);
    setZeroElement(source->_zeroElement);
    setVoxelSize(source->getVoxelSize());
    setShading(source->_shading);
    setAmbientShading(source->_ambientShading);
    setShadingAngles(source->_longitude, source->_latitude);
    setShadeFactors(source->_shadeFactor1, source->_shadeFactor2);
    setShadeColors(source->getShadeColor1(), source->getShadeColor2());
    setInterpolSlices(source->getInterpolSlices());
    setMipMapping(source->_mipMapping);
    if (mergeFlags) {
        markAll(
            _dirty || source->_dirty, _reloadTextures || source->_reloadTextures,
            _updateTextureLut || source->_updateTextureLut);
    }
}

void gnRenderParams::markAll(short dirty, short reloadTextures, short updateTextureLut)
{
    _dirty = dirty;
    _reloadTextures = reloadTextures;
    _updateTextureLut = updateTextureLut;
}

void gnRenderParams::changeSubVolume(const gnBBox& box, const char* complaint)
{
    if (box.isEqual(_subVolume)) {
        return;
    }
    _subVolume = box;
    _dirty = 1;
    if (box.isInvalid()) {
        gnAbort(complaint);
    }
}

void gnRenderParams::setSubVolume(int xMin, int xMax, int yMin, int yMax, int zMin, int zMax)
{
    changeSubVolume(
        gnBBox(xMin, xMax, yMin, yMax, zMin, zMax),
        "gnRenderParams:setSubVolume(1): specified subvolume is invalid (minimum >= maximum).\n");
}

void gnRenderParams::setSubVolume(const gnBBox& box)
{
    changeSubVolume(box, "gnRenderParams:setSubVolume(2): specified subvolume is invalid (minimum >= maximum).\n");
}

void gnRenderParams::getSubVolume(int* xMin, int* xMax, int* yMin, int* yMax, int* zMin, int* zMax) const
{
    _subVolume.getBox(xMin, xMax, yMin, yMax, zMin, zMax);
}

void gnRenderParams::setAlphaAdjust(short on)
{
    change(_alphaAdjust, on);
}

void gnRenderParams::setVoxelSize(float x, float y, float z)
{
    change(_voxelSize, {x, y, z});
}

void gnRenderParams::getVoxelSize(float* x, float* y, float* z) const
{
    gnStoreEach({x, y, z}, _voxelSize);
}

void gnRenderParams::setMaskVolume(gnMask* mask)
{
    change(_mask, mask, Work::TexturesAndTable);
}

void gnRenderParams::setMaskMask(std::uint16_t bits)
{
    change(_maskMask, bits, Work::TexturesAndTable);
}

void gnRenderParams::setZeroElement(std::uint16_t value)
{
    change(_zeroElement, value, Work::Textures);
}

void gnRenderParams::setShading(short on)
{
    change(_shading, on, Work::Textures);
}

void gnRenderParams::setAmbientShading(short on)
{
    changeShading(_ambientShading, on);
}

void gnRenderParams::setShadingAngles(float longitude, float latitude)
{
    changeShading(_longitude, longitude);
    changeShading(_latitude, latitude);
}

void gnRenderParams::getShadingAngles(float* longitude, float* latitude) const
{
    gnStore(longitude, _longitude);
    gnStore(latitude, _latitude);
}

void gnRenderParams::setShadeFactors(float factor1, float factor2)
{
    changeShading(_shadeFactor1, factor1);
    changeShading(_shadeFactor2, factor2);
}

void gnRenderParams::getShadeFactors(float* factor1, float* factor2) const
{
    gnStore(factor1, _shadeFactor1);
    gnStore(factor2, _shadeFactor2);
}

void gnRenderParams::setShadeColors(float r1, float g1, float b1, float a1, float r2, float g2, float b2, float a2)
{
    setShadeColor1(r1, g1, b1, a1);
    setShadeColor2(r2, g2, b2, a2);
}

void gnRenderParams::setShadeColors(const float color1[4], const float color2[4])
{
    setShadeColor1(color1);
    setShadeColor2(color2);
}

void gnRenderParams::setShadeColor1(float r, float g, float b, float a)
{
    changeShading(_shadeColor1, {r, g, b, a});
}

void gnRenderParams::setShadeColor2(float r, float g, float b, float a)
{
    changeShading(_shadeColor2, {r, g, b, a});
}

void gnRenderParams::getShadeColors(
    float* r1, float* g1, float* b1, float* a1, float* r2, float* g2, float* b2, float* a2) const
{
    getShadeColor1(r1, g1, b1, a1);
    getShadeColor2(r2, g2, b2, a2);
}

void gnRenderParams::getShadeColor1(float* r, float* g, float* b, float* a) const
{
    gnStoreEach({r, g, b, a}, _shadeColor1);
}

void gnRenderParams::getShadeColor2(float* r, float* g, float* b, float* a) const
{
    gnStoreEach({r, g, b, a}, _shadeColor2);
}

void gnRenderParams::setInterpolSlices(unsigned x, unsigned y, unsigned z)
{
    change(_interpolSlices, {x, y, z});
}

void gnRenderParams::getInterpolSlices(unsigned slices[3]) const
{
    std::copy(_interpolSlices.begin(), _interpolSlices.end(), slices);
}

void gnRenderParams::setTexelMode(GN_TEXEL_MODES mode)
{
    if (mode > (GN_TEXEL_LINEAR | GN_TEXEL_GREY | GN_TEXEL_HALF)) {
        gnAbort("gnRenderParams::setTexelModes: Invalid high resolution texel mode.\n");
    }
    if ((mode ^ _texelMode) & (GN_TEXEL_GREY | GN_TEXEL_HALF)) {
        _reloadTextures = 1;
    }
    _texelMode = mode;
}

void gnRenderParams::getTexelMode(GN_TEXEL_MODES* mode) const
{
    gnStore(mode, _texelMode);
}

void gnRenderParams::setPartial2DPreload(bool on)
{
    change(_partial2DPreload, on);
}

void gnRenderParams::setMipMapping(short on)
{
    change(_mipMapping, on, Work::TexturesAndTable);
}
