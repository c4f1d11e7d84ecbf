#pragma once

#include <GL/glew.h>

#include <cstdint>
#include <vector>

/// The viewport's colours and depths as they are now, to draw a frame anew that was given up halfway.
class brixFrameCopy
{
public:
    /// Buffers with several samples a pixel can't be read.
    static bool isPossible();

    brixFrameCopy();
    /// Leaves the state of OpenGL as it is.
    void restore() const;

private:
    GLint _viewport[4] = {};
    std::vector<uint32_t> _colors;
    std::vector<float> _depths;
};
