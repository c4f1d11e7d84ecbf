#include "ORVAMovieCreationDialog.h"

#include "ORVAMovieCreator.h"
#include "ORVAPrefs.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QFileInfo>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMessageBox>
#include <QPushButton>
#include <QRadioButton>
#include <QSpinBox>

namespace {

constexpr float defaultFrameRate = 20;
constexpr int defaultQuality = 90;

const QString codecKey = QStringLiteral("MovieCreation/selectedCodec");
const QString qualityKey = QStringLiteral("MovieCreation/quality");
const QString createKey = QStringLiteral("MovieCreation/shouldCreateMovie");
const QString fileKey = QStringLiteral("MovieCreation/lastOutputFilename");

} // namespace

bool ORVAMovieCreationDialog::_askAgain = true;

ORVAMovieCreationDialog::ORVAMovieCreationDialog(QWidget* parent, float frameRate, const QString& outputFile)
    : QDialog(parent)
{
    setModal(true);
    _text =
        new QLabel(tr("<center>Please choose if you want to create a movie or keep the image frames.<p><b>Note:</b> "
                      "You will find the created movie/images in the Screenshot Gallery.</center>"));
    _text->setWordWrap(true);
    _dontAskAgain = new QCheckBox(tr("Don't ask this question again"));
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    connect(buttons, &QDialogButtonBox::accepted, this, &ORVAMovieCreationDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &ORVAMovieCreationDialog::reject);

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(6, 6, 6, 6);
    layout->setSpacing(6);
    layout->addWidget(_text);
    layout->addWidget(createKindGroup());
    layout->addWidget(createEncoderGroup(frameRate));
    layout->addWidget(createTargetGroup(outputFile));
    layout->addWidget(_dontAskAgain);
    layout->addWidget(buttons);

    connect(_createVideo, &QRadioButton::toggled, this, &ORVAMovieCreationDialog::radioChanged);
    const bool createsMovie = orvaPrefs->registryBool(createKey, true);
    (createsMovie ? _createVideo : _keepFrames)->setChecked(true);
    _encoderGroup->setEnabled(createsMovie);
}

QWidget* ORVAMovieCreationDialog::createKindGroup()
{
    auto* group = new QGroupBox(tr("Movie Creation"));
    _createVideo = new QRadioButton(tr("Create Video"));
    _keepFrames = new QRadioButton(tr("Don't create movie, keep frame images"));
    auto* layout = new QVBoxLayout(group);
    layout->addWidget(_createVideo);
    layout->addWidget(_keepFrames);
    return group;
}

QWidget* ORVAMovieCreationDialog::createEncoderGroup(float frameRate)
{
    _encoderGroup = new QGroupBox(tr("Movie Encoder"));
    _codecs = new QListWidget;
    _codecs->addItems(ORVAMovieCreator::availableCodecNames());
    _codecs->setMaximumHeight(_codecs->sizeHintForRow(0) * (_codecs->count() + 1));
    const QString codec = orvaPrefs->registryValue(codecKey, orvaPrefs->variable(QStringLiteral("DefaultMovieCodec")));
    _codecs->setCurrentRow(qMax(0, ORVAMovieCreator::availableCodecs().indexOf(codec)));

    _quality = new QSpinBox;
    _quality->setRange(1, 100);
    const int quality = orvaPrefs->registryInt(qualityKey);
    _quality->setValue(quality > 0 ? quality : defaultQuality);

    _frameRate = new QLineEdit(QString::number(double(frameRate > 0 ? frameRate : defaultFrameRate)));
    _frameRate->setMaximumWidth(150);

    auto* layout = new QFormLayout(_encoderGroup);
    layout->addRow(_codecs);
    layout->addRow(tr("Quality:"), _quality);
    layout->addRow(tr("Framerate:"), _frameRate);
    return _encoderGroup;
}

QWidget* ORVAMovieCreationDialog::createTargetGroup(const QString& outputFile)
{
    auto* group = new QGroupBox(tr("Output target"));
    _useGallery = new QCheckBox(tr("Use ScreenshotGallery (automatically generates filename)"));
    _useGallery->setChecked(outputFile.isEmpty());
    _fileName = new QLineEdit(outputFile.isEmpty() ? orvaPrefs->registryValue(fileKey) : outputFile);
    auto* browse = new QPushButton(tr("&Browse..."));
    connect(browse, &QPushButton::clicked, this, &ORVAMovieCreationDialog::browseOutputFile);

    _fileRow = new QWidget;
    useScreenshotGalleryChanged();
    connect(_useGallery, &QCheckBox::toggled, this, &ORVAMovieCreationDialog::useScreenshotGalleryChanged);
    auto* rowLayout = new QHBoxLayout(_fileRow);
    rowLayout->setContentsMargins(0, 0, 0, 0);
    rowLayout->addWidget(new QLabel(tr("Filename:")));
    rowLayout->addWidget(_fileName);
    rowLayout->addWidget(browse);

    auto* layout = new QVBoxLayout(group);
    layout->addWidget(_useGallery);
    layout->addWidget(_fileRow);
    return group;
}

float ORVAMovieCreationDialog::frameRate() const
{
    const float rate = _frameRate->text().toFloat();
    return rate > 0 ? rate : defaultFrameRate;
}

QString ORVAMovieCreationDialog::outputFile() const
{
    return _useGallery->isChecked() ? QString() : _fileName->text();
}

QString ORVAMovieCreationDialog::selectedCodec() const
{
    return ORVAMovieCreator::availableCodecs().value(_codecs->currentRow());
}

int ORVAMovieCreationDialog::quality() const
{
    return _quality->value();
}

bool ORVAMovieCreationDialog::shouldCreateMovie() const
{
    return _createVideo->isChecked();
}

void ORVAMovieCreationDialog::setMovieCreateOnly()
{
    _createVideo->setChecked(true);
    _keepFrames->hide();
    _dontAskAgain->hide();
    _text->setText(tr("<center>Please choose a movie encoder, the resulting movie will be put in the "
                      "ScreenshotGallery</center>"));
}

void ORVAMovieCreationDialog::radioChanged(int)
{
    _encoderGroup->setEnabled(shouldCreateMovie());
}

void ORVAMovieCreationDialog::useScreenshotGalleryChanged()
{
    _fileRow->setEnabled(!_useGallery->isChecked());
}

void ORVAMovieCreationDialog::browseOutputFile()
{
    const QString file = QFileDialog::getSaveFileName(
        this, tr("Select output AVI filename"), _fileName->text(), QStringLiteral("*.avi"));
    if (!file.isEmpty()) {
        _fileName->setText(file);
        _replaceable = file;
    }
}

bool ORVAMovieCreationDialog::mayWriteMovie()
{
    const QString file = outputFile();
    return !shouldCreateMovie() || file == _replaceable || !QFileInfo::exists(file) ||
           QMessageBox::question(
               this, windowTitle(), tr("%1 already exists.\nDo you want to replace it?").arg(file),
               QMessageBox::Yes | QMessageBox::No, QMessageBox::No) == QMessageBox::Yes;
}

void ORVAMovieCreationDialog::accept()
{
    // What follows a dot may be a date.
    const QString file = _fileName->text();
    if (shouldCreateMovie() && !file.isEmpty() && !file.endsWith(QLatin1String(".avi"), Qt::CaseInsensitive)) {
        _fileName->setText(file + QLatin1String(".avi"));
    }
    if (!mayWriteMovie()) {
        return;
    }
    _askAgain = !_dontAskAgain->isChecked();
    orvaPrefs->setRegistryValue(codecKey, selectedCodec());
    orvaPrefs->setRegistryInt(qualityKey, quality());
    orvaPrefs->setRegistryBool(createKey, shouldCreateMovie());
    if (!_fileName->text().isEmpty()) {
        orvaPrefs->setRegistryValue(fileKey, _fileName->text());
    }
    QDialog::accept();
}

#include "moc_ORVAMovieCreationDialog.cpp"
