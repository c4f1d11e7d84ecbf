/*
 * Writes QImage frames to an AVI movie, as JPEGs or as raw pixels. createAvi opens the file,
 * setAviVideoCompression may choose the codec before the first frame, addAviFrame encodes and
 * appends, and closeAvi completes the file and frees the handle. Sizes and counts not yet known
 * are written as zero and filled in by seeking back, in endSegment for a segment and in finish for
 * the header. Once a codec is refused or a frame cannot be written, failed stays set: further
 * frames are refused and closeAvi reports an error.
 */
#include "ORVAAviFile.h"

#include "ORVAFile.h"

#include <initializer_list>
#include <memory>
#include <QBuffer>
#include <QFile>
#include <QImage>
#include <QImageWriter>
#include <QSize>
#include <QtEndian>
#include <vector>

// The file is a row of RIFF segments below 1 GB each, so that movies of any length can be read. The first one begins
// with a header of fixed size, which is written again with the final numbers at the end. Each segment has an index of
// its frames and the header one of the segments; the first segment's frames are listed once more in the old form.

namespace {

constexpr qint64 segmentLimit = qint64(1) << 30;
// Also fixes the room for the header's table of segments: 256 entries of 16 bytes are 4096 bytes.
constexpr int maximumSegments = 256;
// Four bytes of name and four of size; the size does not count these eight.
constexpr int chunkHeaderSize = 8;
constexpr quint32 keyFrame = 0x10;
constexpr quint32 hasIndex = 0x10;

/// Everything in the file is made of little-endian 32-bit numbers, four-character codes among them.
QByteArray longs(std::initializer_list<quint32> values)
{
    QByteArray result(int(values.size() * sizeof(quint32)), Qt::Uninitialized);
    char* to = result.data();
    for (const quint32 value : values) {
        qToLittleEndian(value, to);
        to += sizeof(quint32);
    }
    return result;
}

quint32 code(const char* characters)
{
    // Reads four bytes, so the text must have at least four characters. longs writes them back in
    // the same order, whatever the machine's byte order.
    return qFromLittleEndian<quint32>(characters);
}

quint32 shorts(int low, int high)
{
    // shorts(640, 480) gives 0x01e00280, which longs stores as 640 and then 480, in 16 bits each.
    return quint32(low & 0xffff) | quint32(high) << 16;
}

quint32 lowHalf(qint64 value)
{
    return quint32(value);
}

quint32 highHalf(qint64 value)
{
    return quint32(quint64(value) >> 32);
}

QByteArray chunk(const char* name, const QByteArray& content)
{
    // Content of 16 bytes makes 24 bytes in the file with a size field of 16. No padding is added,
    // so odd content needs an extra byte from the caller, as in addFrame.
    return longs({code(name), quint32(content.size())}) + content;
}

QByteArray list(const char* name, const QByteArray& content)
{
    // The list's name is part of its content and so counts in the size.
    return chunk("LIST", name + content);
}

/// Rows from bottom to top, each padded to a multiple of four bytes.
QByteArray uncompressed(const QImage& frame)
{
    const QImage pixels = frame.convertToFormat(QImage::Format_BGR888);
    const int rowLength = pixels.width() * 3;
    // A width of 5 gives 15 bytes, rounded up to 16; the extra byte keeps the zero it was filled
    // with.
    const int paddedLength = (rowLength + 3) & ~3;
    QByteArray result(paddedLength * pixels.height(), '\0');
    for (int y = 0; y < pixels.height(); ++y) {
        const auto* row = reinterpret_cast<const char*>(pixels.constScanLine(pixels.height() - 1 - y));
        std::copy(row, row + rowLength, result.data() + qptrdiff(y) * paddedLength);
    }
    return result;
}

// Returns an empty array when encoding fails, which addAviFrame treats like a failed write.
QByteArray compressed(const QImage& frame, int quality)
{
    QByteArray result;
    QBuffer buffer(&result);
    QImageWriter writer(&buffer, "jpg");
    writer.setQuality(quality);
    // A frame in shades of grey would make a JPEG of another kind than its neighbours.
    return writer.write(frame.convertToFormat(QImage::Format_RGB32)) ? result : QByteArray();
}

} // namespace

struct ORVAAviFile
{
    // A period of zero or less becomes 1 ms, so the frame rate never has a zero divisor.
    ORVAAviFile(const QString& fileName, int period) : file(fileName), framePeriod(quint32(qMax(1, period))) {}

    bool isCompressed() const { return compression.codec != "DIB "; }
    const char* frameName() const { return isCompressed() ? "00dc" : "00db"; }
    bool write(const QByteArray& data) { return ORVAFile::writeWhole(file, data.constData(), data.size()); }
    struct Frame
    {
        qint64 position; ///< of its data
        quint32 size;
    };
    struct Segment
    {
        qint64 start;
        qint64 frameList; ///< where the list's name stands
        std::vector<Frame> frames;
        // Stays 0 until endSegment has written the index, so the header is complete only after
        // that.
        qint64 index = 0;
        quint32 indexSize = 0;
    };

    QByteArray header() const;
    bool beginSegment();
    bool endSegment();
    bool addFrame(const QByteArray& data);
    bool finish();

    QFile file;
    quint32 framePeriod; ///< milliseconds
    ORVAAviCompression compression;
    // Set by choosing a codec or by the first frame, whichever comes first; from then on the codec
    // is fixed.
    bool hasCompression = false;
    bool failed = false;
    // Invalid until the codec or first frame sets it; after that each frame must have this size.
    QSize size;
    quint32 frameCount = 0;
    quint32 largestFrame = 0;
    std::vector<Segment> segments;
};

QByteArray ORVAAviFile::header() const
{
    const auto width = quint32(size.width());
    const auto height = quint32(size.height());
    const quint32 codec = isCompressed() ? code(compression.codec) : 0;
    const quint32 imageSize = ((width * 3 + 3) & ~3u) * height;
    const auto framesOfFirst = segments.empty() ? 0 : quint32(segments.front().frames.size());

    // The duration is in microseconds here and a fraction in the stream's header: a period of 40
    // ms gives 40000 and 1000 / 40, or 25 frames a second. This part counts the first segment's
    // frames, the stream all of them.
    const QByteArray movie =
        longs({framePeriod * 1000, 0, 0, hasIndex, framesOfFirst, 0, 1, largestFrame, width, height, 0, 0, 0, 0});
    const QByteArray stream = longs(
        {code("vids"), code(compression.codec), 0, 0, 0, framePeriod, 1000, 0, frameCount, largestFrame, ~0u, 0, 0,
         shorts(size.width(), size.height())});
    const QByteArray format = longs({40, width, height, shorts(1, 24), codec, imageSize, 10000, 10000, 0, 0});

    QByteArray index = longs({4, quint32(segments.size()), code(frameName()), 0, 0, 0});
    for (const Segment& segment : segments) {
        index +=
            longs({lowHalf(segment.index), highHalf(segment.index), segment.indexSize, quint32(segment.frames.size())});
    }
    // Zeros fill the unused entries, so the header is equally long for one segment or 256, and
    // finish can overwrite it without touching the frames behind it.
    index += QByteArray((maximumSegments - int(segments.size())) * 16, '\0');

    return list(
        "hdrl", chunk("avih", movie) +
                    list("strl", chunk("strh", stream) + chunk("strf", format) + chunk("indx", index)) +
                    list("odml", chunk("dmlh", longs({frameCount}) + QByteArray(244, '\0'))));
}

bool ORVAAviFile::beginSegment()
{
    if (segments.size() == maximumSegments) {
        return false;
    }
    const qint64 start = file.pos();
    const QByteArray beginning =
        segments.empty() ? longs({code("RIFF"), 0, code("AVI ")}) + header() : longs({code("RIFF"), 0, code("AVIX")});
    if (!write(beginning + longs({code("LIST"), 0, code("movi")}))) {
        return false;
    }
    // The last four bytes written are the name movi, so the list begins at pos - 4, and its size
    // field lies four bytes before that.
    segments.push_back({start, file.pos() - 4, {}});
    return true;
}

/// Writes the indices and fills in the sizes.
bool ORVAAviFile::endSegment()
{
    Segment& segment = segments.back();
    const auto count = int(segment.frames.size());
    segment.index = file.pos();
    QByteArray index = longs(
        {shorts(2, 0x100), quint32(count), code(frameName()), lowHalf(segment.frameList), highHalf(segment.frameList),
         0});
    index.reserve(index.size() + count * 8);
    for (const Frame& frame : segment.frames) {
        // Offsets count from the list's name: the first frame's data is at 4 + 8 = 12, after the
        // name and the chunk's header.
        index += longs({quint32(frame.position - segment.frameList), frame.size});
    }
    index = chunk("ix00", index);
    // Taken after chunk() has added its header: two frames give 8 + 24 + 2 * 8 = 48 bytes.
    segment.indexSize = quint32(index.size());
    bool written = write(index);

    // The index just written still belongs to the movi list, while idx1 follows behind it, so the
    // list's end must be noted between the two.
    const qint64 endOfList = file.pos();
    if (segments.size() == 1) {
        QByteArray oldIndex;
        oldIndex.reserve(count * 16);
        for (const Frame& frame : segment.frames) {
            // The old form points to the chunk's header and not to its data, so the first frame
            // has 12 - 8 = 4.
            oldIndex += longs(
                {code(frameName()), keyFrame, quint32(frame.position - chunkHeaderSize - segment.frameList),
                 frame.size});
        }
        written = written && write(chunk("idx1", oldIndex));
    }
    const qint64 end = file.pos();
    // The last seek returns to the end, because the next segment begins at the current position.
    return written && file.seek(segment.start + 4) && write(longs({quint32(end - segment.start - chunkHeaderSize)})) &&
           file.seek(segment.frameList - 4) && write(longs({quint32(endOfList - segment.frameList)})) && file.seek(end);
}

bool ORVAAviFile::addFrame(const QByteArray& data)
{
    const bool isFull = !segments.empty() && file.pos() - segments.back().start + data.size() > segmentLimit;
    // The full segment must be closed first: endSegment works on segments.back(), which
    // beginSegment replaces.
    if ((isFull && !endSegment()) || ((isFull || segments.empty()) && !beginSegment())) {
        return false;
    }
    const auto length = quint32(data.size());
    // Chunks start at even offsets, so odd data is followed by a zero byte that its length does
    // not count.
    if (!write(longs({code(frameName()), length})) || !write(data) ||
        (length % 2 == 1 && !write(QByteArray(1, '\0')))) {
        return false;
    }
    // For 5 bytes of data the position is now 6 past their start, hence both subtractions.
    segments.back().frames.push_back({file.pos() - length - length % 2, length});
    largestFrame = qMax(largestFrame, length);
    ++frameCount;
    return true;
}

bool ORVAAviFile::finish()
{
    if (failed) {
        return false;
    }
    if (segments.empty()) {
        // Without frames nothing was written, and the file stays empty; that counts as success.
        return true;
    }
    // endSegment comes first, as the header lists the index it writes. The header starts at 12,
    // behind RIFF, the size and the form name.
    return endSegment() && file.seek(12) && write(header());
}

namespace {

ORVAAviResult checkAvi(const ORVAAviFile* avi, const QImage& frame)
{
    if (!avi) {
        return AVIERR_BADHANDLE;
    }
    if (frame.isNull() || (avi->size.isValid() && frame.size() != avi->size)) {
        return AVIERR_BADPARAM;
    }
    return avi->failed ? AVIERR_ERROR : AVIERR_OK;
}

} // namespace

ORVAAviFile* createAvi(const QString& fileName, int framePeriod)
{
    auto avi = std::make_unique<ORVAAviFile>(fileName, framePeriod);
    // Without a buffer a full disk shows up in the write that hits it. If opening fails, the
    // object is freed and the caller gets null.
    return avi->file.open(QIODevice::WriteOnly | QIODevice::Truncate | QIODevice::Unbuffered) ? avi.release() : nullptr;
}

ORVAAviResult setAviVideoCompression(ORVAAviFile* avi, const QImage& firstFrame, const ORVAAviCompression& compression)
{
    const ORVAAviResult problem = checkAvi(avi, firstFrame);
    if (problem != AVIERR_OK) {
        return problem;
    }
    if (avi->hasCompression) {
        return AVIERR_COMPRESSOR;
    }
    if (compression.codec != "MJPG" && compression.codec != "DIB ") {
        // An unknown codec spoils the handle: later frames get AVIERR_ERROR, and closeAvi must
        // still be called to free it.
        avi->failed = true;
        return AVIERR_NOCOMPRESSOR;
    }
    avi->compression = compression;
    avi->hasCompression = true;
    avi->size = firstFrame.size();
    return AVIERR_OK;
}

ORVAAviResult addAviFrame(ORVAAviFile* avi, const QImage& frame)
{
    const ORVAAviResult problem = checkAvi(avi, frame);
    if (problem != AVIERR_OK) {
        return problem;
    }
    // A first frame without a chosen codec settles on the default one, and a later
    // setAviVideoCompression gets AVIERR_COMPRESSOR.
    avi->hasCompression = true;
    avi->size = frame.size();
    const QByteArray data = avi->isCompressed() ? compressed(frame, avi->compression.quality) : uncompressed(frame);
    if (data.isEmpty() || !avi->addFrame(data)) {
        avi->failed = true;
        return AVIERR_FILEWRITE;
    }
    return AVIERR_OK;
}

ORVAAviResult closeAvi(ORVAAviFile* avi, QString* reason)
{
    if (!avi) {
        return AVIERR_BADHANDLE;
    }
    // Frees the handle and closes the file on success and failure alike, so the pointer must not
    // be used again.
    const std::unique_ptr<ORVAAviFile> owned(avi);
    if (owned->finish()) {
        return AVIERR_OK;
    }
    if (reason) {
        *reason = owned->file.errorString();
    }
    return AVIERR_FILEWRITE;
}
