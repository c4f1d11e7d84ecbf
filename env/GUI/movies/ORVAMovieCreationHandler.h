#pragma once

#include "ORVAGUICoreExport.h"

#include <memory>
#include <QObject>
#include <QString>

class ORVAMovieCreationDialog;
class ORVAMovieCreator;
class QProgressDialog;

/// Turns recorded frames into a movie or keeps them, as the user chooses, and tells the screenshot gallery of it.
///
/// It deletes itself when it is done. The program's end waits for it.
class ORVAGUICORE_EXPORT ORVAMovieCreationHandler : public QObject
{
    Q_OBJECT
public:
    ORVAMovieCreationHandler();
    ~ORVAMovieCreationHandler() override;

    /// The frames are FRAMEPATH*FRAMESUFFIX; their count is not needed. With createOnly they are the gallery's own and
    /// stay. The texts from title on go with the result to the gallery.
    void createMovie(
        const QString& framePath, const QString& frameSuffix, int count, float frameRate, const QString& outputFile,
        bool createOnly, const QString& title, const QString& moduleType, const QString& moduleName,
        const QString& comment, const QString& technicalInformation);

public slots:
    void createMovie();
    void movieReady(bool success);

private:
    void waitForEnd();
    void startMovie(const ORVAMovieCreationDialog& dialog);
    void keepFrames();
    QString galleryFile(const QString& suffix) const;
    void addToGallery(const QString& icon);

    ORVAMovieCreator* _creator = nullptr;
    std::unique_ptr<QProgressDialog> _progress;
    QString _framePath;
    QString _frameSuffix;
    float _frameRate = 0;
    QString _outputFile;
    /// What is made: the output file or a new entry of the gallery.
    QString _target;
    bool _createOnly = false;
    QString _title;
    QString _moduleType;
    QString _moduleName;
    QString _comment;
    QString _technicalInformation;
};
