#include "ORVAMovieCreator.h"

#include "NewFile.h"
#include "ORVAAviFile.h"
#include "ORVAFile.h"
#include "ORVAMessage.h"
#include "ORVAPrefs.h"

#include <QCoreApplication>
#include <QDir>
#include <QEvent>
#include <QImage>
#include <QMutex>
#include <unistd.h>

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

void ORVAMovieCreator::cancel()
{
    if (_thread) {
        _thread->requestInterruption();
    }
}

void ORVAMovieCreator::createMovieFromThread()
{
    static QMutex oneMovieAtATime;
    const QMutexLocker lock(&oneMovieAtATime);
    _failure.clear();
    _success = writeMovie();
    QCoreApplication::postEvent(this, new ORVAMovieCreatorEvent(1, true));
}

/// The first failure is the reason for the others.
bool ORVAMovieCreator::fail(const QString& what)
{
    orvaError("ORVAMovieCreator").escaped(what);
    if (_failure.isEmpty()) {
        _failure = what;
    }
    return false;
}

bool ORVAMovieCreator::writeMovie()
{
    const auto systemFailed = [this] {
        return fail(QStringLiteral("could not write %1: %2").arg(_outputFile, qt_error_string()));
    };
    NewFile::Replacement movie;
    const int file = movie.open(QFile::encodeName(_outputFile).toStdString());
    if (file < 0) {
        return systemFailed();
    }
    const bool isWritten = writeFrames(movie.path().empty() ? _outputFile : QFile::decodeName(movie.path().c_str()));
    const bool isClosed = close(file) == 0;
    return isWritten && ((isClosed && movie.commit()) || systemFailed());
}

bool ORVAMovieCreator::writeFrames(const QString& fileName)
{
    ORVAAviFile* avi = createAvi(fileName, static_cast<int>(qBound(1.0, 1000.0 / double(_frameRate), longestPeriod)));
    if (!avi) {
        return fail(QStringLiteral("could not create the movie file ") + _outputFile);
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
            complete = fail(QStringLiteral("image could not be read ") + file(i));
            continue;
        }
        if (!size.isValid()) {
            size = frame.size();
            setAviVideoCompression(avi, frame, {_codec.toLatin1(), _quality});
        }
        if (frame.size() != size) {
            complete = fail(QStringLiteral("images in movie vary in size, image skipped ") + file(i));
            continue;
        }
        if (addAviFrame(avi, frame) != AVIERR_OK) {
            break;
        }
    }
    QString reason;
    if (closeAvi(avi, &reason) != AVIERR_OK) {
        return fail(QStringLiteral("could not write %1: %2").arg(_outputFile, reason));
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
    emit progress(news->progress());
    if (news->isDone()) {
        emit movieReady(_success);
    }
}

bool ORVAMovieCreator::moveInputFiles(const QString& targetDirectory)
{
    if (QDir(targetDirectory) == QDir(_inputDirectory)) {
        return true;
    }
    _failure.clear();
    for (int i = 0; i < _inputFiles.size(); ++i) {
        const QString target = targetDirectory + QLatin1Char('/') + _inputFiles[i];
        // Frames of an earlier movie that happen to have the same names are not to be lost.
        QString reason = QStringLiteral("there is such a file");
        if (QFile::exists(target) || !ORVAFile::copyFile(file(i), target, &reason)) {
            return fail(QStringLiteral("could not move %1 to %2: %3").arg(file(i), target, reason));
        }
        QFile::remove(file(i));
    }
    QDir().rmdir(_inputDirectory);
    return true;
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
