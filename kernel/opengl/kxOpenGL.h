#pragma once

#include "KXOpenGLExport.h"

#include <GL/glew.h>
#include <mutex>
#include <vector>

namespace kx {

/// An OpenGL object that is made and deleted while a context is current. Its owner deletes it with destroy.
class KXOPENGL_EXPORT GLResource
{
public:
    GLResource() = default;
    GLResource(const GLResource&) = delete;
    GLResource& operator=(const GLResource&) = delete;
    virtual ~GLResource() = default;

    /// The object's name, 0 while there is none.
    GLuint getHandle() const { return _handle; }
    /// Makes the object unless it exists.
    void create();
    /// Harmless when there is none.
    void destroy();

protected:
    virtual GLuint createObject() = 0;
    virtual void deleteObject(GLuint handle) = 0;

private:
    GLuint _handle = 0;
};

class KXOPENGL_EXPORT GLSLShader : public GLResource
{
public:
    explicit GLSLShader(GLenum type) : _type(type) {}

protected:
    GLuint createObject() override;
    void deleteObject(GLuint handle) override;

private:
    const GLenum _type;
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
protected:
    GLuint createObject() override;
    void deleteObject(GLuint handle) override;
};

class KXOPENGL_EXPORT GLFragmentProgramARB : public GLResource
{
protected:
    GLuint createObject() override;
    void deleteObject(GLuint handle) override;
};

class KXOPENGL_EXPORT GLTexture : public GLResource
{
protected:
    GLuint createObject() override;
    void deleteObject(GLuint handle) override;
};

class KXOPENGL_EXPORT GLVertexBuffer : public GLResource
{
protected:
    GLuint createObject() override;
    void deleteObject(GLuint handle) override;
};

/// Deletes textures for owners that cannot, because their context is not current.
class KXOPENGL_EXPORT GLResourceManager
{
public:
    static GLResourceManager& instance();

    /// At once where a context is current, else at the end of the next frame. From any thread.
    void destroyTextures(int count, const GLuint* names);
    void destroyPending();

private:
    std::mutex _mutex;
    std::vector<GLuint> _pending;
};

/// An OpenGL context with the surfaces that it draws on and reads from.
class KXOPENGL_EXPORT GLContext
{
public:
    /// What is current on this thread; not valid when nothing is.
    static GLContext current();
    /// A new context with a surface of one pixel, of the same kind as the current one. It is not made current.
    static GLContext create();
    /// Makes a context current; one that is not valid leaves none. False when that fails.
    static bool activate(const GLContext& context);
    /// For created contexts only.
    static void destroy(GLContext& context);

    bool isValid() const { return _context; }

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
    /// No texture is bound, no program runs; also deletes what waits for deletion. At the end of a frame.
    static void clearTextureUnitsAndShaders();
};

} // namespace kx
