#pragma once

#include "GlintPicture.h"
#include "gnLookUpTable.h"
#include "gnVolRen.h"

#include <gtest/gtest.h>

/// A volume with its table and renderer.
struct GlintVolumeScene
{
    /// valueAt(x, y, z). The table is the grey ramp; opacities are not corrected.
    template <class ValueAt> GlintVolumeScene(std::array<int, 3> extents, ValueAt valueAt) : size(extents)
    {
        for (int z = 0; z < size[2]; ++z) {
            for (int y = 0; y < size[1]; ++y) {
                for (int x = 0; x < size[0]; ++x) {
                    voxels.push_back(std::uint8_t(valueAt(x, y, z)));
                }
            }
        }
        renderer.setData(voxels.data(), size.data());
        renderer.setLut(&table);
        renderer.setRenderMode(GN_VOL_REN_RENDER_TEXTURE);
        params().setAlphaAdjust(0);
    }

    gnRenderParams& params() { return *renderer.getRenderParams(); }
    std::uint8_t at(int x, int y, int z) const { return voxels[x + size[0] * (y + std::size_t(size[1]) * z)]; }

    /// A whole frame on black.
    GlintImage draw(GlintPicture& picture, std::array<int, 3> steps = {1, 1, 1}, short lowRes = 0)
    {
        picture.clear();
        EXPECT_EQ(renderer.draw(lowRes, steps[0], steps[1], steps[2]), 0);
        EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
        return picture.read();
    }

    /// Looks straight along an axis, so that the slices of this drawing direction are drawn; a pixel is a voxel.
    void lookAlong(GlintPicture& picture, int direction) const
    {
        static constexpr float turns[6][4] = {{180, 0, 1, 0}, {0, 0, 1, 0},  {-90, 1, 0, 0},
                                              {90, 1, 0, 0},  {90, 0, 1, 0}, {-90, 0, 1, 0}};
        GLint viewport[4];
        glGetIntegerv(GL_VIEWPORT, viewport);
        picture.ortho(-viewport[2] / 2, viewport[2] / 2, -viewport[3] / 2, viewport[3] / 2);
        const float* turn = turns[direction - 1];
        glRotatef(turn[0], turn[1], turn[2], turn[3]);
        glTranslatef(float(-size[0] / 2), float(-size[1] / 2), float(-size[2] / 2));
    }

    std::array<int, 3> size;
    std::vector<std::uint8_t> voxels;
    gnLookUpTable table;
    gnVolRen renderer;
};

/// As the scene nodes draw: blended over what is there, and with the depth test.
inline void blendLikeAScene()
{
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    glEnable(GL_DEPTH_TEST);
}

/// Sets a variable of the environment, if a name is given, for as long as it lives.
class GlintVariable
{
public:
    GlintVariable(const char* name, const char* value) : _name(name)
    {
        if (name) {
            setenv(name, value, 1);
        }
    }
    ~GlintVariable()
    {
        if (_name) {
            unsetenv(_name);
        }
    }

private:
    const char* _name;
};
