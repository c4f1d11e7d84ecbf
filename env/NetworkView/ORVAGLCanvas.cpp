#include "ORVAGLCanvas.h"

#include <QOpenGLContext>
#include <QOpenGLExtraFunctions>
#include <QScopedValueRollback>
#include <QVarLengthArray>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

namespace {

constexpr int tileSize = 128;
/// Beyond it, canvas pixels would lose their fractions.
constexpr int farthestPixel = 1 << 18;
/// How far a curve may leave its true course, in pixels.
constexpr double curveTolerance = 0.3;
constexpr int mostCurvePieces = 60;
/// Line profiles exist in steps of this width.
constexpr double profileStep = 0.25;
constexpr int mostProfiles = 256;
constexpr double thinnestLine = 1.25; // pixels

quint32 glColor(int red, int green, int blue, int alpha)
{
    // The pictures' colours are multiplied with their alpha, so this one must be.
    const auto times = [alpha](int part) { return quint32(part * alpha + 127) / 255; };
    return quint32(alpha) << 24 | times(blue) << 16 | times(green) << 8 | times(red);
}

quint64 mixed(quint64 hash, quint64 value)
{
    hash = (hash ^ value) * 0x9e3779b97f4a7c15ULL;
    return hash ^ (hash >> 32);
}

int floorDivided(int value, int divisor)
{
    return value >= 0 ? value / divisor : -((-value + divisor - 1) / divisor);
}

int wrapped(int value, int count)
{
    const int rest = value % count;
    return rest < 0 ? rest + count : rest;
}

int profileHeight(double width)
{
    return int(std::ceil(width)) + 2;
}

/// A cross section of a line: soft edges, and a rim a little darker than the middle, which keeps crossing lines apart.
QImage lineProfile(double width)
{
    const int height = profileHeight(width);
    const double middle = height / 2.0;
    const double rim = std::clamp(width * 0.22, 0.0, 1.5);
    const auto covered = [middle](int row, double halfWidth) {
        return std::clamp(halfWidth - std::abs(row + 0.5 - middle) + 0.5, 0.0, 1.0);
    };
    QImage image(1, height, QImage::Format_ARGB32_Premultiplied);
    for (int row = 0; row < height; ++row) {
        const double alpha = covered(row, width / 2);
        const double light = 0.62 * alpha + 0.38 * covered(row, width / 2 - rim);
        const int grey = int(std::lround(255 * std::min(light, alpha)));
        reinterpret_cast<QRgb*>(image.scanLine(row))[0] = qRgba(grey, grey, grey, int(std::lround(255 * alpha)));
    }
    return image;
}

/// Of length 1; null for a null direction.
QPointF normalTo(const QPointF& direction)
{
    const double length = std::sqrt(QPointF::dotProduct(direction, direction));
    return length < 1e-6 ? QPointF() : QPointF(-direction.y(), direction.x()) / length;
}

QOpenGLExtraFunctions* gl()
{
    return QOpenGLContext::currentContext()->extraFunctions();
}

} // namespace

ORVAGLCanvas* ORVAGLCanvas::_current = nullptr;

ORVAGLCanvas::ORVAGLCanvas() : _profiles(mostProfiles) {}

void ORVAGLCanvas::free()
{
    if (_buffer) {
        gl()->glDeleteFramebuffers(1, &_buffer);
        glDeleteTextures(1, &_bufferTexture);
        _buffer = 0;
        _keptTiles.assign(_tiles.size(), {});
    }
}

void ORVAGLCanvas::makeBuffer()
{
    free();
    glGenTextures(1, &_bufferTexture);
    glBindTexture(GL_TEXTURE_2D, _bufferTexture);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    // Blue first, like windows: software renderers then copy without converting.
    glTexImage2D(
        GL_TEXTURE_2D, 0, GL_RGBA, _columns * tileSize, _rows * tileSize, 0, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV,
        nullptr);
    gl()->glGenFramebuffers(1, &_buffer);
    gl()->glBindFramebuffer(GL_FRAMEBUFFER, _buffer);
    gl()->glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, _bufferTexture, 0);
}

// --- recording -------------------------------------------------------------------------------------------------------

void ORVAGLCanvas::invalidate(const QRect& world)
{
    if (!world.isEmpty() && !_allChanged) {
        _changes.push_back(world);
    }
}

void ORVAGLCanvas::begin(const View& view)
{
    const auto distance = [&view](double from, double to) { return std::round((to - from) * view.scale); };
    if (view.size != _size || view.background != _background || view.scale != _scale ||
        std::abs(distance(_anchorX, view.originX)) > farthestPixel ||
        std::abs(distance(_anchorY, view.originY)) > farthestPixel) {
        _size = view.size;
        _background = view.background;
        _scale = view.scale;
        _anchorX = view.originX;
        _anchorY = view.originY;
        const QSize oldTiles(_columns, _rows);
        _columns = (_size.width() + tileSize - 1) / tileSize + 1;
        _rows = (_size.height() + tileSize - 1) / tileSize + 1;
        _tiles.resize(size_t(_columns) * _rows);
        _keptTiles.assign(_tiles.size(), {});
        _bufferFits = _bufferFits && oldTiles == QSize(_columns, _rows);
    }
    _pixelRatio = view.pixelRatio;
    _left = int(distance(_anchorX, view.originX));
    _top = int(distance(_anchorY, view.originY));
    _firstColumn = floorDivided(_left, tileSize);
    _firstRow = floorDivided(_top, tileSize);
    wantTiles();
    _surfaces.clear();
    _textures.clear();
    _traces.clear();
    _overlay.clear();
    _overlaying = false;
    _current = this;
}

ORVAGLCanvas::KeptTile& ORVAGLCanvas::keptTile(int column, int row)
{
    return _keptTiles[size_t(wrapped(row, _rows)) * _columns + wrapped(column, _columns)];
}

QRect ORVAGLCanvas::toPixels(const QRect& world) const
{
    // Lines and letters keep a least size in pixels, however small the world gets.
    const double margin = 2 * _pixelRatio;
    const QRectF exact(map(world.topLeft()), QSizeF(world.size()) * _scale);
    const QRectF nearby(-2 * farthestPixel, -2 * farthestPixel, 4 * farthestPixel, 4 * farthestPixel);
    return (exact.adjusted(-margin, -margin, margin, margin) & nearby).toAlignedRect();
}

QRect ORVAGLCanvas::tilesUnder(const QRect& pixels) const
{
    const auto tileAt = [this](const QPoint& pixel) {
        return QPoint(floorDivided(pixel.x(), tileSize) - _firstColumn, floorDivided(pixel.y(), tileSize) - _firstRow);
    };
    return QRect(tileAt(pixels.topLeft()), tileAt(pixels.bottomRight())) & QRect(0, 0, _columns, _rows);
}

bool ORVAGLCanvas::wants(const QRect& world) const
{
    if (_overlaying) {
        return !world.isEmpty() && toPixels(world).intersects(QRect(QPoint(_left, _top), _size));
    }
    if (!world.intersects(_wantedWorld)) {
        return false;
    }
    const QRect tiles = tilesUnder(toPixels(world));
    for (int row = tiles.top(); row <= tiles.bottom(); ++row) {
        for (int column = tiles.left(); column <= tiles.right(); ++column) {
            if (_tiles[size_t(row) * _columns + column].wanted) {
                return true;
            }
        }
    }
    return false;
}

void ORVAGLCanvas::wantTiles()
{
    QRect wanted;
    for (int row = 0; row < _rows; ++row) {
        for (int column = 0; column < _columns; ++column) {
            Tile& tile = _tiles[size_t(row) * _columns + column];
            const QRect place((_firstColumn + column) * tileSize, (_firstRow + row) * tileSize, tileSize, tileSize);
            const KeptTile& kept = keptTile(_firstColumn + column, _firstRow + row);
            const auto touches = [&](const QRect& change) { return toPixels(change).intersects(place); };
            tile.content = 0;
            tile.surfaces.clear();
            tile.wanted = _allChanged || !kept.valid || kept.column != _firstColumn + column ||
                          kept.row != _firstRow + row || std::any_of(_changes.begin(), _changes.end(), touches);
            if (tile.wanted) {
                wanted |= place;
            }
        }
    }
    const double margin = 2 * _pixelRatio;
    const QRectF pixels = QRectF(wanted).adjusted(-margin, -margin, margin, margin);
    _wantedWorld =
        wanted.isNull()
            ? QRect()
            : QRectF(QPointF(_anchorX, _anchorY) + pixels.topLeft() / _scale, pixels.size() / _scale).toAlignedRect();
}

void ORVAGLCanvas::setColor(QRgb color)
{
    _color = glColor(qRed(color), qGreen(color), qBlue(color), qAlpha(color));
}

void ORVAGLCanvas::setColor(const float* color)
{
    const auto byte = [](float part) { return int(std::lround(std::clamp(part, 0.0F, 1.0F) * 255)); };
    _color = glColor(byte(color[0]), byte(color[1]), byte(color[2]), byte(color[3]));
}

void ORVAGLCanvas::add(const Surface& surface, GLuint texture, quint32 revision)
{
    const Vertex* const c = surface.corners;
    const auto down = [](float position) { return int(std::floor(position)); };
    const QRect area(
        QPoint(down(std::min({c[0].x, c[1].x, c[2].x, c[3].x})), down(std::min({c[0].y, c[1].y, c[2].y, c[3].y}))),
        QPoint(down(std::max({c[0].x, c[1].x, c[2].x, c[3].x})), down(std::max({c[0].y, c[1].y, c[2].y, c[3].y}))));
    const auto index = quint32(_surfaces.size());
    const auto keep = [&](quint64 content) {
        _surfaces.push_back(surface);
        _textures.push_back(texture);
        _traces.push_back({content, area});
    };
    if (_overlaying) {
        keep(0);
        _overlay.push_back(index);
        return;
    }
    const QRect tiles = tilesUnder(area);
    quint64 content = 0;
    for (int row = tiles.top(); row <= tiles.bottom(); ++row) {
        for (int column = tiles.left(); column <= tiles.right(); ++column) {
            Tile& tile = _tiles[size_t(row) * _columns + column];
            if (!tile.wanted) {
                continue;
            }
            if (!content) {
                quint64 words[sizeof(Surface) / sizeof(quint64)];
                std::memcpy(words, &surface, sizeof words);
                content = mixed(texture, revision);
                for (const quint64 word : words) {
                    content = mixed(content, word);
                }
                keep(content);
            }
            tile.content = mixed(tile.content, content);
            tile.surfaces.push_back(index);
        }
    }
}

void ORVAGLCanvas::surface(const QPointF corners[4], const ORVAGLAtlas::Patch& patch)
{
    const float s[] = {patch.left, patch.right, patch.right, patch.left};
    const float t[] = {patch.top, patch.top, patch.bottom, patch.bottom};
    Surface result;
    for (int i = 0; i < 4; ++i) {
        result.corners[i] = {float(corners[i].x()), float(corners[i].y()), s[i], t[i], _color};
    }
    add(result, ORVAGLAtlas::self().texture(), quint32(patch.generation));
}

void ORVAGLCanvas::rectangle(const QRectF& rect, const ORVAGLAtlas::Patch& patch)
{
    rectangle(rect, patch, ORVAGLAtlas::self().texture(), quint32(patch.generation));
}

void ORVAGLCanvas::rectangle(const QRectF& rect, const ORVAGLAtlas::Patch& part, GLuint texture, quint32 revision)
{
    const auto left = float(rect.left());
    const auto top = float(rect.top());
    const auto right = float(rect.right());
    const auto bottom = float(rect.bottom());
    add({{{left, top, part.left, part.top, _color},
          {right, top, part.right, part.top, _color},
          {right, bottom, part.right, part.bottom, _color},
          {left, bottom, part.left, part.bottom, _color}}},
        texture, revision);
}

void ORVAGLCanvas::fill(const QRectF& world)
{
    rectangle(QRectF(map(world.topLeft()), map(world.bottomRight())), ORVAGLAtlas::self().white());
}

void ORVAGLCanvas::setLineWidth(double width)
{
    const double pixels = std::max(width * _scale, thinnestLine * _pixelRatio);
    const int step = std::min(int(std::lround(pixels / profileStep)), mostProfiles - 1);
    ORVAGLAtlas::Patch& patch = _profiles[size_t(step)];
    if (!ORVAGLAtlas::self().holds(patch)) {
        ORVAGLAtlas::self().place(lineProfile(step * profileStep), patch);
    }
    _profile = patch;
    _halfWidth = profileHeight(step * profileStep) / 2.0 * std::max(1.0, pixels / (step * profileStep));
}

void ORVAGLCanvas::strip(const QPointF* points, const QPointF* normals, int count)
{
    for (int i = 0; i + 1 < count; ++i) {
        const QPointF corners[] = {
            points[i] + normals[i] * _halfWidth, points[i + 1] + normals[i + 1] * _halfWidth,
            points[i + 1] - normals[i + 1] * _halfWidth, points[i] - normals[i] * _halfWidth};
        surface(corners, _profile);
    }
}

void ORVAGLCanvas::polyline(std::initializer_list<QPointF> points)
{
    QVarLengthArray<QPointF, 8> course;
    for (const QPointF& point : points) {
        if (course.isEmpty() || map(point) != course.last()) {
            course.append(map(point));
        }
    }
    QVarLengthArray<QPointF, 8> normals;
    for (int i = 0; i < course.size(); ++i) {
        const QPointF before = normalTo(course[i] - course[std::max(i - 1, 0)]);
        const QPointF after = normalTo(course[std::min(i + 1, course.size() - 1)] - course[i]);
        // Pieces meet in a mitre, which gets no longer at a sharp corner.
        normals.append((before + after) / std::max(1 + QPointF::dotProduct(before, after), 0.5));
    }
    strip(course.data(), normals.data(), course.size());
}

void ORVAGLCanvas::bezier(const QPointF points[4])
{
    const QPointF p[] = {map(points[0]), map(points[1]), map(points[2]), map(points[3])};
    const auto bend = [&p](int i) {
        const QPointF second = p[i] - 2 * p[i + 1] + p[i + 2];
        return std::hypot(second.x(), second.y());
    };
    const int pieces =
        std::clamp(int(std::ceil(std::sqrt(0.75 * std::max(bend(0), bend(1)) / curveTolerance))), 1, mostCurvePieces);
    QPointF course[mostCurvePieces + 1];
    QPointF normals[mostCurvePieces + 1];
    for (int i = 0; i <= pieces; ++i) {
        const double t = double(i) / pieces;
        const double u = 1 - t;
        course[i] = u * u * u * p[0] + 3 * u * u * t * p[1] + 3 * u * t * t * p[2] + t * t * t * p[3];
        const QPointF normal = normalTo(u * u * (p[1] - p[0]) + 2 * u * t * (p[2] - p[1]) + t * t * (p[3] - p[2]));
        normals[i] = normal.isNull() ? normalTo(p[3] - p[0]) : normal;
    }
    strip(course, normals, pieces + 1);
}

void ORVAGLCanvas::triangle(const QPointF& a, const QPointF& b, const QPointF& c)
{
    const QPointF corners[] = {map(a), map(b), map(c), map(c)};
    surface(corners, ORVAGLAtlas::self().white());
    // Surfaces have jagged edges, lines have not.
    const QScopedValueRollback<ORVAGLAtlas::Patch> profile(_profile);
    const QScopedValueRollback<double> halfWidth(_halfWidth);
    setLineWidth(0);
    polyline({(b + c) / 2, c, a, b, (b + c) / 2});
}

// --- drawing ---------------------------------------------------------------------------------------------------------

bool ORVAGLCanvas::end(bool onlyChanges)
{
    _current = nullptr;
    if (ORVAGLAtlas::self().isFull() && !_recordedAgain) {
        ORVAGLAtlas::self().reset();
        _recordedAgain = true;
        return false;
    }
    _recordedAgain = false;
    _allChanged = false;
    _changes.clear();
    GLint window = 0;
    glGetIntegerv(GL_FRAMEBUFFER_BINDING, &window);
    if (!_buffer || !_bufferFits) {
        makeBuffer();
        _bufferFits = true;
    }
    gl()->glBindFramebuffer(GL_FRAMEBUFFER, _buffer);

    glEnable(GL_TEXTURE_2D);
    glEnable(GL_BLEND);
    glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_MODULATE);
    glClearColor(qRed(_background) / 255.0F, qGreen(_background) / 255.0F, qBlue(_background) / 255.0F, 1);
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    glOrtho(0, tileSize, 0, tileSize, -1, 1);
    glMatrixMode(GL_MODELVIEW);
    glLoadIdentity();
    glEnableClientState(GL_VERTEX_ARRAY);
    glEnableClientState(GL_TEXTURE_COORD_ARRAY);
    glEnableClientState(GL_COLOR_ARRAY);

    glEnable(GL_SCISSOR_TEST);
    QRect changed;
    for (int row = 0; row < _rows; ++row) {
        for (int column = 0; column < _columns; ++column) {
            const Tile& tile = _tiles[size_t(row) * _columns + column];
            if (tile.wanted) {
                changed |= updateTile(tile, _firstColumn + column, _firstRow + row);
            }
        }
    }
    glDisable(GL_SCISSOR_TEST);

    const QRect view(QPoint(_left, _top), _size);
    changed |= std::exchange(_lastOverlay, {});
    for (const quint32 index : _overlay) {
        _lastOverlay |= _traces[index].area;
    }
    const bool stayed = std::exchange(_lastView, view) == view;
    _shownPart = (onlyChanges && stayed ? (changed | _lastOverlay) & view : view).translated(-view.topLeft());
    gl()->glBindFramebuffer(GL_DRAW_FRAMEBUFFER, window);
    showTiles(_shownPart);
    gl()->glBindFramebuffer(GL_FRAMEBUFFER, window);

    if (!_overlay.empty()) {
        glViewport(0, 0, _size.width(), _size.height());
        glMatrixMode(GL_PROJECTION);
        glLoadIdentity();
        glOrtho(0, _size.width(), _size.height(), 0, -1, 1);
        glMatrixMode(GL_MODELVIEW);
        drawSurfaces(_overlay, view, view.topLeft());
    }
    glDisableClientState(GL_VERTEX_ARRAY);
    glDisableClientState(GL_TEXTURE_COORD_ARRAY);
    glDisableClientState(GL_COLOR_ARRAY);
    glDisable(GL_TEXTURE_2D);
    glDisable(GL_BLEND);
    return true;
}

QRect ORVAGLCanvas::difference(const std::vector<Trace>& before, const std::vector<Trace>& after, const QRect& tile)
{
    const auto contentsOf = [](const std::vector<Trace>& traces) {
        std::vector<quint64> contents(traces.size());
        std::transform(
            traces.begin(), traces.end(), contents.begin(), [](const Trace& trace) { return trace.content; });
        std::sort(contents.begin(), contents.end());
        return contents;
    };
    QRect changed;
    const auto remaining = [&changed](const std::vector<Trace>& traces, const std::vector<quint64>& others) {
        std::vector<quint64> result;
        for (const Trace& trace : traces) {
            if (std::binary_search(others.begin(), others.end(), trace.content)) {
                result.push_back(trace.content);
            } else {
                changed |= trace.area;
            }
        }
        return result;
    };
    // What is in both must also lie in the same order.
    return remaining(before, contentsOf(after)) == remaining(after, contentsOf(before)) ? changed & tile : tile;
}

QRect ORVAGLCanvas::updateTile(const Tile& tile, int column, int row)
{
    KeptTile& kept = keptTile(column, row);
    const bool isSamePlace = kept.valid && kept.column == column && kept.row == row;
    if (isSamePlace && kept.content == tile.content) {
        return {};
    }
    std::vector<Trace> traces(tile.surfaces.size());
    std::transform(
        tile.surfaces.begin(), tile.surfaces.end(), traces.begin(), [this](quint32 index) { return _traces[index]; });
    const QRect place(column * tileSize, row * tileSize, tileSize, tileSize);
    const QRect changed = isSamePlace ? difference(kept.traces, traces, place) : place;
    kept = {column, row, tile.content, true, std::move(traces)};

    const int x = wrapped(column, _columns) * tileSize;
    const int y = wrapped(row, _rows) * tileSize;
    const QPoint inTile = changed.topLeft() - place.topLeft();
    glViewport(x, y, tileSize, tileSize);
    glScissor(x + inTile.x(), y + inTile.y(), changed.width(), changed.height());
    glClear(GL_COLOR_BUFFER_BIT);
    drawSurfaces(tile.surfaces, changed, place.topLeft());
    return changed;
}

void ORVAGLCanvas::drawSurfaces(const std::vector<quint32>& indices, const QRect& area, const QPoint& origin)
{
    const auto offsetX = float(origin.x());
    const auto offsetY = float(origin.y());
    for (size_t begin = 0; begin < indices.size();) {
        const GLuint texture = _textures[indices[begin]];
        _vertices.clear();
        size_t i = begin;
        for (; i < indices.size() && _textures[indices[i]] == texture; ++i) {
            if (!_traces[indices[i]].area.intersects(area)) {
                continue;
            }
            for (Vertex vertex : _surfaces[indices[i]].corners) {
                vertex.x -= offsetX;
                vertex.y -= offsetY;
                _vertices.push_back(vertex);
            }
        }
        begin = i;
        if (_vertices.empty()) {
            continue;
        }
        glBindTexture(GL_TEXTURE_2D, texture);
        glVertexPointer(2, GL_FLOAT, sizeof(Vertex), &_vertices[0].x);
        glTexCoordPointer(2, GL_FLOAT, sizeof(Vertex), &_vertices[0].s);
        glColorPointer(4, GL_UNSIGNED_BYTE, sizeof(Vertex), &_vertices[0].color);
        glDrawArrays(GL_QUADS, 0, GLsizei(_vertices.size()));
    }
}

void ORVAGLCanvas::showTiles(const QRect& part)
{
    // The buffer goes on at its other side where it ends, so the view may lie in up to four pieces.
    const int bufferWidth = _columns * tileSize;
    const int bufferHeight = _rows * tileSize;
    const int left = wrapped(_left, bufferWidth);
    const int top = wrapped(_top, bufferHeight);
    for (int y = part.top(); y <= part.bottom();) {
        const int fromY = (top + y) % bufferHeight;
        const int height = std::min(part.bottom() + 1 - y, bufferHeight - fromY);
        for (int x = part.left(); x <= part.right();) {
            const int fromX = (left + x) % bufferWidth;
            const int width = std::min(part.right() + 1 - x, bufferWidth - fromX);
            gl()->glBlitFramebuffer(
                fromX, fromY, fromX + width, fromY + height, x, _size.height() - y, x + width,
                _size.height() - y - height, GL_COLOR_BUFFER_BIT, GL_NEAREST);
            x += width;
        }
        y += height;
    }
}
