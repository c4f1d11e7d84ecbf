/*
 * Wraps GLX and EGL contexts in one value that holds raw handles and a tag for the system they
 * came from. The other operations rest on current(): create() takes the system and display from
 * it, activate() learns from it what to release, and destroy() whether its context is still in
 * use. Copies share the handles without counting them, so one destroy() ends the context for all
 * copies.
 */
#include "kxOpenGL.h"

#include <EGL/egl.h>
#include <GL/glx.h>

namespace kx {

namespace {

EGLSurface surfaceOf(unsigned long handle)
{
    return reinterpret_cast<EGLSurface>(handle);
}

} // namespace

GLContext GLContext::current()
{
    GLContext result;
    // GLX is asked first, and its branch leaves _system at the default, which is GLX. With neither
    // system current the result keeps its null context and is not valid.
    if (const GLXContext context = glXGetCurrentContext()) {
        result._context = context;
        result._display = glXGetCurrentDisplay();
        result._draw = glXGetCurrentDrawable();
        result._read = glXGetCurrentReadDrawable();
    } else if (const EGLContext eglContext = eglGetCurrentContext()) {
        result._system = System::EGL;
        result._context = eglContext;
        result._display = eglGetCurrentDisplay();
        result._draw = reinterpret_cast<unsigned long>(eglGetCurrentSurface(EGL_DRAW));
        result._read = reinterpret_cast<unsigned long>(eglGetCurrentSurface(EGL_READ));
    }
    return result;
}

GLContext GLContext::create()
{
    const GLContext now = current();
    if (now.isValid()) {
        // The new context borrows the display of the current one. _isDisplayOwned stays false, so
        // destroy() leaves that connection open.
        return now._system == System::EGL ? createEGL(now._display) : createGLX(now._display);
    }
    Display* const display = XOpenDisplay(nullptr);
    if (!display) {
        return GLContext();
    }
    GLContext result = createGLX(display);
    result._isDisplayOwned = result.isValid();
    if (!result.isValid()) {
        XCloseDisplay(display);
    }
    return result;
}

GLContext GLContext::createGLX(void* displayHandle)
{
    auto* const display = static_cast<Display*>(displayHandle);
    const int wanted[] = {GLX_DRAWABLE_TYPE, GLX_PBUFFER_BIT, GLX_RENDER_TYPE, GLX_RGBA_BIT, GLX_X_RENDERABLE, True, 0};
    const int size[] = {GLX_PBUFFER_WIDTH, 1, GLX_PBUFFER_HEIGHT, 1, 0};
    GLContext result;
    int count = 0;
    GLXFBConfig* const configs = glXChooseFBConfig(display, DefaultScreen(display), wanted, &count);
    if (configs && count) {
        result._display = display;
        result._context = glXCreateNewContext(display, configs[0], GLX_RGBA_TYPE, nullptr, True);
        if (result._context) {
            // One pbuffer of a single pixel serves for drawing and for reading, as a context is
            // made current together with its drawables.
            result._draw = result._read = glXCreatePbuffer(display, configs[0], size);
        }
    }
    if (configs) {
        XFree(configs);
    }
    return result;
}

GLContext GLContext::createEGL(void* display)
{
    const EGLint wanted[] = {EGL_SURFACE_TYPE, EGL_PBUFFER_BIT, EGL_RENDERABLE_TYPE, EGL_OPENGL_BIT, EGL_NONE};
    const EGLint size[] = {EGL_WIDTH, 1, EGL_HEIGHT, 1, EGL_NONE};
    GLContext result;
    result._system = System::EGL;
    EGLConfig config = nullptr;
    EGLint count = 0;
    // The API has to be bound before the context is made, because EGL starts each thread with
    // OpenGL ES. eglChooseConfig also succeeds when nothing matches, hence the check of count.
    if (!eglBindAPI(EGL_OPENGL_API) || !eglChooseConfig(display, wanted, &config, 1, &count) || !count) {
        return result;
    }
    result._display = display;
    result._context = eglCreateContext(display, config, EGL_NO_CONTEXT, nullptr);
    if (result._context) {
        result._draw = result._read = reinterpret_cast<unsigned long>(eglCreatePbufferSurface(display, config, size));
    }
    return result;
}

bool GLContext::activate(const GLContext& context)
{
    if (context.isValid()) {
        if (context._system == System::EGL) {
            return eglMakeCurrent(
                context._display, surfaceOf(context._draw), surfaceOf(context._read), context._context);
        }
        return glXMakeContextCurrent(
            static_cast<Display*>(context._display), context._draw, context._read,
            static_cast<GLXContext>(context._context));
    }
    // The argument has no display or system to release with, so both come from what is current.
    // Releasing when nothing is current counts as success.
    const GLContext now = current();
    if (!now.isValid()) {
        return true;
    }
    if (now._system == System::EGL) {
        return eglMakeCurrent(now._display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    }
    return glXMakeContextCurrent(static_cast<Display*>(now._display), 0, 0, nullptr);
}

void GLContext::destroy(GLContext& context)
{
    if (!context.isValid()) {
        return;
    }
    // Both systems put off the end of a context that is still current, so it is released first.
    if (current()._context == context._context) {
        activate(GLContext());
    }
    if (context._system == System::EGL) {
        eglDestroySurface(context._display, surfaceOf(context._draw));
        eglDestroyContext(context._display, context._context);
    } else {
        auto* const display = static_cast<Display*>(context._display);
        glXDestroyPbuffer(display, context._draw);
        glXDestroyContext(display, static_cast<GLXContext>(context._context));
        // The connection goes last, since the calls above still need it.
        if (context._isDisplayOwned) {
            XCloseDisplay(display);
        }
    }
    // The caller's value becomes invalid, which turns a second destroy() into a no-op.
    context = GLContext();
}

} // namespace kx
