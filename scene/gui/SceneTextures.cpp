#include "SceneTextures.h"

#include <QBuffer>
#include <QFileInfo>
#include <QImageReader>
#include <QtEndian>

#include <Inventor/errors/SoDebugError.h>
#include <Inventor/SbImage.h>

#include <algorithm>
#include <cstring>
#include <limits>
#include <new>
#include <vector>

namespace {

constexpr int _maxSide = std::numeric_limits<short>::max();
/// A gigabyte, which the scene graph copies several times. Damaged files claim more.
constexpr qint64 _maxPixels = 1 << 28;

bool isPossible(const QSize& size)
{
    return !size.isEmpty() && size.width() <= _maxSide && size.height() <= _maxSide &&
           qint64(size.width()) * size.height() <= _maxPixels;
}

/// The picture format of old scenes, SGI's, which Qt doesn't know. Like textures it starts with the lowest row.
class RgbFile
{
public:
    explicit RgbFile(QByteArray bytes) : _bytes(std::move(bytes)) {}

    static bool isIt(const QByteArray& start) { return start.startsWith("\x01\xda"); }

    bool read(SbImage* image) const
    {
        const bool isPacked = number<quint8>(2) == 1;
        const int depth = number<quint8>(3);
        const int dimensions = number<quint16>(4);
        const QSize size(number<quint16>(6), dimensions > 1 ? number<quint16>(8) : 1);
        const int channels = dimensions > 2 ? number<quint16>(10) : 1;
        if (_bytes.size() < _headerSize || depth < 1 || depth > 2 || channels < 1 || channels > 4 ||
            !isPossible(size)) {
            return false;
        }
        std::vector<uchar> pixels(size_t(size.width()) * size.height() * channels);
        std::vector<uchar> row(size.width());
        for (int channel = 0; channel < channels; ++channel) {
            for (int y = 0; y < size.height(); ++y) {
                const int index = channel * size.height() + y;
                if (!(isPacked ? unpack(row, index, size.height() * channels, depth) : copy(row, index, depth))) {
                    return false;
                }
                uchar* target = &pixels[size_t(y) * size.width() * channels + channel];
                for (size_t x = 0; x < row.size(); ++x) {
                    target[x * channels] = row[x];
                }
            }
        }
        image->setValue(SbVec2s(short(size.width()), short(size.height())), channels, pixels.data());
        return true;
    }

private:
    static constexpr int _headerSize = 512;

    /// Zero beyond the end.
    template <class Number> Number number(qint64 offset) const
    {
        return offset + qint64(sizeof(Number)) <= _bytes.size() ? qFromBigEndian<Number>(_bytes.constData() + offset)
                                                                : Number(0);
    }

    bool copy(std::vector<uchar>& row, int index, int depth) const
    {
        const qint64 start = _headerSize + qint64(index) * row.size() * depth;
        if (start + qint64(row.size()) * depth > _bytes.size()) {
            return false;
        }
        for (size_t x = 0; x < row.size(); ++x) {
            row[x] = uchar(_bytes[int(start + x * depth)]);
        }
        return true;
    }

    /// Runs of equal values and runs of different ones. Of values with two bytes the first is enough.
    bool unpack(std::vector<uchar>& row, int index, int rowCount, int depth) const
    {
        qint64 at = number<quint32>(_headerSize + 4 * qint64(index));
        const qint64 end =
            std::min<qint64>(at + number<quint32>(_headerSize + 4 * qint64(rowCount + index)), _bytes.size());
        size_t x = 0;
        while (x < row.size()) {
            const int code = at + depth <= end ? uchar(_bytes[int(at + depth - 1)]) : 0;
            at += depth;
            const size_t count = code & 0x7f;
            const bool isCopied = code & 0x80;
            if (count == 0 || x + count > row.size() || at + qint64(isCopied ? count : 1) * depth > end) {
                return false;
            }
            for (size_t i = 0; i < count; ++i) {
                row[x++] = uchar(_bytes[int(at)]);
                at += isCopied ? depth : 0;
            }
            at += isCopied ? 0 : depth;
        }
        return true;
    }

    QByteArray _bytes;
};

void take(SbImage* image, const QImage& picture)
{
    const bool isGray = picture.isGrayscale() && !picture.hasAlphaChannel();
    const int channels = isGray ? 1 : picture.hasAlphaChannel() ? 4 : 3;
    const QImage source = picture.convertToFormat(
        isGray          ? QImage::Format_Grayscale8
        : channels == 4 ? QImage::Format_RGBA8888
                        : QImage::Format_RGB888);
    const size_t rowSize = size_t(source.width()) * channels;
    std::vector<uchar> pixels(rowSize * source.height());
    for (int y = 0; y < source.height(); ++y) {
        memcpy(&pixels[rowSize * (source.height() - 1 - y)], source.constScanLine(y), rowSize);
    }
    image->setValue(SbVec2s(short(source.width()), short(source.height())), channels, pixels.data());
}

bool readPicture(const QString& fileName, SbImage* image)
{
    QFile file(fileName);
    // Reading a device may never end.
    if (!QFileInfo(fileName).isFile() || !file.open(QIODevice::ReadOnly)) {
        return false;
    }
    if (RgbFile::isIt(file.peek(2))) {
        return RgbFile(file.readAll()).read(image);
    }
    QBuffer targa;
    QImageReader reader(fileName);
    if (fileName.endsWith(QLatin1String(".tga"), Qt::CaseInsensitive)) {
        // Qt knows these files by a mark at their end, which older ones lack.
        targa.setData(file.readAll() + QByteArray(8, '\0') + QByteArray("TRUEVISION-XFILE.", 18));
        targa.open(QIODevice::ReadOnly);
        reader.setDevice(&targa);
        reader.setFormat("tga");
    }
    // Some formats tell their size only with the picture. A drawing may name further files.
    if (reader.format().startsWith("svg") || (reader.size().isValid() && !isPossible(reader.size()))) {
        return false;
    }
    const QImage picture = reader.read();
    if (!isPossible(picture.size())) {
        return false;
    }
    take(image, picture);
    return true;
}

SbBool readTexture(const SbString& name, SbImage* image, void*)
{
    bool isRead = false;
    try {
        isRead = readPicture(QFile::decodeName(name.getString()), image);
    } catch (const std::bad_alloc&) {
        // A damaged file may claim gigabytes.
    }
    if (!isRead) {
        SoDebugError::postWarning("SceneBridge", "The texture %s can't be read.", name.getString());
        image->setValue(SbVec2s(0, 0), 0, nullptr);
    }
    // The scene graph would go on to say that it lacks a library.
    return TRUE;
}

} // namespace

void readTexturesWithQt()
{
    SbImage::addReadImageCB(readTexture, nullptr);
}
