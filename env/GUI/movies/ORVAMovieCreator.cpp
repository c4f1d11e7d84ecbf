#include "ORVAMovieCreator.h"

#include "ORVAAviFile.h"
#include "ORVAFile.h"
#include "ORVAMessage.h"
#include "ORVAPrefs.h"

#include <QCoreApplication>
#include <QDir>
#include <QEvent>
#include <QImage>
#include <QMutex>

namespace {

constexpr double longestPeriod = 1e6; // milliseconds

const struct
{
    const char* code;
    const char* description;
} codecs[] = {{"MJPG", "Motion JPEG"}, {"DIB ", "Uncompressed"}};

/// How far the movie is, from 0 to 1; sent from the writing thread.
class ORVAMovieCreatorEvent : public QEvent
{
public:
    static constexpr auto eventType = QEvent::Type(QEvent::User + 400);

    ORVAMovieCreatorEvent(float progress, bool done) : QEvent(eventType), _progress(progress), _done(done) {}
    float progress() const { return _progress; }
    bool isDone() const { return _done; }

private:
    float _progress;
    bool _done;
};

} // namespace

ORVAMovieCreator::ORVAMovieCreator(QObject* parent) : QObject(parent) {}

ORVAMovieCreator::~ORVAMovieCreator()
{
    stop();
}

void ORVAMovieCreator::stop()
{
    if (_thread) {
        _thread->requestInterruption();
        _thread->wait();
    }
}

QStringList ORVAMovieCreator::availableCodecs()
{
    QStringList result;
    for (const auto& codec : codecs) {
        result.append(QString::fromLatin1(codec.code));
    }
    return result;
}

QStringList ORVAMovieCreator::availableCodecNames()
{
    QStringList result;
    for (const auto& codec : codecs) {
        result.append(codecName(QString::fromLatin1(codec.code)));
    }
    return result;
}

QString ORVAMovieCreator::codecName(const QString& code)
{
    for (const auto& codec : codecs) {
        if (code == QLatin1String(codec.code)) {
            return QStringLiteral("%1 (%2)").arg(QLatin1String(codec.description), code);
        }
    }
    return {};
}

void ORVAMovieCreator::setInputFiles(const QString& basePath, const QString& suffix)
{
    const QFileInfo base(basePath);
    _inputDirectory = base.path();
    _inputFiles.clear();
    const QStringList names = QDir(_inputDirectory).entryList(QDir::Files, QDir::Name | QDir::IgnoreCase);
    for (const QString& name : names) {
        if (name.length() >= base.fileName().length() + suffix.length() && name.startsWith(base.fileName()) &&
            name.endsWith(suffix)) {
            _inputFiles.append(name);
        }
    }
}

QString ORVAMovieCreator::file(int index) const
{
    return _inputDirectory + QLatin1Char('/') + _inputFiles.value(index);
}

void ORVAMovieCreator::createMovie(float frameRate, const QString& outputFile, const QString& codec, int quality)
{
    stop();
    _frameRate = frameRate;
    _outputFile = outputFile;
    _codec = codec;
    _quality = quality;
    _thread.reset(QThread::create([this] { createMovieFromThread(); }));
    _thread->start();
}

void ORVAMovieCreator::createMovieFromThread()
{
    static QMutex oneMovieAtATime;
    const QMutexLocker lock(&oneMovieAtATime);
    _success = writeFrames();
    QCoreApplication::postEvent(this, new ORVAMovieCreatorEvent(1, true));
}

bool ORVAMovieCreator::writeFrames()
{
    ORVAAviFile* avi =
        createAvi(_outputFile, static_cast<int>(qBound(1.0, 1000.0 / double(_frameRate), longestPeriod)));
    if (!avi) {
        (orvaError("ORVAMovieCreator") << "could not create the movie file ").escaped(_outputFile);
        return false;
    }
    bool complete = !_inputFiles.isEmpty();
    QSize size;
    for (int i = 0; i < _inputFiles.size(); ++i) {
        if (_thread->isInterruptionRequested()) {
            complete = false;
            break;
        }
        QCoreApplication::postEvent(this, new ORVAMovieCreatorEvent(float(i) / float(_inputFiles.size()), false));
        const QImage frame(file(i));
        if (frame.isNull()) {
            (orvaError("ORVAMovieCreator") << "image could not be read ").escaped(file(i));
            complete = false;
            continue;
        }
        if (!size.isValid()) {
            size = frame.size();
            setAviVideoCompression(avi, frame, {_codec.toLatin1(), _quality});
        }
        if (frame.size() != size) {
            (orvaError("ORVAMovieCreator") << "images in movie vary in size, image skipped ").escaped(file(i));
            complete = false;
            continue;
        }
        if (addAviFrame(avi, frame) != AVIERR_OK) {
            complete = false;
            break;
        }
    }
    complete = closeAvi(avi) == AVIERR_OK && complete;
    if (!complete) {
        QFile::remove(_outputFile);
    }
    return complete;
}

void ORVAMovieCreator::customEvent(QEvent* event)
{
    if (event->type() != ORVAMovieCreatorEvent::eventType) {
        return;
    }
    const auto* news = static_cast<ORVAMovieCreatorEvent*>(event);
    orvaPrefs->showSplashMessage(QStringLiteral("creating movie"), news->progress());
    if (news->isDone()) {
        emit movieReady(_success);
    }
}

bool ORVAMovieCreator::moveInputFiles(const QString& targetDirectory)
{
    if (QDir(targetDirectory) == QDir(_inputDirectory)) {
        return true;
    }
    bool moved = true;
    for (int i = 0; i < _inputFiles.size(); ++i) {
        const QString target = targetDirectory + QLatin1Char('/') + _inputFiles[i];
        // Frames of an earlier movie that happen to have the same names are not to be lost.
        if (QFile::exists(target) || !ORVAFile::copyFile(file(i), target)) {
            (orvaError("ORVAMovieCreator") << "could not move ").escaped(file(i) + QStringLiteral(" to ") + target);
            moved = false;
        } else {
            QFile::remove(file(i));
        }
    }
    QDir().rmdir(_inputDirectory);
    return moved;
}

bool ORVAMovieCreator::removeInputFiles()
{
    bool removed = true;
    for (int i = 0; i < _inputFiles.size(); ++i) {
        removed &= QFile::remove(file(i));
    }
    QDir().rmdir(_inputDirectory);
    return removed;
}

#include "moc_ORVAMovieCreator.cpp"
