#include "ORVACoreServices.h"
#include "ORVAIDEService.h"
#include "ORVAMacroModule.h"
#include "ORVAMessage.h"
#include "ORVAModuleDatabase.h"
#include "ORVANetwork.h"
#include "ORVATextDocumentView.h"
#include "ORVATextDocumentViewGUI.h"
#include "ORVATextEditor.h"
#include "ORVATextEditorPreferences.h"
#include "ORVAUndoManager.h"

#include <QLabel>
#include <QMenu>
#include <QToolBar>

// The modules that the editor's documents are attached to.

namespace {

/// The name under which the module database knows a file, which may lead through links. A document has the real path.
QString nameInModuleDatabase(const QString& file)
{
    const QString lastPart = file.mid(file.lastIndexOf(QLatin1Char('/')));
    for (const ORVAModuleEntry* entry : ORVAModuleDatabase::self()->modules()) {
        const QString known = entry->tree() ? entry->tree()->getFile() : QString();
        if (known.endsWith(lastPart) && ORVAMacroModule::resolvedFile(known) == file) {
            return known;
        }
    }
    return file;
}

} // namespace

ORVAModule* ORVATextEditor::attachedModule() const
{
    const ORVATextDocumentView* const document = activeDocumentView();
    return document ? document->view()->associatedModule() : nullptr;
}

ORVAModule* ORVATextEditor::getAssociatedModule(const QString& type)
{
    if (ORVAModule* module = ORVACoreServices::IDE()->openModule(type)) {
        return module;
    }
    for (ORVAModule* module : _network->modules()) {
        if (module->type() == type) {
            return module;
        }
    }
    if (type.isEmpty() || !ORVAModuleDatabase::self()->findUpdatedModule(type)) {
        return nullptr;
    }
    (orvaInfo() << "TextEditor: Creating module '").escaped(type) << "' to allow autocompletion";
    return _network->createModule(type);
}

void ORVATextEditor::globalTreeReloaded()
{
    _network->selectAll();
    _network->removeSelection();
    _network->undoManager()->clear();
    ORVATextEditorPreferences::current().readConfiguration();
}

void ORVATextEditor::associatedModuleChanged(ORVAModule* module)
{
    const auto* const macro = qobject_cast<ORVAMacroModule*>(module);
    const bool isNetwork = macro && macro->role() == ORVAMacroModule::NetworkMacro;
    const bool isModule = module && !isNetwork;
    _runAction->setVisible(isNetwork);
    _createAction->setVisible(!module);
    _reloadAction->setVisible(isModule);
    _gotoAction->setVisible(isModule && module->owner() != _network);
    _moduleWindowsMenu->menuAction()->setVisible(isModule);
    _moduleFilesMenu->menuAction()->setVisible(module);

    const QString text = (isNetwork ? tr("Attached Network: %1") : tr("Attached Module: %1"))
                             .arg(module ? module->type() : QStringLiteral("-"));
    _moduleMenu->setTitle(text);
    _moduleLabel->setText(text);
    _moduleBar->setWindowTitle(text);
}

void ORVATextEditor::updateAttachedModuleWindowsMenu()
{
    _moduleWindowsMenu->clear();
    if (ORVAModule* module = attachedModule()) {
        module->fillWindowsMenu(_moduleWindowsMenu);
    }
}

void ORVATextEditor::updateAttachedModuleRelatedFilesMenu()
{
    _moduleFilesMenu->clear();
    if (ORVAModule* module = attachedModule()) {
        module->fillRelatedFilesMenu(_moduleFilesMenu);
    }
}

void ORVATextEditor::createAttachedModule()
{
    if (const ORVATextDocumentView* document = activeDocumentView()) {
        document->view()->createAssociatedModule();
    }
}

void ORVATextEditor::gotoAttachedModule()
{
    ORVAModule* const module = attachedModule();
    if (!module) {
        return;
    }
    module->showModuleInNetwork();
    if (QWidget* mainWindow = ORVACoreServices::IDE()->mainWindow()) {
        mainWindow->raise();
        mainWindow->activateWindow();
    }
}

void ORVATextEditor::reloadAttachedModule()
{
    ORVAModule* module = attachedModule();
    if (module && module->owner() == _network) {
        // It was made before a network had one.
        module = getAssociatedModule(module->type());
        activeDocumentView()->view()->setAssociatedModule(module);
    }
    if (module) {
        module->forceReload();
    }
}

void ORVATextEditor::runNetworkScriptOnAttachedModule()
{
    if (ORVAModule* module = attachedModule()) {
        ORVACoreServices::IDE()->activateNetworkWindowOf(module);
    }
}

void ORVATextEditor::showAttachedModulePanel()
{
    if (ORVAModule* module = attachedModule()) {
        module->showParameterWindow();
    }
}

void ORVATextEditor::handleCtrlR()
{
    const QPointer<ORVATextDocumentView> document = activeDocumentView();
    if (!document) {
        return;
    }
    if (document->view()->hasNetworkScriptModule()) {
        runNetworkScriptOnAttachedModule();
    } else if (document->view()->ensureAssociatedModule()) {
        reloadAttachedModule();
    } else if (document && document->type() == ORVATextDocumentView::Definition) {
        validateDefinitionFile();
    }
}

void ORVATextEditor::validateDefinitionFile()
{
    ORVATextDocumentView* const document = activeDocumentView();
    if (!document || (document->editor()->document()->isModified() && !document->save())) {
        return;
    }
    const QString file = nameInModuleDatabase(document->currentFile());
    ORVAModuleDatabase::self()->markModulesUnknownForFile(file);
    ORVAModuleDatabase::self()->parseFileAndUpdateModules(file, false, true);
}
