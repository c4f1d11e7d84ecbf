#pragma once

#include "bxImage.h"
#include "SMLMatrix4f.h"
#include "TBox3D.h"

#include <GL/glew.h>

// Small things drawn in immediate mode, under OpenGL's current matrices.

/// Projection times model-view, row by row.
SMLMatrix4f bxGetGLClipSpaceMatrix();

/// The twelve edges, in the current colour.
void bxDrawWireBox(const bxFloatBox& box);
/// The six faces, counter-clockwise from outside.
void bxDrawSolidBox(const bxFloatBox& box);
/// The edges with a dark halo, over everything. It leaves OpenGL's state as it is.
void bxDrawBoxOutline(const bxFloatBox& box, const float color[4]);

/// The texture that is bound to unit 0, blended over a part of the viewport; both boxes run from 0 to 1 in x and y.
/// It changes OpenGL's state and matrices.
void bxDrawScreenQuad(GLenum target, const bxFloatBox& place, const bxFloatBox& texture);
/// The first slice of the image, likewise. It leaves OpenGL's state as it is.
void bxDrawImageOverlay(const bxImagePointer& image, float x, float y, float width, float height);
