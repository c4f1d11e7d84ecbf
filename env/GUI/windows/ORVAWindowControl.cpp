#include "ORVAWindowControl.h"

#include "ORVACoreServices.h"
#include "ORVAGlobalEventFilter.h"
#include "ORVAGLWidgets.h"
#include "ORVAMessage.h"
#include "ORVAPanelManager.h"
#include "ORVAPanelTools.h"
#include "ORVAScreenFit.h"
#include "ORVAScriptSignalHandler.h"
#include "ORVAWidgetControlContextInfo.h"
#include "ORVAWidgetControlDropHandler.h"
#include "ORVAWidgetControlFactory.h"
#include "ORVAWidgetControlResizeHandler.h"
#include "sceneBridge.h"

#include <QApplication>
#include <QBitmap>
#include <QDialog>
#include <QKeyEvent>
#include <QLabel>
#include <QLayout>
#include <QMainWindow>
#include <QMouseEvent>
#include <QScreen>
#include <QScrollArea>
#include <QStyle>
#include <QTimer>

namespace {

constexpr int windowModes =
    ORVAModule::WindowIsMainWindow | ORVAModule::WindowHasParent | ORVAModule::WindowIsPlainWidget;

constexpr Qt::WindowFlags childWindowFlags()
{
    return Qt::Dialog | Qt::WindowSystemMenuHint | Qt::WindowMinimizeButtonHint | Qt::WindowMaximizeButtonHint |
           Qt::WindowCloseButtonHint;
}

const char* const className = "ORVAWindowControl";

/// As large as its content wants to be, and as small as the window.
class ContentScroller : public QScrollArea
{
public:
    explicit ContentScroller(QWidget* parent) : QScrollArea(parent)
    {
        setFrameShape(NoFrame);
        setWidgetResizable(true);
    }

    QSize sizeHint() const override
    {
        // The bar of one direction must not call for that of the other.
        const int bar = style()->pixelMetric(QStyle::PM_ScrollBarExtent);
        return widget() ? widget()->sizeHint() + QSize(bar, bar) : QScrollArea::sizeHint();
    }
};

} // namespace

ORVAWindowControl::ORVAWindowControl()
{
    _expandX = true;
    _expandY = true;
    connect(this, &ORVAWindowControl::hiddenCommandRequest, ORVAPanelTools::showMenu);
}

ORVAWindowControl::~ORVAWindowControl()
{
    if (_isPanel && ORVAPanelManager::self()) {
        ORVAPanelManager::self()->remove(this);
    }
    if (_module) {
        _module->deregisterControl(QStringLiteral("_window"), this, _windowID);
        deregisterControl();
        _module->deleteWindowID(_windowID);
    }
}

void ORVAWindowControl::setup(QWidget* parent)
{
    static const QMap<QString, QString> commands = {
        {QStringLiteral("wakeupCommand"), QStringLiteral("wakeupCommand()")},
        {QStringLiteral("shouldCloseCommand"), QStringLiteral("shouldCloseCommand()")},
    };
    _parentWidget = parent;
    _windowFlags = _contextInfo->windowFlags();
    _widget = createTopWidget();
    _widget->installEventFilter(this);
    _module->registerControl(QStringLiteral("_window"), this, _windowID);
    setupTitle();
    ORVAScriptSignalHandler::setupSignalHandlers(_tree, this, _module, _windowID, commands);
}

QWidget* ORVAWindowControl::createTopWidget()
{
    static const QString* const borderlessTag = ORVATree::constString("borderless");

    if (_windowFlags & ORVAModule::WindowIsModal) {
        _dialog = new QDialog(_parentWidget);
        _dialog->setModal(true);
        _dialog->setAttribute(Qt::WA_DeleteOnClose);
        (new QVBoxLayout(_dialog))->setContentsMargins(0, 0, 0, 0);
        return _dialog;
    }

    ORVAPanelManager* panels = ORVAPanelManager::self();
    if (panels && !(_windowFlags & ORVAModule::WindowIsApplication)) {
        panels->add(this);
        _isPanel = true;
    }
    if (!(_windowFlags & windowModes)) {
        _windowFlags |= panels ? panels->currentGlobalWindowMode() : ORVAModule::WindowHasParent;
    }

    Qt::WindowFlags flags;
    ORVATree* borderless = constFindLocal(borderlessTag);
    if ((_windowFlags & ORVAModule::WindowIsFrameless) || (borderless && borderless->boolValue())) {
        flags = Qt::FramelessWindowHint;
    }
    if (_windowFlags & ORVAModule::WindowIsPopup) {
        flags = Qt::Popup;
    }
    if ((_windowFlags & ORVAModule::WindowIsPlainWidget) && !(_windowFlags & ORVAModule::WindowIsMainWindow)) {
        auto* panel = new QWidget(_parentWidget, flags);
        (new QHBoxLayout(panel))->setContentsMargins(0, 0, 0, 0);
        return panel;
    }
    _mainWindow = createMainWindow(_windowFlags, flags);
    return _mainWindow;
}

QMainWindow* ORVAWindowControl::createMainWindow(int mode, Qt::WindowFlags flags) const
{
    QWidget* owner = nullptr;
    if (!(mode & ORVAModule::WindowIsMainWindow)) {
        owner = _parentWidget;
        if (!flags) {
            flags = childWindowFlags();
        } else if (flags != Qt::Popup) {
            flags |= Qt::Dialog;
        }
    }
    auto* window = new QMainWindow(owner, flags);
    window->setAttribute(Qt::WA_DeleteOnClose);
    return window;
}

void ORVAWindowControl::setupTitle()
{
    static const QString* const titleTag = ORVATree::constString("title");
    ORVATree* title = constFindLocal(titleTag);
    const QString text = _module->translate(title ? title : _tree.get());
    _widget->setWindowTitle(text.isEmpty() ? _module->type() : text);
    if (_windowFlags & ORVAModule::WindowFollowsName) {
        connect(_module, SIGNAL(moduleInstanceNameChanged()), this, SLOT(updateTitle()));
        updateTitle();
    }
}

void ORVAWindowControl::updateTitle()
{
    static const QString* const titleTag = ORVATree::constString("title");
    if (!_module) {
        return;
    }
    QString label = _module->name();
    if (!label.startsWith(_module->type())) {
        label = _module->type() + QLatin1Char('(') + label + QLatin1Char(')');
    }
    ORVATree* title = constFindLocal(titleTag);
    setTitle(label + QLatin1Char(' ') + (title ? _module->translate(title) : QStringLiteral("Panel")));
}

void ORVAWindowControl::setupChildren()
{
    if (!_widget) {
        return;
    }
    if (ORVAWidgetControlFactory::howManyWidgets(_tree) == 0) {
        auto* label = new QLabel(tr("No content specified"), _widget);
        label->setAlignment(Qt::AlignCenter);
        _content = label;
    } else {
        _contextInfo->setSecondRun(true);
        _content = ORVAWidgetControlFactory::createWidget(
            this, _widget, _tree, QStringLiteral("TabView"), _module, _contextInfo);
    }
    if (!_content) {
        orvaWarning(className) << "No content created";
        return;
    }
    if (_mainWindow) {
        ORVACoreServices::Controls()->reparentMenuBar(_mainWindow);
        _mainWindow->setCentralWidget(_content);
    } else if (QLayout* layout = _widget->layout()) {
        layout->addWidget(_content);
    } else {
        orvaWarning(className) << "Could not add _content to _widget, because it has no layout!";
    }
}

ORVAWidgetControl* ORVAWindowControl::getTabViewControl()
{
    ORVAWidgetControl* control = findControlForWidget(_content);
    return control && qstrcmp(control->metaObject()->className(), "ORVATabViewControl") == 0 ? control : nullptr;
}

// --- events ----------------------------------------------------------------------------------------------------------

bool ORVAWindowControl::eventFilter(QObject*, QEvent* event)
{
    switch (event->type()) {
    case QEvent::MouseButtonDblClick: {
        const auto* click = static_cast<QMouseEvent*>(event);
        if (click->button() == Qt::MiddleButton && (click->modifiers() & Qt::ShiftModifier)) {
            emit hiddenCommandRequest();
            return true;
        }
        return false;
    }
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseMove:
        return _mouseMovingEnabled && handleMouseDrag(event);
    case QEvent::KeyPress:
        // Escape would close a dialog without asking the script.
        if (_dialog && static_cast<QKeyEvent*>(event)->matches(QKeySequence::Cancel)) {
            reject();
            return true;
        }
        return false;
    case QEvent::Close:
        return handleClose(event);
    case QEvent::Move:
        // Some window managers move a window up by its title bar when it is hidden.
        if (event->spontaneous() && !_widget->isVisible() &&
            !(_widget->windowState() & (Qt::WindowMaximized | Qt::WindowFullScreen))) {
            _widget->setGeometry(QRect(static_cast<QMoveEvent*>(event)->oldPos(), _widget->size()));
        }
        return false;
    default:
        return false;
    }
}

void ORVAWindowControl::applyTyped()
{
    applyTyped(_content);
}

void ORVAWindowControl::applyTyped(const QWidget* part)
{
    const auto found = part ? part->findChildren<QWidget*>() : QList<QWidget*>();
    // Scripts that run on the new values may take widgets away.
    const QList<QPointer<QWidget>> widgets(found.begin(), found.end());
    for (const auto& widget : widgets) {
        if (!widget || !widget->property("waitsForApply").toBool()) {
            continue;
        }
        // Scripts of a removed module have had their farewell.
        const ORVAWidgetControl* const control = findControlForWidgetUpwards(widget);
        if (!control || !control->module() || !control->module()->isRemoved()) {
            QMetaObject::invokeMethod(widget, "updateField");
        }
    }
}

void ORVAWindowControl::hideForGood(QWidget* part)
{
    if (part->isAncestorOf(QApplication::focusWidget())) {
        // Its neighbour gets the keyboard, but a viewer that is built now may have it.
        QWidget* const window = part->window();
        window->setProperty("keyboardPassesOn", true);
        QTimer::singleShot(0, window, [window] { window->setProperty("keyboardPassesOn", false); });
    }
    part->hide();
    QWidget* const focus = QApplication::focusWidget();
    if (focus && part->isAncestorOf(focus)) {
        focus->clearFocus();
    }
}

bool ORVAWindowControl::checkShouldCloseCommand(bool isCancelled)
{
    const QPointer<ORVAWindowControl> alive(this);
    if (!isCancelled) {
        applyTyped();
    }
    if (alive && _module) {
        emit shouldCloseCommand();
    }
    // Without the module there is no script that could take its veto back.
    return alive && (_closeAllowed || !_module || _module->isForcingWindowsClosed());
}

bool ORVAWindowControl::handleClose(QEvent* event)
{
    // The X of a dialog is a cancel.
    if (!checkShouldCloseCommand(_dialog)) {
        event->ignore();
        return true;
    }
    const QPointer<ORVAWindowControl> alive(this);
    prepareToClose();
    if (alive && _isPanel && ORVAPanelManager::self()) {
        _isPanel = false;
        ORVAPanelManager::self()->remove(this);
    }
    // A window that got another filter meanwhile, as with a status bar for errors, would be asked again by Qt.
    return !alive || !_dialog;
}

void ORVAWindowControl::prepareToClose()
{
    const QPointer<ORVAWindowControl> alive(this);
    emit windowClosing(this);
    // Below an open menu, an editor would keep the keyboard, and end before it has handed its text over.
    QWidget* const menu = QApplication::activePopupWidget();
    if (alive && menu && _widget->findChildren<QWidget*>().contains(menu)) {
        menu->close();
    }
    if (!alive || !_widget->testAttribute(Qt::WA_DeleteOnClose)) {
        return;
    }
    // A dialog that somebody waits for is on his stack, and must not be deleted with the window.
    const auto dialogs = _widget->findChildren<QDialog*>();
    for (QDialog* dialog : dialogs) {
        if (dialog->isVisible() && dialog->isModal() && !dialog->testAttribute(Qt::WA_DeleteOnClose)) {
            dialog->setParent(nullptr); // hides it, which is a cancel
        }
    }
}

bool ORVAWindowControl::handleMouseDrag(QEvent* event)
{
    const auto* mouse = static_cast<QMouseEvent*>(event);
    if (event->type() == QEvent::MouseMove) {
        if (_mouseMoving) {
            dragTo(mouse->globalPos());
        }
        return _mouseMoving;
    }
    if (mouse->button() != _mouseMoveButton) {
        return false;
    }
    _mouseMoving = event->type() == QEvent::MouseButtonPress;
    _lastMousePosition = mouse->globalPos();
    return true;
}

void ORVAWindowControl::dragTo(const QPoint& position)
{
    const QPoint target = _widget->pos() + position - _lastMousePosition;
    _lastMousePosition = position;
    const QPointer<ORVAWindowControl> alive(this);
    if (_mouseMoveField) {
        _mouseMoveField->setValue(target.x(), target.y());
        InvSensorManagerProcessDelayQueue(0);
        if (!alive) {
            return;
        }
    }
    _widget->move(target);
    if (QWidget* view = orvaFindGLWidget(_widget)) {
        view->repaint();
    }
}

void ORVAWindowControl::setEnableMouseMoving(int button)
{
    _mouseMovingEnabled = button != -1;
    _mouseMoveButton = button == 1 ? Qt::MiddleButton : button == 2 ? Qt::RightButton : Qt::LeftButton;
}

void ORVAWindowControl::startMouseMove()
{
    _mouseMovingEnabled = true;
    _lastMousePosition = QCursor::pos();
    _mouseMoving = true;
}

void ORVAWindowControl::stopMouseMove()
{
    _mouseMoving = false;
}

void ORVAWindowControl::setMouseMoveField(ORVAVector2fField* field)
{
    _mouseMoveField = field;
}

// --- opening and closing ---------------------------------------------------------------------------------------------

void ORVAWindowControl::show()
{
    static const QString* const maximizedTag = ORVATree::constString("maximized");
    static const QString* const fullscreenTag = ORVATree::constString("fullscreen");
    if (!_widget) {
        orvaWarning(className) << "_widget is NULL";
        return;
    }
    const auto isSet = [this](const QString* tag) {
        ORVATree* found = constFindLocal(tag);
        return found && found->boolValue();
    };
    if (isSet(maximizedTag)) {
        _widget->showMaximized();
    } else if (isSet(fullscreenTag)) {
        _widget->showFullScreen();
    } else {
        _widget->showNormal();
    }
}

void ORVAWindowControl::hide()
{
    if (_widget) {
        _widget->hide();
    }
}

void ORVAWindowControl::close()
{
    const QPointer<ORVAWindowControl> alive(this);
    if (_dialog) {
        // Scripts close theirs on an OK.
        applyTyped();
    }
    if (alive && _widget) {
        _widget->close();
    }
}

void ORVAWindowControl::setCloseAllowed(bool flag)
{
    _closeAllowed = flag;
}

void ORVAWindowControl::showNormal()
{
    if (_widget) {
        _widget->showNormal();
    }
}

void ORVAWindowControl::showFullscreen()
{
    if (_widget) {
        _widget->showFullScreen();
    }
}

void ORVAWindowControl::showMaximized()
{
    if (_widget) {
        _widget->showMaximized();
    }
}

void ORVAWindowControl::raise()
{
    raiseWidget();
}

void ORVAWindowControl::raiseWindow()
{
    raiseWidget();
}

void ORVAWindowControl::accept()
{
    closeDialog(QDialog::Accepted);
}

void ORVAWindowControl::reject()
{
    closeDialog(QDialog::Rejected);
}

void ORVAWindowControl::done(int result)
{
    closeDialog(result);
}

void ORVAWindowControl::closeDialog(int result)
{
    if (!_dialog) {
        close();
        return;
    }
    const QPointer<QDialog> dialog(_dialog);
    if (!checkShouldCloseCommand(result == QDialog::Rejected)) {
        return;
    }
    // An accepted dialog gets no close event, so its geometry is remembered here.
    prepareToClose();
    if (dialog) {
        dialog->done(result);
    }
}

int ORVAWindowControl::exec()
{
    if (!_dialog) {
        orvaError(className) << "exec called on non dialog!";
        return 0;
    }
    return _dialog->exec();
}

void ORVAWindowControl::applyWindowMode(int mode)
{
    if (!(mode & (ORVAModule::WindowIsMainWindow | ORVAModule::WindowHasParent)) || !_mainWindow) {
        return;
    }
    QMainWindow* const old = _mainWindow;
    const QString title = old->windowTitle();
    const bool wasVisible = old->isVisible();
    _savedGeometry = old->geometry();

    _mainWindow = createMainWindow(mode, {});
    _widget = _mainWindow;
    if (QWidget* menuBar = old->menuWidget()) {
        _mainWindow->setMenuWidget(menuBar);
    }
    if (_content) {
        _mainWindow->setCentralWidget(_scroller ? _scroller : _content);
    }
    // Emptied, the old window has only the limits that were asked for, and none that followed its content.
    old->layout()->activate();
    _mainWindow->setMinimumSize(old->minimumSize());
    _mainWindow->setMaximumSize(old->maximumSize());
    if (_savedGeometry.isValid()) {
        _mainWindow->setGeometry(_savedGeometry);
    }
    _mainWindow->setWindowTitle(title);
    _mainWindow->setPalette(old->palette());
    _mainWindow->setFont(old->font());
    _mainWindow->setAcceptDrops(old->acceptDrops());
    _mainWindow->installEventFilter(this);
    // Drops and resizes of the window are watched for its commands.
    for (QObject* handler : children()) {
        if (qobject_cast<ORVAWidgetControlDropHandler*>(handler) ||
            qobject_cast<ORVAWidgetControlResizeHandler*>(handler)) {
            _mainWindow->installEventFilter(handler);
        }
    }
    setParent(_mainWindow);
    if (wasVisible) {
        _mainWindow->show();
    }
    old->removeEventFilter(this);
    old->close();
}

// --- geometry --------------------------------------------------------------------------------------------------------

void ORVAWindowControl::setGeometry(const QRect& geometry)
{
    if (_widget) {
        _widget->setGeometry(geometry);
    }
}

QRect ORVAWindowControl::geometry() const
{
    return _widget ? _widget->geometry() : QRect();
}

void ORVAWindowControl::resize(const QSize& size)
{
    if (_widget) {
        _widget->resize(size);
    }
}

void ORVAWindowControl::resize(int w, int h)
{
    _hasOwnSize = true;
    resize(QSize(w, h));
}

void ORVAWindowControl::setWidth(int width)
{
    resize(QSize(width, geometry().height()));
}

void ORVAWindowControl::setHeight(int height)
{
    resize(QSize(geometry().width(), height));
}

void ORVAWindowControl::resizeToMin()
{
    if (_widget) {
        settleLayouts();
        _widget->resize(_widget->minimumSize());
    }
}

void ORVAWindowControl::resizeToHint()
{
    if (_widget) {
        settleLayouts();
        _widget->resize(_widget->sizeHint());
    }
}

void ORVAWindowControl::updateFrame(bool, bool center)
{
    if (!_widget) {
        return;
    }
    if (center) {
        hide();
    }
    updateLayout();
    const QPointer<ORVAWindowControl> alive(this);
    ORVAGlobalEventFilter::processEventsNoDelete();
    if (!alive) {
        return;
    }
    resizeToMin();
    if (center) {
        this->center();
        show();
    }
}

void ORVAWindowControl::updateFrame(bool minimum)
{
    updateFrame(minimum, false);
}

void ORVAWindowControl::updateFrame()
{
    updateFrame(false, false);
}

QRect ORVAWindowControl::screenGeometry() const
{
    return _widget ? orvaScreenOf(_widget)->geometry() : QRect();
}

void ORVAWindowControl::center()
{
    if (!_widget) {
        return;
    }
    const QRect screen = screenGeometry();
    move(
        (screen.left() + screen.right()) / 2 - _widget->width() / 2,
        (screen.top() + screen.bottom()) / 2 - _widget->height() / 2);
}

void ORVAWindowControl::fitIntoScreen()
{
    if (!_widget || !_content || _widget->windowState() & (Qt::WindowMaximized | Qt::WindowFullScreen)) {
        return;
    }
    const QScreen* const screen = orvaScreenOf(_widget);
    const QSize largest = orvaLargestWindow(screen);
    const QSize smallest = _widget->minimumSizeHint();
    if (!_scroller && smallest.boundedTo(largest) != smallest) {
        auto* const scroller = new ContentScroller(_widget);
        if (_mainWindow) {
            // Without a parent in between, every widget would be told of two changes of its font.
            scroller->setWidget(_mainWindow->centralWidget());
            _mainWindow->setCentralWidget(scroller);
        } else if (QLayout* layout = _widget->layout()) {
            delete layout->replaceWidget(_content, scroller);
            scroller->setWidget(_content);
        }
        _scroller = scroller;
        // Else Qt shows it with the next events only, and until then the window has no size of its own.
        scroller->show();
        // The limits follow the new content.
        _widget->layout()->activate();
        _widget->resize(_widget->size().expandedTo(_widget->sizeHint()).boundedTo(largest));
    }
    orvaFitWindow(_widget, screen);
}

void ORVAWindowControl::moveTo(ORVAWidgetControl* w, int align, int xdistance, int ydistance)
{
    QWidget* const reference = w ? w->widget() : nullptr;
    if (!reference || !_widget) {
        return;
    }
    adjustSize();
    const QRect area = reference->isWindow() ? reference->frameGeometry()
                                             : QRect(reference->mapToGlobal(QPoint(0, 0)), reference->size());
    const QSize frame = _widget->frameGeometry().size();

    int x = area.x() + area.width() / 2 - frame.width() / 2;
    if (align & Qt::AlignLeft) {
        x = area.x() - frame.width() - xdistance;
    } else if (align & Qt::AlignRight) {
        x = area.x() + area.width() + xdistance;
    }
    int y = area.y() + area.height() / 2 - frame.height() / 2;
    if (align & Qt::AlignTop) {
        y = area.y() - frame.height() - ydistance;
    } else if (align & Qt::AlignBottom) {
        y = area.y() + area.height() + ydistance;
    }
    _widget->move(x, y);
}

void ORVAWindowControl::moveTo(ORVAWidgetControl* w, int align)
{
    moveTo(w, align, 0, 0);
}

void ORVAWindowControl::move(int x, int y)
{
    if (_widget) {
        _widget->move(x, y);
    }
}

void ORVAWindowControl::setMinWidth(int s)
{
    if (_widget) {
        const int height = _widget->minimumHeight();
        _widget->setMinimumSize(s, height > 0 ? height : qMax(0, _widget->sizeHint().height()));
    }
}

void ORVAWindowControl::setMinHeight(int s)
{
    if (_widget) {
        const int width = _widget->minimumWidth();
        _widget->setMinimumSize(width > 0 ? width : qMax(0, _widget->sizeHint().width()), s);
    }
}

// --- looks -----------------------------------------------------------------------------------------------------------

void ORVAWindowControl::setTitle(const QString& title)
{
    if (_widget) {
        _widget->setWindowTitle(title);
    }
}

QString ORVAWindowControl::title() const
{
    return _widget ? _widget->windowTitle() : QString();
}

void ORVAWindowControl::setBackgroundImage(const QString& image)
{
    setBackgroundImage(image, false, 0);
}

void ORVAWindowControl::setBackgroundImage(const QString& image, bool automask)
{
    setBackgroundImage(image, automask, 0);
}

void ORVAWindowControl::setBackgroundImage(const QString& image, bool automask, int resize)
{
    if (!_widget) {
        return;
    }
    const QPixmap pixmap = readPixmap(image);
    if (pixmap.isNull()) {
        return;
    }
    const auto setBackground = [&pixmap](QWidget* widget) {
        QPalette palette = widget->palette();
        palette.setBrush(QPalette::Window, QBrush(pixmap));
        widget->setPalette(palette);
    };
    setBackground(_widget);
    const auto descendants = _widget->findChildren<QWidget*>();
    for (QWidget* widget : descendants) {
        setBackground(widget);
    }
    if (automask) {
        _widget->setMask(pixmap.createHeuristicMask());
    } else if (pixmap.hasAlphaChannel()) {
        _widget->setMask(pixmap.mask());
    }
    if (resize != 0) {
        _widget->resize(pixmap.size());
    }
}

#include "moc_ORVAWindowControl.cpp"
