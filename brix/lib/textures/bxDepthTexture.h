#pragma once

#include "kxOpenGL.h"

/// Depths in a texture.
class bxDepthTexture
{
public:
    /// Whether bindCopyOfViewport can read the depth buffer that is drawn into.
    static bool canCopyViewport();

    /// One depth everywhere, from 0 to 1. A shadow look-up gives 1 where the sample lies behind it.
    void bindConstant(int unit, float depth);
    /// To be read as values, or by shadow look-ups as above.
    void bindCopyOfViewport(int unit, bool isForLookUps);

private:
    void bind(int unit, GLint compareMode);

    kx::GLTexture _texture;
    /// Of the constant texture that it holds.
    std::optional<float> _depth;
    unsigned _contextID = 0;
};
