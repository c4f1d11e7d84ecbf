#pragma once

#include "KXOpenGLExport.h"

#include <GL/glew.h>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <thread>
#include <vector>

namespace kx {

/// An OpenGL object, made while a context is current.
///
/// Names mean different objects in contexts that share nothing. So an object remembers the context identifier of the
/// frame that it was made in, and is deleted in such a frame only (see GLResourceManager).
///
/// A program is made anew for each context, also where they share their objects. Mesa draws with what is gone, and ends
/// the process, after one context has deleted a program that another one had drawn with.
class KXOPENGL_EXPORT GLResource
{
public:
    enum class Kind { VertexShader, FragmentShader, Program, FragmentProgramARB, Texture, Buffer };

    GLResource(const GLResource&) = delete;
    GLResource& operator=(const GLResource&) = delete;
    virtual ~GLResource() { destroy(); }

    /// The object's name, 0 while there is none. Of a program the current context's own.
    GLuint getHandle() const;
    /// Makes the object unless it exists. What was made under another identifier is given up first.
    void create();
    /// Gives the object up; harmless when there is none. No context needs to be current.
    void destroy();

protected:
    explicit GLResource(Kind kind) : _kind(kind) {}

private:
    friend class GLResourceManager;

    struct Name
    {
        Kind kind;
        GLuint name;
        /// Null for what contexts share.
        const void* context;
    };

    bool isProgram() const { return _kind == Kind::Program || _kind == Kind::FragmentProgramARB; }
    /// That of the objects which belong to one.
    const void* getOwnContext() const;

    const Kind _kind;
    std::vector<Name> _names;
    std::optional<unsigned> _contextID;
};

class KXOPENGL_EXPORT GLSLShader : public GLResource
{
public:
    explicit GLSLShader(GLenum type) : GLResource(type == GL_VERTEX_SHADER ? Kind::VertexShader : Kind::FragmentShader)
    {
    }
};

class KXOPENGL_EXPORT GLSLVertexShader : public GLSLShader
{
public:
    GLSLVertexShader() : GLSLShader(GL_VERTEX_SHADER) {}
};

class KXOPENGL_EXPORT GLSLFragmentShader : public GLSLShader
{
public:
    GLSLFragmentShader() : GLSLShader(GL_FRAGMENT_SHADER) {}
};

class KXOPENGL_EXPORT GLSLProgram : public GLResource
{
public:
    GLSLProgram() : GLResource(Kind::Program) {}
};

class KXOPENGL_EXPORT GLFragmentProgramARB : public GLResource
{
public:
    GLFragmentProgramARB() : GLResource(Kind::FragmentProgramARB) {}
};

class KXOPENGL_EXPORT GLTexture : public GLResource
{
public:
    GLTexture() : GLResource(Kind::Texture) {}
};

class KXOPENGL_EXPORT GLVertexBuffer : public GLResource
{
public:
    GLVertexBuffer() : GLResource(Kind::Buffer) {}
};

/// Deletes objects in the context that they belong to.
///
/// Contexts that share their objects have one identifier. During a frame of its identifier an object is deleted at
/// once; at any other time its name waits for the next such frame. An object that was made outside all frames has no
/// identifier, and is deleted outside all frames in the current context.
class KXOPENGL_EXPORT GLResourceManager
{
public:
    static GLResourceManager& instance();

    /// A context of this identifier is current on the calling thread until endFrame. Deletes what waited for it.
    void beginFrame(unsigned contextID);
    void endFrame();
    /// The identifier of the frame that the calling thread is in.
    std::optional<unsigned> getFrameContextID() const;

    /// The current context is about to go: deletes the programs that belong to it.
    void closeContext();

    /// For textures without a wrapper, made under the identifier of the running or else the last frame.
    void destroyTextures(int count, const GLuint* names);

private:
    friend class GLResource;
    using Name = GLResource::Name;

    /// Deletes those of that context, and takes them from the list.
    static void deleteNames(std::vector<Name>& names, const void* context);
    void destroy(const Name& name, std::optional<unsigned> contextID);

    mutable std::mutex _mutex;
    std::map<unsigned, std::vector<Name>> _waiting;
    /// The wrappers of programs that have a name.
    std::set<GLResource*> _programs;
    std::optional<unsigned> _lastContextID;
    /// No thread between frames.
    std::thread::id _frameThread;
};

/// An OpenGL context with the surfaces that it draws on and reads from.
class KXOPENGL_EXPORT GLContext
{
public:
    /// What is current on this thread; not valid when nothing is.
    static GLContext current();
    /// A new context with a surface of one pixel, of the same kind as the current one, or else on the X display. It is
    /// not made current, and not valid when there is no OpenGL.
    static GLContext create();
    /// Makes a context current; one that is not valid leaves none. False when that fails.
    static bool activate(const GLContext& context);
    /// For created contexts only.
    static void destroy(GLContext& context);

    bool isValid() const { return _context; }
    /// Tells contexts apart while they exist.
    const void* getIdentity() const { return _context; }
    /// With these surfaces, on this thread.
    bool isCurrent() const
    {
        const GLContext now = current();
        return now._context == _context && now._draw == _draw && now._read == _read;
    }

private:
    enum class System { GLX, EGL };

    static GLContext createGLX(void* display);
    static GLContext createEGL(void* display);

    System _system = System::GLX;
    void* _display = nullptr;
    void* _context = nullptr;
    /// An XID for GLX, a pointer for EGL.
    unsigned long _draw = 0, _read = 0;
    bool _isDisplayOwned = false;
};

class KXOPENGL_EXPORT OpenGL
{
public:
    /// Once at the start of the program. Contexts and functions are looked for when they are needed.
    static void init() {}
    /// Whether a context is current and its functions are known.
    static bool isReady();
    /// No texture is bound, no program runs. At the end of a frame.
    static void clearTextureUnitsAndShaders();
};

} // namespace kx
