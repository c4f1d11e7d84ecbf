// A module's context menu, and files that are dropped on it.

#include "ORVACoreServices.h"
#include "ORVAMessage.h"
#include "ORVAModule.h"
#include "ORVAPrefs.h"
#include "ORVAUtils.h"

#include <QDropEvent>
#include <QMenu>
#include <QMimeData>

// Assembles the menu from a shared definition in the global tree, then appends entries that depend
// on this module's own tree, its scripts and the preferences. The module's own submenu, if it
// defines one, comes last. The menu is created without a parent, so whoever asks for it has to
// dispose of it. Dropped files leave as signals, one per file, to which script handlers can be
// attached.
void ORVAModule::runTester()
{
    ORVACoreServices::IDE()->runModuleTestWizard({_type});
}

QMenu* ORVAModule::createContextMenu()
{
    auto* menu = new QMenu;
    ORVATree* globalTree = orvaPrefs->globalTree();
    // A missing global tree is treated like a missing entry: a warning is logged, and the
    // module-specific entries below are still added.
    ORVATree* definition = globalTree ? globalTree->findLocal(QStringLiteral("OrvaneModuleContextMenu")) : nullptr;
    if (definition) {
        QHash<QString, QAction*> actions;
        ORVACoreServices::IDE()->fillMenu(menu, definition, nullptr, this, &actions, nullptr, -1);
        auto* windows = new QMenu(tr("Show Window"), menu);
        // A single window gets no submenu. The unused QMenu is a child of menu and goes away with
        // it.
        if (fillWindowsMenu(windows) > 1) {
            menu->addMenu(windows);
        }
        QAction* relatedFilesAction = actions.value(QStringLiteral("relatedFiles"));
        if (relatedFilesAction && relatedFilesAction->menu()) {
            fillRelatedFilesMenu(relatedFilesAction->menu());
        }
        if (orvaPrefs->variableIsTrue(QStringLiteral("StelmarInternal")) && orvaPrefs->hasTortoiseSVN()) {
            auto* versions = new QMenu(tr("SVN Versioning"), menu);
            fillSVNMenu(versions);
            // Inserts before the related files; if that action is null, Qt appends the submenu at
            // the end.
            menu->insertMenu(relatedFilesAction, versions);
        }
    } else {
        orvaWarning("ORVAModule") << "Could not find OrvaneModuleContextMenu entry in the database";
    }
    if (!exampleNetworkFile().isEmpty()) {
        menu->addAction(tr("Show Example Network"), this, &ORVAModule::showExampleNetwork);
    }
    const ORVATree* hasTranslation = _tree->findLocal(QStringLiteral("hasTranslation"));
    if (hasTranslation && hasTranslation->boolValue()) {
        menu->addAction(tr("Create/Update Translation Files"), this, &ORVAModule::writeODLTranslationFile);
    }
    const QStringList sources = scriptingSourceFiles();
    const bool usesPython = std::any_of(
        sources.begin(), sources.end(), [](const QString& file) { return file.endsWith(QLatin1String("py")); });
    // The variable holds the code that attachPythonDebugger evaluates, so without it the entry
    // would have nothing to run.
    if (usesPython && !orvaPrefs->variable(QStringLiteral("PythonDebuggerCode")).isEmpty()) {
        menu->addAction(tr("Attach Python Remote Debugger"), this, &ORVAModule::attachPythonDebugger);
    }
    const ORVATree* commands = _tree->findLocal(QStringLiteral("Commands"));
    ORVATree* options = commands ? commands->findLocal(QStringLiteral("ContextMenu")) : nullptr;
    QMenu* ownMenu = options ? ORVACoreServices::IDE()->createMenu(options, nullptr, this, nullptr, this, 0) : nullptr;
    if (ownMenu) {
        menu->addSeparator();
        ownMenu->setTitle(tr("%1 Options").arg(_type));
        // setParent without flags would clear the popup window type, so the present flags are
        // passed along. Reparenting also ties the submenu's lifetime to menu, which addMenu alone
        // does not do.
        ownMenu->setParent(menu, ownMenu->windowFlags());
        menu->addMenu(ownMenu);
    }
    return menu;
}

void ORVAModule::dropEvent(QDropEvent* event)
{
    if (!acceptable(event->mimeData())) {
        return;
    }
    for (const QString& file : ORVAUtils::getLocalFilesFromUrls(event->mimeData()->urls())) {
        emit moduleDroppedFile(file);
    }
    event->accept();
}
