#pragma once

#include "bxImage.h"
#include "bxTexture.h"
#include "kxOpenGL.h"

#include <list>

/// One OpenGL texture made from one image, on whichever unit is active.
///
/// The image is dropped once it is uploaded, unless it is to be kept. bxTextureCache may take the OpenGL texture away
/// at any later upload; then its owner sets the image again.
class BRIXLIB_EXPORT bxBaseTexture : public bxTexture
{
public:
    /// The cache evicts the first four only.
    enum Kind {
        INTENSITY_IMAGE = 0x01,
        TAG_IMAGE = 0x02,
        SECONDARY_IMAGE = 0x04,
        GRADIENT_IMAGE = 0x08,
        LUT_IMAGE = 0x10,
        TAGGED_OBJECT_MASK_IMAGE = 0x20,
        MASK_IMAGE = 0x40,
        CUBIC_KERNEL_IMAGE = 0x80,
        WHOLE_VOLUME_IMAGE = 0x100
    };

    static bxBaseTexture* alloc() { return new bxBaseTexture; }
    /// The size that a texture of such an image has: powers of two where the card needs them.
    static bxInt3 getSizeFor(const bxInt3& imageSize);
    /// Whether the current context takes a 3-D texture for such an image.
    static bool canHoldVolume(const bxInt3& imageSize, int numBytesPerVoxel);
    /// Two-byte values are shifted left so that this many bits fill the texture's range.
    static int getValueBits(int maxValue);

    void setImage(const bxImagePointer& image, Kind kind);
    const bxImagePointer& getImage() const { return _image; }
    bool hasImage() const { return bool(_image); }
    void setKeepImage(bool keep) { _keepsImage = keep; }
    /// Linear or nearest. This and the next act at the next bind.
    void setFilterTexture(bool linear);
    /// Outside the image lies 0, not its edge.
    void setClampToBorder(bool on);
    /// 0 lets the image choose.
    void setInternalFormat(GLenum format);
    GLenum getInternalFormat() const { return _internalFormat; }

    bool upload() override;
    bool bind() override;
    bool needsUpload() const override { return !hasGLTexture() || _isOutdated; }
    bool makeResident() override;
    bool hasGLTexture() const { return _texture.getHandle() != 0; }
    void releaseGLTexture();
    void contextChanged() override { releaseGLTexture(); }

    /// What is sampled as a volume is 3-D however thin it is; tables have the dimensions that they need.
    virtual GLenum getTarget() const;
    Kind getKind() const { return _kind; }
    const bxInt3& getSize() const { return _size; }
    uint64_t getNumBytes() const override;

protected:
    bxBaseTexture() = default;
    ~bxBaseTexture() override { releaseGLTexture(); }

private:
    friend class bxTextureCache;

    bxImagePointer getTexels() const;
    GLenum chooseInternalFormat() const;
    void transfer(const bxImage& texels, bool isNew) const;
    void applyParameters();

    bxImagePointer _image;
    kx::GLTexture _texture;
    Kind _kind = LUT_IMAGE;
    bxInt3 _size;
    int _numChannels = 0;
    int _numBytesPerChannel = 0;
    GLenum _internalFormat = 0;
    bool _isLinear = true;
    bool _clampsToBorder = false;
    bool _keepsImage = false;
    bool _isOutdated = false;
    bool _areParametersOutdated = false;

    // The cache's, while there is an OpenGL texture
    std::list<bxBaseTexture*>::iterator _cacheEntry;
    uint64_t _lastUse = 0;
};

using bxTexturePointer = bxPointer<bxBaseTexture>;
