#pragma once

#include "ORVAGUICoreExport.h"

#include <memory>
#include <QObject>
#include <QStringList>
#include <QThread>

/// Writes a series of image files into an AVI movie, on a thread of its own. Movies are written one after another.
class ORVAGUICORE_EXPORT ORVAMovieCreator : public QObject
{
    Q_OBJECT
public:
    explicit ORVAMovieCreator(QObject* parent);
    /// Ends the writing of a movie that is not ready.
    ~ORVAMovieCreator() override;

    /// Four-character codes, the recommended one first.
    static QStringList availableCodecs();
    static QStringList availableCodecNames();
    /// Null for a codec that is not available.
    static QString codecName(const QString& code);

    /// The files of the base path's directory whose names begin like its last part and end in the suffix, by name.
    void setInputFiles(const QString& basePath, const QString& suffix);
    QString file(int index) const;

    /// quality: 1 to 100, for codecs that know it. movieReady() follows. A file of that name is replaced at the end.
    void createMovie(float frameRate, const QString& outputFile, const QString& codec, int quality);
    void cancel();
    /// From the first file that can't be moved on, they stay where they are.
    bool moveInputFiles(const QString& targetDirectory);
    /// Why the last movie was not made, or which file could not be moved.
    QString failure() const { return _failure; }
    bool removeInputFiles();

signals:
    /// From 0 to 1.
    void progress(float done);
    /// True when the movie has every frame. Otherwise there is no new movie.
    void movieReady(bool success);

protected:
    void customEvent(QEvent* event) override;

private:
    void stop();
    void createMovieFromThread();
    bool writeMovie();
    bool writeFrames(const QString& fileName);
    bool fail(const QString& what);

    QString _inputDirectory;
    QStringList _inputFiles;
    float _frameRate = 0;
    QString _outputFile;
    QString _codec;
    int _quality = 0;
    bool _success = false;
    QString _failure;
    std::unique_ptr<QThread> _thread;
};
