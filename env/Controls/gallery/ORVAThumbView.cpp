/*
 * Shows shots as icons and hands their files to other programs as URLs. Each item is both an icon
 * and a screenshot file, so the view can ask it for its path. Clipboard and drag share one builder
 * for the selection.
 */
#include "ORVAThumbView.h"

#include <QClipboard>
#include <QDrag>
#include <QFileInfo>
#include <QGuiApplication>
#include <QMimeData>
#include <QUrl>

// The file base is initialised before the member, so thumbnailName() already knows the path here.
ORVAThumbViewItem::ORVAThumbViewItem(Q3IconView* parent, const QString& file)
    : Q3IconViewItem(parent), ORVAScreenshotFile(file), _thumbnail(thumbnailName())
{
    setPixmap(QPixmap::fromImage(_thumbnail));
    // "Shot_App_0012.png" is labelled "App 0012" and its comment; a name of another form, such as
    // "liver.png", gives "liver".
    const QString name =
        application().isEmpty() ? QFileInfo(file).completeBaseName() : application() + QLatin1Char(' ') + number();
    setText(name + QLatin1Char(' ') + _thumbnail.text(QStringLiteral("Comment")));
}

ORVAThumbView::ORVAThumbView(QWidget* parent) : Q3IconView(parent)
{
    setItemsMovable(false);
    setSelectionMode(Q3ListView::Extended);
    setResizeMode(Adjust);
    setMaxItemTextLength(20);
    setMaxItemWidth(64);
    setWordWrapIconText(false);
    setShowToolTips(true);
}

QStringList ORVAThumbView::fileNames(bool onlySelected) const
{
    QStringList files;
    for (int row = 0; row < count(); ++row) {
        if (!onlySelected || item(row)->isSelected()) {
            files.append(static_cast<ORVAThumbViewItem*>(item(row))->fileName());
        }
    }
    return files;
}

void ORVAThumbView::removeFile(const QString& file)
{
    // Going backwards keeps the rows still to come in place after a deletion, so a file listed
    // twice in a row loses both items.
    for (int row = count() - 1; row >= 0; --row) {
        auto* const thumb = static_cast<ORVAThumbViewItem*>(item(row));
        if (thumb->fileName() == file) {
            deleteItem(thumb);
        }
    }
}

QMimeData* ORVAThumbView::createSelectionData() const
{
    QList<QUrl> urls;
    for (const QString& file : fileNames(true)) {
        urls.append(QUrl::fromLocalFile(file));
    }
    if (urls.isEmpty()) {
        return nullptr;
    }
    auto selection = std::make_unique<QMimeData>();
    selection->setUrls(urls);
    return selection.release();
}

void ORVAThumbView::copyToClipboard()
{
    if (QMimeData* selection = createSelectionData()) {
        QGuiApplication::clipboard()->setMimeData(selection);
    }
}

QDrag* ORVAThumbView::dragObject()
{
    if (QMimeData* selection = createSelectionData()) {
        auto* const drag = new QDrag(this);
        drag->setMimeData(selection);
        drag->exec(Qt::CopyAction);
    }
    // The drag has already run to its end, so there is none left to hand over.
    return nullptr;
}

#include "moc_ORVAThumbView.cpp"
