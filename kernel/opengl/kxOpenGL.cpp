/*
 * Gives OpenGL objects their names and deletes each name only where it means the right object. A
 * wrapper hands the names it gives up to the manager, which deletes them at once in a matching
 * frame or keeps them under their identifier until beginFrame() is called with it. Programs also
 * carry the identity of their context, so one wrapper can hold several names. The manager's mutex
 * is not recursive, so its methods must not call each other while they hold it, except for
 * deleteNames(), which takes no lock.
 */
#include "kxOpenGL.h"

#include <algorithm>
#include <utility>

namespace kx {

namespace {

// Returns 0 when nothing could be made, for example without the ARB extension; create() then
// records nothing.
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

const void* GLResource::getOwnContext() const
{
    return isProgram() ? GLContext::current().getIdentity() : nullptr;
}

// A program made in contexts A and B has two entries, and the current context picks one. In a
// third context C the result is 0, which tells the caller to create and link it there too.
GLuint GLResource::getHandle() const
{
    if (_names.empty()) {
        return 0;
    }
    const void* const context = getOwnContext();
    const auto found =
        std::find_if(_names.begin(), _names.end(), [=](const Name& name) { return name.context == context; });
    return found == _names.end() ? 0 : found->name;
}

void GLResource::create()
{
    GLResourceManager& manager = GLResourceManager::instance();
    const std::optional<unsigned> contextID = manager.getFrameContextID();
    // An object from frame 1 that is created again in frame 2 first leaves its old name waiting
    // for 1. Outside frames there is no identifier to compare, and the object is kept.
    if (contextID && contextID != _contextID) {
        destroy();
    }
    if (getHandle() || !OpenGL::isReady()) {
        return;
    }
    if (const GLuint name = createObject(_kind)) {
        _names.push_back({_kind, name, getOwnContext()});
        _contextID = contextID;
        if (isProgram()) {
            // closeContext() finds the names of living programs through this set. A program made
            // in a second context is inserted again without effect.
            const std::lock_guard lock(manager._mutex);
            manager._programs.insert(this);
        }
    }
}

void GLResource::destroy()
{
    GLResourceManager& manager = GLResourceManager::instance();
    // The list is emptied before its names are handed over, so a repeated call finds nothing. The
    // lock is taken only after this loop, because manager.destroy() locks the same mutex.
    for (const Name& name : std::exchange(_names, {})) {
        manager.destroy(name, _contextID);
    }
    if (isProgram()) {
        const std::lock_guard lock(manager._mutex);
        manager._programs.erase(this);
    }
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
    // Shared names can go in any context of this identifier, programs only in their own. If
    // programs of A and B wait under 1, a frame in A deletes the first and leaves the second for a
    // frame in B.
    deleteNames(waiting->second, nullptr);
    deleteNames(waiting->second, GLContext::current().getIdentity());
    if (waiting->second.empty()) {
        _waiting.erase(waiting);
    }
}

void GLResourceManager::endFrame()
{
    std::lock_guard<std::mutex> lock(_mutex);
    // Only the thread is forgotten. The last identifier stays, because destroyTextures() uses it
    // between frames.
    _frameThread = std::thread::id();
}

void GLResourceManager::closeContext()
{
    const std::lock_guard lock(_mutex);
    if (!OpenGL::isReady()) {
        return;
    }
    const void* const context = GLContext::current().getIdentity();
    // The wrappers live on without these names, so getHandle() gives 0 here and create() can start
    // afresh. Shared names have a null context and are not touched.
    for (GLResource* program : _programs) {
        deleteNames(program->_names, context);
    }
    for (auto& [contextID, names] : _waiting) {
        deleteNames(names, context);
    }
}

void GLResourceManager::deleteNames(std::vector<Name>& names, const void* context)
{
    // The predicate deletes as it goes, which works because remove_if applies it exactly once to
    // each element.
    const auto isDeleted = [=](const Name& name) {
        if (name.context == context) {
            deleteObject(name.kind, name.name);
        }
        return name.context == context;
    };
    names.erase(std::remove_if(names.begin(), names.end(), isDeleted), names.end());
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
    // destroy() takes the mutex itself, so it is released before the loop.
    lock.unlock();
    for (int i = 0; names && i < count; ++i) {
        destroy({GLResource::Kind::Texture, names[i], nullptr}, contextID);
    }
}

void GLResourceManager::destroy(const Name& name, std::optional<unsigned> contextID)
{
    const bool isReachable = !name.context || name.context == GLContext::current().getIdentity();
    // Two empty identifiers compare equal, which is how an object made outside frames is deleted
    // outside frames. A name of identifier 1 does not match in frame 2 or between frames, and
    // waits under 1.
    if (contextID == getFrameContextID() && isReachable && OpenGL::isReady()) {
        deleteObject(name.kind, name.name);
    } else if (contextID) {
        const std::lock_guard lock(_mutex);
        _waiting[*contextID].push_back(name);
    }
}

bool OpenGL::isReady()
{
    if (!GLContext::current().isValid()) {
        return false;
    }
    // With GLEW this is a function pointer, null until the functions are loaded, so glewInit() is
    // skipped once it is set.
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
    // The queries leave these values alone if the context does not know the enum, so they start at
    // a usable 1.
    GLint fixedUnits = 1, units = 1;
    glGetIntegerv(GL_MAX_TEXTURE_UNITS, &fixedUnits);
    glGetIntegerv(GL_MAX_COMBINED_TEXTURE_IMAGE_UNITS, &units);
    // Drivers offer up to 192 units; nobody here uses more than the first ones.
    units = std::min(std::max(units, fixedUnits), 32);
    // Counting down leaves unit 0 active at the end. With 8 fixed and 192 combined units, 31 to 0
    // are unbound, but only 7 to 0 get glDisable, since the higher ones have no fixed-function
    // state to switch off.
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
