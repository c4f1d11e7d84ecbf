/*
 * Walks through the chunks of an AVI file once, when the reader is made, and notes where the
 * frames of the first video stream lie. The stream's header and format come before its frames and
 * tell the chunk names, frame period, size and codec. Frames are read and decoded only when asked
 * for, from the same open file. Whatever prevents showing them ends up as the text in _problem.
 */
#include "ORVAAviReader.h"

#include <QtEndian>

namespace {

constexpr int nameSize = 4;
constexpr int chunkHeaderSize = 8;
/// What is needed of a stream's header and format lies within this many bytes.
constexpr int headerSize = 28;
constexpr quint32 largestFrame = 1u << 30;
// Four zero bytes in the codec field of a format stand for uncompressed pixels.
const QByteArray noCodec(nameSize, '\0');

// A number that would reach past the end reads as 0, so headers that are cut short need no checks
// of their own.
template <class Number> Number numberAt(const QByteArray& bytes, int offset)
{
    return offset + int(sizeof(Number)) <= bytes.size() ? qFromLittleEndian<Number>(bytes.constData() + offset) : 0;
}

} // namespace

ORVAAviReader::ORVAAviReader(const QString& fileName) : _file(fileName)
{
    _problem = read();
}

QString ORVAAviReader::read()
{
    if (!_file.open(QIODevice::ReadOnly | QIODevice::Unbuffered)) {
        return _file.errorString();
    }
    const QByteArray start = _file.read(chunkHeaderSize + nameSize);
    if (!start.startsWith("RIFF") || !start.endsWith("AVI ")) {
        return tr("it is no AVI file");
    }
    // Lists hold nothing but their kind and further chunks, so they are simply entered.
    const qint64 end = _file.size();
    // takeChunk may move the file position, so each round seeks anew. Each step goes forward by at
    // least a chunk header, so the loop ends.
    for (qint64 position = 0; position + chunkHeaderSize <= end && _file.seek(position);) {
        const QByteArray header = _file.read(chunkHeaderSize);
        const QByteArray name = header.left(nameSize);
        const Chunk chunk{position + chunkHeaderSize, numberAt<quint32>(header, nameSize)};
        if (name == "RIFF" || name == "LIST") {
            // Only the header and the kind are skipped: the RIFF at 0 leads on to position 12,
            // where its first chunk begins.
            position = chunk.position + nameSize;
            continue;
        }
        // A zero name or a chunk that runs past the end ends the walk; the frames found before it
        // stay usable.
        if (name == noCodec || chunk.position + chunk.size > end) {
            break;
        }
        takeChunk(name, chunk);
        // Chunks are padded to even sizes: 5 bytes at position 20 are followed by the next chunk
        // at 26.
        position = chunk.position + chunk.size + chunk.size % 2;
    }

    if (_frames.empty() || _framePeriod <= 0) {
        return tr("it has no frames");
    }
    if (_codec != "MJPG" && !(_codec == noCodec && (_bitsPerPixel == 24 || _bitsPerPixel == 32))) {
        return tr("only Motion JPEG and uncompressed movies with 24 or 32 bits can be played");
    }
    return frame(0).isNull() ? tr("its first frame is broken") : QString();
}

void ORVAAviReader::takeChunk(const QByteArray& name, const Chunk& chunk)
{
    if (name == "strh") {
        takeStreamHeader(_file.read(qMin<qint64>(chunk.size, headerSize)));
    } else if (_videoStream.isEmpty()) {
        return;
    } else if (name == "strf" && _codec.isEmpty()) {
        // The first format after the video stream's header is taken as its own; once _codec is
        // filled, those of later streams are passed over.
        takeFormat(_file.read(qMin<qint64>(chunk.size, headerSize)));
    } else if ((name == _videoStream + "dc" || name == _videoStream + "db") && chunk.size <= largestFrame) {
        _frames.push_back(chunk);
    }
}

void ORVAAviReader::takeStreamHeader(const QByteArray& header)
{
    // Streams of other kinds count too, because chunk names carry the number among all streams: a
    // video stream that comes second has the frames "01dc" or "01db".
    const int stream = _streams++;
    if (header.startsWith("vids") && _videoStream.isEmpty()) {
        _videoStream = QByteArray::number(stream).rightJustified(2, '0');
        const auto rate = numberAt<quint32>(header, 24);
        // A scale of 1 and a rate of 25 give 0.04 seconds. A rate of 0 gives a period of 0, which
        // read() refuses.
        _framePeriod = rate > 0 ? double(numberAt<quint32>(header, 20)) / rate : 0;
    }
}

void ORVAAviReader::takeFormat(const QByteArray& format)
{
    _width = numberAt<qint32>(format, 4);
    _height = numberAt<qint32>(format, 8);
    _bitsPerPixel = numberAt<quint16>(format, 14);
    _codec = format.mid(16, nameSize).toUpper();
}

QImage ORVAAviReader::frame(int index)
{
    // An index outside the frames makes at() throw.
    const Chunk& chunk = _frames.at(size_t(index));
    const QByteArray data = _file.seek(chunk.position) ? _file.read(chunk.size) : QByteArray();
    return _codec == noCodec ? uncompressed(data) : QImage::fromData(data, "JPEG");
}

QImage ORVAAviReader::uncompressed(const QByteArray& pixels) const
{
    const qint64 rows = qAbs(qint64(_height));
    // Rows are padded to whole groups of 4 bytes: 5 pixels of 24 bits are 15 bytes and take 16.
    const qint64 rowSize = (qint64(_width) * _bitsPerPixel + 31) / 32 * 4;
    // Dividing the data size instead of multiplying the row size keeps huge dimensions from
    // overflowing, and rows is known not to be 0 by then.
    if (_width <= 0 || rows == 0 || rowSize > pixels.size() / rows) {
        return {};
    }
    // This image only borrows the bytes of the caller; the conversion below makes the copy that
    // can outlive them.
    const QImage stored(
        reinterpret_cast<const uchar*>(pixels.constData()), _width, int(rows), int(rowSize),
        _bitsPerPixel == 24 ? QImage::Format_BGR888 : QImage::Format_ARGB32);
    // The fourth byte of a pixel means nothing; this sets it.
    const QImage opaque = stored.convertToFormat(QImage::Format_RGB32);
    // A positive height means that the bottom row is stored first.
    return _height > 0 ? opaque.mirrored() : opaque;
}
