#pragma once

#include "ORVAControlsExport.h"

#include <QDateTime>
#include <QWidget>

class ORVAImageView;
class ORVALazyMoviePlayer;
class ORVAScreenshotFile;
class ORVAThumbView;
class Q3IconViewItem;
class QLabel;
class QMenu;
class QStackedWidget;

/// Thumbnails of the screenshots and movies that the program has written, with a preview of the current one.
///
/// It starts empty and shows each new one as the preferences announce it.
class ORVACONTROLS_EXPORT ORVAScreenshotGallery : public QWidget
{
    Q_OBJECT
public:
    explicit ORVAScreenshotGallery(QWidget* parent);

public slots:
    void globalScreenshotCreated(
        const QString& filename, const QString& application, const QString& module, const QString& instanceName,
        const QString& comment, const QString& techInfo);
    /// Only that application's files are shown from now on; empty for all.
    void setApplication(const QString& name) { _application = name; }
    /// Where files are loaded from, and new ones are copied to; empty for the user's screenshot directory.
    void setDirectory(const QString& name) { _directory = name; }
    /// Also begins a new session.
    void clear();
    void loadAllScreenshots() { loadScreenshots(true); }
    void loadSessionScreenshots() { loadScreenshots(false); }
    QStringList selectedScreenshots() const;
    QStringList screenshots() const;
    void currentChanged(Q3IconViewItem* item);
    void contextMenuRequested(Q3IconViewItem* item, const QPoint& pos);
    void doubleClicked(Q3IconViewItem* item);
    void openExternal();
    void saveAs();
    void deleteSelected();
    /// From the only selected or else the current item, if it is a series of frames.
    void createMovie();

protected:
    bool createItemWhenMatched(const QString& file);
    void loadScreenshots(bool all);

private:
    void emptyView();
    /// With an extension that suits the shot. Empty when the user declines.
    QString askForTarget(const ORVAScreenshotFile& shot);

    QString _directory;
    QString _application;
    QDateTime _startTime = QDateTime::currentDateTimeUtc();
    ORVAThumbView* _thumbView;
    QStackedWidget* _preview;
    ORVAImageView* _imageView;
    ORVALazyMoviePlayer* _moviePlayer;
    QLabel* _info;
    QMenu* _menu;
};
