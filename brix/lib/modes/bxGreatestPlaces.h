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
    /// The function draws the volume's places, within the box, and binds the table to that unit; the next unit is
    /// overwritten. False, with nothing drawn, when the box is out of sight or the frame buffer doesn't allow it.
    bool draw(bxRenderState& state, int tableUnit, const bxFloatBox& box, const std::function<void()>& drawPlaces);

private:
    struct DepthFormat;

    /// Null for a frame buffer whose depths can't be copied there and back as they are.
    static const DepthFormat* findDepthFormat();
    void prepareTextures(const bxIntBox& viewport, const DepthFormat& depthFormat);
    /// Of the pixels in the area.
    void blendColors(bxRenderState& state, int tableUnit, const bxIntBox& viewport, const bxIntBox& area);

    /// As large as the viewport with what lies to its left and below, so that all is rounded as in the frame.
    std::array<GLint, 2> _size = {};
    const DepthFormat* _depthFormat = nullptr;
    unsigned _contextID = 0;
    kx::GLTexture _places;
    kx::GLTexture _depths;
    bxPointer<bxShader> _colorShader;
};
