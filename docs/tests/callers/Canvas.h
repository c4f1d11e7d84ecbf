#pragma once

#include "expect.h"

#include <kxOpenGL.h>

/// A black square that OpenGL draws into, with a depth buffer. Needs Orvane::KXOpenGL and a display.
class Canvas
{
public:
    explicit Canvas(int size) : _size(size)
    {
        EXPECT(kx::GLContext::activate(_context) && kx::OpenGL::isReady());
        GLuint frame = 0, buffers[2] = {};
        glGenFramebuffers(1, &frame);
        glBindFramebuffer(GL_FRAMEBUFFER, frame);
        glGenRenderbuffers(2, buffers);
        const GLenum formats[] = {GL_RGBA8, GL_DEPTH_COMPONENT24};
        const GLenum places[] = {GL_COLOR_ATTACHMENT0, GL_DEPTH_ATTACHMENT};
        for (int i = 0; i < 2; ++i) {
            glBindRenderbuffer(GL_RENDERBUFFER, buffers[i]);
            glRenderbufferStorage(GL_RENDERBUFFER, formats[i], size, size);
            glFramebufferRenderbuffer(GL_FRAMEBUFFER, places[i], GL_RENDERBUFFER, buffers[i]);
        }
        glViewport(0, 0, size, size);
        clear();
    }
    ~Canvas() { kx::GLContext::destroy(_context); }
    Canvas(const Canvas&) = delete;

    void clear() const { glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT); }

    /// The share of the pixels that aren't black.
    double getLitShare() const
    {
        std::vector<GLubyte> pixels(size_t(_size) * _size * 4);
        glReadPixels(0, 0, _size, _size, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
        int lit = 0;
        for (size_t i = 0; i < pixels.size(); i += 4) {
            lit += pixels[i] || pixels[i + 1] || pixels[i + 2];
        }
        return double(lit) / _size / _size;
    }

private:
    kx::GLContext _context = kx::GLContext::create();
    int _size;
};
