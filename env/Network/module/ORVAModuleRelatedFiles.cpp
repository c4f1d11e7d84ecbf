// The files that a module is made of, and the menus that open them.

#include "ORVABasics.h"
#include "ORVAMessage.h"
#include "ORVAModule.h"
#include "ORVAPrefs.h"
#include "ORVAUtils.h"

#include <QDir>
#include <QFileInfo>
#include <QMenu>

namespace {

/// The version-control commands in the order of their menu; the empty one is a separator.
struct VersionCommand
{
    // Marked for translation here, but translated by tr() when the menu is filled.
    const char* title;
    // Also decides how cvsCommandFromMenu dispatches: "explore" and "repobrowser" are compared by
    // text there.
    const char* command;
};
// A row's position is the index that its menu action passes to cvsCommandFromMenu. The separator
// counts too: "repobrowser" is 3, the separator 4 and "explore" 5.
const VersionCommand versionCommands[] = {
    {QT_TRANSLATE_NOOP("ORVAModule", "Commit Files"), "commit"},
    {QT_TRANSLATE_NOOP("ORVAModule", "Update Files"), "update"},
    {QT_TRANSLATE_NOOP("ORVAModule", "Add Files"), "add"},
    {QT_TRANSLATE_NOOP("ORVAModule", "Repository Browser"), "repobrowser"},
    {"", ""},
    {QT_TRANSLATE_NOOP("ORVAModule", "Open Directories In Explorer"), "explore"},
};

} // namespace

// The order matters, because menu entries refer to these files by position. The definition comes
// first, then the external definition and its companion, the script sources and, for developers,
// the project and the help file.
QStringList ORVAModule::relatedFiles()
{
    QStringList files;
    const bool hasFile = !_tree->getFile().isEmpty();
    if (hasFile) {
        files.append(_tree->getFile() + QLatin1Char('$') + QString::number(_tree->getLine()));
    }
    if (const ORVATree* external = _tree->findLocal(QStringLiteral("externalDefinition"))) {
        files.append(external->getValue());
        const ORVATree* scriptOnly = _tree->findLocalNoCase(QStringLiteral("scriptOnly"));
        // Without a scriptOnly tag, or with a false one, the file of the same name with the
        // extension "orva" is listed as well.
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
        // The action keeps the position, not the path; the list is built again on the click. With
        // this as the context object, the connection ends when the module is destroyed.
        menu->addAction(title, this, [this, i] { openRelatedFileFromMenu(i); })->setData(i);
    }
    return files.size();
}

void ORVAModule::openRelatedFileFromMenu(int i)
{
    const QStringList files = relatedFiles();
    // The definition or the preferences may have changed since the menu was filled, so the new
    // list can be shorter than the old one.
    if (i < 0 || i >= files.size()) {
        orvaWarning("ORVAModule") << "openRelatedFileFromMenu: out of range";
        return;
    }
    openRelatedFile(files.at(i));
}

void ORVAModule::openRelatedFile(const QString& file)
{
    // Project files go to the system's default program and carry no module; everything else goes
    // to the editor together with this module.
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
    // An explicit projectSource wins over the search below, and its path is returned without a
    // look at the disk.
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
    // The loop does not stop at a hit, so a later candidate replaces an earlier one: the
    // STELMAR_LIB directories win over the user's projects, and Inventor wins over KX. For library
    // "Foo" under projects "/p", the first candidate gives "/p/sources/KX/Foo/Foo.vcproj". The
    // test is for the directory, not for the project file, and the result stays empty if no
    // directory exists.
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
        // An empty title makes a separator, which still uses up an index so that the numbers keep
        // matching the table.
        QAction* action = *command.title
                              ? menu->addAction(tr(command.title), this, [this, index] { cvsCommandFromMenu(index); })
                              : menu->addSeparator();
        action->setData(index++);
    }
    return index;
}

void ORVAModule::cvsCommandFromMenu(int index)
{
    // The bounds are tested before the table is read, and the separator's empty command ends here
    // too.
    if (index < 0 || index >= static_cast<int>(std::size(versionCommands)) || !*versionCommands[index].command) {
        return;
    }
    const QString command = QLatin1String(versionCommands[index].command);
    QStringList directories;
    // Files in the same directory would otherwise make a command handle that directory twice; a
    // module without a file or project adds nothing.
    const auto addDirectoryOf = [&directories](const QString& file) {
        const QString directory =
            file.isEmpty() ? QString() : QDir::toNativeSeparators(orvaStringRemoveLastPathComponent(file));
        if (!directory.isEmpty() && !directories.contains(directory)) {
            directories.append(directory);
        }
    };
    addDirectoryOf(_tree->getFile());
    if (const ORVATree* external = _tree->findLocal(QStringLiteral("externalDefinition"))) {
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
        // The browser is started once per directory, while the commands in the last branch take
        // all directories in one call.
        for (const QString& directory : qAsConst(directories)) {
            orvaPrefs->runTortoiseSVN(command, {directory});
        }
    } else {
        orvaPrefs->runTortoiseSVN(command, directories);
    }
}
