#pragma once

#include "bxGLResource.h"

#include <cstdint>

/// What a node is drawn with: one texture, or several on their units.
class BRIXLIB_EXPORT bxTexture : public bxGLResource
{
public:
    static int getNumInstances() { return _numInstances; }

    /// Brings the OpenGL texture up to date and leaves it bound. False without an image.
    virtual bool upload() = 0;
    /// False without an OpenGL texture.
    virtual bool bind() = 0;
    virtual bool needsUpload() const = 0;
    /// Uploads if need be, and tells the cache that the texture is wanted.
    virtual bool makeResident() = 0;
    /// An estimate of what it takes on the card.
    virtual uint64_t getNumBytes() const = 0;

protected:
    bxTexture() { ++_numInstances; }
    ~bxTexture() override { --_numInstances; }

private:
    static inline std::atomic<int> _numInstances{0};
};
