#pragma once

#include <QElapsedTimer>
#include <QImage>
#include <QTemporaryDir>

class SoViewerNode;

/// Keeps what a viewer shows as numbered files at a steady rate, however often the viewer draws.
///
/// The files go with the recorder unless they were handed over.
class FrameRecorder
{
public:
    /// Takes the picture that was just drawn in the current OpenGL context. All frames get the size of the first.
    void grab(const QSize& size);
    /// Asks the node for a movie of the frames up to now.
    void handOver(SoViewerNode& node);

private:
    QString fileOf(int frame) const;
    void writeDueFrames();

    QTemporaryDir _folder;
    QElapsedTimer _clock;
    QImage _picture;
    int _count = 0;
    bool _hasFailed = false;
};
