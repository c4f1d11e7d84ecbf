#pragma once

#include <GL/glew.h>

#include <cstdint>
#include <memory>
#include <ostream>
#include <string>
#include <vector>

struct GlintPixel
{
    uint8_t r = 0;
    uint8_t g = 0;
    uint8_t b = 0;
    uint8_t a = 0;

    /// Not black, whatever the alpha.
    bool isLit() const { return r || g || b; }
    bool operator==(const GlintPixel& other) const
    {
        return r == other.r && g == other.g && b == other.b && a == other.a;
    }
};

std::ostream& operator<<(std::ostream& stream, const GlintPixel& pixel);

/// What a picture showed at one moment. Row 0 is the lowest, as in OpenGL.
struct GlintImage
{
    /// Inclusive; right < left when nothing is lit.
    struct Bounds
    {
        int left, right, bottom, top;
    };

    int width = 0;
    int height = 0;
    std::vector<GlintPixel> pixels;

    const GlintPixel& at(int x, int y) const { return pixels.at(size_t(y) * width + x); }
    int countLit() const;
    Bounds litBounds() const;
    /// The largest difference in red, green or blue to an image of the same size.
    int maxDifference(const GlintImage& other) const;
    /// Writes NAME.png into the folder that the variable GLINT_PICTURES names, if it is set.
    void keep(const std::string& name) const;
};

/// An OpenGL context of its own, with GLEW initialised, that draws into 8-bit RGBA with depth and stencil.
/// It is current, cleared and in OpenGL's initial state after construction. Needs a display (tools/with-display).
class GlintPicture
{
public:
    GlintPicture(int width, int height);
    ~GlintPicture();

    void makeCurrent();
    /// Transparent black, and the farthest depth.
    void clear();
    /// An orthographic projection of this range, and the identity as the model-view matrix, which is left current.
    void ortho(double left, double right, double bottom, double top, double nearest = -1000, double farthest = 1000);
    /// One unit a pixel: pixel (x, y) covers x to x + 1 and y to y + 1.
    void usePixelCoordinates() { ortho(0, _width, 0, _height); }
    /// Does not depend on the pixel-store state.
    GlintImage read() const;

private:
    struct Context;
    std::unique_ptr<Context> _context;
    int _width;
    int _height;
};
