#include "FrameRecorder.h"

#include "SoViewerNode.h"

#include <QFile>
#include <unistd.h>

#include <Inventor/errors/SoDebugError.h>
#include <Inventor/system/gl.h>

namespace {

constexpr int framesPerSecond = 25;
constexpr char framePrefix[] = "image";
constexpr char frameSuffix[] = ".tif";

} // namespace

QString FrameRecorder::fileOf(int frame) const
{
    return _folder.filePath(QString::asprintf("%s%07d%s", framePrefix, frame, frameSuffix));
}

void FrameRecorder::grab(const QSize& size)
{
    QImage picture(size, QImage::Format_RGBX8888);
    if (picture.isNull()) {
        return;
    }
    glReadPixels(0, 0, size.width(), size.height(), GL_RGBA, GL_UNSIGNED_BYTE, picture.bits());
    picture = picture.mirrored().convertToFormat(QImage::Format_RGB888);
    if (_picture.isNull()) {
        _clock.start();
    } else {
        writeDueFrames();
        // A view that has got another shape keeps it, between black bars.
        picture = picture.scaled(_picture.size(), Qt::KeepAspectRatio, Qt::SmoothTransformation);
        QRect frame = _picture.rect();
        frame.moveCenter(picture.rect().center());
        picture = picture.copy(frame);
    }
    _picture = picture;
}

void FrameRecorder::writeDueFrames()
{
    const qint64 lastDue = _clock.elapsed() * framesPerSecond / 1000;
    QByteArray written;
    while (_count <= lastDue && !_hasFailed) {
        // A picture that stood for long takes its room only once.
        const QString file = fileOf(_count);
        if (written.isEmpty() || link(written.constData(), QFile::encodeName(file).constData()) != 0) {
            written = QFile::encodeName(file);
            _hasFailed = !_folder.isValid() || !_picture.save(file);
        }
        if (_hasFailed) {
            QFile::remove(file);
            SoDebugError::post("FrameRecorder", "the recording ends here: could not write %s", written.constData());
        } else {
            ++_count;
        }
    }
}

void FrameRecorder::handOver(SoViewerNode& node)
{
    if (!_picture.isNull()) {
        writeDueFrames();
    }
    if (_count > 0) {
        _folder.setAutoRemove(false);
        const QByteArray prefix = QFile::encodeName(_folder.filePath(QLatin1String(framePrefix)));
        node.generateMovie(prefix.constData(), frameSuffix, _count, framesPerSecond, nullptr);
    }
}
