#pragma once

#include "kxOpenGL.h"
#include "SoRenderKitExport.h"
#include "SoSFKXImage.h"
#include "SoUniformParameter.h"

#include <Inventor/fields/SoSFBool.h>
#include <vector>

/// The first time point of an image as a texture for shaders, its range scaled to 0..1.
///
/// One slice gives a 2-D sampler, more a 3-D one. Up to four channels become grey, grey and alpha, RGB or RGBA.
class SORENDERKIT_EXPORT SoUniformImage : public SoUniformParameter
{
    using inherited = SoUniformParameter;
    SO_NODE_HEADER(SoUniformImage);

public:
    static void initClass();
    SoUniformImage();

    SoSFKXImage image;
    SoSFBool filter;

    void GLRender(SoGLRenderAction* action) override;
    void passValue(SoUniformParameterBase& receiver) const override;

protected:
    ~SoUniformImage() override;

private:
    void readImage();
    void updateTexture(unsigned cacheContext);

    uint32_t _serial = 0;
    YTImageSize _size;
    /// Kept for other contexts; the channels of a voxel side by side.
    std::vector<uint16_t> _texels;
    kx::GLTexture _texture;
    unsigned _cacheContext = 0;
};
