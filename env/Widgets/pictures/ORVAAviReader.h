#pragma once

#include <QCoreApplication>
#include <QFile>
#include <QImage>

#include <vector>

/// The frames of an AVI file's first video stream, when they are Motion JPEG or uncompressed colours.
///
/// The frames are found without the file's index, so a recording that was broken off can be read as far as it got.
class ORVAAviReader
{
    Q_DECLARE_TR_FUNCTIONS(ORVAAviReader)
public:
    explicit ORVAAviReader(const QString& fileName);

    /// Empty when there is at least one frame to show.
    const QString& problem() const { return _problem; }
    int frameCount() const { return int(_frames.size()); }
    /// In seconds.
    double framePeriod() const { return _framePeriod; }
    /// Null for a frame that is empty or broken.
    QImage frame(int index);

private:
    struct Chunk
    {
        qint64 position;
        quint32 size;
    };

    QString read();
    void takeChunk(const QByteArray& name, const Chunk& chunk);
    void takeStreamHeader(const QByteArray& header);
    void takeFormat(const QByteArray& format);
    QImage uncompressed(const QByteArray& pixels) const;

    QFile _file;
    QString _problem;
    std::vector<Chunk> _frames;
    double _framePeriod = 0;
    int _streams = 0;
    /// Its number as the names of its chunks begin; empty until it is met.
    QByteArray _videoStream;
    QByteArray _codec;
    qint32 _width = 0;
    /// Negative when the rows run from top to bottom.
    qint32 _height = 0;
    int _bitsPerPixel = 0;
};
