// What a module offers around its computation: paths, log, help, related files, its menu, dependencies.

#include "ORVABasics.h"
#include "ORVACoreServices.h"
#include "ORVAFile.h"
#include "ORVAMessage.h"
#include "ORVAModule.h"
#include "ORVAModuleDependency.h"
#include "ORVANetwork.h"
#include "ORVAPrefs.h"
#include "ORVAUtils.h"

#include <QCoreApplication>
#include <QDir>
#include <QDropEvent>
#include <QFileInfo>
#include <QMenu>
#include <QMimeData>

namespace {

const QString externalDefinitionTag = QStringLiteral("externalDefinition");

QString directoryOf(const QString& file)
{
    return orvaStringRemoveLastPathComponent(file);
}

/// The version-control commands in the order of their menu; the empty one is a separator.
struct VersionCommand
{
    const char* title;
    const char* command;
};
const VersionCommand versionCommands[] = {
    {QT_TRANSLATE_NOOP("ORVAModule", "Commit Files"), "commit"},
    {QT_TRANSLATE_NOOP("ORVAModule", "Update Files"), "update"},
    {QT_TRANSLATE_NOOP("ORVAModule", "Add Files"), "add"},
    {QT_TRANSLATE_NOOP("ORVAModule", "Repository Browser"), "repobrowser"},
    {"", ""},
    {QT_TRANSLATE_NOOP("ORVAModule", "Open Directories In Explorer"), "explore"},
};

} // namespace

// --- paths -----------------------------------------------------------------------------------------------------------

QString ORVAModule::localPath() const
{
    if (!_tree) {
        return {};
    }
    const ORVATree* external = _tree->findLocal(externalDefinitionTag);
    return directoryOf(external ? external->getValue() : _tree->getFile());
}

QString ORVAModule::networkPath() const
{
    return _owner ? _owner->localPath() : QString();
}

QMap<QString, QString> ORVAModule::pathVariables() const
{
    QMap<QString, QString> variables = {
        {QStringLiteral("LOCAL"), localPath()},
        {QStringLiteral("MODULES"), orvaPrefs->variable(QStringLiteral("ModulePath"))}};
    const QString network = networkPath();
    if (!network.isEmpty()) {
        variables.insert(QStringLiteral("NETWORK"), network);
    }
    return variables;
}

QString ORVAModule::expandFilename(const QString& file)
{
    return orvaPrefs->expandFilename(file, pathVariables());
}

QString ORVAModule::unexpandFilename(const QString& file)
{
    return orvaPrefs->unexpandFilename(file, pathVariables());
}

QString ORVAModule::libraryName() const
{
    const ORVATree* dll = _tree->findLocalNoCase(QStringLiteral("dll"));
    return dll ? dll->getValue() : QString();
}

// --- log -------------------------------------------------------------------------------------------------------------

void ORVAModule::log(const QString& msg)
{
    orvaInfo().escaped(fullName() + QStringLiteral(": ") + msg);
}

void ORVAModule::logHTML(const QString& msg)
{
    orvaInfo().escaped(fullName()) << ": " << msg;
}

// --- definition, help and example ------------------------------------------------------------------------------------

void ORVAModule::openModuleDefinition()
{
    if (_tree->getFile().isEmpty()) {
        orvaError("ORVAModule") << "Local Modules have no *.def file";
        return;
    }
    orvaPrefs->openFileAtPath(_tree->getFile(), _tree->getLine(), this);
}

QString ORVAModule::getHtmlHelpFile()
{
    const ORVATree* documentation = _tree->findLocalNoCase(QStringLiteral("documentation"));
    return documentation ? documentation->getValue()
                         : directoryOf(_tree->getFile()) + QLatin1String("/html/") + _type + QLatin1String(".html");
}

bool ORVAModule::hasHtmlHelp()
{
    const QString file = getHtmlHelpFile();
    return !file.isEmpty() && ORVAFile::exists(file);
}

void ORVAModule::showHtmlHelp()
{
    if (_tree->getFile().isEmpty()) {
        orvaError("ORVAModule") << "Local Modules have no help file";
        return;
    }
    orvaPrefs->showHtmlHelpForModule(_type);
}

void ORVAModule::editHtmlHelp()
{
    if (_tree->getFile().isEmpty()) {
        orvaError("ORVAModule") << "Local Macros can not have a help file";
        return;
    }
    const QString file = getHtmlHelpFile();
    if (!ORVAFile::exists(file)) {
        QDir().mkpath(QFileInfo(file).absolutePath());
        QString htmlTemplate = orvaPrefs->variable(QStringLiteral("HtmlTemplateFile"));
        if (htmlTemplate.isEmpty()) {
            const ORVATree* globalTree = orvaPrefs->globalTree();
            const ORVATree* entry = globalTree ? globalTree->findLocal(QStringLiteral("GlobalHelpNewFile")) : nullptr;
            if (entry) {
                htmlTemplate = entry->getValue();
            } else {
                orvaWarning("ORVAModule") << "cant find GlobalHelpNewFile tag";
            }
        }
        if (!htmlTemplate.isEmpty()) {
            ORVAFile::copyFile(htmlTemplate, file);
        }
    }
    orvaPrefs->runCommandOnFile(QStringLiteral("edit"), file);
}

QString ORVAModule::exampleNetworkFile()
{
    const ORVATree* example = _tree->findLocalNoCase(QStringLiteral("exampleNetwork"));
    return example ? example->getValue() : QString();
}

void ORVAModule::showExampleNetwork()
{
    const QString file = exampleNetworkFile();
    if (!file.isEmpty()) {
        orvaPrefs->openFileAtPath(file);
    }
}

void ORVAModule::runTester()
{
    ORVACoreServices::IDE()->runModuleTestWizard({_type});
}

bool ORVAModule::checkForStdDistribution()
{
    bool isStandard = _tree->getFile().isEmpty() || _tree->getModuleDistrib() == QLatin1String("std");
    if (!isStandard) {
        orvaSemanticError(_tree).escaped(QStringLiteral("Non std module ") + _type);
    }
    ORVANetwork* inner = network();
    if (inner && !inner->checkForStdDistribution()) {
        isStandard = false;
        orvaSemanticError(_tree).escaped(QStringLiteral("used inside of ") + _type);
    }
    return isStandard;
}

// --- related files ---------------------------------------------------------------------------------------------------

QStringList ORVAModule::relatedFiles()
{
    QStringList files;
    const bool hasFile = !_tree->getFile().isEmpty();
    if (hasFile) {
        files.append(_tree->getFile() + QLatin1Char('$') + QString::number(_tree->getLine()));
    }
    if (const ORVATree* external = _tree->findLocal(externalDefinitionTag)) {
        files.append(external->getValue());
        const ORVATree* scriptOnly = _tree->findLocalNoCase(QStringLiteral("scriptOnly"));
        if (!scriptOnly || !scriptOnly->boolValue()) {
            files.append(orvaReplaceExtensionOfFile(external->getValue(), QStringLiteral("orva")));
        }
    }
    files += scriptingSourceFiles();
    if (orvaPrefs->variableIsTrue(QStringLiteral("Developer"))) {
        const QString project = getCppProjectFile();
        if (!project.isEmpty()) {
            files.append(project);
        }
        if (hasFile && hasHtmlHelp()) {
            files.append(getHtmlHelpFile());
        }
    }
    return files;
}

int ORVAModule::fillRelatedFilesMenu(QMenu* menu)
{
    const QStringList files = relatedFiles();
    for (int i = 0; i < files.size(); ++i) {
        QString title = orvaStringLastPathComponent(files.at(i));
        title.replace(QLatin1Char('$'), QLatin1String(" at line "));
        menu->addAction(title, this, [this, i] { openRelatedFileFromMenu(i); })->setData(i);
    }
    return files.size();
}

void ORVAModule::openRelatedFileFromMenu(int i)
{
    const QStringList files = relatedFiles();
    if (i < 0 || i >= files.size()) {
        orvaWarning("ORVAModule") << "openRelatedFileFromMenu: out of range";
        return;
    }
    openRelatedFile(files.at(i));
}

void ORVAModule::openRelatedFile(const QString& file)
{
    const bool isProject = file.endsWith(QLatin1String(".vcproj"));
    orvaPrefs->runCommandOnFileWithLineNo(
        isProject ? QStringLiteral("windowsDefault") : QStringLiteral("edit"), file, isProject ? nullptr : this);
}

QString ORVAModule::getCppProjectFile()
{
    const QString library = libraryName();
    if (library.isEmpty()) {
        return {};
    }
    const QString projectName = QLatin1Char('/') + library + QLatin1String(".vcproj");
    if (const ORVATree* source = _tree->findLocal(QStringLiteral("projectSource"))) {
        return source->getValue() + projectName;
    }
    QStringList candidates;
    const QString projects = orvaPrefs->variable(QStringLiteral("UserProjectsPath"));
    if (!projects.isEmpty()) {
        candidates << projects + QLatin1String("/sources/KX") << projects + QLatin1String("/sources/Inventor");
    }
    const QString sdk = ORVAUtils::getEnv(QStringLiteral("STELMAR_LIB"));
    if (!sdk.isEmpty()) {
        candidates << sdk + QLatin1String("/std/KX") << sdk + QLatin1String("/std/Inventor");
    }
    QString file;
    for (const QString& candidate : qAsConst(candidates)) {
        const QString directory = candidate + QLatin1Char('/') + library;
        if (QFileInfo(directory).isDir()) {
            file = directory + projectName;
        }
    }
    return file;
}

int ORVAModule::fillSVNMenu(QMenu* menu)
{
    int index = 0;
    for (const VersionCommand& command : versionCommands) {
        QAction* action = *command.title
                              ? menu->addAction(tr(command.title), this, [this, index] { cvsCommandFromMenu(index); })
                              : menu->addSeparator();
        action->setData(index++);
    }
    return index;
}

void ORVAModule::cvsCommandFromMenu(int index)
{
    if (index < 0 || index >= static_cast<int>(std::size(versionCommands)) || !*versionCommands[index].command) {
        return;
    }
    const QString command = QLatin1String(versionCommands[index].command);
    QStringList directories;
    const auto addDirectoryOf = [&directories](const QString& file) {
        const QString directory = file.isEmpty() ? QString() : QDir::toNativeSeparators(directoryOf(file));
        if (!directory.isEmpty() && !directories.contains(directory)) {
            directories.append(directory);
        }
    };
    addDirectoryOf(_tree->getFile());
    if (const ORVATree* external = _tree->findLocal(externalDefinitionTag)) {
        addDirectoryOf(external->getValue());
    }
    addDirectoryOf(getCppProjectFile());
    if (directories.isEmpty()) {
        return;
    }
    if (command == QLatin1String("explore")) {
        for (const QString& directory : qAsConst(directories)) {
            orvaPrefs->runCommandOnFile(command, directory);
        }
    } else if (command == QLatin1String("repobrowser")) {
        for (const QString& directory : qAsConst(directories)) {
            orvaPrefs->runTortoiseSVN(command, {directory});
        }
    } else {
        orvaPrefs->runTortoiseSVN(command, directories);
    }
}

// --- context menu and drops ------------------------------------------------------------------------------------------

QMenu* ORVAModule::createContextMenu()
{
    auto* menu = new QMenu;
    ORVATree* globalTree = orvaPrefs->globalTree();
    ORVATree* definition = globalTree ? globalTree->findLocal(QStringLiteral("OrvaneModuleContextMenu")) : nullptr;
    if (definition) {
        QHash<QString, QAction*> actions;
        ORVACoreServices::IDE()->fillMenu(menu, definition, nullptr, this, &actions, nullptr, -1);
        auto* windows = new QMenu(tr("Show Window"), menu);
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
    if (usesPython && !orvaPrefs->variable(QStringLiteral("PythonDebuggerCode")).isEmpty()) {
        menu->addAction(tr("Attach Python Remote Debugger"), this, &ORVAModule::attachPythonDebugger);
    }
    const ORVATree* commands = _tree->findLocal(QStringLiteral("Commands"));
    ORVATree* options = commands ? commands->findLocal(QStringLiteral("ContextMenu")) : nullptr;
    QMenu* ownMenu = options ? ORVACoreServices::IDE()->createMenu(options, nullptr, this, nullptr, this, 0) : nullptr;
    if (ownMenu) {
        menu->addSeparator();
        ownMenu->setTitle(tr("%1 Options").arg(_type));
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

// --- dependencies ----------------------------------------------------------------------------------------------------

void ORVAModule::collectInlineJavaScript(ORVATree* tree, ORVAModuleDependency& dependency)
{
    for (ORVATree* entry : tree->children()) {
        if (entry->count() > 0) {
            collectInlineJavaScript(entry, dependency);
        } else if (
            entry->getName().endsWith(QLatin1String("command"), Qt::CaseInsensitive) &&
            entry->getValue().startsWith(QLatin1String("js:"))) {
            dependency.addScriptFile(entry->getFile());
        }
    }
}

void ORVAModule::collectDependencies(ORVAModuleDependency& dependency)
{
    collectInlineJavaScript(_tree, dependency);
    const QString library = libraryName();
    if (!library.isEmpty()) {
        dependency.addDll(library);
    }
    if (!_tree->getFile().isEmpty()) {
        dependency.addDir(directoryOf(_tree->getFile()));
    }
    dependency.addModule(_type);
    if (const ORVATree* commands = _tree->findLocalNoCase(QStringLiteral("Commands"))) {
        for (const ORVATree* entry : commands->children()) {
            if (orvaStringEqual(entry->getName(), QStringLiteral("source"))) {
                dependency.addDir(directoryOf(entry->getValue()));
                dependency.addScriptFile(entry->getValue());
            }
        }
    }
    if (const ORVATree* deployment = _tree->findLocalNoCase(QStringLiteral("Deployment"))) {
        for (const ORVATree* entry : deployment->children()) {
            const QString& value = entry->getValue();
            if (entry->getName() == QLatin1String("directory")) {
                dependency.addDir(value);
            } else if (entry->getName() == QLatin1String("DLL")) {
                dependency.addDll(value);
            } else if (entry->getName() == QLatin1String("module") && !dependency.hasModule(value)) {
                ORVANetwork temporary(this);
                // The entry may spell the type in another way.
                ORVAModule* module = temporary.createModule(value);
                if (module && !dependency.hasModule(module->type())) {
                    module->collectDependencies(dependency);
                }
            }
        }
    }
    if (ORVANetwork* inner = network()) {
        inner->collectDependencies(dependency);
    }
}

QMap<QString, QVariant> ORVAModule::getDependency()
{
    ORVAModuleDependency dependency;
    collectDependencies(dependency);
    return {
        {QStringLiteral("dlls"), dependency.dlls()},
        {QStringLiteral("dirs"), dependency.dirs()},
        {QStringLiteral("modules"), dependency.modules()},
        {QStringLiteral("scriptFiles"), dependency.scriptFiles()}};
}
