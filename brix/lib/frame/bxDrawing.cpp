/*
 * Draws boxes and textured rectangles in immediate mode. The box functions feed lists of corner
 * numbers to one helper and use whatever state is set. bxDrawBoxOutline and bxDrawImageOverlay put
 * a bxGLStateGuard around their work, whereas bxDrawScreenQuad changes state and matrices and
 * leaves it to its caller to restore them.
 */
#include "bxDrawing.h"

#include "bxBaseTexture.h"
#include "bxGLStateGuard.h"
#include "bxRenderState.h"

namespace {

template <size_t count> void drawBoxCorners(GLenum primitive, const bxFloatBox& box, const int (&corners)[count])
{
    glBegin(primitive);
    for (const int index : corners) {
        const bxFloat3 corner = box.getCorner(index);
        glVertex3f(corner.x, corner.y, corner.z);
    }
    glEnd();
}

} // namespace

SMLMatrix4f bxGetGLClipSpaceMatrix()
{
    SMLMatrix4f modelView, projection;
    glGetFloatv(GL_TRANSPOSE_MODELVIEW_MATRIX, modelView.m);
    glGetFloatv(GL_TRANSPOSE_PROJECTION_MATRIX, projection.m);
    // The projection is both the left factor and the target, so Multiply has to cope with that.
    projection.Multiply(projection, modelView);
    return projection;
}

void bxDrawWireBox(const bxFloatBox& box)
{
    // The two ends of an edge differ in one bit of their number. Each of the three bits gives four
    // edges, which makes 24 entries.
    drawBoxCorners(GL_LINES, box, {0, 1, 2, 3, 4, 5, 6, 7, 0, 2, 1, 3, 4, 6, 5, 7, 0, 4, 1, 5, 2, 6, 3, 7});
}

void bxDrawSolidBox(const bxFloatBox& box)
{
    // The four corners of a face share one bit, such as bit 2 being clear in 0, 2, 3, 1. Their
    // order sets the winding, so they can't be sorted.
    drawBoxCorners(GL_QUADS, box, {0, 2, 3, 1, 4, 5, 7, 6, 2, 6, 7, 3, 0, 1, 5, 4, 0, 4, 6, 2, 1, 3, 7, 5});
}

void bxDrawBoxOutline(const bxFloatBox& box, const float color[4])
{
    const bxGLStateGuard guard;
    bxRenderState state;
    state.blendFunction = bxRenderState::BlendFunction::Plain;
    state.applyToGL();
    glEnable(GL_LINE_SMOOTH);
    glHint(GL_LINE_SMOOTH_HINT, GL_NICEST);
    glLineWidth(3);
    // The wide dark line comes first; the thin coloured one then covers its middle and leaves a
    // rim on both sides.
    glColor4f(0, 0, 0, 0.5f);
    bxDrawWireBox(box);
    glLineWidth(1);
    glColor4fv(color);
    bxDrawWireBox(box);
}

void bxDrawScreenQuad(GLenum target, const bxFloatBox& place, const bxFloatBox& texture)
{
    bxRenderState state;
    state.texturing = true;
    state.units[0].target = target;
    state.blendFunction = bxRenderState::BlendFunction::Plain;
    state.applyToGL();
    // Must follow applyToGL, which sets a blend function itself. Alpha adds up as coverage: 0.5
    // over 0.5 gives 0.75, where the colour's factors would give 0.5.
    glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    bxGLStateGuard::disableClipPlanes();
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    glOrtho(0, 1, 0, 1, -100, 100);
    glMatrixMode(GL_MODELVIEW);
    glLoadIdentity();
    glBegin(GL_TRIANGLE_STRIP);
    for (int corner = 0; corner < 4; ++corner) {
        glTexCoord2f(texture.getCorner(corner).x, texture.getCorner(corner).y);
        glVertex2f(place.getCorner(corner).x, place.getCorner(corner).y);
    }
    glEnd();
}

void bxDrawImageOverlay(const bxImagePointer& image, float x, float y, float width, float height)
{
    const bxGLStateGuard guard;
    const bxTexturePointer texture = bxBaseTexture::alloc();
    texture->setFilterTexture(false);
    texture->setImage(image, bxBaseTexture::LUT_IMAGE);
    if (texture->upload()) {
        // The texture may be larger than the image: of 512 texels, 300 are used, up to 0.586.
        const bxFloatBox used({}, bxFloat3(image->getSize()) / bxFloat3(texture->getSize()));
        bxDrawScreenQuad(texture->getTarget(), {x, y, 0, x + width, y + height, 0}, used);
    }
}
