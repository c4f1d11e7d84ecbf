#include "ORVAImageControl.h"

#include "ORVAImageView.h"

ORVAImageControl::ORVAImageControl()
{
    _expandX = true;
    _expandY = true;
}

void ORVAImageControl::setup(QWidget* parent)
{
    _view = new ORVAImageView(parent);
    _frame = _view;
    _widget = _view;
    handleFrameTags();
}

void ORVAImageControl::setupTypicalTags()
{
    static const QString* const imageTag = ORVATree::constString("image");
    static const QString* const scaleFactorTag = ORVATree::constString("scaleFactor");
    static const QString* const autoResizeTag = ORVATree::constString("autoResize");

    if (ORVATree* file = constFindLocal(imageTag)) {
        QImage image = readImage(file, 1);
        const ORVATree* const scale = constFindLocal(scaleFactorTag);
        if (scale && !image.isNull()) {
            const QSize size = image.size() * double(scale->floatValue());
            image = image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        }
        _view->setImage(image);
    }
    if (const ORVATree* autoResize = constFindLocal(autoResizeTag)) {
        _autoResize = autoResize->boolValue();
    }
    updateSizeHint();
}

void ORVAImageControl::updateSizeHint()
{
    const QSize size = _view->image().size() * double(_scaleFactor);
    setSizeHint(size);
    if (!_autoResize) {
        _view->setFixedSize(size);
    }
}

void ORVAImageControl::setPixmapFile(const QString& filename)
{
    setImage(readImage(filename, 1));
}

void ORVAImageControl::setImageFile(const QString& filename)
{
    setPixmapFile(filename);
}

void ORVAImageControl::setPixmap(const QPixmap& pixmap)
{
    setImage(pixmap.toImage());
}

void ORVAImageControl::setImage(const QImage& image)
{
    _view->setImage(image);
    updateSizeHint();
}

void ORVAImageControl::setSizeHint(const QSize& size)
{
    _view->setSizeHint(size);
}

#include "moc_ORVAImageControl.cpp"
