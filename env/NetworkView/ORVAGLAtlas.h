#pragma once

#include <QImage>
#include <qopengl.h>

/// One texture with all small pictures of the network views: letters, pins, boxes, line profiles.
///
/// Everything on it can be drawn in one call, whatever lies above what. Needs a current context of the views' share
/// group. When it is full, pictures are refused until reset(), after which everybody places theirs again.
class ORVAGLAtlas
{
public:
    /// Where a picture lies, in texture coordinates. A new one lies nowhere.
    struct Patch
    {
        float left = 0, top = 0, right = 0, bottom = 0;
        int generation = 0;
    };

    static ORVAGLAtlas& self();

    bool holds(const Patch& patch) const { return patch.generation == _generation; }
    /// False when there is no room.
    bool place(const QImage& image, Patch& patch);
    /// A white texel, for plain surfaces.
    const Patch& white();
    GLuint texture();

    bool isFull() const { return _full; }
    void reset();
    /// Deletes the texture.
    void free();

private:
    ORVAGLAtlas() = default;

    GLuint _texture = 0;
    int _generation = 1;
    bool _full = false;
    int _x = 0;
    int _y = 0;
    int _rowHeight = 0;
    Patch _white;
};
