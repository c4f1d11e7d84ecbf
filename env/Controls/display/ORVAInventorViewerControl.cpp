#include "ORVAInventorViewerControl.h"

#include "ORVAInventorViewer.h"
#include "ORVAMacroModule.h"
#include "ORVAMenuCreator.h"
#include "ORVAMessage.h"
#include "ORVAMovieCreationHandler.h"
#include "ORVAPrefs.h"
#include "ORVASoNodeField.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMenu>
#include <QTimer>

namespace {
constexpr int viewerLineWidth = 2;
}

ORVAInventorViewerControl::ORVAInventorViewerControl()
{
    _ignoreAutoLayout = true;
    _expandX = true;
    _expandY = true;
}

void ORVAInventorViewerControl::setup(QWidget* parent)
{
    static const QString* const borderTag = ORVATree::constString("border");
    static const QString* const delayTag = ORVATree::constString("delay");
    static const QString* const popupMenuTag = ORVATree::constString("popupMenu");
    const auto isOn = [this](const QString* tag, bool otherwise) {
        const ORVATree* const node = constFindLocal(tag);
        return node ? node->boolValue() : otherwise;
    };

    _border = isOn(borderTag, true);
    _viewer = new ORVAInventorViewer(parent);
    _widget = _viewer;
    _viewer->showDelayed(isOn(delayTag, true));
    _viewer->setHandleEventCB(handleViewerEventCB, this);
    _viewer->setMovieCB(handleMovieCB, this);
    _viewer->setSizeHint(QSize(200, 200));
    if (_border) {
        _viewer->setFrameStyle(QFrame::Panel | QFrame::Sunken);
        _viewer->setLineWidth(viewerLineWidth);
    }
    createViewer();
    _viewer->setMinimumSize(32, 32);
    if (ORVATree* menu = constFindLocal(popupMenuTag)) {
        _popupMenu = ORVAMenuCreator::createMenu(menu, _viewer, this, nullptr, nullptr, nullptr, _module, _windowID);
        _viewer->disableMenu();
    }
}

/// An event of this very viewer may have read the module anew. A deferred deletion waits for the end of that event.
void ORVAInventorViewerControl::followReload()
{
    auto* const event = new QObject(this);
    connect(event, &QObject::destroyed, this, &ORVAInventorViewerControl::createViewer);
    event->deleteLater();
}

/// Again when a module inside was read anew, which then has another viewer.
void ORVAInventorViewerControl::createViewer()
{
    static const QString* const cloneTag = ORVATree::constString("clone");
    static const QString* const typeTag = ORVATree::constString("type");

    auto* const field = static_cast<ORVASoNodeField*>(lookupField(_tree, "ORVASoNodeField"));
    if (!field || (_scene && field->value() == _scene)) {
        return;
    }
    _scene = field->value();
    const ORVATree* const clone = constFindLocal(cloneTag);
    const ORVATree* const type = constFindLocal(typeTag);
    _viewer->createViewer(field, clone && clone->boolValue(), type ? type->getValue() : QString());
    applyViewerTags();
    if (_popupMenu) {
        _viewer->disableMenu();
    }
    for (auto* read = qobject_cast<ORVAModule*>(field->owner()); read && read != _module; read = read->parent()) {
        connect(
            read, &ORVAModule::moduleReloaded, this, &ORVAInventorViewerControl::followReload, Qt::UniqueConnection);
    }
}

void ORVAInventorViewerControl::applyViewerTags()
{
    static const QString* const viewingTag = ORVATree::constString("viewing");
    static const QString* const popupTag = ORVATree::constString("popup");
    static const QString* const backgroundTag = ORVATree::constString("backgroundColor");
    static const QString* const valuesTag = ORVATree::constString("values");

    if (const ORVATree* viewing = constFindLocal(viewingTag)) {
        _viewer->setFieldValues(QStringLiteral("viewing ") + QLatin1String(viewing->boolValue() ? "TRUE" : "FALSE"));
    }
    if (const ORVATree* popup = constFindLocal(popupTag)) {
        _viewer->setFieldValues(
            QStringLiteral("popupMenuEnabled ") + QLatin1String(popup->boolValue() ? "TRUE" : "FALSE"));
    }
    if (const ORVATree* background = constFindLocal(backgroundTag)) {
        const QColor color = orvaPrefs->getColor(background->getValue());
        const auto part = [](int channel) { return QString::number(channel / 255.0, 'g', 6); };
        _viewer->setFieldValues(
            QStringLiteral("background %1 %2 %3").arg(part(color.red()), part(color.green()), part(color.blue())));
    }
    if (const ORVATree* values = constFindLocal(valuesTag)) {
        _viewer->setFieldValues(values->getValue());
    }
}

void ORVAInventorViewerControl::setSizeHint(const QSize& size)
{
    _viewer->setSizeHint(size);
}

void ORVAInventorViewerControl::setEventFilter(QObject* o)
{
    _eventFilter = o;
}

void ORVAInventorViewerControl::clearEventFilter()
{
    _eventFilter = nullptr;
}

bool ORVAInventorViewerControl::createScreenshot(const QString& filename)
{
    if (!_widget) {
        orvaError(metaObject()->className()) << "could not create screenshot, widget == NULL";
        return false;
    }
    const int frame = _border ? viewerLineWidth : 0;
    return ORVAWidgetControl::createScreenshot(
        _widget, filename, frame, frame, _widget->width() - 2 * frame, _widget->height() - 2 * frame);
}

int ORVAInventorViewerControl::handleViewerEventCB(void* control, void*, void* event)
{
    return static_cast<ORVAInventorViewerControl*>(control)->handleViewerEvent(static_cast<QEvent*>(event));
}

bool ORVAInventorViewerControl::handleViewerEvent(QEvent* event)
{
    switch (event->type()) {
    case QEvent::ContextMenu:
        if (_popupMenu) {
            event->accept();
            _popupMenu->exec(QCursor::pos());
            return true;
        }
        return false;
    case QEvent::FocusOut:
        // Another widget that takes over the focus keeps it.
        if (!QApplication::focusWidget()) {
            _widget->window()->setFocus(Qt::OtherFocusReason);
        }
        return false;
    case QEvent::KeyPress:
        if (static_cast<QKeyEvent*>(event)->key() == Qt::Key_F11) {
            event->accept();
            createGlobalScreenshot();
            return true;
        }
        [[fallthrough]];
    case QEvent::KeyRelease:
        return _eventFilter && _eventFilter->eventFilter(this, event);
    case QEvent::MouseMove:
        if (_eventFilter) {
            return _eventFilter->eventFilter(this, event);
        }
        [[fallthrough]];
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease: {
        ORVAWidgetControl* const window =
            _module ? _module->controlForWindowID(QStringLiteral("_window"), _windowID) : nullptr;
        return window && window->eventFilter(this, event);
    }
    default:
        return false;
    }
}

void ORVAInventorViewerControl::handleMovieCB(
    void* control, void*, const char* prefix, const char* suffix, int count, float rate, const char* file)
{
    static_cast<ORVAInventorViewerControl*>(control)->handleMovie(prefix, suffix, count, rate, file);
}

void ORVAInventorViewerControl::handleMovie(
    const char* prefix, const char* suffix, int count, float rate, const char* file)
{
    auto* const handler = new ORVAMovieCreationHandler; // deletes itself
    // Not at once: the viewer may be closing.
    QTimer::singleShot(
        0, handler,
        [=, frames = QString::fromLocal8Bit(prefix), ending = QString::fromLocal8Bit(suffix),
         movie = QString::fromUtf8(file), application = applicationName(), type = _module ? _module->type() : QString(),
         name = _module ? _module->name() : QString()] {
            handler->createMovie(frames, ending, count, rate, movie, false, application, type, name, {}, {});
        });
}

#include "moc_ORVAInventorViewerControl.cpp"
