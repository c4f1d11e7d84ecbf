#pragma once

#include "kxOpenGL.h"

/// Depths to compare with: a shadow look-up gives 1 where the sample lies behind them.
class bxDepthTexture
{
public:
    /// Whether bindCopyOfViewport can read the depth buffer that is drawn into.
    static bool canCopyViewport();

    /// One depth everywhere, from 0 to 1.
    void bindConstant(int unit, float depth);
    void bindCopyOfViewport(int unit);

private:
    void bind(int unit);

    kx::GLTexture _texture;
    /// Of the constant texture that it holds.
    std::optional<float> _depth;
    unsigned _contextID = 0;
};
