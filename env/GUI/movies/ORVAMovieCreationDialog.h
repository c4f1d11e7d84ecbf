#pragma once

#include "ORVAGUICoreExport.h"

#include <QDialog>

class QCheckBox;
class QGroupBox;
class QLabel;
class QLineEdit;
class QListWidget;
class QRadioButton;
class QSpinBox;

/// Asks what becomes of recorded frames: a movie, and of what kind, or the frames themselves.
///
/// The answers are stored with the user's settings.
class ORVAGUICORE_EXPORT ORVAMovieCreationDialog : public QDialog
{
    Q_OBJECT
public:
    /// Without an output file, the result goes to the screenshot gallery.
    ORVAMovieCreationDialog(QWidget* parent, float frameRate, const QString& outputFile);

    float frameRate() const;
    /// Empty for the screenshot gallery.
    QString outputFile() const;
    QString selectedCodec() const;
    int quality() const;
    bool shouldCreateMovie() const;
    /// Asks when the movie would take the place of a file.
    bool mayWriteMovie();
    /// The frames are the gallery's and stay there.
    void setMovieCreateOnly();

    /// False while the user wants the stored answers to be taken.
    static bool shouldAsk() { return _askAgain; }
    static void setShouldAsk(bool on) { _askAgain = on; }

    void accept() override;

public slots:
    void radioChanged(int);
    void browseOutputFile();
    void useScreenshotGalleryChanged();

private:
    QWidget* createKindGroup();
    QWidget* createEncoderGroup(float frameRate);
    QWidget* createTargetGroup(const QString& outputFile);

    static bool _askAgain;
    /// The file dialog has asked already.
    QString _replaceable;

    QLabel* _text;
    QRadioButton* _createVideo;
    QRadioButton* _keepFrames;
    QGroupBox* _encoderGroup;
    QListWidget* _codecs;
    QSpinBox* _quality;
    QLineEdit* _frameRate;
    QCheckBox* _useGallery;
    QWidget* _fileRow;
    QLineEdit* _fileName;
    QCheckBox* _dontAskAgain;
};
