/*
 * Draws in two steps: the caller's function first writes one number per pixel, its place, into a
 * float texture, and a rectangle then blends colors into the real frame buffer by means of those
 * places and a color table. The depths are copied into a texture of the same format beforehand and
 * copied back afterwards, so both steps fit in with what else is in the scene. When draw returns
 * false, it has drawn nothing. The textures are kept until the size, depth format or context
 * changes.
 */
#include "bxGreatestPlaces.h"

#include "bxDrawing.h"
#include "bxGLStateGuard.h"
#include "bxShaderCodeStreams.h"
#include "bxTextureCache.h"

namespace {

/// Of GL_MESA_framebuffer_flip_y, which GLEW doesn't know.
constexpr GLenum flipYParameter = 0x8BBB;

/// Mesa draws windows upside down, and rounds accordingly. Only with a viewport that fills the window is all the same.
bool isFlipped(GLint frameBuffer)
{
    // The function pointer is null where the driver lacks the call, so it is tested before
    // anything relies on it.
    return frameBuffer == 0 && glFramebufferParameteri && glewGetExtension("GL_MESA_framebuffer_flip_y");
}

bxIntBox getViewport()
{
    GLint viewport[4];
    glGetIntegerv(GL_VIEWPORT, viewport);
    return {viewport[0], viewport[1], 0, viewport[0] + viewport[2], viewport[1] + viewport[3], 1};
}

/// The pixels of the viewport that a box may cover, with one more on each side.
bxIntBox findPixels(const bxFloatBox& box, const bxIntBox& viewport)
{
    if (box.isEmpty()) {
        return {};
    }
    // A viewport may begin left of or below the window, where the textures have no pixels, so
    // negative coordinates are cut off.
    const bxIntBox frame = viewport.intersection({0, 0, 0, viewport.max.x, viewport.max.y, 1});
    const SMLMatrix4f toClipSpace = bxGetGLClipSpaceMatrix();
    // Each starts at the opposite end of clip space, so that the corners can only pull them apart.
    bxFloat3 low(1, 1, 0), high(-1, -1, 0);
    for (int index = 0; index < 8; ++index) {
        const bxFloat3 corner = box.getCorner(index);
        const auto row = [&](int i) {
            return toClipSpace(i, 0) * corner.x + toClipSpace(i, 1) * corner.y + toClipSpace(i, 2) * corner.z +
                   toClipSpace(i, 3);
        };
        if (row(3) <= 0) {
            return frame; // it reaches behind the eye
        }
        const bxFloat3 place(row(0) / row(3), row(1) / row(3), 0);
        low = bxFloat3::minimum(low, place);
        high = bxFloat3::maximum(high, place);
    }
    const auto toPixel = [&](const bxFloat3& place, int axis) {
        const float share = (std::clamp(place[axis], -1.f, 1.f) + 1) / 2;
        // In a viewport that starts at 100 and is 400 wide, the place 0.5 has the share 0.75 and
        // gives pixel 400.
        return viewport.min[axis] + int(share * viewport.getExtent()[axis]);
    };
    // The upper bound is exclusive, hence 2 there for a margin of one: if both ends fall on pixel
    // 400, the box runs from 399 to 402 and covers 399, 400 and 401.
    const bxIntBox covered(toPixel(low, 0) - 1, toPixel(low, 1) - 1, 0, toPixel(high, 0) + 2, toPixel(high, 1) + 2, 1);
    return covered.intersection(frame);
}

/// While it lives, the textures take what is drawn, in all channels.
class TextureTarget
{
public:
    // The bindings for drawing and for reading are remembered separately, as they may differ and
    // copyDepths changes both.
    TextureTarget(const kx::GLTexture& colors, const kx::GLTexture& depths, const bxIntBox& area)
        : _area(area), _replaced(bxGetGLInteger(GL_DRAW_FRAMEBUFFER_BINDING)),
          _replacedForReading(bxGetGLInteger(GL_READ_FRAMEBUFFER_BINDING))
    {
        // The mask applies to clearing as well as drawing. If red were masked out, no place would
        // reach the texture.
        glGetBooleanv(GL_COLOR_WRITEMASK, _colorMask);
        glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
        // Contexts don't share frame buffers, so it lasts for one frame.
        glGenFramebuffers(1, &_frameBuffer);
        glBindFramebuffer(GL_DRAW_FRAMEBUFFER, _frameBuffer);
        glFramebufferTexture2D(GL_DRAW_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, colors.getHandle(), 0);
        glFramebufferTexture2D(GL_DRAW_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, depths.getHandle(), 0);
        // Takes on the window's orientation, so that a pixel's depth is rounded alike in both.
        if (isFlipped(_replaced)) {
            glFramebufferParameteri(GL_DRAW_FRAMEBUFFER, flipYParameter, GL_TRUE);
        }
    }

    ~TextureTarget()
    {
        // Runs on the early return for an incomplete target too, so the caller's frame buffer is
        // back in every case. It is bound again before the deletion, because deleting a bound
        // frame buffer would leave the window's bound instead.
        glBindFramebuffer(GL_DRAW_FRAMEBUFFER, _replaced);
        glBindFramebuffer(GL_READ_FRAMEBUFFER, _replacedForReading);
        glDeleteFramebuffers(1, &_frameBuffer);
        glColorMask(_colorMask[0], _colorMask[1], _colorMask[2], _colorMask[3]);
    }

    TextureTarget(const TextureTarget&) = delete;

    bool isComplete() const { return glCheckFramebufferStatus(GL_DRAW_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE; }
    void fetchDepths() const { copyDepths(_replaced, _frameBuffer); }
    void returnDepths() const { copyDepths(_frameBuffer, _replaced); }

    void clearColors() const
    {
        // Only the first value is -1 and the rest are 0, which is enough since the texture stores
        // red alone. It marks the pixels where nothing gets drawn.
        const GLfloat nothing[4] = {-1};
        const bxInt3 size = _area.getExtent();
        glPushAttrib(GL_SCISSOR_BIT);
        glEnable(GL_SCISSOR_TEST);
        // Clearing ignores the viewport but heeds the scissor box, which keeps it to the area in
        // use.
        glScissor(_area.min.x, _area.min.y, size.x, size.y);
        glClearBufferfv(GL_COLOR, 0, nothing);
        glPopAttrib();
    }

private:
    void copyDepths(GLuint source, GLuint target) const
    {
        // Within a scissor box Mesa would round them.
        glPushAttrib(GL_SCISSOR_BIT);
        glDisable(GL_SCISSOR_TEST);
        // The target stays bound for drawing. After fetchDepths that is the textures' frame
        // buffer, ready for clearColors and the places, and after returnDepths the one it
        // replaced.
        glBindFramebuffer(GL_READ_FRAMEBUFFER, source);
        glBindFramebuffer(GL_DRAW_FRAMEBUFFER, target);
        const auto& [min, max] = _area;
        // OpenGL copies depths only between equal formats and without filtering, which is why
        // findDepthFormat has to find an exact match.
        glBlitFramebuffer(min.x, min.y, max.x, max.y, min.x, min.y, max.x, max.y, GL_DEPTH_BUFFER_BIT, GL_NEAREST);
        glPopAttrib();
    }

    const bxIntBox _area;
    const GLint _replaced;
    const GLint _replacedForReading;
    GLuint _frameBuffer = 0;
    GLboolean _colorMask[4];
};

class ColorShader : public bxShaderGLSL
{
public:
    ColorShader()
    {
        bxShaderCodeStreams code;
        code.appendFile("bxShaderGreatestPlaces.glsl", {});
        rebuild(code["vertexShader"], code["fragmentShader"]);
    }

    // The places are expected on the unit after this one.
    int tableUnit = 0;
    /// From a pixel to its place in the texture.
    std::array<GLfloat, 4> scaleAndOffset = {};

private:
    void setUniforms() override
    {
        glUniform1i(getUniform("lutTexture"), tableUnit);
        glUniform1i(getUniform("brixPlaces"), tableUnit + 1);
        glUniform4fv(getUniform("brixScaleAndOffset"), 1, scaleAndOffset.data());
    }
};

void allocateTexture(
    const kx::GLTexture& texture, const std::array<GLint, 2>& size, GLint stored, GLenum format, GLenum type)
{
    glBindTexture(GL_TEXTURE_2D, texture.getHandle());
    glTexImage2D(GL_TEXTURE_2D, 0, stored, size[0], size[1], 0, format, type, nullptr);
    // The default filter needs mipmaps, and without them the texture would count as incomplete.
    // Blending neighboring places would also give places that neither pixel has.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    glBindTexture(GL_TEXTURE_2D, 0);
}

} // namespace

// The bit counts are compared with those of the current frame buffer, and the other three are
// passed to glTexImage2D.
struct bxGreatestPlaces::DepthFormat
{
    GLint depthBits;
    GLint stencilBits;
    GLint stored;
    GLenum format;
    GLenum type;
};

const bxGreatestPlaces::DepthFormat* bxGreatestPlaces::findDepthFormat()
{
    // Static, so that the pointers returned stay valid and prepareTextures can tell formats apart
    // by address.
    static const DepthFormat formats[] = {
        {16, 0, GL_DEPTH_COMPONENT16, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT},
        {24, 0, GL_DEPTH_COMPONENT24, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT},
        {24, 8, GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8},
        {32, 0, GL_DEPTH_COMPONENT32, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT}};
    const GLint depthBits = bxGetGLInteger(GL_DEPTH_BITS), stencilBits = bxGetGLInteger(GL_STENCIL_BITS);
    const auto found = std::find_if(std::begin(formats), std::end(formats), [=](const DepthFormat& format) {
        return format.depthBits == depthBits && format.stencilBits == stencilBits;
    });
    // A texture with one depth per pixel can't hold the several of a multisampled buffer. With a
    // stencil test the places would need stencil values as well, and only depths are copied.
    if (!GLEW_VERSION_3_0 || found == std::end(formats) || bxGetGLInteger(GL_SAMPLE_BUFFERS) ||
        glIsEnabled(GL_STENCIL_TEST)) {
        return nullptr;
    }
    // OpenGL has different names for the depth buffer of a window and that of a frame buffer
    // object, and reports an error for the wrong one.
    const bool isWindow = bxGetGLInteger(GL_DRAW_FRAMEBUFFER_BINDING) == 0;
    GLint type = 0;
    glGetFramebufferAttachmentParameteriv(
        GL_DRAW_FRAMEBUFFER, isWindow ? GL_DEPTH : GL_DEPTH_ATTACHMENT, GL_FRAMEBUFFER_ATTACHMENT_COMPONENT_TYPE,
        &type);
    // A floating-point depth buffer can have 32 bits too, so the bit counts alone don't settle the
    // format.
    return type == GL_UNSIGNED_NORMALIZED ? found : nullptr;
}

void bxGreatestPlaces::prepareTextures(const bxIntBox& viewport, const DepthFormat& depthFormat)
{
    // Reaches from the window's origin to the far edge of the viewport, so that a pixel has the
    // same coordinates in both. A viewport that starts at 100 and is 400 wide needs 500 texels.
    const std::array<GLint, 2> size = {viewport.max.x, viewport.max.y};
    const unsigned contextID = bxTextureCache::instance()->getContextID();
    if (size == _size && &depthFormat == _depthFormat && contextID == _contextID) {
        return;
    }
    _size = size;
    _depthFormat = &depthFormat;
    _contextID = contextID;
    _places.create();
    _depths.create();
    glActiveTexture(GL_TEXTURE0);
    allocateTexture(_places, size, GL_R32F, GL_RED, GL_FLOAT);
    allocateTexture(_depths, size, depthFormat.stored, depthFormat.format, depthFormat.type);
}

bool bxGreatestPlaces::draw(
    bxRenderState& state, int tableUnit, const bxFloatBox& box, const std::function<void()>& drawPlaces)
{
    const DepthFormat* const depthFormat = findDepthFormat();
    const bxIntBox viewport = getViewport(), area = findPixels(box, viewport);
    if (!depthFormat || area.isEmpty()) {
        return false;
    }
    prepareTextures(viewport, *depthFormat);
    {
        // Lives only in this block: its destructor must bring back the frame buffer and the color
        // mask before blendColors draws.
        const TextureTarget target(_places, _depths, area);
        if (!target.isComplete()) {
            return false;
        }
        // Has to precede the drawing, so that the depth test can hide places behind what is
        // already in the scene.
        target.fetchDepths();
        target.clearColors();
        drawPlaces();
        target.returnDepths();
    }
    blendColors(state, tableUnit, viewport, area);
    return true;
}

void bxGreatestPlaces::blendColors(bxRenderState& state, int tableUnit, const bxIntBox& viewport, const bxIntBox& area)
{
    _colorShader = _colorShader ? _colorShader : new ColorShader;
    ColorShader& shader = static_cast<ColorShader&>(*_colorShader);
    const bool isUpsideDown = isFlipped(bxGetGLInteger(GL_DRAW_FRAMEBUFFER_BINDING));
    shader.tableUnit = tableUnit;
    // With 400 rows, y = 100 becomes 0.25, or 1 - 0.25 = 0.75 when the window is upside down.
    shader.scaleAndOffset = {1.f / _size[0], (isUpsideDown ? -1.f : 1.f) / _size[1], 0, float(isUpsideDown)};
    glActiveTexture(GL_TEXTURE0 + tableUnit + 1);
    glBindTexture(GL_TEXTURE_2D, _places.getHandle());
    if (state.bindShader(&shader)) {
        // Covers the depth test and the clip planes, which are both switched off for the rectangle
        // only.
        glPushAttrib(GL_ENABLE_BIT | GL_TRANSFORM_BIT);
        bxGLStateGuard::disableClipPlanes();
        // What is hidden was not found.
        glDisable(GL_DEPTH_TEST);
        const auto toClipSpace = [&](const bxInt3& pixel) {
            // The reverse of toPixel in findPixels: in a viewport that starts at 100 and is 400
            // wide, pixel 200 becomes 100 * 2 / 400 - 1 = -0.5.
            return bxFloat3(pixel - viewport.min) * 2 / bxFloat3(viewport.getExtent()) - bxFloat3(1, 1, 1);
        };
        const bxFloat3 low = toClipSpace(area.min), high = toClipSpace(area.max);
        // Only the area is drawn, because outside it the texture was not cleared and may hold
        // places from earlier frames.
        glRectf(low.x, low.y, high.x, high.y);
        glPopAttrib();
    }
    state.bindShader(nullptr);
}
