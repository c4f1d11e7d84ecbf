#pragma once

#include "ORVAGLAtlas.h"

#include <QColor>
#include <QPointF>
#include <QRectF>
#include <QSize>

#include <initializer_list>
#include <vector>

/// What a network view draws on: a picture that is recorded first, and of which only changed parts are drawn.
///
/// The recorded surfaces are sorted into tiles. A tile with the same content as before is kept, so panning costs what
/// it brings into view; what follows the mouse lies in an overlay. Canvas pixels are the screen's, counted from the
/// world point that lay in the corner when the zoom last changed; they stay with the network while the view pans.
class ORVAGLCanvas
{
public:
    ORVAGLCanvas();

    /// The canvas between begin() and end(), or null.
    static ORVAGLCanvas* current() { return _current; }

    struct View
    {
        QSize size;     ///< screen pixels
        double originX; ///< the world point in the top left corner
        double originY;
        double scale;      ///< screen pixels per world unit
        double pixelRatio; ///< screen pixels per pixel of the widget
        QRgb background;
    };

    /// The network looks different in that part of the world, or anywhere. Only such parts are recorded again.
    void invalidate(const QRect& world);
    void invalidate() { _allChanged = true; }

    void begin(const View& view);
    /// What follows lies above the network, and is drawn in every frame.
    void beginOverlay() { _overlaying = true; }
    bool isOverlaying() const { return _overlaying; }
    /// Draws the picture into the window's back buffer, or only the part that differs from the last one. Needs the
    /// view's context. False when it lacks pictures that found no room: record it again.
    bool end(bool onlyChanges);
    /// What end() drew, in screen pixels from the view's top left corner.
    const QRect& shownPart() const { return _shownPart; }
    /// Deletes what OpenGL holds.
    void free();

    double scale() const { return _scale; }
    double pixelRatio() const { return _pixelRatio; }
    /// From world units to canvas pixels.
    QPointF map(double x, double y) const { return {(x - _anchorX) * _scale, (y - _anchorY) * _scale}; }
    QPointF map(const QPointF& point) const { return map(point.x(), point.y()); }
    /// What has to be recorded lies here; null when nothing has.
    const QRect& wantedWorld() const { return _wantedWorld; }
    /// False when nothing of what is drawn there would be used.
    bool wants(const QRect& world) const;

    void setColor(QRgb color);
    void setColor(const float* color);

    /// Surfaces in canvas pixels, in the current colour. Corners go round the surface.
    void surface(const QPointF corners[4], const ORVAGLAtlas::Patch& patch);
    void rectangle(const QRectF& rect, const ORVAGLAtlas::Patch& patch);
    /// A part of an image with a texture of its own. The revision tells its present content from earlier ones.
    void rectangle(const QRectF& rect, const ORVAGLAtlas::Patch& part, GLuint texture, quint32 revision);

    /// A plain surface in world units.
    void fill(const QRectF& world);
    /// Lines in world units; the width too, but they never get thinner than a pixel.
    void setLineWidth(double width);
    void polyline(std::initializer_list<QPointF> points);
    void bezier(const QPointF points[4]);
    void triangle(const QPointF& a, const QPointF& b, const QPointF& c);

private:
    struct Vertex
    {
        float x, y, s, t;
        quint32 color;
    };
    struct Surface
    {
        Vertex corners[4];
    };
    /// A surface as a tile remembers it.
    struct Trace
    {
        quint64 content;
        QRect area;
    };
    /// A tile of the picture that is being recorded.
    struct Tile
    {
        bool wanted = false;
        quint64 content = 0;
        std::vector<quint32> surfaces;
    };
    /// A tile as it was drawn last, kept at its column and row modulo their number.
    struct KeptTile
    {
        int column = 0;
        int row = 0;
        quint64 content = 0;
        bool valid = false;
        std::vector<Trace> traces;
    };

    KeptTile& keptTile(int column, int row);
    QRect toPixels(const QRect& world) const;
    /// Columns and rows of _tiles that the canvas pixels touch; empty when they are out of sight.
    QRect tilesUnder(const QRect& pixels) const;
    void wantTiles();
    void add(const Surface& surface, GLuint texture, quint32 revision);
    void makeBuffer();
    /// The part of a tile where the new picture differs from the old one.
    static QRect difference(const std::vector<Trace>& before, const std::vector<Trace>& after, const QRect& tile);
    /// Returns the canvas pixels that changed.
    QRect updateTile(const Tile& tile, int column, int row);
    /// Those of the surfaces that touch the area, moved so that the origin lies in the corner.
    void drawSurfaces(const std::vector<quint32>& indices, const QRect& area, const QPoint& origin);
    void strip(const QPointF* points, const QPointF* normals, int count);
    void showTiles(const QRect& part);

    static ORVAGLCanvas* _current;

    QSize _size;
    double _anchorX = 0;
    double _anchorY = 0;
    double _scale = 0;
    double _pixelRatio = 1;
    QRgb _background = 0;
    /// The canvas pixel in the corner.
    int _left = 0;
    int _top = 0;
    bool _allChanged = true;
    std::vector<QRect> _changes;
    QRect _wantedWorld;

    quint32 _color = 0xffffffff;
    double _halfWidth = 1;
    ORVAGLAtlas::Patch _profile;
    std::vector<ORVAGLAtlas::Patch> _profiles;

    std::vector<Surface> _surfaces;
    std::vector<GLuint> _textures;
    std::vector<Trace> _traces;
    std::vector<quint32> _overlay;
    bool _overlaying = false;
    /// Canvas pixels: the view and its overlay in the last frame.
    QRect _lastView;
    QRect _lastOverlay;
    QRect _shownPart;
    bool _recordedAgain = false;
    /// Columns and rows of tiles that the view touches at most, the first of them, and the tiles row by row.
    int _columns = 0;
    int _rows = 0;
    int _firstColumn = 0;
    int _firstRow = 0;
    std::vector<Tile> _tiles;
    std::vector<KeptTile> _keptTiles;
    /// Holds the kept tiles, upside down: the window system's pictures begin at the top, and so a copy is a plain one.
    GLuint _buffer = 0;
    GLuint _bufferTexture = 0;
    bool _bufferFits = false;
    std::vector<Vertex> _vertices;
};
