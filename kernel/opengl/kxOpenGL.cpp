#include "kxOpenGL.h"

#include <algorithm>

namespace kx {

namespace {

GLuint createObject(GLResource::Kind kind)
{
    GLuint name = 0;
    switch (kind) {
    case GLResource::Kind::VertexShader:
        return glCreateShader(GL_VERTEX_SHADER);
    case GLResource::Kind::FragmentShader:
        return glCreateShader(GL_FRAGMENT_SHADER);
    case GLResource::Kind::Program:
        return glCreateProgram();
    case GLResource::Kind::FragmentProgramARB:
        if (GLEW_ARB_fragment_program) {
            glGenProgramsARB(1, &name);
        }
        break;
    case GLResource::Kind::Texture:
        glGenTextures(1, &name);
        break;
    case GLResource::Kind::Buffer:
        glGenBuffers(1, &name);
        break;
    }
    return name;
}

void deleteObject(GLResource::Kind kind, GLuint name)
{
    switch (kind) {
    case GLResource::Kind::VertexShader:
    case GLResource::Kind::FragmentShader:
        return glDeleteShader(name);
    case GLResource::Kind::Program:
        return glDeleteProgram(name);
    case GLResource::Kind::FragmentProgramARB:
        return glDeleteProgramsARB(1, &name);
    case GLResource::Kind::Texture:
        return glDeleteTextures(1, &name);
    case GLResource::Kind::Buffer:
        return glDeleteBuffers(1, &name);
    }
}

} // namespace

void GLResource::create()
{
    const std::optional<unsigned> contextID = GLResourceManager::instance().getFrameContextID();
    if (contextID && contextID != _contextID) {
        destroy();
    }
    if (!_handle && OpenGL::isReady()) {
        _handle = createObject(_kind);
        _contextID = contextID;
    }
}

void GLResource::destroy()
{
    if (_handle) {
        GLResourceManager::instance().destroy({_kind, _handle}, _contextID);
    }
    _handle = 0;
}

GLResourceManager& GLResourceManager::instance()
{
    static GLResourceManager* const manager = new GLResourceManager; // textures may outlive static objects
    return *manager;
}

void GLResourceManager::beginFrame(unsigned contextID)
{
    std::lock_guard<std::mutex> lock(_mutex);
    _lastContextID = contextID;
    _frameThread = std::this_thread::get_id();
    const auto waiting = _waiting.find(contextID);
    if (waiting == _waiting.end() || !OpenGL::isReady()) {
        return;
    }
    for (const Object& object : waiting->second) {
        deleteObject(object.kind, object.name);
    }
    _waiting.erase(waiting);
}

void GLResourceManager::endFrame()
{
    std::lock_guard<std::mutex> lock(_mutex);
    _frameThread = std::thread::id();
}

std::optional<unsigned> GLResourceManager::getFrameContextID() const
{
    std::lock_guard<std::mutex> lock(_mutex);
    return _frameThread == std::this_thread::get_id() ? _lastContextID : std::nullopt;
}

void GLResourceManager::destroyTextures(int count, const GLuint* names)
{
    std::unique_lock<std::mutex> lock(_mutex);
    const std::optional<unsigned> contextID = _lastContextID;
    lock.unlock();
    for (int i = 0; names && i < count; ++i) {
        destroy({GLResource::Kind::Texture, names[i]}, contextID);
    }
}

void GLResourceManager::destroy(const Object& object, std::optional<unsigned> contextID)
{
    if (contextID == getFrameContextID() && OpenGL::isReady()) {
        deleteObject(object.kind, object.name);
    } else if (contextID) {
        std::lock_guard<std::mutex> lock(_mutex);
        _waiting[*contextID].push_back(object);
    }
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
