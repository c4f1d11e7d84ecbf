#include "ORVAGLTexture.h"

#include "kxCAPI.h"
#include "ORVAFile.h"
#include "ORVAGLCanvas.h"
#include "ORVASharedGLWidget.h"

#include <QPainter>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <iostream>
#include <vector>

namespace {

constexpr int fineness = 4;
/// The longest side of an image that goes to the shared texture.
constexpr int largestShared = 256;
constexpr int largestTexture = 4096;
/// Pixels of a box that is kept as one picture.
constexpr int largestBox = 24000;
/// The kernel's number for unsigned 8-bit voxels.
constexpr int byteType = 1;

int bytesPerValue(int dataType)
{
    return dataType == 0 || dataType == 1 ? 1 : 2;
}

QImage readImage(const QString& file)
{
    if (file.endsWith(QLatin1String(".tif")) || file.endsWith(QLatin1String(".tiff"))) {
        return QImage(file);
    }
    return ORVAFile::readFileAsImage(file);
}

/// "pin.tif" -> "pin@4x.tif"
QString fineFile(const QString& file)
{
    const int dot = file.lastIndexOf(QLatin1Char('.'));
    return dot < 0 ? QString() : file.left(dot) + QStringLiteral("@%1x").arg(fineness) + file.mid(dot);
}

} // namespace

ORVAGLTexture::~ORVAGLTexture()
{
    if (_texture) {
        if (ORVASharedGLWidget* const widget = ORVASharedGLWidget::getSharedGLWidget()) {
            widget->makeCurrent();
            freeTexture();
        }
    }
}

// --- data ------------------------------------------------------------------------------------------------------------

bool ORVAGLTexture::loadImage(const QString& file)
{
    const QImage image = readImage(file);
    if (image.isNull()) {
        return false;
    }
    setDataFromImage(image, false);
    const QString fine = fineFile(file);
    if (ORVAFile::exists(fine)) {
        _fine = readImage(fine);
    }
    return true;
}

void ORVAGLTexture::setDataFromImage(const QImage& image, bool alphaFromColor)
{
    QImage pixels = image.convertToFormat(QImage::Format_RGBA8888);
    allocateData(pixels.width(), pixels.height(), byteType, 4);
    auto* to = static_cast<uchar*>(_data.get());
    for (int y = 0; y < _height; ++y) {
        std::memcpy(to, pixels.constScanLine(y), size_t(_width) * 4);
        if (alphaFromColor) {
            for (uchar* pixel = to; pixel < to + size_t(_width) * 4; pixel += 4) {
                pixel[3] = uchar((pixel[0] + pixel[1] + pixel[2]) / 3);
            }
        }
        to += size_t(_width) * 4;
    }
}

bool ORVAGLTexture::setImageFromKX(void* output, int slice, int timePoint, int longestSide)
{
    int sx = 0;
    int sy = 0;
    int sz = 0;
    int sc = 0;
    int st = 0;
    int su = 0;
    if (KXImageGetSize6D(output, &sx, &sy, &sz, &sc, &st, &su) || sx <= 0 || sy <= 0) {
        return false;
    }
    double minimum = 0;
    double maximum = 0;
    if (KXImageGetMinValue(output, &minimum) || KXImageGetMaxValue(output, &maximum)) {
        return false;
    }
    // A slice that may not stay in the cache would be read anew for each row, for many minutes.
    int type = 0;
    int bytesPerVoxel = 0;
    if (KXImageGetType(output, &type, &bytesPerVoxel) ||
        qint64(sx) * sy * sc * bytesPerVoxel / 1024 > KXCacheGetMaxSizeKB() / 2) {
        return false;
    }
    const int components = std::min(sc, 3);
    const double reduction = std::max(1.0, double(std::max(sx, sy)) / longestSide);
    const int width = std::max(1, int(sx / reduction));
    const int height = std::max(1, int(sy / reduction));

    // Up to this many rows make one of the result: enough against flicker, and far fewer than a large image has.
    constexpr int rowsPerPixel = 3;
    std::vector<uchar> row(size_t(sx) * components);
    std::vector<int> sums(size_t(width) * components);
    std::vector<uchar> result(size_t(width) * height * components);
    const double targetMaximum = maximum > minimum ? 255.99 : 0;
    for (int y = 0; y < height; ++y) {
        const int firstRow = int(qint64(y) * sy / height);
        const int rows = std::max(1, int(qint64(y + 1) * sy / height) - firstRow);
        const int taken = std::min(rows, rowsPerPixel);
        std::fill(sums.begin(), sums.end(), 0);
        for (int i = 0; i < taken; ++i) {
            void* buffer = row.data();
            if (KXImageGetScaledTile6D(
                    output, &buffer, 0, firstRow + i * rows / taken, slice, 0, timePoint, 0, sx, 1, 1, components, 1, 1,
                    byteType, minimum, maximum, 0, targetMaximum)) {
                return false;
            }
            // The channels arrive one behind the other.
            for (int x = 0; x < width; ++x) {
                const int first = int(qint64(x) * sx / width);
                const int last = std::max(first + 1, int(qint64(x + 1) * sx / width));
                for (int c = 0; c < components; ++c) {
                    const uchar* const channel = row.data() + size_t(c) * sx;
                    int sum = 0;
                    for (int from = first; from < last; ++from) {
                        sum += channel[from];
                    }
                    sums[size_t(x) * components + c] += sum / (last - first);
                }
            }
        }
        std::transform(
            sums.begin(), sums.end(), result.begin() + std::ptrdiff_t(y) * width * components,
            [taken](int sum) { return uchar(sum / taken); });
    }
    allocateData(width, height, byteType, components);
    std::memcpy(_data.get(), result.data(), result.size());
    return true;
}

void ORVAGLTexture::setData(void* data, int width, int height, int dataType, int components)
{
    if (data != _data.get()) {
        _data.reset(data);
    }
    _width = width;
    _height = height;
    _dataType = dataType;
    _components = components;
    _fine = QImage();
    setDataChanged();
}

void ORVAGLTexture::allocateData(int width, int height, int dataType, int components)
{
    setData(
        std::malloc(size_t(width) * height * components * bytesPerValue(dataType)), width, height, dataType,
        components);
}

void* ORVAGLTexture::getReallocedData(int width, int height, int dataType, int components)
{
    if (!_data || width != _width || height != _height || dataType != _dataType || components != _components) {
        allocateData(width, height, dataType, components);
    }
    return _data.get();
}

void ORVAGLTexture::setDataChanged()
{
    _dataChanged = true;
    _patches.clear();
    _boxScale = 0;
    // OpenGL hands out the names of deleted textures again, so that they alone don't tell contents apart.
    static quint32 revisions = 0;
    _revision = ++revisions;
}

void ORVAGLTexture::getSize(int& width, int& height) const
{
    width = _width;
    height = _height;
}

QImage ORVAGLTexture::picture() const
{
    if (_dataType < 0 || _dataType > 3) {
        std::cout << "ORVAGLTexture: cant handle " << KXNameFromDataType(_dataType) << std::endl;
        return {};
    }
    QImage image(_width, _height, QImage::Format_RGBA8888);
    const int step = bytesPerValue(_dataType);
    // The high byte of a 16-bit value is its second one.
    const uchar* from = static_cast<const uchar*>(_data.get()) + step - 1;
    for (int y = 0; y < _height; ++y) {
        uchar* to = image.scanLine(y);
        for (int x = 0; x < _width; ++x, to += 4, from += ptrdiff_t(step) * _components) {
            const bool colored = _components > 2;
            to[0] = from[0];
            to[1] = from[colored ? step : 0];
            to[2] = from[colored ? 2 * step : 0];
            to[3] = _components % 2 == 0 ? from[(_components - 1) * step] : 255;
        }
    }
    return image;
}

// --- textures --------------------------------------------------------------------------------------------------------

void ORVAGLTexture::freeTexture()
{
    if (_texture) {
        glDeleteTextures(1, &_texture);
    }
    killTexture();
}

void ORVAGLTexture::killTexture()
{
    _texture = 0;
    _patches.clear();
    _boxPatches.clear();
}

bool ORVAGLTexture::isTextureValid() const
{
    return _texture && glIsTexture(_texture);
}

const ORVAGLAtlas::Patch* ORVAGLTexture::patch(double wanted)
{
    if (!_data || std::max(_width, _height) > largestShared) {
        return nullptr;
    }
    const int finest = _fine.isNull() ? 0 : int(std::log2(fineness));
    const auto exponent = int(std::clamp(std::ceil(std::log2(wanted) - 0.01), -3.0, double(finest)));
    ORVAGLAtlas::Patch& patch = _patches[exponent];
    if (!ORVAGLAtlas::self().holds(patch)) {
        const QImage source = _fine.isNull() ? picture() : _fine;
        if (source.isNull()) {
            return nullptr;
        }
        const double factor = std::exp2(exponent);
        const QSize size(
            std::max(1, int(std::lround(_width * factor))), std::max(1, int(std::lround(_height * factor))));
        const QImage scaled = source.convertToFormat(QImage::Format_ARGB32_Premultiplied);
        ORVAGLAtlas::self().place(
            size == scaled.size() ? scaled : scaled.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation),
            patch);
    }
    return &patch;
}

void ORVAGLTexture::bindTexture()
{
    if (!_data || (!_dataChanged && isTextureValid())) {
        return;
    }
    _dataChanged = false;
    QImage image = _fine.isNull() ? picture() : _fine;
    if (image.isNull()) {
        return;
    }
    if (std::max(image.width(), image.height()) > largestTexture) {
        image = image.scaled(largestTexture, largestTexture, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    }
    image = image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    if (!isTextureValid()) {
        glGenTextures(1, &_texture);
    }
    glBindTexture(GL_TEXTURE_2D, _texture);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
    glTexParameteri(GL_TEXTURE_2D, GL_GENERATE_MIPMAP, GL_TRUE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    glTexImage2D(
        GL_TEXTURE_2D, 0, GL_RGBA8, image.width(), image.height(), 0, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV,
        image.constBits());
}

// --- drawing ---------------------------------------------------------------------------------------------------------

void ORVAGLTexture::draw(float x1, float y1, float x2, float y2)
{
    ORVAGLCanvas* const canvas = ORVAGLCanvas::current();
    const QPointF topLeft = canvas->map(x1, y1);
    const QPointF bottomRight = canvas->map(x2, y2);
    const QRectF rect(topLeft, bottomRight);
    if (const ORVAGLAtlas::Patch* const shared = patch(std::abs(rect.width()) / std::max(_width, 1))) {
        canvas->rectangle(rect, *shared);
        return;
    }
    bindTexture();
    if (_texture) {
        canvas->rectangle(rect, {0, 0, 1, 1, 0}, _texture, _revision);
    }
}

void ORVAGLTexture::draw(float x, float y)
{
    drawFlipped(x, y, false, false);
}

void ORVAGLTexture::drawFlipped(float x, float y, bool flipX, bool flipY)
{
    const float right = x + float(_width);
    const float bottom = y + float(_height);
    draw(flipX ? right : x, flipY ? bottom : y, flipX ? x : right, flipY ? y : bottom);
}

const ORVAGLAtlas::Patch* ORVAGLTexture::boxPatch(const QSize& pixels, float borderX, float borderY)
{
    const double scale = ORVAGLCanvas::current()->scale();
    if (!_data || pixels.isEmpty() || qint64(pixels.width()) * pixels.height() > largestBox) {
        return nullptr;
    }
    if (scale != _boxScale) {
        const QImage source = _fine.isNull() ? picture() : _fine;
        if (source.isNull()) {
            return nullptr;
        }
        _boxScale = scale;
        _boxPatches.clear();
        const QSize size = (QSize(_width, _height) * scale).expandedTo({1, 1});
        _boxSource = source.convertToFormat(QImage::Format_ARGB32_Premultiplied)
                         .scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    }
    ORVAGLAtlas::Patch& patch = _boxPatches[{pixels.width(), pixels.height()}];
    if (!ORVAGLAtlas::self().holds(patch)) {
        const auto split = [](int length, double border) {
            const int kept = std::min(int(std::lround(border)), length / 2);
            return std::array<int, 4>{0, kept, length - kept, length};
        };
        const auto fromX = split(_boxSource.width(), double(borderX) * scale);
        const auto fromY = split(_boxSource.height(), double(borderY) * scale);
        const auto toX = split(pixels.width(), double(borderX) * scale);
        const auto toY = split(pixels.height(), double(borderY) * scale);
        QImage box(pixels, QImage::Format_ARGB32_Premultiplied);
        box.fill(Qt::transparent);
        QPainter painter(&box);
        for (size_t row = 0; row < 3; ++row) {
            for (size_t column = 0; column < 3; ++column) {
                painter.drawImage(
                    QRect(QPoint(toX[column], toY[row]), QPoint(toX[column + 1] - 1, toY[row + 1] - 1)), _boxSource,
                    QRect(QPoint(fromX[column], fromY[row]), QPoint(fromX[column + 1] - 1, fromY[row + 1] - 1)));
            }
        }
        painter.end();
        if (!ORVAGLAtlas::self().place(box, patch)) {
            return nullptr;
        }
    }
    return &patch;
}

void ORVAGLTexture::drawModule(float x1, float y1, float x2, float y2, float borderX, float borderY)
{
    // On whole pixels, so that edges are sharp at every zoom.
    ORVAGLCanvas* const canvas = ORVAGLCanvas::current();
    const QPointF corner = canvas->map(x1, y1);
    const QSize pixels = (QSizeF(x2 - x1, y2 - y1) * canvas->scale()).toSize();
    if (const ORVAGLAtlas::Patch* const box = boxPatch(pixels, borderX, borderY)) {
        canvas->rectangle(QRectF(corner.toPoint(), pixels), *box);
        return;
    }
    const ORVAGLAtlas::Patch* const shared = patch(canvas->scale());
    if (!shared) {
        return;
    }
    const auto split = [](float from, float to, float share) {
        return std::array<float, 4>{from, from + (to - from) * share, to - (to - from) * share, to};
    };
    const auto s = split(shared->left, shared->right, borderX / float(_width));
    const auto t = split(shared->top, shared->bottom, borderY / float(_height));
    const float x[] = {x1, x1 + borderX, x2 - borderX, x2};
    const float y[] = {y1, y1 + borderY, y2 - borderY, y2};
    for (size_t row = 0; row < 3; ++row) {
        for (size_t column = 0; column < 3; ++column) {
            canvas->rectangle(
                QRectF(canvas->map(x[column], y[row]), canvas->map(x[column + 1], y[row + 1])),
                {s[column], t[row], s[column + 1], t[row + 1], shared->generation});
        }
    }
}
