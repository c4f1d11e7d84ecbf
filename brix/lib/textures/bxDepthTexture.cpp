/*
 * Provides a depth texture for comparisons in a shader, filled either with one constant depth or
 * with a copy of the current viewport's depth. Both ways first bind the texture and set its
 * parameters, then fill it.
 */
#include "bxDepthTexture.h"

#include "bxTextureCache.h"

bool bxDepthTexture::canCopyViewport()
{
    if (!GLEW_ARB_framebuffer_object) {
        return true;
    }
    GLint drawn = 0, read = 0, samples = 0;
    glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &drawn);
    glGetIntegerv(GL_READ_FRAMEBUFFER_BINDING, &read);
    glGetIntegerv(GL_SAMPLE_BUFFERS, &samples);
    // The copy reads from the read framebuffer, so that must be the one drawn to. OpenGL can't
    // copy from a multisampled framebuffer object this way, but can from the window's framebuffer,
    // which is 0.
    return drawn == read && (drawn == 0 || samples == 0);
}

void bxDepthTexture::bind(int unit)
{
    if (const unsigned contextID = bxTextureCache::instance()->getContextID(); contextID != _contextID) {
        _contextID = contextID;
        // Forgetting the depth makes bindConstant() load it again in the new context.
        _depth.reset();
    }
    _texture.create();
    glActiveTexture(GL_TEXTURE0 + unit);
    glBindTexture(GL_TEXTURE_2D, _texture.getHandle());
    static const std::pair<GLenum, GLint> parameters[] = {
        {GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE},
        {GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE},
        {GL_TEXTURE_MIN_FILTER, GL_NEAREST},
        {GL_TEXTURE_MAG_FILTER, GL_NEAREST},
        {GL_TEXTURE_COMPARE_MODE, GL_COMPARE_R_TO_TEXTURE},
        {GL_TEXTURE_COMPARE_FUNC, GL_GREATER}};
    for (const auto& [name, value] : parameters) {
        glTexParameteri(GL_TEXTURE_2D, name, value);
    }
}

void bxDepthTexture::bindConstant(int unit, float depth)
{
    bind(unit);
    if (_depth != depth) {
        _depth = depth;
        const float depths[4] = {depth, depth, depth, depth};
        glTexImage2D(GL_TEXTURE_2D, 0, GL_DEPTH_COMPONENT, 2, 2, 0, GL_DEPTH_COMPONENT, GL_FLOAT, depths);
    }
}

void bxDepthTexture::bindCopyOfViewport(int unit)
{
    bind(unit);
    // The copy replaces any constant, so the next bindConstant() must not take it for loaded.
    _depth.reset();
    GLint viewport[4];
    glGetIntegerv(GL_VIEWPORT, viewport);
    glCopyTexImage2D(GL_TEXTURE_2D, 0, GL_DEPTH_COMPONENT24, viewport[0], viewport[1], viewport[2], viewport[3], 0);
}
