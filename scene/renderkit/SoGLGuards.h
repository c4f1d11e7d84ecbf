#pragma once

#include "kxOpenGL.h"

/// While it lives, the wrappers of OpenGL objects make and delete them under the render action's cache context.
class SoGLFrameGuard
{
public:
    explicit SoGLFrameGuard(unsigned cacheContext) { kx::GLResourceManager::instance().beginFrame(cacheContext); }
    ~SoGLFrameGuard() { kx::GLResourceManager::instance().endFrame(); }
    SoGLFrameGuard(const SoGLFrameGuard&) = delete;
};

/// Makes the context current again. Reading voxels handles events, and these may draw other windows.
class SoGLContextGuard
{
public:
    SoGLContextGuard() = default;
    ~SoGLContextGuard() { kx::GLContext::activate(_context); }
    SoGLContextGuard(const SoGLContextGuard&) = delete;

private:
    const kx::GLContext _context = kx::GLContext::current();
};
