#pragma once

#include "SMLMatrix4f.h"
#include "TTuple3.h"

#include <GL/glew.h>

/// The texture matrix of a unit: from voxels to the coordinates of the texture that is bound there.
class bxTextureTransform
{
public:
    explicit bxTextureTransform(const SMLMatrix4f& rowByRow) : _matrix(rowByRow) { _matrix.Transpose(); }

    void apply(int unit) const
    {
        glActiveTexture(GL_TEXTURE0 + unit);
        glMatrixMode(GL_TEXTURE);
        glLoadMatrixf(_matrix.m);
        glMatrixMode(GL_MODELVIEW);
    }

protected:
    /// In OpenGL's order.
    SMLMatrix4f _matrix;
};

/// For a texture that begins at a voxel and spans so many voxels.
class bxLinearTextureTransform : public bxTextureTransform
{
public:
    bxLinearTextureTransform(const bxInt3& start, const bxInt3& span) : bxTextureTransform(SMLMatrix4f::IDENTITY)
    {
        for (int axis = 0; axis < 3; ++axis) {
            _matrix.m[5 * axis] = 1.f / span[axis];
            _matrix.m[12 + axis] = -float(start[axis]) / span[axis];
        }
    }
};
