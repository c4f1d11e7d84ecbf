/*
 * Draws off screen through GLX and examines the outcome in main memory. The constructor creates a
 * buffer and a context on a display that all pictures share, and makes them current before GLEW
 * starts, which needs that. Drawing goes to whichever context is current, and read() copies from
 * it into a GlintImage that can be measured, compared or saved. With several pictures, call
 * makeCurrent() before drawing to or reading another one.
 */
#include "GlintPicture.h"

#include <QImage>

#include <algorithm>
#include <cstdlib>
#include <stdexcept>

// After Qt, whose names X11's macros would spoil.
#include <GL/glx.h>

std::ostream& operator<<(std::ostream& stream, const GlintPixel& pixel)
{
    // The unary plus promotes each byte to int; without it the stream would print characters.
    return stream << '(' << +pixel.r << ", " << +pixel.g << ", " << +pixel.b << ", " << +pixel.a << ')';
}

int GlintImage::countLit() const
{
    return int(std::count_if(pixels.begin(), pixels.end(), [](const GlintPixel& pixel) { return pixel.isLit(); }));
}

GlintImage::Bounds GlintImage::litBounds() const
{
    // These start values lie outside the image, so the first lit pixel replaces all four. With
    // nothing lit, right stays -1, below left.
    Bounds bounds{width, -1, height, -1};
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            if (at(x, y).isLit()) {
                bounds = {
                    std::min(bounds.left, x), std::max(bounds.right, x), std::min(bounds.bottom, y),
                    std::max(bounds.top, y)};
            }
        }
    }
    return bounds;
}

int GlintImage::maxDifference(const GlintImage& other) const
{
    int largest = 0;
    for (size_t i = 0; i < pixels.size(); ++i) {
        const GlintPixel& p = pixels[i];
        // Throws std::out_of_range if the other image has fewer pixels.
        const GlintPixel& q = other.pixels.at(i);
        largest = std::max({largest, std::abs(p.r - q.r), std::abs(p.g - q.g), std::abs(p.b - q.b)});
    }
    return largest;
}

void GlintImage::keep(const std::string& name) const
{
    const char* folder = std::getenv("GLINT_PICTURES");
    if (!folder) {
        return;
    }
    // The X format ignores alpha, so lit pixels show even where they are transparent. Mirroring is
    // needed because QImage puts row 0 at the top.
    const QImage image(reinterpret_cast<const uchar*>(pixels.data()), width, height, QImage::Format_RGBX8888);
    const std::string path = std::string(folder) + '/' + name + ".png";
    if (!image.convertToFormat(QImage::Format_RGB888).mirrored().save(QString::fromStdString(path))) {
        throw std::runtime_error("can't write " + path);
    }
}

struct GlintPicture::Context
{
    Display* display = nullptr;
    GLXPbuffer buffer = 0;
    GLXContext handle = nullptr;

    ~Context()
    {
        // GLX puts off destroying a context while it is current, so it is released first. Another
        // picture's current context is left alone.
        if (glXGetCurrentContext() == handle) {
            glXMakeContextCurrent(display, None, None, nullptr);
        }
        glXDestroyContext(display, handle);
        glXDestroyPbuffer(display, buffer);
    }
};

GlintPicture::GlintPicture(int width, int height) : _width(width), _height(height)
{
    // Never closed: Xvfb resets when its last client leaves.
    static Display* const display = XOpenDisplay(nullptr);
    if (!display) {
        throw std::runtime_error("no display; start the program with tools/with-display");
    }
    // With a single buffer, glFlush would send the picture to the X server, which refuses it.
    // clang-format off
    const int wanted[] = {
        GLX_DRAWABLE_TYPE, GLX_PBUFFER_BIT, GLX_DOUBLEBUFFER, True,
        GLX_RED_SIZE, 8, GLX_GREEN_SIZE, 8, GLX_BLUE_SIZE, 8, GLX_ALPHA_SIZE, 8,
        GLX_DEPTH_SIZE, 24, GLX_STENCIL_SIZE, 8, None};
    // clang-format on
    int count = 0;
    GLXFBConfig* configs = glXChooseFBConfig(display, DefaultScreen(display), wanted, &count);
    if (count == 0) {
        throw std::runtime_error("the display offers no OpenGL buffer");
    }
    const int size[] = {GLX_PBUFFER_WIDTH, width, GLX_PBUFFER_HEIGHT, height, None};
    // Owned by the member from here on: if a later step throws, ~GlintPicture() doesn't run, but
    // ~Context() does.
    _context = std::make_unique<Context>();
    _context->display = display;
    _context->buffer = glXCreatePbuffer(display, configs[0], size);
    _context->handle = glXCreateNewContext(display, configs[0], GLX_RGBA_TYPE, nullptr, True);
    XFree(configs);

    makeCurrent();
    if (glewInit() != GLEW_OK) {
        throw std::runtime_error("GLEW can't be initialised");
    }
    clear();
}

// Defaulted here, where Context is complete, as unique_ptr needs that to delete it.
GlintPicture::~GlintPicture() = default;

void GlintPicture::makeCurrent()
{
    if (!glXMakeContextCurrent(_context->display, _context->buffer, _context->buffer, _context->handle)) {
        throw std::runtime_error("the OpenGL context can't be made current");
    }
}

void GlintPicture::clear()
{
    glClearColor(0, 0, 0, 0);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
}

void GlintPicture::ortho(double left, double right, double bottom, double top, double nearest, double farthest)
{
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    glOrtho(left, right, bottom, top, nearest, farthest);
    glMatrixMode(GL_MODELVIEW);
    glLoadIdentity();
}

GlintImage GlintPicture::read() const
{
    GlintImage image{_width, _height, std::vector<GlintPixel>(size_t(_width) * _height)};
    glPushClientAttrib(GL_CLIENT_PIXEL_STORE_BIT);
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    // A row length or skip left by the drawing code would shift the rows and could write past the
    // end of the vector.
    for (GLenum name : {GL_PACK_ROW_LENGTH, GL_PACK_SKIP_ROWS, GL_PACK_SKIP_PIXELS}) {
        glPixelStorei(name, 0);
    }
    glReadPixels(0, 0, _width, _height, GL_RGBA, GL_UNSIGNED_BYTE, image.pixels.data());
    glPopClientAttrib();
    return image;
}
