#pragma once

#include <array>
#include <climits>
#include <GL/glew.h>
#include <vector>

/// Keeps OpenGL's state for as long as it lives, with what glPushAttrib leaves out: matrices, client state and the
/// program. In between there is no texture, program, array or unpacking rule but those that its owner sets.
class bxGLStateGuard
{
public:
    bxGLStateGuard();
    ~bxGLStateGuard();
    bxGLStateGuard(const bxGLStateGuard&) = delete;

    /// The units that have a texture matrix and coordinate generation; higher ones can only be bound.
    static int getNumCoordinateSets();
    /// The first ones.
    static void disableClipPlanes(int count = INT_MAX);

private:
    using Matrix = std::array<GLfloat, 16>;

    /// Not on OpenGL's stacks, which may be as shallow as two.
    Matrix _modelView;
    Matrix _projection;
    std::vector<Matrix> _textureMatrices;
    std::array<GLfloat, 4> _color;
    GLint _activeUnit = GL_TEXTURE0;
    GLint _program = 0;
    GLint _fragmentProgram = 0;
};

inline GLint bxGetGLInteger(GLenum name)
{
    GLint value = 0;
    glGetIntegerv(name, &value);
    return value;
}
