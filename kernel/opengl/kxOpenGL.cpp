#include "kxOpenGL.h"

#include <algorithm>

namespace kx {

void GLResource::create()
{
    if (!_handle && OpenGL::isReady()) {
        _handle = createObject();
    }
}

void GLResource::destroy()
{
    if (_handle && OpenGL::isReady()) {
        deleteObject(_handle);
    }
    _handle = 0;
}

GLuint GLSLShader::createObject()
{
    return glCreateShader(_type);
}

void GLSLShader::deleteObject(GLuint handle)
{
    glDeleteShader(handle);
}

GLuint GLSLProgram::createObject()
{
    return glCreateProgram();
}

void GLSLProgram::deleteObject(GLuint handle)
{
    glDeleteProgram(handle);
}

GLuint GLFragmentProgramARB::createObject()
{
    GLuint handle = 0;
    if (GLEW_ARB_fragment_program) {
        glGenProgramsARB(1, &handle);
    }
    return handle;
}

void GLFragmentProgramARB::deleteObject(GLuint handle)
{
    glDeleteProgramsARB(1, &handle);
}

GLuint GLTexture::createObject()
{
    GLuint handle = 0;
    glGenTextures(1, &handle);
    return handle;
}

void GLTexture::deleteObject(GLuint handle)
{
    glDeleteTextures(1, &handle);
}

GLuint GLVertexBuffer::createObject()
{
    GLuint handle = 0;
    glGenBuffers(1, &handle);
    return handle;
}

void GLVertexBuffer::deleteObject(GLuint handle)
{
    glDeleteBuffers(1, &handle);
}

GLResourceManager& GLResourceManager::instance()
{
    static GLResourceManager* const manager = new GLResourceManager; // textures may outlive static objects
    return *manager;
}

void GLResourceManager::destroyTextures(int count, const GLuint* names)
{
    if (count <= 0 || !names) {
        return;
    }
    {
        std::lock_guard<std::mutex> lock(_mutex);
        _pending.insert(_pending.end(), names, names + count);
    }
    if (OpenGL::isReady()) {
        destroyPending();
    }
}

void GLResourceManager::destroyPending()
{
    std::lock_guard<std::mutex> lock(_mutex);
    if (!_pending.empty()) {
        glDeleteTextures(GLsizei(_pending.size()), _pending.data());
    }
    _pending.clear();
}

bool OpenGL::isReady()
{
    if (!GLContext::current().isValid()) {
        return false;
    }
    if (glCreateShader) {
        return true;
    }
    // GLEW answers an EGL context with "no GLX display", and knows the functions all the same.
    const GLenum result = glewInit();
    return (result == GLEW_OK || result == GLEW_ERROR_NO_GLX_DISPLAY) && glCreateShader;
}

void OpenGL::clearTextureUnitsAndShaders()
{
    if (!isReady()) {
        return;
    }
    GLResourceManager::instance().destroyPending();
    glUseProgram(0);
    if (GLEW_ARB_fragment_program) {
        glDisable(GL_FRAGMENT_PROGRAM_ARB);
    }
    if (GLEW_ARB_vertex_program) {
        glDisable(GL_VERTEX_PROGRAM_ARB);
    }

    static const GLenum fixedTargets[] = {
        GL_TEXTURE_1D, GL_TEXTURE_2D, GL_TEXTURE_3D, GL_TEXTURE_CUBE_MAP, GL_TEXTURE_RECTANGLE};
    GLint fixedUnits = 1, units = 1;
    glGetIntegerv(GL_MAX_TEXTURE_UNITS, &fixedUnits);
    glGetIntegerv(GL_MAX_COMBINED_TEXTURE_IMAGE_UNITS, &units);
    // Drivers offer up to 192 units; nobody here uses more than the first ones.
    units = std::min(std::max(units, fixedUnits), 32);
    for (GLint unit = units - 1; unit >= 0; --unit) {
        glActiveTexture(GL_TEXTURE0 + GLenum(unit));
        for (GLenum target : fixedTargets) {
            glBindTexture(target, 0);
            if (unit < fixedUnits) {
                glDisable(target);
            }
        }
    }
}

} // namespace kx
