#pragma once

#include "bxRenderState.h"
#include "bxShaderGLSL.h"
#include "TBox3D.h"

#include <functional>

/// A maximum projection in two steps. The volume is drawn without colours, which finds the greatest place in the table
/// behind each pixel; then only those are looked up. In a table that rises they are the greatest colours, bit for bit.
class bxGreatestPlaces
{
public:
    /// Whether the depths of what is drawn into can be copied there and back.
    static bool canUseFrameBuffer();

    /// Draws the volume's places, and leaves its depths in the frame. What is drawn must lie in the box. False when
    /// that is out of sight or the card can't, with nothing drawn.
    bool find(const bxFloatBox& box, const std::function<void()>& drawVolume);
    /// Blends their colours into the frame. The table is bound to that unit; the next one is overwritten.
    void blendColors(bxRenderState& state, int tableUnit);

private:
    void prepareTextures(const bxIntBox& viewport);

    /// The pixels that the volume may cover, in x and y. Only they are copied, cleared and coloured.
    bxIntBox _area;
    /// As large as the viewport with what lies to its left and below, so that all is rounded as in the frame.
    std::array<GLint, 2> _size = {};
    const void* _depthFormat = nullptr;
    unsigned _contextID = 0;
    kx::GLTexture _places;
    kx::GLTexture _depths;
    bxPointer<bxShader> _colorShader;
};
