#include "ORVAIDEServiceImpl.h"

#include "ORVADiagnosis.h"
#include "ORVAField.h"
#include "ORVAGlobalEventFilter.h"
#include "ORVAIDEMainWindow.h"
#include "ORVAInvalidModule.h"
#include "ORVAInventorModule.h"
#include "ORVAMacroModule.h"
#include "ORVAMain.h"
#include "ORVAMenuCreator.h"
#include "ORVANetwork.h"
#include "ORVANetworkWindow.h"
#include "ORVAPrefs.h"
#include "ORVAQuickSearch.h"
#include "ORVATextEditor.h"
#include "ORVATree.h"
#include "typedValue.h"

#include <memory>
#include <QApplication>
#include <QClipboard>
#include <QMenu>
#include <QMessageBox>
#include <QTimer>
#include <QUrl>
#include <QWindow>

namespace {

ORVAIDEMainWindow* window()
{
    return ORVAMain::self() ? ORVAMain::self()->mainWindow() : nullptr;
}

/// The first module of this type in the network, or else within its macros, whose panels show it too.
ORVAModule* findModule(ORVANetwork* network, const QString& type)
{
    for (ORVAModule* module : network->modules()) {
        // One without a definition can't be reloaded, and would keep a new definition from being read.
        if (module->type() == type && !qobject_cast<ORVAInvalidModule*>(module)) {
            return module;
        }
    }
    for (ORVAModule* macro : network->modules()) {
        ORVAModule* const inner = macro->network() ? findModule(macro->network(), type) : nullptr;
        if (inner) {
            return inner;
        }
    }
    return nullptr;
}

/// Not a scene node: the kernel module that it carries only holds its image inputs.
bool isKernelModule(const ORVAModule* module)
{
    const auto* const wrapper = qobject_cast<const ORVAKXModule*>(module);
    return wrapper && wrapper->kernelModule() && !qobject_cast<const ORVAInventorModule*>(module);
}

/// A run holds back what would close the dialog. It ends instead, and the report stays on view.
class StopOnClose : public QObject
{
public:
    StopOnClose(ORVAModule* tester, QWindow* dialog) : QObject(tester), _tester(tester)
    {
        dialog->installEventFilter(this);
    }
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::Close) {
            _tester->field(QStringLiteral("stopTesting"))->touch();
        }
        return false;
    }

private:
    ORVAModule* _tester;
};

/// Has a Tester test the module, in a dialog that shows progress and findings. False if there is no Tester.
bool showKernelTests(ORVANetwork& network, ORVAModule& module)
{
    ORVAModule* const tester = network.createModule(QStringLiteral("Tester"));
    if (!tester || !tester->field(QStringLiteral("moduleConnection"))->connectFrom(module.instanceNameField())) {
        return false;
    }
    tester->field(QStringLiteral("getConnectedModules"))->touch();
    // From the dialog's own event loop, so that it is there to watch. And not at once: during the run the network is
    // not painted, and would go on showing the menu.
    QTimer::singleShot(200, tester, [tester] {
        const QWidget* const dialog = QApplication::activeModalWidget();
        if (QWindow* window = dialog ? dialog->windowHandle() : nullptr) {
            new StopOnClose(tester, window);
        }
        tester->field(QStringLiteral("startTesting"))->touch();
    });
    tester->showModalDialog(QStringLiteral("Report"), QObject::tr("Test of %1").arg(module.type()));
    return true;
}

} // namespace

void ORVAIDEServiceImpl::processEvents()
{
    if (window()) {
        ORVAGlobalEventFilter::processEventsNoDelete();
    }
}

void ORVAIDEServiceImpl::refreshGUI()
{
    if (window()) {
        ORVAGlobalEventFilter::self()->refreshGUI();
    }
}

// --- the main window -------------------------------------------------------------------------------------------------

QWidget* ORVAIDEServiceImpl::mainWindow()
{
    return window();
}

void ORVAIDEServiceImpl::showMainWindow()
{
    ORVAMain::self()->showMainWindow();
}

void ORVAIDEServiceImpl::sendEventToQuickSearch(QEvent* event)
{
    if (window()) {
        // What was left there belongs to another name. Letters typed during a computation all come this way.
        if (window()->focusWidget() != window()->quickSearch()) {
            window()->findModule();
        }
        QCoreApplication::sendEvent(window()->quickSearch(), event);
    }
}

void ORVAIDEServiceImpl::showStatusMessage(const QString& text)
{
    if (window()) {
        window()->showStatus(text);
    }
}

bool ORVAIDEServiceImpl::isActionChecked(const QString& action)
{
    const QAction* const found = window() ? window()->action(action) : nullptr;
    return found && found->isChecked();
}

void ORVAIDEServiceImpl::setActionChecked(const QString& action, bool checked)
{
    if (QAction* found = window() ? window()->action(action) : nullptr) {
        found->setChecked(checked);
    }
}

void ORVAIDEServiceImpl::restartWithOpenNetworks()
{
    QStringList files;
    if (window() && window()->closeAllDocuments(&files) && window()->close()) {
        ORVAMain::self()->restartAfterExit(files);
    }
}

// --- network windows -------------------------------------------------------------------------------------------------

void ORVAIDEServiceImpl::openNetworkWindow(ORVAMacroModule* module)
{
    if (window() && module->network()) {
        window()->openInnerNetwork(module);
    }
}

void ORVAIDEServiceImpl::closeNetworkWindow(ORVAMacroModule* module)
{
    ORVANetworkWindow* const found = window() ? window()->windowOfNetwork(module->network()) : nullptr;
    // A document stays open while the module that stands for it is reloaded.
    if (found && found->macro() == module) {
        found->abandon();
    }
}

bool ORVAIDEServiceImpl::mayReload(ORVAModule* module)
{
    if (!window()) {
        return true;
    }
    const auto* const macro = qobject_cast<ORVAMacroModule*>(module);
    if (macro && !macro->keepsNetwork() && !window()->closeChangedNetworksInside(macro)) {
        return false;
    }
    if (ORVANetworkWindow* found = window()->windowOfNetwork(module->owner())) {
        found->reloadBegins();
    }
    return true;
}

void ORVAIDEServiceImpl::showNetworkWindow(ORVANetwork* network)
{
    if (ORVANetworkWindow* found = window() ? window()->windowOfNetwork(network) : nullptr) {
        window()->showNetworkWindow(found);
        window()->showSelection();
    }
}

void ORVAIDEServiceImpl::activateNetworkWindowOf(ORVAModule* module)
{
    if (!window()) {
        return;
    }
    const auto windows = window()->networkWindows();
    for (ORVANetworkWindow* network : windows) {
        if (module && network->networkScript() == module) {
            network->runNetworkScript();
            return;
        }
    }
}

ORVAModule* ORVAIDEServiceImpl::openModule(const QString& type)
{
    if (!window() || !window()->activeNetworkWindow()) {
        return nullptr;
    }
    QList<ORVANetworkWindow*> windows = window()->networkWindows();
    windows.prepend(window()->activeNetworkWindow());
    for (const ORVANetworkWindow* one : qAsConst(windows)) {
        if (ORVAModule* module = findModule(one->network(), type)) {
            return module;
        }
    }
    return nullptr;
}

void ORVAIDEServiceImpl::openInTextEditor(const QString& file, ORVAModule* module)
{
    if (window()) {
        ORVATextEditor::self()->open(file, module);
        ORVATextEditor::self()->showNormalOrMaximized();
    }
}

bool ORVAIDEServiceImpl::showHelpPage(const QString& address)
{
    return window() && window()->showHelpPage(QUrl(address));
}

// --- menus -----------------------------------------------------------------------------------------------------------

QMenu* ORVAIDEServiceImpl::createMenu(
    ORVATree* definition, QWidget* parent, QObject* receiver, QHash<QString, QAction*>* actions, ORVAModule* module,
    int id)
{
    if (!window()) {
        return nullptr;
    }
    return ORVAMenuCreator::createMenu(
        definition, parent, receiver, &window()->receivers(), &window()->actions(), actions, module, id);
}

void ORVAIDEServiceImpl::fillMenu(
    QMenu* menu, ORVATree* definition, QWidget* parent, QObject* receiver, QHash<QString, QAction*>* actions,
    ORVAModule* module, int id)
{
    if (window()) {
        ORVAMenuCreator::createMenu(
            menu, definition, parent, receiver, &window()->receivers(), &window()->actions(), actions, module, id);
        if (auto* clicked = qobject_cast<ORVAModule*>(receiver)) {
            window()->adaptModuleMenu(menu, clicked);
        }
    }
}

void ORVAIDEServiceImpl::showPopupMenu(ORVATree* element, ORVAModule* module)
{
    if (!window() || !element) {
        return;
    }
    QMenu menu;
    const ORVATreePtr tree(element);
    const QPointer<ORVAModule> owner(module);
    menu.addAction(QObject::tr("Help on \"%1\"").arg(element->getName()), &menu, [tree] {
        orvaPrefs->openFileAtPath(orvaPrefs->getODLHelpURL(tree));
    });
    menu.addAction(QObject::tr("Show Definition"), &menu, [tree, owner] {
        orvaPrefs->openFileAtPath(tree->getFile(), tree->getLine(), owner);
    });
    std::unique_ptr<QMenu> moduleMenu(module ? module->createContextMenu() : nullptr);
    if (moduleMenu) {
        moduleMenu->setTitle(module->name());
        menu.addMenu(moduleMenu.get());
    }
    menu.exec(QCursor::pos());
}

void ORVAIDEServiceImpl::showFieldContextMenu(ORVAField* field)
{
    if (!window() || !field) {
        return;
    }
    const QPointer<ORVAField> target(field);
    const QPointer<ORVAField> source(ORVANetwork::lastClickedOutputField());
    QMenu menu;
    menu.addSection(field->nameAndType());
    menu.addAction(QObject::tr("Copy Name"), [&] { QApplication::clipboard()->setText(field->fullName()); });
    menu.addAction(QObject::tr("Copy Value"), [&] { QApplication::clipboard()->setText(field->stringValue()); })
        ->setEnabled(!field->isSecret());
    QAction* const paste = menu.addAction(QObject::tr("Paste Value"));
    paste->setEnabled(!QApplication::clipboard()->text().isEmpty() && (field->isInput() || !field->isOutput()));
    QAction* const touch = menu.addAction(QObject::tr("Touch"));
    menu.addSeparator();
    QAction* const connect =
        menu.addAction(source ? QObject::tr("Connect from %1").arg(source->fullName()) : QObject::tr("Connect"));
    connect->setEnabled(source && source != field && field->isConnectionPossible(source));
    const ORVAField* const driver = field->connectedField();
    QAction* const disconnect =
        menu.addAction(driver ? QObject::tr("Disconnect from %1").arg(driver->fullName()) : QObject::tr("Disconnect"));
    disconnect->setEnabled(field->isConnected());

    const QAction* const chosen = menu.exec(QCursor::pos());
    if (!target) {
        return;
    }
    if (chosen == paste) {
        asUser(target)->setStringValue(orvaTypedValue(target, QApplication::clipboard()->text()));
    } else if (chosen == touch) {
        asUser(target)->touch();
    } else if (chosen == connect && source) {
        target->connectFromUndoable(source);
    } else if (chosen == disconnect) {
        target->disconnectUndoable();
    }
}

// --- tests -----------------------------------------------------------------------------------------------------------

void ORVAIDEServiceImpl::runModuleTestWizard(const QStringList& moduleTypes)
{
    if (!window()) {
        return;
    }
    const bool usesTester = ORVAPrefs::self()->registryBool(QStringLiteral("ModuleTester/kxTesterCheck"), true);
    QStringList results;
    for (const QString& type : moduleTypes) {
        ORVANetwork network;
        ORVADiagnosis::self()->clearErrorState();
        ORVAModule* const module = network.createModule(type);
        const bool isGood = module && module->isValid() && !ORVADiagnosis::self()->hadError();
        const bool isTested = usesTester && isKernelModule(module) && showKernelTests(network, *module);
        if (!isTested || !isGood) {
            results += QStringLiteral("%1: %2").arg(
                type, isGood ? QObject::tr("good") : QObject::tr("errors, see the messages"));
        }
    }
    if (!results.isEmpty()) {
        QMessageBox::information(
            window(), QStringLiteral("Orvane"),
            QObject::tr("Modules created for a test:\n\n%1\n\nNothing else was tested.")
                .arg(results.join(QLatin1Char('\n'))));
    }
}
