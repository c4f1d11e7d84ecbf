#pragma once

#include "ORVAGLAtlas.h"
#include "ORVANetworkViewExport.h"

#include <QImage>
#include <QString>

#include <cstdlib>
#include <map>
#include <memory>

/// An image in memory and in OpenGL, drawn into rectangles of the network.
///
/// Its width and height are world units when it is drawn at its own size. A file of the same name with "@4x" before the
/// extension holds the same image four times finer. Small images go to the views' shared texture, larger ones get one
/// of their own. Drawing needs a current ORVAGLCanvas, whose colour tints the image.
class ORVANETWORKVIEW_EXPORT ORVAGLTexture
{
public:
    ORVAGLTexture() = default;
    virtual ~ORVAGLTexture();
    ORVAGLTexture(const ORVAGLTexture&) = delete;
    ORVAGLTexture& operator=(const ORVAGLTexture&) = delete;

    /// False, and no change, when the file holds no image.
    bool loadImage(const QString& file);
    /// With the flag, a pixel is as opaque as it is bright.
    void setDataFromImage(const QImage& image, bool alphaFromColor);
    /// One slice of the image behind a kernel output, reduced to at most so many pixels along its longer side. The
    /// kernel may have to compute it. False when there is no image or it cannot be had; the texture then stays as it
    /// was.
    bool setImageFromKX(void* output, int slice, int timePoint, int longestSide);

    /// Takes over a buffer from malloc: rows from the top, 1 to 4 components a pixel (brightness, with alpha, RGB,
    /// RGBA). The data type is the kernel's number; those of 8 and 16 bits can be drawn.
    void setData(void* data, int width, int height, int dataType, int components);
    void allocateData(int width, int height, int dataType, int components);
    /// The present buffer when it has that form, else a new one.
    void* getReallocedData(int width, int height, int dataType, int components);
    void setDataChanged();
    void* getData() const { return _data.get(); }
    bool hasData() const { return _data != nullptr; }
    void freeData() { _data.reset(); }

    int width() const { return _width; }
    int height() const { return _height; }
    void getSize(int& width, int& height) const;

    /// Deletes the texture; needs a current context. It comes back from the data when the image is drawn again.
    void freeTexture();
    /// Forgets the texture of a context that is gone.
    void killTexture();
    bool isTextureValid() const;
    bool needsImageData() const { return !hasData() && !isTextureValid(); }

    // Corners are world points.

    void draw(float x1, float y1, float x2, float y2);
    /// At its own size.
    void draw(float x, float y);
    void drawFlipped(float x, float y, bool flipX, bool flipY);
    /// Corners keep their size, edges stretch along their length, the middle in both directions.
    void drawModule(float x1, float y1, float x2, float y2, float borderX, float borderY);

private:
    struct Free
    {
        void operator()(void* data) const { std::free(data); }
    };

    /// Null for a data type that cannot be drawn.
    QImage picture() const;
    /// The place of the image on the shared texture, fine enough for that many screen pixels to one of its own; null
    /// when it doesn't go there.
    const ORVAGLAtlas::Patch* patch(double wanted);
    /// drawModule's result for a box of that many pixels, on the shared texture; null when it is too large or has no
    /// room.
    const ORVAGLAtlas::Patch* boxPatch(const QSize& pixels, float borderX, float borderY);
    void bindTexture();

    int _width = 0;
    int _height = 0;
    int _dataType = 1;
    int _components = 1;
    std::unique_ptr<void, Free> _data;
    /// The finer image of the same content; null when there is none.
    QImage _fine;
    bool _dataChanged = false;
    /// Counts the contents.
    quint32 _revision = 0;
    GLuint _texture = 0;
    /// By the power of two of their fineness.
    std::map<int, ORVAGLAtlas::Patch> _patches;
    /// By width and height in pixels, for the canvas scale that they were made for.
    std::map<std::pair<int, int>, ORVAGLAtlas::Patch> _boxPatches;
    double _boxScale = 0;
    QImage _boxSource;
};
