/*
 * Lists shots as thumbnails, previews the current one and offers to open, copy, save, delete or
 * turn it into a movie. Items arrive in two ways, announced by the preferences or loaded from a
 * directory, and both pass through the same application filter. A change of the current item leads
 * to currentChanged(), which fills the image view or the movie player and the text below. Setting
 * the application or directory does not touch the items already shown; a clear or load has to
 * follow. Dialogs run their own event loop, in which the gallery may be destroyed, so code after
 * them checks a guarded pointer first.
 */
#include "ORVAScreenshotGallery.h"

#include "ORVABasics.h"
#include "ORVAFile.h"
#include "ORVAImageView.h"
#include "ORVAMessage.h"
#include "ORVAMovieCreationHandler.h"
#include "ORVAMoviePlayerWidget.h"
#include "ORVAPrefs.h"
#include "ORVAThumbView.h"

#include <QBoxLayout>
#include <QFileDialog>
#include <QGroupBox>
#include <QLabel>
#include <QMenu>
#include <QMessageBox>
#include <QPointer>
#include <QSplitter>
#include <QStackedWidget>

/// Makes its player when it is first shown.
class ORVALazyMoviePlayer : public QWidget
{
public:
    explicit ORVALazyMoviePlayer(QWidget* parent) : QWidget(parent)
    {
        (new QHBoxLayout(this))->setContentsMargins(0, 0, 0, 0);
    }

    void setFilename(const QString& filename)
    {
        // Kept even without a player, so that the one made later starts with the file chosen last.
        _filename = filename;
        if (_player) {
            _player->setFilename(filename);
        }
    }

    void setVisible(bool visible) override
    {
        // QStackedWidget shows its pages through this virtual method, so a gallery in which no
        // movie is ever chosen never builds a player.
        if (visible && !_player) {
            _player = new ORVAMoviePlayerWidget(this);
            _player->setShowControls(true);
            _player->setFilename(_filename);
            layout()->addWidget(_player);
        }
        QWidget::setVisible(visible);
    }

private:
    QString _filename;
    ORVAMoviePlayerWidget* _player = nullptr;
};

namespace {

const QString saveAsPathKey = QStringLiteral("ScreenShotGallerySaveAsPath");

void reportShot(const char* failure, const QString& file)
{
    orvaError("ORVAScreenshotGallery") << failure << file.toHtmlEscaped();
}

/// The only selected item, else the current one, or null.
const ORVAThumbViewItem* chosenShot(const ORVAThumbView* view)
{
    // With one selected item the current one does not matter; with three selected, or none, the
    // current one is taken. The cast holds because createItemWhenMatched() puts nothing but
    // ORVAThumbViewItem objects into the view.
    const QList<QListWidgetItem*> selected = view->selectedItems();
    return static_cast<ORVAThumbViewItem*>(selected.size() == 1 ? selected.first() : view->currentItem());
}

QImage readShot(const QString& file)
{
    const QImage image(file);
    if (image.isNull()) {
        reportShot("could not open ", file);
    }
    return image;
}

void saveShot(const ORVAScreenshotFile& shot, const QString& target)
{
    // A movie is copied byte for byte, so its format stays. An image is decoded and written anew
    // in the format that the target's extension names, so a ".png" shot can become a ".jpg".
    if (shot.isMovie()) {
        if (!ORVAFile::copyFile(shot.fileName(), target)) {
            reportShot("could not create movie ", target);
        }
        return;
    }
    const QImage image = readShot(shot.fileName());
    if (image.isNull()) {
        return;
    }
    ORVASaveFile file(target);
    // The chain stops at the first failure, so commit() is reached only after the whole image has
    // been encoded.
    if (!file.open(QIODevice::WriteOnly) || !image.save(&file, orvaGetGraphicFormat(target).toLatin1().constData()) ||
        !file.commit()) {
        reportShot("could not save image ", target);
    }
}

} // namespace

ORVAScreenshotGallery::ORVAScreenshotGallery(QWidget* parent)
    : QWidget(parent), _thumbView(new ORVAThumbView(this)), _preview(new QStackedWidget(this)),
      _imageView(new ORVAImageView(this)), _moviePlayer(new ORVALazyMoviePlayer(this)),
      _info(new QLabel(tr("<center>Press F11 on any Viewer<br>to create a screenshot</center>"), this)),
      _menu(new QMenu(this))
{
    _thumbView->setFrameStyle(QFrame::Panel | QFrame::Sunken);
    _imageView->setFrameStyle(QFrame::Panel | QFrame::Sunken);
    _preview->addWidget(_imageView);
    _preview->addWidget(_moviePlayer);
    _preview->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    _info->setTextFormat(Qt::RichText);
    _info->setWordWrap(true);

    auto* const box = new QGroupBox(this);
    auto* const splitter = new QSplitter(Qt::Vertical, box);
    splitter->addWidget(_thumbView);
    // A widget created with a splitter as its parent is inserted into it by Qt, here below the
    // thumbnails, so no addWidget() is needed.
    auto* const below = new QVBoxLayout(new QWidget(splitter));
    below->setContentsMargins(0, 0, 0, 0);
    below->addWidget(_preview);
    below->addWidget(_info);
    (new QHBoxLayout(box))->addWidget(splitter);
    auto* const outer = new QHBoxLayout(this);
    outer->setContentsMargins(0, 0, 0, 0);
    outer->addWidget(box);

    using Self = ORVAScreenshotGallery;
    connect(orvaPrefs, &ORVAPrefs::globalScreenshotCreated, this, &Self::globalScreenshotCreated);
    connect(_thumbView, qOverload<Q3IconViewItem*>(&Q3IconView::currentChanged), this, &Self::currentChanged);
    connect(_thumbView, &Q3IconView::contextMenuRequested, this, &Self::contextMenuRequested);
    connect(_thumbView, &Q3IconView::doubleClicked, this, &Self::doubleClicked);
}

// --- what is shown ---------------------------------------------------------------------------------------------------

void ORVAScreenshotGallery::globalScreenshotCreated(
    const QString& filename, const QString&, const QString&, const QString&, const QString&, const QString&)
{
    // The filter comes first, so shots of other applications are not copied either. The new item
    // refers to the original file; the copy appears in its place with the next load from the
    // directory.
    if (createItemWhenMatched(filename) && !_directory.isEmpty()) {
        ORVAScreenshotFile(filename).copyInto(_directory);
    }
}

bool ORVAScreenshotGallery::createItemWhenMatched(const QString& file)
{
    if (!_application.isEmpty() && !ORVAScreenshotFile(file).belongsTo(_application)) {
        return false;
    }
    new ORVAThumbViewItem(_thumbView, file);
    return true;
}

void ORVAScreenshotGallery::emptyView()
{
    // Asked before clear(), which leaves no current item to ask about. If there was none, the text
    // stays as it is, so a gallery not used yet keeps its hint about F11.
    const bool hadPreview = _thumbView->currentItem();
    _thumbView->clear();
    if (hadPreview) {
        currentChanged(nullptr);
    }
}

void ORVAScreenshotGallery::clear()
{
    emptyView();
    // Shots made before this moment no longer count as recent, though "Show all screenshots" still
    // finds them.
    _startTime = QDateTime::currentDateTimeUtc();
}

void ORVAScreenshotGallery::loadScreenshots(bool all)
{
    emptyView();
    const QString directory = _directory.isEmpty() ? orvaPrefs->variable(QStringLiteral("ScreenshotPath")) : _directory;
    if (directory.isEmpty()) {
        return;
    }
    // Searching for thumbnails finds pictures, movies and series alike, and leaves out a shot that
    // has no thumbnail. Time order is newest first, so reversing it adds the oldest first, as
    // announced shots are added, too.
    const QFileInfoList thumbnails = QDir(directory).entryInfoList(
        {QLatin1Char('*') + ORVAScreenshotFile::thumbnailSuffix}, QDir::Files | QDir::CaseSensitive,
        QDir::Time | QDir::Reversed);
    for (const QFileInfo& thumbnail : thumbnails) {
        // Not every file system knows when a file was made.
        const QDateTime made = thumbnail.birthTime().isValid() ? thumbnail.birthTime() : thumbnail.metadataChangeTime();
        // QDateTime compares points in time, so the UTC start time and a local file time can be
        // compared directly.
        if (all || made > _startTime) {
            // Cutting the ten characters of the suffix turns "Shot_App_0001.png.thumb.png" back
            // into "Shot_App_0001.png".
            createItemWhenMatched(thumbnail.absoluteFilePath().chopped(ORVAScreenshotFile::thumbnailSuffix.size()));
        }
    }
}

QStringList ORVAScreenshotGallery::selectedScreenshots() const
{
    return _thumbView->fileNames(true);
}

QStringList ORVAScreenshotGallery::screenshots() const
{
    return _thumbView->fileNames(false);
}

void ORVAScreenshotGallery::currentChanged(Q3IconViewItem* item)
{
    const auto* const shot = static_cast<ORVAThumbViewItem*>(item);
    const bool isMovie = shot && shot->isMovie();
    // Anything but a movie gives the player an empty name, so that it does not hold on to the
    // previous movie behind the image view.
    _moviePlayer->setFilename(isMovie ? shot->fileName() : QString());
    _preview->setCurrentWidget(isMovie ? static_cast<QWidget*>(_moviePlayer) : _imageView);
    if (!shot) {
        _info->setText(tr("Nothing selected"));
        _imageView->setImage({});
        return;
    }
    // The title is shown only while shots of all applications are mixed. Both texts come from the
    // thumbnail file and are escaped because the label renders rich text.
    QStringList lines = {
        _application.isEmpty() ? shot->thumbnail().text(QStringLiteral("Title")).toHtmlEscaped() : QString(),
        shot->thumbnail().text(QStringLiteral("Comment")).toHtmlEscaped()};
    // Without this, an empty title or comment would leave a blank line in the label.
    lines.removeAll(QString());
    _info->setText(QLatin1String("<center>") + lines.join(QLatin1String("<br>")) + QLatin1String("</center>"));
    // Only a picture is read at full size. A series shows its thumbnail, and so does a movie,
    // whose image view is hidden behind the player.
    _imageView->setImage(shot->isImage() ? readShot(shot->fileName()) : shot->thumbnail());
}

// --- what the user does with it --------------------------------------------------------------------------------------

void ORVAScreenshotGallery::contextMenuRequested(Q3IconViewItem*, const QPoint& pos)
{
    using Self = ORVAScreenshotGallery;
    // The menu is built anew each time, since its entries depend on the selection.
    _menu->clear();
    const int selected = selectedScreenshots().size();
    if (selected > 0 && _thumbView->currentItem()) {
        _menu->addAction(tr("Open in external Viewer"), this, &Self::openExternal);
        _menu->addAction(tr("Copy to clipboard"), _thumbView, &ORVAThumbView::copyToClipboard);
        // With exactly one item selected, chosenShot() returns that item and not null. With two or
        // more, neither "Create a movie" nor "Save As" is offered.
        if (selected == 1 && chosenShot(_thumbView)->isImageSeries()) {
            _menu->addAction(tr("Create a movie"), this, &Self::createMovie);
        } else if (selected == 1) {
            _menu->addAction(tr("Save As"), this, &Self::saveAs);
        }
        _menu->addSeparator();
        _menu->addAction(tr("Delete selected Screenshots"), this, &Self::deleteSelected);
        _menu->addSeparator();
    }
    _menu->addAction(tr("Show all screenshots"), this, &Self::loadAllScreenshots);
    _menu->addAction(tr("Show recent screenshots"), this, &Self::loadSessionScreenshots);
    // popup() returns at once, so the menu has to outlive this call and is therefore a member.
    _menu->popup(pos);
}

void ORVAScreenshotGallery::doubleClicked(Q3IconViewItem* item)
{
    if (item) {
        orvaPrefs->runCommandOnFile(QStringLiteral("open"), static_cast<ORVAThumbViewItem*>(item)->fileName());
    }
}

void ORVAScreenshotGallery::openExternal()
{
    for (const QString& file : selectedScreenshots()) {
        orvaPrefs->runCommandOnFile(QStringLiteral("open"), file);
    }
}

QString ORVAScreenshotGallery::askForTarget(const ORVAScreenshotFile& shot)
{
    static const QStringList imageExtensions = {".png", ".jpg", ".tiff", ".tif"};
    static const QStringList movieExtensions = {".avi"};

    const QString title = tr("Screenshot Gallery Save As");
    const QString filter = shot.isMovie() ? tr("Movie (*.avi)") : tr("Images (*.png *.tif *.jpg *.dcm)");
    // Becomes null when the gallery is destroyed while the file dialog is open. Nothing of this
    // object may be used after that.
    const QPointer<QWidget> alive(this);
    const QString chosen = QFileDialog::getSaveFileName(this, title, orvaPrefs->registryValue(saveAsPathKey), filter);
    if (chosen.isEmpty() || !alive) {
        return {};
    }
    // Remembers the folder for the next dialog, even if the user then declines to replace a file.
    orvaPrefs->setRegistryValue(saveAsPathKey, QFileInfo(chosen).absolutePath());

    // An extension that is not listed is kept as part of the name: "liver.v2" becomes
    // "liver.v2.png", and a movie gets ".avi".
    const QStringList& extensions = shot.isMovie() ? movieExtensions : imageExtensions;
    if (extensions.contains(QLatin1Char('.') + QFileInfo(chosen).suffix())) {
        return chosen;
    }
    // The dialog has asked about another name.
    const QString target = chosen + extensions.first();
    const QString question = tr("%1 already exists.\nDo you want to replace it?").arg(QFileInfo(target).fileName());
    const bool mayWrite =
        !QFileInfo::exists(target) ||
        QMessageBox::warning(this, title, question, QMessageBox::Yes | QMessageBox::No, QMessageBox::No) ==
            QMessageBox::Yes;
    return mayWrite ? target : QString();
}

void ORVAScreenshotGallery::saveAs()
{
    const QPointer<QWidget> alive(this);
    // The loop runs over a list of its own, so it stays valid if the gallery goes away during a
    // dialog. The remaining files are then skipped, as is a series, which has no single file to
    // save.
    for (const QString& file : selectedScreenshots()) {
        const ORVAScreenshotFile shot(file);
        const QString target = alive && (shot.isImage() || shot.isMovie()) ? askForTarget(shot) : QString();
        if (!target.isEmpty()) {
            saveShot(shot, target);
        }
    }
}

void ORVAScreenshotGallery::deleteSelected()
{
    // Those that the question is about, whatever becomes of the selection while it is open.
    const QStringList files = selectedScreenshots();
    if (files.isEmpty()) {
        return;
    }
    const QPointer<QWidget> alive(this);
    const auto answer = QMessageBox::question(
        this, tr("Screenshot Gallery"),
        tr("Are you sure you want to delete %1 screenshot(s) permanently?").arg(files.size()),
        QMessageBox::Ok | QMessageBox::Cancel, QMessageBox::Ok);
    if (answer != QMessageBox::Ok || !alive) {
        return;
    }
    // The player lets go of its movie first, because some platforms refuse to delete a file that
    // is still open.
    _moviePlayer->setFilename({});
    {
        // No preview of a neighbour that is about to go, too.
        const QSignalBlocker quiet(_thumbView);
        for (const QString& file : files) {
            // A shot that could not be deleted stays in the view, so the view keeps matching the
            // disk.
            if (ORVAScreenshotFile(file).remove()) {
                _thumbView->removeFile(file);
            }
        }
    }
    // The blocked signals did not update the preview, so this does it once for whatever is current
    // now. Null shows "Nothing selected".
    currentChanged(_thumbView->currentItem());
}

void ORVAScreenshotGallery::createMovie()
{
    // The menu offers this for a series only, but the slot can be called without the menu, so the
    // kind is checked again. For a series "Shot_App_0003.images" the handler gets the path up to
    // "Shot_App_0003.images/image" and the extension ".tif", which together describe the frames.
    const ORVAThumbViewItem* const series = chosenShot(_thumbView);
    if (!series || !series->isImageSeries()) {
        return;
    }
    // It deletes itself.
    (new ORVAMovieCreationHandler)
        ->createMovie(
            series->fileName() + QLatin1String("/image"), QStringLiteral(".tif"), -1, -1, {}, true,
            series->application(), {}, {}, series->thumbnail().text(QStringLiteral("Comment")),
            series->thumbnail().text(QStringLiteral("TechInfo")));
}

#include "moc_ORVAScreenshotGallery.cpp"
