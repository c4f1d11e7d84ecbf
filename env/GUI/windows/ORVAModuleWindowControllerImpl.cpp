#include "ORVAModuleWindowControllerImpl.h"

#include "ORVACoreServices.h"
#include "ORVAMacroModule.h"
#include "ORVAMessage.h"
#include "ORVAPanelManager.h"
#include "ORVAPrefs.h"
#include "ORVAScreenFit.h"
#include "ORVAWidgetControlContextInfo.h"
#include "ORVAWidgetControlFactory.h"

#include <algorithm>
#include <QApplication>
#include <QScreen>
#include <QTimer>

namespace {

/// A window opens on the screen where it stood, for a smaller one would cut it, or else where the user works.
const QScreen* screenFor(const ORVAWindowInfo* earlier, const QWidget* owner)
{
    if (const QScreen* screen = earlier ? orvaScreenAt(earlier->geometry()) : nullptr) {
        return screen;
    }
    const QWidget* const current = QApplication::activeWindow() ? QApplication::activeWindow() : owner;
    return current ? orvaScreenOf(current->window()) : QGuiApplication::primaryScreen();
}

} // namespace

ORVAModuleWindowControllerImpl::ORVAModuleWindowControllerImpl(ORVAModule* module) : _module(module) {}

ORVAModuleWindowControllerImpl::~ORVAModuleWindowControllerImpl() = default;

ORVAWidgetControlDict* ORVAModuleWindowControllerImpl::dictionary(int windowId)
{
    const auto found = std::find_if(_dictionaries.begin(), _dictionaries.end(), [windowId](const auto& controls) {
        return controls.windowId() == windowId;
    });
    return found == _dictionaries.end() ? nullptr : &*found;
}

ORVAWindowInfo* ORVAModuleWindowControllerImpl::windowInfo(const QString& name)
{
    const auto found = std::find_if(
        _infos.begin(), _infos.end(), [&name](const auto& info) { return !name.isEmpty() && info->name() == name; });
    return found == _infos.end() ? nullptr : found->get();
}

int ORVAModuleWindowControllerImpl::windowIdForWidgetControl(ORVAWidgetControl* control)
{
    return control ? control->windowID() : 0;
}

ORVAWidgetControl* ORVAModuleWindowControllerImpl::controlDebug(const QString& name)
{
    for (const auto& controls : _dictionaries) {
        if (ORVAWidgetControl* control = controls.find(name)) {
            return control;
        }
    }
    return nullptr;
}

ORVAWidgetControl* ORVAModuleWindowControllerImpl::controlForWindowID(const QString& name, int windowId)
{
    const ORVAWidgetControlDict* controls = dictionary(windowId);
    return controls ? controls->find(name) : nullptr;
}

void ORVAModuleWindowControllerImpl::registerControl(const QString& name, ORVAWidgetControl* control, int windowId)
{
    if (!dictionary(windowId)) {
        _dictionaries.emplace_back(windowId);
    }
    dictionary(windowId)->insert(name, control);
}

void ORVAModuleWindowControllerImpl::deregisterControl(const QString& name, ORVAWidgetControl* control, int windowId)
{
    ORVAWidgetControlDict* controls = dictionary(windowId);
    if (controls && !controls->remove(name, control)) {
        (orvaError("ORVAModuleWindowControllerImpl") << "Trying to deregister control that was not registered: ")
                .escaped(name)
            << " id:" << windowId;
    }
}

int ORVAModuleWindowControllerImpl::currentWindowID()
{
    return _currentWindowID;
}

int ORVAModuleWindowControllerImpl::setCurrentWindowID(int windowId)
{
    return std::exchange(_currentWindowID, windowId);
}

bool ORVAModuleWindowControllerImpl::isOpen(int windowId)
{
    return dictionary(windowId) != nullptr;
}

int ORVAModuleWindowControllerImpl::newWindowID()
{
    // Never that of a closed window, whose timers may still run.
    return ++_lastWindowID;
}

void ORVAModuleWindowControllerImpl::deleteWindowID(int windowId)
{
    const auto isWindow = [windowId](const auto& controls) { return controls.windowId() == windowId; };
    _dictionaries.erase(std::remove_if(_dictionaries.begin(), _dictionaries.end(), isWindow), _dictionaries.end());
}

void ORVAModuleWindowControllerImpl::closeAllWindows()
{
    // A copy: scripts that run while windows close may open others.
    const auto infos = _infos;
    for (const auto& info : infos) {
        info->closeWindow();
    }
}

void ORVAModuleWindowControllerImpl::reshowClosedWindows()
{
    const auto infos = _infos;
    for (const auto& info : infos) {
        if (!info->wasOpen()) {
            continue;
        }
        const ORVATreePtr tree = _module->findWindowTreeWithName(info->name());
        if (!tree) {
            info->setValid(false);
            continue;
        }
        const QPointer<QWidget> active = QApplication::activeWindow();
        bool newlyBuilt = false;
        ORVAWindowControl* window = createWindowForTree(info->name(), tree, newlyBuilt, info->windowFlags(), nullptr);
        const QPointer<QWidget> widget = window ? window->widget() : nullptr;
        // An independent panel that nobody takes the keys from would come up behind the main window without them.
        ORVAPanelManager::setLeavesKeys(widget, !info->wasActive() && widget && (active || widget->parentWidget()));
        showWindow(window, newlyBuilt);
        ORVAPanelManager::setLeavesKeys(widget, false);
        if (info->wasActive() && window) {
            // Not at once: the next document that opens may hide the panel before the window manager has shown it. Qt
            // would activate it all the same, and send it all keys.
            QTimer::singleShot(0, window, [window] {
                if (window->isVisible()) {
                    window->widget()->activateWindow();
                }
            });
        } else if (active && active->isVisible()) {
            active->activateWindow();
        }
    }
}

ORVAWindowControl*
ORVAModuleWindowControllerImpl::showWindowForTree(const QString& name, ORVATree* tree, int windowFlags, QWidget* parent)
{
    if (parent) {
        windowFlags &= ~(ORVAModule::WindowIsPlainWidget | ORVAModule::WindowIsMainWindow);
        windowFlags |= ORVAModule::WindowHasParent;
    }
    bool newlyBuilt = false;
    ORVAWindowControl* window = createWindowForTree(name, tree, newlyBuilt, windowFlags, parent);
    showWindow(window, newlyBuilt);
    return window;
}

void ORVAModuleWindowControllerImpl::showWindow(ORVAWindowControl* window, bool newlyBuilt)
{
    if (!window) {
        return;
    }
    if (newlyBuilt) {
        window->show();
        // Some controls grow once they are shown. Later, until the window manager has answered, Qt may believe the
        // window to be at (0, 0), and resizing would put it there with its title bar off the screen.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
        window->fitIntoScreen();
    } else {
        window->showNormal();
        window->setFocus();
        window->raise();
        window->widget()->activateWindow();
    }
}

ORVAWindowControl* ORVAModuleWindowControllerImpl::createWindowForTree(
    const QString& name, ORVATree* tree, bool& newlyBuilt, int windowFlags, QWidget* parent)
{
    if (!tree) {
        return nullptr;
    }
    if (!tree->isValid()) {
        orvaPrefs->runValidatorOnTree(tree);
    }
    if (tree->getName() != QLatin1String("Window")) {
        orvaSemanticError(tree) << "Windows can only be created from a Window tag";
        return nullptr;
    }
    newlyBuilt = true;

    ORVAWidgetControlContextInfo contextInfo;
    contextInfo.setWindowFlags(windowFlags);
    if ((windowFlags & ORVAModule::WindowIsApplicationWhileRunning) && _module->isRunningApplication()) {
        windowFlags |= ORVAModule::WindowIsApplication;
        contextInfo.setWindowFlags(windowFlags);
    }
    if (windowFlags & ORVAModule::WindowIsApplication) {
        if (ORVAMacroModule* application = _module->applicationMacro()) {
            contextInfo.setStylePrefix(application->applicationStyle());
        }
        contextInfo.setStyleFallbackPrefix(orvaPrefs->variable(QStringLiteral("ApplicationStyle")));
        _module->setRunningApplication(true);
    } else {
        contextInfo.setStylePrefix(orvaPrefs->variable(QStringLiteral("PanelStyle")));
        contextInfo.setStyleFallbackPrefix(QStringLiteral("Panel"));
    }

    if (ORVAWindowInfo* known = windowInfo(name); known && known->window()) {
        newlyBuilt = false;
        return known->window();
    }

    QWidget* const owner = parent ? parent : ORVACoreServices::IDE()->mainWindow();
    QWidget* widget = ORVAWidgetControlFactory::createWindow(nullptr, owner, tree, QString(), _module, &contextInfo);
    if (!widget) {
        orvaError("ORVAModuleWindowControllerImpl") << "error creating window ";
        return nullptr;
    }
    auto* window = qobject_cast<ORVAWindowControl*>(ORVAWidgetControl::findControlForWidget(widget));
    if (!window) {
        (orvaError("ORVAModuleWindowControllerImpl") << "internal error creating window, ORVAWindowControl not found ")
            .escaped(name);
        return nullptr;
    }
    // A script may have moved it to another screen already.
    if (!widget->testAttribute(Qt::WA_Moved)) {
        const bool returns = windowFlags & ORVAModule::WindowRestoresGeometry;
        widget->move(screenFor(returns ? windowInfo(name) : nullptr, owner)->geometry().topLeft());
    }
    if (!window->hasOwnSize()) {
        widget->adjustSize();
        // That stops at two thirds of the screen.
        widget->resize(widget->sizeHint().boundedTo(orvaLargestWindow(orvaScreenOf(widget))));
    } else {
        // Qt would only do this when it is shown, and leave it beside the middle.
        widget->resize(widget->size().expandedTo(widget->minimumSizeHint()));
    }
    window->center();
    window->fitIntoScreen();

    // Scripts of the new window may have changed the list.
    ORVAWindowInfo* info = windowInfo(name);
    const bool isKnown = info != nullptr;
    if (!isKnown) {
        _infos.push_back(std::make_shared<ORVAWindowInfo>());
        info = _infos.back().get();
    }
    info->setWindow(name, window, windowFlags & ORVAModule::WindowIsRemembered, windowFlags);
    QObject::connect(
        window, SIGNAL(windowClosing(ORVAWindowControl*)), _module, SLOT(windowClosing(ORVAWindowControl*)));
    if (isKnown && (windowFlags & ORVAModule::WindowRestoresGeometry)) {
        info->restoreGeometry();
    }
    return window;
}

QWidget* ORVAModuleWindowControllerImpl::widgetForWidgetControl(ORVAWidgetControl* control)
{
    return control ? control->widget() : nullptr;
}

QWidget* ORVAModuleWindowControllerImpl::widgetForWindowControl(ORVAWindowControl* window)
{
    return window ? window->widget() : nullptr;
}

void ORVAModuleWindowControllerImpl::restoreWindowInfos(ORVATree* tree)
{
    for (ORVATree* child : tree->children()) {
        if (child->getName() == QLatin1String("window")) {
            _infos.push_back(std::make_shared<ORVAWindowInfo>());
            _infos.back()->readFromTree(child);
        }
    }
}

void ORVAModuleWindowControllerImpl::storeWindowInfos(ORVATree* tree)
{
    if (_infos.empty()) {
        return;
    }
    ORVATree* windows = tree->addTree(QStringLiteral("windows"));
    for (const auto& info : _infos) {
        info->storeToTree(windows);
    }
}

void ORVAModuleWindowControllerImpl::clearWindowInfos()
{
    _infos.clear();
}

void ORVAModuleWindowControllerImpl::windowClosing(ORVAWindowControl* window)
{
    const auto found =
        std::find_if(_infos.begin(), _infos.end(), [window](const auto& info) { return info->window() == window; });
    if (found == _infos.end()) {
        return;
    }
    (*found)->windowClosed();
    // Nobody can ask for a window without a name again.
    if ((*found)->name().isEmpty()) {
        _infos.erase(found);
    }
}

int ORVAModuleWindowControllerImpl::execModalDialog(ORVAWindowControl* window, const QString& title)
{
    if (!title.isEmpty()) {
        window->setTitle(title);
    }
    return window->exec();
}

void ORVAModuleWindowControllerImpl::closeWindow(ORVAWindowControl* window)
{
    if (window) {
        window->close();
    }
}

bool ORVAModuleWindowControllerImpl::knowsControl(const QString& tag)
{
    return ORVAWidgetControlFactory::getWidgetControlCreator(tag) != nullptr;
}

ORVAWindowControl* ORVAModuleWindowControllerImpl::currentWindow()
{
    auto* window = qobject_cast<ORVAWindowControl*>(controlForWindowID(QStringLiteral("_window"), _currentWindowID));
    if (!window) {
        orvaWarning("ORVAModuleWindowControllerImpl") << "No current window in this window id!";
    }
    return window;
}
