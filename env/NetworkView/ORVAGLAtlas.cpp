#include "ORVAGLAtlas.h"

#include <algorithm>

namespace {

constexpr int atlasSize = 2048;
/// The border repeats the picture's edge, which linear filtering touches.
constexpr int border = 1;

QImage withBorder(const QImage& picture)
{
    const QImage source = picture.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    QImage result(source.width() + 2 * border, source.height() + 2 * border, QImage::Format_ARGB32_Premultiplied);
    for (int y = 0; y < result.height(); ++y) {
        const auto* from =
            reinterpret_cast<const QRgb*>(source.constScanLine(std::clamp(y - border, 0, source.height() - 1)));
        auto* to = reinterpret_cast<QRgb*>(result.scanLine(y));
        std::copy_n(from, source.width(), to + border);
        to[0] = from[0];
        to[result.width() - 1] = from[source.width() - 1];
    }
    return result;
}

} // namespace

ORVAGLAtlas& ORVAGLAtlas::self()
{
    static ORVAGLAtlas atlas;
    return atlas;
}

GLuint ORVAGLAtlas::texture()
{
    if (!_texture) {
        glGenTextures(1, &_texture);
        glBindTexture(GL_TEXTURE_2D, _texture);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
        glTexImage2D(
            GL_TEXTURE_2D, 0, GL_RGBA8, atlasSize, atlasSize, 0, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, nullptr);
    }
    return _texture;
}

bool ORVAGLAtlas::place(const QImage& image, Patch& patch)
{
    const QImage picture = withBorder(image);
    if (_x + picture.width() > atlasSize) {
        _x = 0;
        _y += _rowHeight;
        _rowHeight = 0;
    }
    if (_y + picture.height() > atlasSize || picture.width() > atlasSize) {
        _full = true;
        return false;
    }
    glBindTexture(GL_TEXTURE_2D, texture());
    glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
    glTexSubImage2D(
        GL_TEXTURE_2D, 0, _x, _y, picture.width(), picture.height(), GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV,
        picture.constBits());
    patch.left = float(_x + border) / atlasSize;
    patch.top = float(_y + border) / atlasSize;
    patch.right = float(_x + border + image.width()) / atlasSize;
    patch.bottom = float(_y + border + image.height()) / atlasSize;
    patch.generation = _generation;
    _x += picture.width();
    _rowHeight = std::max(_rowHeight, picture.height());
    return true;
}

const ORVAGLAtlas::Patch& ORVAGLAtlas::white()
{
    if (!holds(_white)) {
        QImage texel(1, 1, QImage::Format_ARGB32_Premultiplied);
        texel.fill(Qt::white);
        place(texel, _white);
    }
    return _white;
}

void ORVAGLAtlas::reset()
{
    ++_generation;
    _full = false;
    _x = _y = _rowHeight = 0;
}

void ORVAGLAtlas::free()
{
    if (_texture) {
        glDeleteTextures(1, &_texture);
        _texture = 0;
    }
    reset();
}
