#include "SoUniformImage.h"

#include "SoGLGuards.h"

#include <algorithm>
#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/elements/SoCacheElement.h>
#include <utility>

SO_NODE_SOURCE(SoUniformImage)

void SoUniformImage::initClass()
{
    SO_NODE_INIT_CLASS(SoUniformImage, SoUniformParameter, "SoUniformParameter");
}

SoUniformImage::SoUniformImage()
{
    SO_NODE_CONSTRUCTOR(SoUniformImage);
    SO_NODE_ADD_FIELD(image, ());
    SO_NODE_ADD_FIELD(filter, (TRUE));
}

SoUniformImage::~SoUniformImage() = default;

void SoUniformImage::GLRender(SoGLRenderAction* action)
{
    SoCacheElement::invalidate(action->getState());
    inherited::GLRender(action);
    const uint32_t serial = image.isValid() ? image.getSerialNumber() : 0;
    if (std::exchange(_serial, serial) != serial) {
        readImage();
    }
    if (!_texels.empty() && kx::OpenGL::isReady()) {
        updateTexture(action->getCacheContext());
    }
}

void SoUniformImage::readImage()
{
    _texels = {};
    _texture.destroy();
    if (!image.isValid()) {
        return;
    }
    YTImageSize size;
    image.getSize(size);
    size.c = std::min<int64_t>(size.c, 4);
    size.t = size.u = 1;
    const size_t count = size_t(size.x * size.y * size.z), channels = size_t(size.c);
    std::vector<uint16_t> planes(count * channels);
    const int uint16Type = 3;
    const double lowest = image.getMinValue(), highest = image.getMaxValue();
    const SoGLContextGuard context;
    if (!image.getScaledTile6D(
            planes.data(), uint16Type, {}, size, lowest, highest > lowest ? highest : lowest + 1, 0, 65535)) {
        return;
    }
    _size = size;
    _texels.resize(planes.size());
    for (size_t c = 0; c < channels; ++c) {
        for (size_t i = 0; i < count; ++i) {
            _texels[i * channels + c] = planes[c * count + i];
        }
    }
}

void SoUniformImage::updateTexture(unsigned cacheContext)
{
    static const GLenum formats[][2] = {
        {GL_LUMINANCE16, GL_LUMINANCE},
        {GL_LUMINANCE16_ALPHA16, GL_LUMINANCE_ALPHA},
        {GL_RGB16, GL_RGB},
        {GL_RGBA16, GL_RGBA}};
    const SoGLFrameGuard frame(cacheContext);
    const bool isNew = std::exchange(_cacheContext, cacheContext) != cacheContext || !_texture.getHandle();
    const GLenum target = _size.z == 1 ? GL_TEXTURE_2D : GL_TEXTURE_3D;
    _texture.create();
    glPushAttrib(GL_TEXTURE_BIT);
    glBindTexture(target, _texture.getHandle());
    for (const GLenum which : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER}) {
        glTexParameteri(target, which, filter.getValue() ? GL_LINEAR : GL_NEAREST);
    }
    if (isNew) {
        for (const GLenum which : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T, GL_TEXTURE_WRAP_R}) {
            glTexParameteri(target, which, GL_CLAMP_TO_EDGE);
        }
        const auto [stored, given] = formats[_size.c - 1];
        glPushClientAttrib(GL_CLIENT_PIXEL_STORE_BIT);
        glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
        if (target == GL_TEXTURE_2D) {
            glTexImage2D(target, 0, stored, _size.x, _size.y, 0, given, GL_UNSIGNED_SHORT, _texels.data());
        } else {
            glTexImage3D(target, 0, stored, _size.x, _size.y, _size.z, 0, given, GL_UNSIGNED_SHORT, _texels.data());
        }
        glPopClientAttrib();
    }
    glPopAttrib();
}

void SoUniformImage::passValue(SoUniformParameterBase& receiver) const
{
    using Sampler = SoUniformParameterBase::Sampler;
    if (_texture.getHandle()) {
        receiver.setSampler(name.getValue(), _size.z == 1 ? Sampler::TwoD : Sampler::ThreeD, _texture.getHandle());
    }
}
