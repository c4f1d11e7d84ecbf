/*
 * Saves OpenGL's state when constructed, puts a plain state in its place, and brings the old one
 * back when destroyed. The attribute stacks carry most of it; matrices, programs, the colour and
 * the active unit are kept in members. Guards have to end in the reverse order of their start, in
 * the same context, because the stacks work that way.
 */
#include "bxGLStateGuard.h"

#include "bxSystemInfo.h"
#include "kxOpenGL.h"

#include <algorithm>

bxGLStateGuard::bxGLStateGuard() : _textureMatrices(getNumCoordinateSets())
{
    glPushAttrib(GL_ALL_ATTRIB_BITS);
    glPushClientAttrib(GL_CLIENT_ALL_ATTRIB_BITS);
    // Read before the loop below, which switches units.
    _activeUnit = bxGetGLInteger(GL_ACTIVE_TEXTURE);
    _program = bxGetGLInteger(GL_CURRENT_PROGRAM);
    if (GLEW_ARB_fragment_program) {
        glGetProgramivARB(GL_FRAGMENT_PROGRAM_ARB, GL_PROGRAM_BINDING_ARB, &_fragmentProgram);
    }
    glGetFloatv(GL_CURRENT_COLOR, _color.data());
    glGetFloatv(GL_MODELVIEW_MATRIX, _modelView.data());
    glGetFloatv(GL_PROJECTION_MATRIX, _projection.data());
    // Counts down so that unit 0 is the active one at the end, for the server and the client
    // alike.
    for (int unit = int(_textureMatrices.size()) - 1; unit >= 0; --unit) {
        glActiveTexture(GL_TEXTURE0 + unit);
        glGetFloatv(GL_TEXTURE_MATRIX, _textureMatrices[unit].data());
        glClientActiveTexture(GL_TEXTURE0 + unit);
        glDisableClientState(GL_TEXTURE_COORD_ARRAY);
    }

    kx::OpenGL::clearTextureUnitsAndShaders();
    for (const GLenum array :
         {GL_VERTEX_ARRAY, GL_NORMAL_ARRAY, GL_COLOR_ARRAY, GL_SECONDARY_COLOR_ARRAY, GL_INDEX_ARRAY,
          GL_EDGE_FLAG_ARRAY, GL_FOG_COORD_ARRAY}) {
        glDisableClientState(array);
    }
    glDisableVertexAttribArray(0);
    // While a buffer is bound, OpenGL takes pointers to arrays, indices or pixels as offsets into
    // it, so plain memory could not be passed.
    glBindBuffer(GL_ARRAY_BUFFER, 0);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, 0);
    if (GLEW_ARB_pixel_buffer_object) {
        glBindBuffer(GL_PIXEL_UNPACK_BUFFER, 0);
    }
    for (const GLenum rule :
         {GL_UNPACK_SWAP_BYTES, GL_UNPACK_ROW_LENGTH, GL_UNPACK_IMAGE_HEIGHT, GL_UNPACK_SKIP_PIXELS,
          GL_UNPACK_SKIP_ROWS, GL_UNPACK_SKIP_IMAGES}) {
        glPixelStorei(rule, 0);
    }
    // Rows follow each other without padding. With OpenGL's default of 4, a row of 5 bytes would
    // be read as 8.
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
}

bxGLStateGuard::~bxGLStateGuard()
{
    kx::OpenGL::clearTextureUnitsAndShaders();
    // The matrices are loaded before glPopAttrib, which then also undoes the changes of matrix
    // mode made here.
    glMatrixMode(GL_TEXTURE);
    for (size_t unit = 0; unit < _textureMatrices.size(); ++unit) {
        glActiveTexture(GL_TEXTURE0 + GLenum(unit));
        glLoadMatrixf(_textureMatrices[unit].data());
    }
    glMatrixMode(GL_PROJECTION);
    glLoadMatrixf(_projection.data());
    glMatrixMode(GL_MODELVIEW);
    glLoadMatrixf(_modelView.data());
    if (GLEW_ARB_fragment_program) {
        glBindProgramARB(GL_FRAGMENT_PROGRAM_ARB, _fragmentProgram);
    }
    // One that was deleted while in use is gone now.
    glUseProgram(_program && glIsProgram(_program) ? _program : 0);
    glPopClientAttrib();
    glPopAttrib();
    // Mesa's glPopAttrib misses a colour that was set after the last vertex.
    glColor4fv(_color.data());
    glActiveTexture(_activeUnit);
}

int bxGLStateGuard::getNumCoordinateSets()
{
    // Sets beyond the sixteenth are not saved; constructor and destructor both go by the size this
    // gives.
    return std::min(bxGetGLInteger(GL_MAX_TEXTURE_COORDS), 16);
}

void bxGLStateGuard::disableClipPlanes(int count)
{
    // Naming a plane that the hardware lacks would raise an OpenGL error, so the count is capped.
    for (int plane = 0; plane < std::min(count, bxSystemInfo::instance().getMaxClipPlanes()); ++plane) {
        glDisable(GL_CLIP_PLANE0 + plane);
    }
}
