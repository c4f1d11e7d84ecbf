/*
 * Puts a screenshot gallery into a panel and passes the calls of scripts on to it; setup() must
 * have run first, since it creates the gallery.
 */
#include "ORVAScreenshotGalleryControl.h"

#include "ORVAScreenshotGallery.h"

void ORVAScreenshotGalleryControl::setup(QWidget* parent)
{
    _gallery = new ORVAScreenshotGallery(parent);
    _widget = _gallery;
    if (ORVATree* application = findLocal(QStringLiteral("application"))) {
        _gallery->setApplication(application->getValue());
    }
}

void ORVAScreenshotGalleryControl::setDirectory(const QString& dir)
{
    _gallery->setDirectory(dir);
    // Also begins a new session, so a later load of recent shots leaves out older files.
    clear();
}

void ORVAScreenshotGalleryControl::setApplication(const QString& application)
{
    _gallery->setApplication(application);
    clear();
}

void ORVAScreenshotGalleryControl::clear()
{
    _gallery->clear();
}

void ORVAScreenshotGalleryControl::reload()
{
    _gallery->loadAllScreenshots();
}

#include "moc_ORVAScreenshotGalleryControl.cpp"
