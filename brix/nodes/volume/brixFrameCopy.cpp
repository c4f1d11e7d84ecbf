#include "brixFrameCopy.h"

bool brixFrameCopy::isPossible()
{
    GLint numSampleBuffers = 0;
    glGetIntegerv(GL_SAMPLE_BUFFERS, &numSampleBuffers);
    return numSampleBuffers == 0;
}

brixFrameCopy::brixFrameCopy()
{
    glGetIntegerv(GL_VIEWPORT, _viewport);
    const auto& [x, y, width, height] = _viewport;
    _colors.resize(size_t(width) * size_t(height));
    _depths.resize(_colors.size());
    glPushClientAttrib(GL_CLIENT_PIXEL_STORE_BIT);
    glPixelStorei(GL_PACK_ALIGNMENT, 4);
    glReadPixels(x, y, width, height, GL_RGBA, GL_UNSIGNED_BYTE, _colors.data());
    glReadPixels(x, y, width, height, GL_DEPTH_COMPONENT, GL_FLOAT, _depths.data());
    glPopClientAttrib();
}

void brixFrameCopy::restore() const
{
    const auto& [x, y, width, height] = _viewport;
    glPushClientAttrib(GL_CLIENT_PIXEL_STORE_BIT);
    glPushAttrib(GL_ALL_ATTRIB_BITS);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
    for (const GLenum name :
         {GL_ALPHA_TEST, GL_BLEND, GL_DEPTH_TEST, GL_FOG, GL_LIGHTING, GL_SCISSOR_TEST, GL_STENCIL_TEST, GL_TEXTURE_1D,
          GL_TEXTURE_2D, GL_TEXTURE_3D}) {
        glDisable(name);
    }
    glWindowPos2i(x, y);
    glDrawPixels(width, height, GL_RGBA, GL_UNSIGNED_BYTE, _colors.data());
    // Depths are written only while they are tested.
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_ALWAYS);
    glDepthMask(GL_TRUE);
    glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
    glDrawPixels(width, height, GL_DEPTH_COMPONENT, GL_FLOAT, _depths.data());
    glPopAttrib();
    glPopClientAttrib();
}
