// A module's windows and panel controls. Without a control framework there are none.

#include "ORVABasics.h"
#include "ORVACoreServices.h"
#include "ORVAField.h"
#include "ORVAMacroModule.h"
#include "ORVAMessage.h"
#include "ORVAModule.h"
#include "ORVAModuleWindowController.h"
#include "ORVANetwork.h"
#include "ORVAODLParser.h"
#include "ORVAPrefs.h"

#include <QApplication>
#include <QCursor>
#include <QMenu>
#include <QMimeData>
#include <QScopedValueRollback>

namespace {

// Each Window tag directly below a module's definition describes one window, and the tag's value
// is that window's name.
const QString windowTag = QStringLiteral("Window");
// An empty name and this one ask for the same window. A module can give the value to one of its
// Window tags to choose its default; otherwise the first tag serves.
const QString defaultWindow = QStringLiteral("_default");
const QString automaticWindow = QStringLiteral("_automatic");
// The name is reserved. It is answered with a built-in definition before the module's own tags are
// searched, so a Window tag with this value is not found by name.
const QString scriptConsoleWindow = QStringLiteral("_scriptconsole");

// Looks at direct children only and keeps their order. The order matters: the first entry is the
// fallback for the default window, and the id of a menu entry is a position in this list. The
// definition must not be null.
ORVATreeVector windowsOf(const ORVATree* definition)
{
    ORVATreeVector windows;
    for (ORVATree* entry : definition->children()) {
        if (entry->getName() == windowTag) {
            windows.push_back(entry);
        }
    }
    return windows;
}

// Any further Window tags in the source are ignored. The callers' parser is destroyed when they
// return, so the tag is handed on as an ORVATreePtr, made while the parser still exists. `source`
// is just a word for the error message.
ORVATreePtr firstWindow(const ORVAODLParser& parser, const char* source)
{
    const ORVATreeVector windows = windowsOf(parser.getTree());
    if (!windows.empty()) {
        return windows.front();
    }
    orvaError("ORVAModule") << "Could not find Window tag in " << source;
    return nullptr;
}

} // namespace

// --- definitions of windows ------------------------------------------------------------------------------------------

ORVATreePtr ORVAModule::findWindowTreeWithName(const QString& name)
{
    // Comes before any look at `_tree`, so that the search runs on the definition as it is after a
    // reload.
    reloadIfNeeded();
    if (name == scriptConsoleWindow) {
        ORVATreePtr window = new ORVATree(windowTag, scriptConsoleWindow);
        window->addTree(QStringLiteral("title"), QStringLiteral("ScriptConsole"));
        ORVATree* console = window->addTree(QStringLiteral("ScriptConsole"));
        console->addTree(QStringLiteral("pw"), QStringLiteral("600"));
        console->addTree(QStringLiteral("ph"), QStringLiteral("600"));
        return window;
    }
    // With the tags "A" and "_default", an empty name finds the second; with "A" and "B" it falls
    // back to "A"; without any tag it gets the automatic window. An unknown name such as "C" gives
    // null instead, so a misspelt name does not open some other window.
    const bool wantsDefault = name.isEmpty() || name == defaultWindow;
    const ORVATreeVector windows = windowsOf(_tree);
    for (ORVATree* window : windows) {
        // When two tags have the same value, the first one wins.
        if (window->getValue() == (wantsDefault ? defaultWindow : name)) {
            return window;
        }
    }
    if (wantsDefault && !windows.empty()) {
        return windows.front();
    }
    // "_automatic" gets here only if no Window tag has that value, so a module can put its own
    // definition in place of the generated one.
    return wantsDefault || name == automaticWindow ? createAutomaticTree() : nullptr;
}

// Builds the definition of a panel from the field lists as they are at the time of the call. The
// result has the form of a parsed Window tag, so it can be shown in the same way.
ORVATreePtr ORVAModule::createAutomaticTree()
{
    ORVATreePtr window = new ORVATree(windowTag, automaticWindow);
    const QString view = QStringLiteral("ScrollView");
    addFieldsToAutomaticTree(window->addTree(view, QStringLiteral("Parameters")), _parameters);
    addFieldsToAutomaticTree(window->addTree(view, QStringLiteral("Inputs")), _inputs);
    addFieldsToAutomaticTree(window->addTree(view, QStringLiteral("Outputs")), _outputs);
    return window;
}

// Fields are referred to by their object names. The spacer follows even an empty list, so a module
// without inputs still gets an "Inputs" view that holds just the spacer.
void ORVAModule::addFieldsToAutomaticTree(ORVATree* tree, const ORVAFieldList& fields)
{
    for (const ORVAField* field : fields) {
        tree->addTree(QStringLiteral("Field"), field->objectName());
    }
    tree->addTree(QStringLiteral("VSpacer"));
}

// The text is parsed anew at each call and `_tree` is not touched. The result is null, with an
// error logged, when the text has no Window tag at its top level.
ORVATreePtr ORVAModule::parseWindowFromString(const QString& text)
{
    const std::unique_ptr<ORVAODLParser> parser(orvaPrefs->createODLParser());
    parser->parseORVAODLString(text);
    return firstWindow(*parser, "string");
}

ORVATreePtr ORVAModule::parseWindowFromFile(const QString& file)
{
    const std::unique_ptr<ORVAODLParser> parser(orvaPrefs->createODLParser());
    parser->parseORVAODL(file);
    return firstWindow(*parser, "file");
}

// --- showing and creating --------------------------------------------------------------------------------------------

ORVAWindowControl*
ORVAModule::showWindowForTree(const QString& name, ORVATree* tree, int windowFlags, ORVAWindowControl* parent)
{
    // The parent is given as a control, but the controller wants its widget, so the controller
    // itself translates it first. Without a controller the result is null and nothing is logged
    // here.
    ORVAModuleWindowController* controller = windowController();
    return controller
               ? controller->showWindowForTree(name, tree, windowFlags, controller->widgetForWindowControl(parent))
               : nullptr;
}

ORVAWindowControl*
ORVAModule::createWindowForTree(const QString& name, ORVATree* tree, bool& newlyBuilt, int windowFlags, QWidget* parent)
{
    // Without a controller `newlyBuilt` keeps the value it came with, so callers have to
    // initialise it.
    ORVAModuleWindowController* controller = windowController();
    return controller ? controller->createWindowForTree(name, tree, newlyBuilt, windowFlags, parent) : nullptr;
}

// The controller gets the name that was asked for, not the value of the tag that was found. If
// "_default" falls back to a tag "A", the window is shown under "_default", while the windows menu
// shows the same tag under "A".
ORVAWindowControl* ORVAModule::showWindow(const QString& name, int windowFlags, ORVAWindowControl* parent)
{
    const ORVATreePtr tree = findWindowTreeWithName(name);
    if (!tree) {
        orvaError("ORVAModule").escaped(QStringLiteral("Module %1 Window %2 not found").arg(fullName(), name));
        return nullptr;
    }
    return showWindowForTree(name, tree, windowFlags, parent);
}

ORVAWindowControl* ORVAModule::createWindow(const QString& name, int windowFlags, QWidget* parent)
{
    // A window with a parent can't be a main window too. WindowIsMainWindow | WindowIsPopup with a
    // parent becomes WindowHasParent | WindowIsPopup. A plain widget keeps its flags, and so does
    // a window without a parent.
    if (parent && !(windowFlags & WindowIsPlainWidget)) {
        windowFlags = (windowFlags & ~WindowIsMainWindow) | WindowHasParent;
    }
    const ORVATreePtr tree = findWindowTreeWithName(name);
    if (!tree) {
        orvaError("ORVAModule").escaped(QStringLiteral("Module %1 Window '%2' not found").arg(fullName(), name));
        return nullptr;
    }
    // Needed for the call only; callers of this function don't learn whether the window was built
    // or already there.
    bool newlyBuilt = false;
    return createWindowForTree(name, tree, newlyBuilt, windowFlags, parent);
}

// A null window is allowed and gives null, so the overloads below can pass on an optional parent
// without a check.
QWidget* ORVAModule::widgetFor(ORVAWindowControl* window)
{
    ORVAModuleWindowController* controller = window ? windowController() : nullptr;
    return controller ? controller->widgetForWindowControl(window) : nullptr;
}

// The value of the parsed tag becomes the window's name. A null tree needs no message, since
// firstWindow() has already logged one. The flags go on unchanged, without the adjustment for a
// parent that createWindow() makes.
ORVAWindowControl* ORVAModule::createParsedWindow(const ORVATreePtr& tree, int windowFlags, ORVAWindowControl* parent)
{
    bool newlyBuilt = false;
    return tree ? createWindowForTree(tree->getValue(), tree, newlyBuilt, windowFlags, widgetFor(parent)) : nullptr;
}

ORVAWindowControl* ORVAModule::createWindowFromString(const QString& text, int windowFlags, ORVAWindowControl* parent)
{
    return createParsedWindow(parseWindowFromString(text), windowFlags, parent);
}

ORVAWindowControl* ORVAModule::createWindowFromFile(const QString& file, int windowFlags, ORVAWindowControl* parent)
{
    return createParsedWindow(parseWindowFromFile(file), windowFlags, parent);
}

// The definition is parsed even if a window of that name is open; what then happens to the open
// one is up to the controller.
ORVAWindowControl* ORVAModule::showWindowFromString(const QString& text, int windowFlags)
{
    const ORVATreePtr tree = parseWindowFromString(text);
    return tree ? showWindowForTree(tree->getValue(), tree, windowFlags, nullptr) : nullptr;
}

ORVAWindowControl* ORVAModule::showWindowFromFile(const QString& file, int windowFlags)
{
    const ORVATreePtr tree = parseWindowFromFile(file);
    return tree ? showWindowForTree(tree->getValue(), tree, windowFlags, nullptr) : nullptr;
}

// The short overloads from here on fill in a name or flags and end in the functions above, so a
// change of behaviour belongs there.
ORVAWindowControl* ORVAModule::showWindow()
{
    return showWindow(defaultWindow, DefaultWindowFlags);
}

ORVAWindowControl* ORVAModule::showWindow(ORVAWindowControl* parent)
{
    return showWindow(defaultWindow, DefaultWindowFlags, parent);
}

ORVAWindowControl* ORVAModule::showWindow(const QString& name)
{
    return showWindow(name, DefaultWindowFlags);
}

ORVAWindowControl* ORVAModule::showWindow(const QString& name, ORVAWindowControl* parent)
{
    return showWindow(name, DefaultWindowFlags, parent);
}

ORVAWindowControl* ORVAModule::showWindowFromString(const QString& string)
{
    return showWindowFromString(string, DefaultWindowFlags);
}

ORVAWindowControl* ORVAModule::showWindowFromFile(const QString& file)
{
    return showWindowFromFile(file, DefaultWindowFlags);
}

ORVAWindowControl* ORVAModule::showParameterWindow()
{
    return showWindow(defaultWindow, ParameterWindowFlags);
}

// Does the same as showParameterWindow(), but drops the window, which is null when none could be
// shown.
void ORVAModule::doubleClickAction()
{
    showWindow(defaultWindow, ParameterWindowFlags);
}

ORVAWindowControl* ORVAModule::showAutomaticWindow()
{
    return showWindow(automaticWindow, ParameterWindowFlags);
}

// The definition comes from findWindowTreeWithName(), which knows this name without any tag in the
// module.
void ORVAModule::showScriptConsole()
{
    showWindow(scriptConsoleWindow, ParameterWindowFlags);
}

ORVAWindowControl* ORVAModule::createWindow()
{
    return createWindow(defaultWindow, DefaultWindowFlags);
}

ORVAWindowControl* ORVAModule::createWindow(ORVAWindowControl* parent)
{
    return createWindow(defaultWindow, DefaultWindowFlags, widgetFor(parent));
}

ORVAWindowControl* ORVAModule::createWindow(const QString& name)
{
    return createWindow(name, DefaultWindowFlags);
}

ORVAWindowControl* ORVAModule::createWindow(const QString& name, ORVAWindowControl* parent)
{
    return createWindow(name, DefaultWindowFlags, widgetFor(parent));
}

ORVAWindowControl* ORVAModule::createWindowFromFile(const QString& file)
{
    return createWindowFromFile(file, DefaultWindowFlags);
}

ORVAWindowControl* ORVAModule::createWindowFromFile(const QString& file, ORVAWindowControl* parent)
{
    return createWindowFromFile(file, DefaultWindowFlags, parent);
}

ORVAWindowControl* ORVAModule::createWindowFromString(const QString& string)
{
    return createWindowFromString(string, DefaultWindowFlags);
}

ORVAWindowControl* ORVAModule::createWindowFromString(const QString& string, ORVAWindowControl* parent)
{
    return createWindowFromString(string, DefaultWindowFlags, parent);
}

// Having a parent and being a main window exclude each other, so exactly one of the two flags is
// added to the common ones.
ORVAWindowControl* ORVAModule::createBorderlessWindow(const QString& name, ORVAWindowControl* parent)
{
    constexpr int flags = WindowIsFrameless | WindowIsApplication | WindowIsApplicationWhileRunning;
    return createWindow(name, flags | (parent ? WindowHasParent : WindowIsMainWindow), widgetFor(parent));
}

ORVAWindowControl* ORVAModule::createPopupWindow(const QString& name, ORVAWindowControl* parent)
{
    constexpr int flags = WindowIsPopup | WindowIsApplication;
    return createWindow(name, flags | (parent ? WindowHasParent : WindowIsMainWindow), widgetFor(parent));
}

// The window is created, not run; internalShowModalDialog() does that with the result.
ORVAWindowControl* ORVAModule::createModalDialog(const QString& name, ORVAWindowControl* parent)
{
    return createWindow(name, ModalDialogFlags, widgetFor(parent));
}

// --- modal dialogs ---------------------------------------------------------------------------------------------------

int ORVAModule::internalShowModalDialog(ORVAWindowControl* window, const QString& title)
{
    // Takes the result of any of the create functions, null included. A failed creation therefore
    // ends here with an error and 0, and callers need no check of their own. Otherwise the
    // dialog's own result is returned.
    ORVAModuleWindowController* controller = window ? windowController() : nullptr;
    if (!controller) {
        orvaError("ORVAModule") << "Could not create dialog";
        return 0;
    }
    return controller->execModalDialog(window, title);
}

// No parent was named, so the active window of the application becomes it. That may be null, and
// then createWindow() leaves the flags as they are.
int ORVAModule::showModalDialog(const QString& name, const QString& title)
{
    return internalShowModalDialog(createWindow(name, ModalDialogFlags, QApplication::activeWindow()), title);
}

int ORVAModule::showModalDialog(const QString& name)
{
    return showModalDialog(name, QString());
}

int ORVAModule::showModalDialog()
{
    return showModalDialog(defaultWindow, QString());
}

int ORVAModule::showModalDialog(const QString& name, ORVAWindowControl* parent)
{
    return internalShowModalDialog(createModalDialog(name, parent), QString());
}

// Unlike the overload that takes a name and a title, this one does not make the active window the
// parent.
int ORVAModule::showModalDialogFromString(const QString& odlString, const QString& title)
{
    return internalShowModalDialog(createWindowFromString(odlString, ModalDialogFlags), title);
}

int ORVAModule::showModalDialogFromString(const QString& odlString)
{
    return showModalDialogFromString(odlString, QString());
}

int ORVAModule::showModalDialogFromString(const QString& odlString, ORVAWindowControl* parent)
{
    return internalShowModalDialog(createWindowFromString(odlString, ModalDialogFlags, parent), QString());
}

int ORVAModule::showModalDialogFromFile(const QString& file, const QString& title)
{
    return internalShowModalDialog(createWindowFromFile(file, ModalDialogFlags), title);
}

int ORVAModule::showModalDialogFromFile(const QString& file)
{
    return showModalDialogFromFile(file, QString());
}

int ORVAModule::showModalDialogFromFile(const QString& file, ORVAWindowControl* parent)
{
    return internalShowModalDialog(createWindowFromFile(file, ModalDialogFlags, parent), QString());
}

// --- open windows and their controls ---------------------------------------------------------------------------------

int ORVAModule::currentWindowID()
{
    // Questions about open windows use the field directly. As long as it is null there are no
    // windows, and the answer is 0 or null.
    return _windowController ? _windowController->currentWindowID() : 0;
}

int ORVAModule::setCurrentWindowID(int windowID)
{
    return _windowController ? _windowController->setCurrentWindowID(windowID) : 0;
}

int ORVAModule::newWindowID()
{
    // Unlike the lookups around it, this asks windowController(), because an id is needed before a
    // window can exist. 0 means that there is no controller.
    ORVAModuleWindowController* controller = windowController();
    return controller ? controller->newWindowID() : 0;
}

void ORVAModule::deleteWindowID(int windowId)
{
    if (_windowController) {
        _windowController->deleteWindowID(windowId);
    }
}

ORVAWindowControl* ORVAModule::window()
{
    return _windowController ? _windowController->currentWindow() : nullptr;
}

void ORVAModule::closeWindow()
{
    // A current window can only come from `_windowController`, so the pointer needs no second
    // check here.
    if (ORVAWindowControl* current = window()) {
        _windowController->closeWindow(current);
    }
}

void ORVAModule::forceWindowsClosed()
{
    // The flag is set only while the windows close. Its former value comes back on every way out,
    // so a nested call does not clear it too early.
    const QScopedValueRollback<bool> forcing(_isForcingWindowsClosed, true);
    closeAllWindows();
}

void ORVAModule::closeAllWindows()
{
    if (_windowController) {
        _windowController->closeAllWindows();
    }
}

void ORVAModule::reshowClosedWindows()
{
    if (_windowController) {
        _windowController->reshowClosedWindows();
    }
}

void ORVAModule::windowClosing(ORVAWindowControl* w)
{
    if (_windowController) {
        _windowController->windowClosing(w);
    }
}

// Registering asks windowController(), whereas deregistering uses the field alone: without a
// controller there is no entry to remove.
void ORVAModule::registerControl(const QString& name, ORVAWidgetControl* control, int windowId)
{
    if (ORVAModuleWindowController* controller = windowController()) {
        controller->registerControl(name, control, windowId);
    }
}

void ORVAModule::deregisterControl(const QString& name, ORVAWidgetControl* control, int windowId)
{
    if (_windowController) {
        _windowController->deregisterControl(name, control, windowId);
    }
}

ORVAWidgetControl* ORVAModule::controlForWindowID(const QString& name, int windowId)
{
    return _windowController ? _windowController->controlForWindowID(name, windowId) : nullptr;
}

ORVAWidgetControl* ORVAModule::controlDebug(const QString& name)
{
    return _windowController ? _windowController->controlDebug(name) : nullptr;
}

// Looks in the current window only and logs nothing, so a script can test for a control before
// control() would report an error.
bool ORVAModule::hasControl(const QString& name)
{
    return controlForWindowID(name, currentWindowID()) != nullptr;
}

// Looks in the current window first, then in the others. A control found elsewhere is returned
// only if the current id is -1; with the id 2, a control of window 1 gives null and an error that
// names both ids.
ORVAWidgetControl* ORVAModule::control(const QString& name)
{
    const int current = currentWindowID();
    if (ORVAWidgetControl* found = controlForWindowID(name, current)) {
        return found;
    }
    ORVAWidgetControl* elsewhere = controlDebug(name);
    if (elsewhere && current == -1) {
        return elsewhere;
    }
    // `elsewhere` was found through `_windowController`, so that pointer can be used in the
    // message below.
    if (elsewhere) {
        orvaSemanticError(_tree) << "scripting: ctx.control() could not find control " << orvaValString(name)
                                 << ", it is not defined in current window id " << current
                                 << ". It is defined in window id "
                                 << _windowController->windowIdForWidgetControl(elsewhere)
                                 << " but you can not access it from here.";
    } else {
        orvaSemanticError(_tree) << "scripting: ctx.control() could not find control " << orvaValString(name)
                                 << ", it is not defined in any opened window";
    }
    return nullptr;
}

// --- menus -----------------------------------------------------------------------------------------------------------

int ORVAModule::fillWindowsMenu(QMenu* menu)
{
    // Windows with the values "A", "" and "" become "A", "untitled 1" and "untitled 2", with the
    // ids 0, 1 and 2, and the result is 3. Untitled windows have a count of their own, apart from
    // the ids.
    int untitled = 0;
    int index = 0;
    for (const ORVATree* window : windowsOf(_tree)) {
        const QString title =
            window->getValue().isEmpty() ? QStringLiteral("untitled %1").arg(++untitled) : window->getValue();
        // The lambda copies `index` before it is incremented below, so the action's data and the
        // id it passes are equal. With `this` as context, the connection ends with the module.
        QAction* action = menu->addAction(title, this, [this, index] { showWindowFromMenu(index); });
        action->setData(index++);
    }
    return index;
}

void ORVAModule::showWindowFromMenu(int id)
{
    // The id was given when the menu was filled. A reload may since have changed the number of
    // windows, so the list is read again and the id checked against it.
    reloadIfNeeded();
    const ORVATreeVector windows = windowsOf(_tree);
    // The test for a negative id comes first, because the cast to size_t below would turn it into
    // a huge index.
    if (id < 0 || id >= static_cast<int>(windows.size())) {
        orvaWarning("ORVAModule") << "could not show the window, probably because the module was reloaded";
        return;
    }
    const ORVATreePtr window = windows[static_cast<size_t>(id)];
    showWindowForTree(window->getValue(), window, ParameterWindowFlags, nullptr);
}

void ORVAModule::showContextMenu()
{
    // The menu belongs to this function. exec() returns once the menu is closed, and only then is
    // it deleted.
    const std::unique_ptr<QMenu> menu(createContextMenu());
    if (menu) {
        menu->exec(QCursor::pos());
    }
}

void ORVAModule::showModuleInNetwork()
{
    // A module without a parent macro lies in no network that could be shown, so nothing happens,
    // not even a selection.
    ORVAMacroModule* macro = parent();
    if (!macro) {
        return;
    }
    _owner->selectSingleModule(this);
    if (macro->role() == ORVAMacroModule::NetworkMacro) {
        ORVACoreServices::IDE()->showNetworkWindow(_owner);
    } else {
        macro->showInternalNetwork();
    }
}

// Only the presence of URLs counts; what they point to is not looked at. Null data is refused.
bool ORVAModule::acceptable(const QMimeData* data) const
{
    return data && data->hasUrls();
}
