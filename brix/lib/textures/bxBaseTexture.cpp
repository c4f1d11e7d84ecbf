/*
 * Turns images into OpenGL textures, with the work put off until it is needed. Setting an image
 * just stores it and marks the texture as outdated; makeResident() or upload() then prepares the
 * texels, gets a texture name through the cache and transfers them. Storage is reused while kind,
 * size and channels stay the same, and released when one of them changes. bind() doesn't upload,
 * so a texture has to be made resident first.
 */
#include "bxBaseTexture.h"

#include "bxBits.h"
#include "bxException.h"
#include "bxRenderStatistics.h"
#include "bxSystemInfo.h"
#include "bxTextureCache.h"
#include "bxTimer.h"

#include <cstring>

namespace {

struct TexelFormat
{
    GLenum pixels, bits8, bits12, bits16, floats;
};

/// By the number of channels.
const TexelFormat texelFormats[4] = {
    {GL_LUMINANCE, GL_LUMINANCE8, GL_LUMINANCE12, GL_LUMINANCE16, GL_LUMINANCE32F_ARB},
    {GL_LUMINANCE_ALPHA, GL_LUMINANCE8_ALPHA8, GL_LUMINANCE12_ALPHA12, GL_LUMINANCE16_ALPHA16,
     GL_LUMINANCE_ALPHA32F_ARB},
    {GL_RGB, GL_RGB8, GL_RGB12, GL_RGB16, GL_RGB32F_ARB},
    {GL_RGBA, GL_RGBA8, GL_RGBA12, GL_RGBA16, GL_RGBA32F_ARB}};

/// The padding continues what lies outside the image: zeros or its edge.
bxImagePointer padTexels(const bxImage& image, const bxInt3& size, bool withZeros)
{
    bxImagePointer padded = image.clone(size.x, size.y, size.z);
    if (!padded) {
        return padded;
    }
    padded->fillImage(0);
    const bxInt3 last = image.getSize() - 1;
    // With zeros, the cleared rows and slices behind the image stay as they are. Otherwise the
    // loops run over the whole texture, and the last row and slice are repeated.
    const bxInt3 end = withZeros ? image.getSize() : size;
    const size_t voxelBytes = image.getNumBytesPerVoxel();
    for (int z = 0; z < end.z; ++z) {
        for (int y = 0; y < end.y; ++y) {
            const void* row = image.getPixel(0, std::min(y, last.y), std::min(z, last.z));
            std::memcpy(padded->getPixel(0, y, z), row, voxelBytes * image.getWidth());
            // Needs the row copied above, as it repeats that row's last voxel: an image 21 wide in
            // a texture of 32 fills 21 to 31 from 20.
            for (int x = last.x + 1; x < end.x; ++x) {
                std::memcpy(padded->getPixel(x, y, z), padded->getPixel(last.x, y, z), voxelBytes);
            }
        }
    }
    return padded;
}

} // namespace

bxInt3 bxBaseTexture::getSizeFor(const bxInt3& imageSize)
{
    if (bxSystemInfo::instance().hasARBTextureNonPowerOfTwo()) {
        return imageSize;
    }
    return {1 << bxCeilLog2(imageSize.x), 1 << bxCeilLog2(imageSize.y), 1 << bxCeilLog2(imageSize.z)};
}

bool bxBaseTexture::canHoldVolume(const bxInt3& imageSize, int numBytesPerVoxel)
{
    const bxInt3 size = getSizeFor(imageSize);
    GLint limit = 0, width = 0;
    glGetIntegerv(GL_MAX_3D_TEXTURE_SIZE, &limit);
    if (size.largest() > limit) {
        return false;
    }
    const GLenum format = numBytesPerVoxel == 1 ? GL_LUMINANCE8 : numBytesPerVoxel == 2 ? GL_LUMINANCE16 : GL_RGBA8;
    // The proxy target makes the driver check size and format together without allocating
    // anything. If it refuses, the width reads back as 0.
    glTexImage3D(GL_PROXY_TEXTURE_3D, 0, format, size.x, size.y, size.z, 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
    glGetTexLevelParameteriv(GL_PROXY_TEXTURE_3D, 0, GL_TEXTURE_WIDTH, &width);
    return width > 0;
}

int bxBaseTexture::getValueBits(int maxValue)
{
    // No table has fewer than 256 entries.
    return std::clamp(bxCeilLog2(int64_t(maxValue) + 1), 8, 16);
}

void bxBaseTexture::setImage(const bxImagePointer& image, Kind kind)
{
    const bxInt3 size = image ? getSizeFor(image->getSize()) : bxInt3();
    const int numChannels = image ? image->getNumChannels() : 0;
    const int numBytesPerChannel = image ? image->getNumBytesPerChannel() : 0;
    // Existing storage can be overwritten only if the new texels have the same shape, so any
    // difference gives the texture up. A null image has size 0 and thereby releases it too.
    if (kind != _kind || size != _size || numChannels != _numChannels || numBytesPerChannel != _numBytesPerChannel) {
        releaseGLTexture();
    }
    _image = image;
    _kind = kind;
    _size = size;
    _numChannels = numChannels;
    _numBytesPerChannel = numBytesPerChannel;
    _isOutdated = true;
}

void bxBaseTexture::setFilterTexture(bool linear)
{
    _areParametersOutdated |= linear != _isLinear;
    _isLinear = linear;
}

void bxBaseTexture::setClampToBorder(bool on)
{
    if (on != _clampsToBorder) {
        _clampsToBorder = on;
        _areParametersOutdated = true;
        // The flag also decides what the padding holds, so an image smaller than its texture has
        // to be padded and transferred again. Without padding, new parameters are enough.
        _isOutdated |= _image && _image->getSize() != _size;
    }
}

void bxBaseTexture::setInternalFormat(GLenum format)
{
    if (format != _internalFormat) {
        releaseGLTexture();
        _internalFormat = format;
    }
}

GLenum bxBaseTexture::getTarget() const
{
    const bool isTable = _kind & (LUT_IMAGE | TAGGED_OBJECT_MASK_IMAGE | CUBIC_KERNEL_IMAGE);
    // A table of 256 by 1 is 1-D, and one with several rows is 2-D. Every other kind is 3-D even
    // with a single slice.
    return !isTable || _size.z > 1 ? GL_TEXTURE_3D : _size.y > 1 ? GL_TEXTURE_2D : GL_TEXTURE_1D;
}

uint64_t bxBaseTexture::getNumBytes() const
{
    // Widening the first factor keeps the whole product in 64 bits.
    const uint64_t numValues = uint64_t(_size.x) * _size.y * _size.z * _numChannels;
    switch (_internalFormat) {
    case GL_RGBA4:
        // Four bits for each value, so half a byte.
        return numValues / 2;
    case GL_LUMINANCE8:
    case GL_RGBA8:
        return numValues;
    default:
        return numValues * _numBytesPerChannel;
    }
}

GLenum bxBaseTexture::chooseInternalFormat() const
{
    const TexelFormat& format = texelFormats[_numChannels - 1];
    if (_internalFormat) {
        return _internalFormat;
    }
    if (_numBytesPerChannel == 4) {
        return GLEW_ARB_texture_float ? format.floats : format.bits16;
    }
    // Values up to 4095 are content with 12 bits per channel, which may save memory on the card.
    return _numBytesPerChannel == 1 ? format.bits8 : _image->getMaxValue() < 4096 ? format.bits12 : format.bits16;
}

bxImagePointer bxBaseTexture::getTexels() const
{
    bxImagePointer texels = _image;
    // Moves the highest used bit to the top of the 16: a maximum of 4095 has 12 bits and is
    // shifted by 4, so it becomes 65520 and lies near 1 when sampled. The shift works on a clone,
    // and the image that was set keeps its values.
    const int shift = 16 - getValueBits(_image->getMaxValue());
    if (_image->getLayout() == bxImage::Layout::TwoBytes && shift > 0) {
        texels = texels->cloneAndShiftImageLeft(shift);
    }
    if (texels && texels->getSize() != _size) {
        texels = padTexels(*texels, _size, _clampsToBorder);
    }
    // Reached with null if either the shifted or the padded copy could not be made.
    if (!texels) {
        throw bxOutOfMemoryException();
    }
    return texels;
}

void bxBaseTexture::transfer(const bxImage& texels, bool isNew) const
{
    const GLenum target = getTarget();
    const GLint stored = chooseInternalFormat();
    const GLenum format = texelFormats[_numChannels - 1].pixels;
    const GLenum integer = _numBytesPerChannel == 1   ? GL_UNSIGNED_BYTE
                           : _numBytesPerChannel == 2 ? GL_UNSIGNED_SHORT
                                                      : GL_UNSIGNED_INT;
    const GLenum type = texels.getDataType() == bxImage::Float ? GL_FLOAT : integer;
    const void* data = texels.getDataPtr();
    // OpenGL expects rows to start at multiples of 4 bytes by default. The texels are packed, so
    // rows of 21 bytes, for example, would be read askew.
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    if (target == GL_TEXTURE_3D) {
        isNew ? glTexImage3D(target, 0, stored, _size.x, _size.y, _size.z, 0, format, type, data)
              : glTexSubImage3D(target, 0, 0, 0, 0, _size.x, _size.y, _size.z, format, type, data);
    } else if (target == GL_TEXTURE_2D) {
        isNew ? glTexImage2D(target, 0, stored, _size.x, _size.y, 0, format, type, data)
              : glTexSubImage2D(target, 0, 0, 0, _size.x, _size.y, format, type, data);
    } else {
        isNew ? glTexImage1D(target, 0, stored, _size.x, 0, format, type, data)
              : glTexSubImage1D(target, 0, 0, _size.x, format, type, data);
    }
}

void bxBaseTexture::applyParameters()
{
    for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER}) {
        glTexParameteri(getTarget(), filter, _isLinear ? GL_LINEAR : GL_NEAREST);
    }
    for (const GLenum axis : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T, GL_TEXTURE_WRAP_R}) {
        // The border color is left at OpenGL's default of zeros, which agrees with padding by
        // zeros.
        glTexParameteri(getTarget(), axis, _clampsToBorder ? GL_CLAMP_TO_BORDER : GL_CLAMP_TO_EDGE);
    }
    _areParametersOutdated = false;
}

bool bxBaseTexture::upload()
{
    // The number of channels less one indexes the table of formats, so it has to be 1 to 4.
    if (!_image || _numChannels < 1 || _numChannels > 4) {
        return false;
    }
    // May throw, and therefore comes before a texture name is created.
    const bxImagePointer texels = getTexels();
    // Has to be noted before the cache creates the name, since hasGLTexture() is true afterwards.
    // It decides between allocating and overwriting.
    const bool isNew = !hasGLTexture();
    if (isNew && !bxTextureCache::instance()->createGLTextureID(*this)) {
        return false;
    }
    glBindTexture(getTarget(), _texture.getHandle());
    applyParameters();
    transfer(*texels, isNew);
    bxFrameRecord& frame = bxRenderStatistics::instance().currentFrame();
    ++(isNew ? frame._numTexturesLoaded : frame._numTexturesReused);
    if (!_keepsImage) {
        _image = {};
    }
    _isOutdated = false;
    return true;
}

bool bxBaseTexture::makeResident()
{
    bxTextureCache::instance()->touch(*this);
    return !needsUpload() || upload();
}

bool bxBaseTexture::bind()
{
    if (!hasGLTexture()) {
        return false;
    }
    const bxTimer timer;
    bxTextureCache::instance()->touch(*this);
    glBindTexture(getTarget(), _texture.getHandle());
    if (_areParametersOutdated) {
        applyParameters();
    }
    bxFrameRecord& frame = bxRenderStatistics::instance().currentFrame();
    frame._textureBindTime += timer.getValue();
    ++frame._numTexturesUsed;
    // Counted at each bind, so a texture bound twice in a frame adds its bytes twice.
    frame._numTextureBytes += getNumBytes();
    return true;
}

void bxBaseTexture::releaseGLTexture()
{
    // Goes through the cache, which keeps its own list entry for each texture.
    bxTextureCache::instance()->removeGLTextureID(*this);
}
