#include "ORVAMovieCreationHandler.h"

#include "ORVAField.h"
#include "ORVAFieldList.h"
#include "ORVAGalleryFiles.h"
#include "ORVAGlobalResources.h"
#include "ORVAMessage.h"
#include "ORVAMovieCreationDialog.h"
#include "ORVAMovieCreator.h"
#include "ORVAPrefs.h"
#include "ORVASecureTimer.h"
#include "ORVAUtils.h"

#include <QApplication>
#include <QEventLoop>
#include <QFileInfo>
#include <QImage>
#include <QMessageBox>
#include <QProgressDialog>

ORVAMovieCreationHandler::ORVAMovieCreationHandler() : QObject(qApp)
{
    connect(qApp, &QCoreApplication::aboutToQuit, this, &ORVAMovieCreationHandler::waitForEnd);
}

ORVAMovieCreationHandler::~ORVAMovieCreationHandler() = default;

void ORVAMovieCreationHandler::waitForEnd()
{
    if (_progress) {
        _progress->show();
    }
    QEventLoop loop;
    connect(this, &QObject::destroyed, &loop, &QEventLoop::quit);
    loop.exec();
}

void ORVAMovieCreationHandler::createMovie(
    const QString& framePath, const QString& frameSuffix, int, float frameRate, const QString& outputFile,
    bool createOnly, const QString& title, const QString& moduleType, const QString& moduleName, const QString& comment,
    const QString& technicalInformation)
{
    _framePath = framePath;
    _frameSuffix = frameSuffix;
    _frameRate = frameRate;
    _outputFile = outputFile;
    _createOnly = createOnly;
    _title = title;
    _moduleType = moduleType;
    _moduleName = moduleName;
    _comment = comment;
    _technicalInformation = technicalInformation;
    createMovie();
}

void ORVAMovieCreationHandler::createMovie()
{
    ORVAMovieCreationDialog dialog(nullptr, _frameRate, _outputFile);
    dialog.setWindowTitle(tr("Movie Creation"));
    if (_createOnly) {
        dialog.setMovieCreateOnly();
    }
    const bool asks = _createOnly || ORVAMovieCreationDialog::shouldAsk();
    const bool accepted = (!asks && dialog.mayWriteMovie()) || dialog.exec() == QDialog::Accepted;

    _outputFile = dialog.outputFile();
    delete _creator;
    _creator = new ORVAMovieCreator(this);
    _creator->setInputFiles(_framePath, _frameSuffix);
    if (accepted && dialog.shouldCreateMovie()) {
        startMovie(dialog);
        return;
    }
    if (accepted) {
        keepFrames();
    } else if (!_createOnly) {
        _creator->removeInputFiles();
    }
    deleteLater();
}

QString ORVAMovieCreationHandler::galleryFile(const QString& suffix) const
{
    return orvaNewGalleryFile(QStringLiteral("movie_") + _title + QLatin1Char('_'), suffix);
}

void ORVAMovieCreationHandler::startMovie(const ORVAMovieCreationDialog& dialog)
{
    _target = _outputFile;
    if (_target.isEmpty()) {
        _target = galleryFile(QStringLiteral(".avi"));
        // Else another movie that is asked for before this one is written would get the same name.
        QFile(_target).open(QIODevice::WriteOnly);
    }
    connect(_creator, &ORVAMovieCreator::movieReady, this, &ORVAMovieCreationHandler::movieReady);

    _progress = std::make_unique<QProgressDialog>(tr("Writing the movie %1").arg(_target), tr("Cancel"), 0, 1000);
    _progress->setWindowTitle(tr("Movie Creation"));
    _progress->setMinimumDuration(1000);
    // The program may end while it is open, and waits then.
    _progress->setAttribute(Qt::WA_QuitOnClose, false);
    connect(_creator, &ORVAMovieCreator::progress, _progress.get(), [this](float done) {
        if (!_progress->wasCanceled()) {
            _progress->setValue(int(done * 1000));
        }
    });
    connect(_progress.get(), &QProgressDialog::canceled, _creator, &ORVAMovieCreator::cancel);
    _creator->createMovie(dialog.frameRate(), _target, dialog.selectedCodec(), dialog.quality());
}

void ORVAMovieCreationHandler::keepFrames()
{
    _target = _outputFile.isEmpty() ? galleryFile(QStringLiteral(".images")) : QFileInfo(_outputFile).path();
    const bool isMoved =
        !_target.isEmpty() && ORVAUtils::createDeepDirectory(_target) && _creator->moveInputFiles(_target);
    if (!isMoved) {
        const QString folder = QFileInfo(_framePath).path();
        (orvaError("ORVAMovieCreationHandler") << "frames of the movie are left in ").escaped(folder);
        const QString reason = _creator->failure();
        QMessageBox::warning(
            nullptr, tr("Orvane Movie creation"),
            tr("Not all frame images could be moved. The others are left in %1.\n\n%2")
                .arg(folder, reason.isEmpty() ? tr("could not create the folder %1").arg(_target) : reason));
        return;
    }
    _creator->setInputFiles(_target + QLatin1Char('/') + QFileInfo(_framePath).fileName(), _frameSuffix);
    addToGallery(QStringLiteral("imageStackIcon.png"));
}

void ORVAMovieCreationHandler::movieReady(bool success)
{
    const bool isCancelled = _progress && _progress->wasCanceled();
    _progress.reset();
    if (success) {
        addToGallery(QStringLiteral("movieIcon.png"));
        if (ORVAField* written = ORVAFieldList::findGlobalField(QStringLiteral("globalAviFileWritten"))) {
            written->setStringValue(_target);
        }
        if (!_createOnly) {
            _creator->removeInputFiles();
        }
        deleteLater();
        return;
    }
    if (_outputFile.isEmpty()) {
        QFile::remove(_target);
    }
    if (!isCancelled) {
        orvaError("ORVAMovieCreationHandler") << "movie creation failed, try again";
        QMessageBox::warning(
            nullptr, tr("Orvane Movie creation"),
            tr("The movie creation failed, try a different codec or keep the single frames.") + QStringLiteral("\n\n") +
                _creator->failure());
    }
    ORVAMovieCreationDialog::setShouldAsk(true);
    ORVASecureTimer::singleShot(0, this, SLOT(createMovie()));
}

void ORVAMovieCreationHandler::addToGallery(const QString& icon)
{
    if (!_outputFile.isEmpty()) {
        return;
    }
    const QString thumbNail = _target + QStringLiteral(".thumb.png");
    if (ORVAUtils::createThumbNail(64, _creator->file(0), thumbNail, ORVAGlobalResources::pixmap(icon))) {
        QImage image(thumbNail);
        image.setText(QStringLiteral("Title"), _title);
        image.setText(QStringLiteral("Software"), QStringLiteral("Orvane"));
        image.setText(QStringLiteral("Comment"), _comment);
        image.setText(QStringLiteral("TechInfo"), _technicalInformation);
        image.save(thumbNail, "PNG");
    }
    orvaPrefs->emitGlobalScreenshotCreated(_target, _title, _moduleType, _moduleName, _comment, _technicalInformation);
}

#include "moc_ORVAMovieCreationHandler.cpp"
