#pragma once

#include "bxPointer.h"

/// A texture or shader: something with OpenGL names, which bxTextureCache tells when the context changes.
class BRIXLIB_EXPORT bxGLResource : public bxReferenceCounted
{
public:
    bxGLResource() = default;
    bxGLResource(const bxGLResource&) = delete;
    bxGLResource& operator=(const bxGLResource&) = delete;

    /// Gives its names up. They are deleted when their own context is back.
    virtual void contextChanged() = 0;
};
