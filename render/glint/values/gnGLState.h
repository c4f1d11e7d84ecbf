#pragma once

#include "gnPoint.h"

#include <GL/glew.h>

#include <cstdint>
#include <initializer_list>

/// Makes a packed word, red lowest, the current colour.
inline void gnUseColor(uint32_t word)
{
    glColor4ub(GLubyte(word), GLubyte(word >> 8), GLubyte(word >> 16), GLubyte(word >> 24));
}

/// The colour that leaves the picture as it is under the current blend equation.
inline uint32_t gnNeutralColor()
{
    GLint equation = GL_FUNC_ADD;
    glGetIntegerv(GL_BLEND_EQUATION, &equation);
    return equation == GL_MIN ? 0xffffffff : 0;
}

/// Whether OpenGL has run out of memory since the last call. Takes all its errors away.
inline bool gnIsMemoryExhausted()
{
    bool isExhausted = false;
    // A lost context reports errors for ever.
    constexpr int kindsOfErrors = 8;
    for (int i = 0; i < kindsOfErrors; ++i) {
        const GLenum error = glGetError();
        isExhausted |= error == GL_OUT_OF_MEMORY;
    }
    return isExhausted;
}

/// One primitive through points of the plane z = 0.
inline void gnDrawFlat(GLenum primitive, std::initializer_list<gnPoint2d> points)
{
    glBegin(primitive);
    for (const gnPoint2d& point : points) {
        glVertex2fv(point.data());
    }
    glEnd();
}

/// Filled as GL_QUADS, outlined as GL_LINE_LOOP.
inline void gnDrawRectangle(GLenum primitive, float left, float bottom, float right, float top)
{
    gnDrawFlat(primitive, {{left, bottom}, {right, bottom}, {right, top}, {left, top}});
}

// Guards that put OpenGL's state back at the end of a scope. The scene graph shares the context.

class gnAttribGuard
{
public:
    explicit gnAttribGuard(GLbitfield groups) { glPushAttrib(groups); }
    ~gnAttribGuard() { glPopAttrib(); }
    gnAttribGuard(const gnAttribGuard&) = delete;
    gnAttribGuard& operator=(const gnAttribGuard&) = delete;
};

/// Saves the matrix of one stack and makes that stack current; afterwards the former one is current again.
class gnMatrixGuard
{
public:
    explicit gnMatrixGuard(GLenum stack = GL_MODELVIEW) : _stack(stack)
    {
        glGetIntegerv(GL_MATRIX_MODE, &_formerStack);
        glMatrixMode(stack);
        glPushMatrix();
    }
    ~gnMatrixGuard()
    {
        glMatrixMode(_stack);
        glPopMatrix();
        glMatrixMode(_formerStack);
    }
    gnMatrixGuard(const gnMatrixGuard&) = delete;
    gnMatrixGuard& operator=(const gnMatrixGuard&) = delete;

private:
    GLenum _stack;
    GLint _formerStack = GL_MODELVIEW;
};

/// While it lives, OpenGL reads bitmaps and pixels as tightly packed rows.
class gnTightUnpacking
{
public:
    gnTightUnpacking()
    {
        glPushClientAttrib(GL_CLIENT_PIXEL_STORE_BIT);
        glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
        for (GLenum name :
             {GL_UNPACK_ROW_LENGTH, GL_UNPACK_SKIP_ROWS, GL_UNPACK_SKIP_PIXELS, GL_UNPACK_LSB_FIRST,
              GL_UNPACK_SWAP_BYTES}) {
            glPixelStorei(name, 0);
        }
    }
    ~gnTightUnpacking() { glPopClientAttrib(); }
    gnTightUnpacking(const gnTightUnpacking&) = delete;
    gnTightUnpacking& operator=(const gnTightUnpacking&) = delete;
};
