// Images, icons, shortened texts and screenshots of controls.

#include "ORVABasics.h"
#include "ORVAFile.h"
#include "ORVAGalleryFiles.h"
#include "ORVAGLWidgets.h"
#include "ORVAMessage.h"
#include "ORVAPrefs.h"
#include "ORVAUtils.h"
#include "ORVAWidgetControl.h"
#include "sceneBridge.h"

#include <QAbstractButton>
#include <QFontMetrics>

QString ORVAWidgetControl::trimString(const QString& text, QWidget* widget, _trim mode)
{
    if (!widget || mode < TrimLeft || mode >= TrimNone) {
        return text;
    }
    const QFontMetrics metrics(widget->font());
    const int freeWidth = widget->contentsRect().width() - metrics.horizontalAdvance(QLatin1Char('X'));
    if (metrics.horizontalAdvance(text) <= freeWidth) {
        return text;
    }
    const QString dots = QStringLiteral("...");
    QString result;
    for (int kept = 1; kept <= text.length(); ++kept) {
        QString candidate = dots;
        if (mode != TrimLeft) {
            candidate.prepend(text.leftRef(kept));
        }
        if (mode != TrimRight) {
            candidate.append(text.rightRef(kept));
        }
        if (metrics.horizontalAdvance(candidate) >= freeWidth) {
            break;
        }
        result = candidate;
    }
    return result;
}

QImage ORVAWidgetControl::readImage(const QString& file, float scale)
{
    const QImage image = ORVAFile::readFileAsImage(file);
    if (image.isNull()) {
        if (!file.isEmpty()) {
            ORVAMessage message = orvaError(metaObject()->className());
            message << (ORVAFile::exists(file) ? "could not read existing image: " : "image file does not exist: ");
            message.escaped(file);
        }
        return image;
    }
    if (scale == 1.0f) {
        return image;
    }
    return image.scaled(
        qRound(static_cast<float>(image.width()) * scale), qRound(static_cast<float>(image.height()) * scale),
        Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

QImage ORVAWidgetControl::readImage(ORVATree* tree, float scale)
{
    const QString file = tree->getValue();
    if (file.isEmpty() || !ORVAFile::exists(file)) {
        orvaSemanticError(tree) << "image file does not exist";
        return {};
    }
    const QImage image = readImage(file, scale);
    if (image.isNull()) {
        orvaSemanticError(tree) << "could not read existing image";
    }
    return image;
}

QPixmap ORVAWidgetControl::readPixmap(const QString& file, float scale)
{
    return QPixmap::fromImage(readImage(file, scale));
}

QPixmap ORVAWidgetControl::readPixmap(ORVATree* tree, float scale)
{
    return QPixmap::fromImage(readImage(tree, scale));
}

QSize ORVAWidgetControl::defaultIconSize() const
{
    const int side = qRound(22 * _scaleFactor);
    return {side, side};
}

bool ORVAWidgetControl::createIconSetPixmap(
    QIcon& icon, const char* tag, QIcon::Mode mode, QIcon::State state, bool useControlSize, QSize* size)
{
    ORVATree* definition = constFindLocal(ORVATree::constString(tag));
    if (!definition) {
        return false;
    }
    const QPixmap pixmap = readPixmap(definition);
    if (size && useControlSize) {
        const bool hasOwnSize = _iconsTakeControlSize && minWidth() != -1 && minHeight() != -1;
        *size = hasOwnSize ? minSize() : defaultIconSize();
    } else if (size) {
        *size = pixmap.size();
    }
    icon.addPixmap(pixmap, mode, state);
    return true;
}

bool ORVAWidgetControl::createIconSet(QIcon& icon, QAbstractButton* button, bool useControlSize)
{
    static const struct
    {
        const char* tag;
        QIcon::Mode mode;
        QIcon::State state;
    } images[] = {
        {"normalOnImage", QIcon::Normal, QIcon::On},     {"normalOffImage", QIcon::Normal, QIcon::Off},
        {"activeOnImage", QIcon::Active, QIcon::On},     {"activeOffImage", QIcon::Active, QIcon::Off},
        {"disabledOnImage", QIcon::Disabled, QIcon::On}, {"disabledOffImage", QIcon::Disabled, QIcon::Off},
    };
    bool found = false;
    QSize size;
    for (const auto& image : images) {
        found |= createIconSetPixmap(
            icon, image.tag, image.mode, image.state, useControlSize, size.isEmpty() ? &size : nullptr);
    }
    if (found && button) {
        button->setIconSize(size);
        button->setMinimumSize(size);
    }
    return found;
}

bool ORVAWidgetControl::createScreenshot(const QString& filename)
{
    return createScreenshot(_widget, filename);
}

bool ORVAWidgetControl::createScreenshot(QWidget* widget, const QString& filename, int x, int y, int w, int h)
{
    const char* const name = metaObject()->className();
    const QString address = QStringLiteral("0x%1").arg(reinterpret_cast<quintptr>(widget), 0, 16);
    if (!widget) {
        orvaError(name) << "failed to create snapshot, widget == NULL";
        return false;
    }
    if (w == 0 || h == 0) {
        orvaError(name) << "failed to create snapshot: invalid size given: " << w << "x" << h << "(" << address << ")";
        return false;
    }
    if (widget->width() < 1 || widget->height() < 1) {
        orvaError(name) << "failed to create snapshot: the widget has an invalid size: " << widget->width() << "x"
                        << widget->height() << " (" << address << ")";
        return false;
    }
    if (!widget->isVisible()) {
        orvaError(name) << "failed to create snapshot: the widget is invisible (" << address << ")";
        return false;
    }
    const QPointer<QWidget> alive(widget);
    const QSize before = widget->size();
    // Viewers appear a moment after their window, and are hidden while it is minimised.
    const QList<QWidget*> children = widget->window()->findChildren<QWidget*>();
    for (QWidget* child : children) {
        if (child->property(orvaSceneViewerProperty).toBool()) {
            QMetaObject::invokeMethod(child, "delayedShow");
        }
    }
    // What a script has changed would reach the scene, the layout and the camera with the next events only. Scripts
    // that hear of it may close the panel.
    InvSensorManagerProcessDelayQueue(1);
    settleLayouts();
    InvSensorManagerProcessDelayQueue(1);
    if (alive && w > 0) {
        // A label beside it may have taken some room, or left some.
        w += alive->width() - before.width();
        h += alive->height() - before.height();
    }
    const QPixmap pixmap = ORVAUtils::createScreenshot(alive, x, y, w, h);
    if (pixmap.isNull()) {
        orvaError(name) << "failed to save snapshot";
        return false;
    }
    QImage image = pixmap.toImage();
    image.setText(QStringLiteral("Title"), applicationName());
    image.setText(QStringLiteral("Software"), QStringLiteral("Orvane"));
    image.setText(QStringLiteral("Comment"), QString());
    image.setText(QStringLiteral("TechInfo"), QString());
    if (!image.save(filename, orvaGetGraphicFormat(filename).toLatin1().constData())) {
        orvaError(name) << "failed to save snapshot";
        return false;
    }
    return true;
}

QString ORVAWidgetControl::createGlobalScreenshot()
{
    const QString application = applicationName();
    const QString file =
        orvaNewGalleryFile(QStringLiteral("screenshot_") + application + QLatin1Char('_'), QStringLiteral(".png"));
    if (file.isEmpty() || !createScreenshot(file)) {
        return {};
    }
    ORVAUtils::createThumbNail(64, file, file + QStringLiteral(".thumb.png"));
    orvaPrefs->emitGlobalScreenshotCreated(
        file, application, _module ? _module->type() : QString(), _module ? _module->name() : QString(), QString(),
        QString());
    return file;
}
