// How files, help pages and commands are handed to other programs.

#include "ORVAAbsolutePath.h"
#include "ORVABasics.h"
#include "ORVACoreServices.h"
#include "ORVAFile.h"
#include "ORVAHTMLExport.h"
#include "ORVAMessage.h"
#include "ORVAModuleDatabase.h"
#include "ORVAPrefsPrivate.h"
#include "ORVAReference.h"
#include "ORVATreeValidatorTagEntry.h"
#include "ORVAUtils.h"

#include <algorithm>
#include <QDesktopServices>
#include <QDir>
#include <QFileInfo>
#include <QProcess>
#include <QRegularExpression>
#include <QUrl>

// Opening files and addresses, help pages and module documentation.

namespace {

const auto openCommand = QStringLiteral("open");

struct Program
{
    const char* name;
    const char* command; // null for any
};

const Program programs[] = {
    {"TextEditor", nullptr},  {"HTMLBrowser", "open"},  {"HTMLEditor", "edit"},
    {"ImageViewer", nullptr}, {"MoviePlayer", nullptr},
};

/// Empty for a path. One or two letters are a drive, and a file may have a colon in its name.
QString schemeOf(const QString& file)
{
    static const QRegularExpression scheme(QStringLiteral("^([A-Za-z][A-Za-z0-9+.-]{2,}):"));
    const QString found = scheme.match(file).captured(1);
    return found.isEmpty() || QFileInfo::exists(file) ? QString() : found;
}

bool isHtml(const QString& file)
{
    return file.endsWith(QLatin1String(".html")) || file.contains(QLatin1String(".html#"));
}

QString htmlAddress(const QString& file)
{
    const int anchor = file.lastIndexOf(QLatin1String(".html#"));
    QUrl url = QUrl::fromLocalFile(QFileInfo(anchor < 0 ? file : file.left(anchor + 5)).absoluteFilePath());
    if (anchor >= 0) {
        url.setFragment(file.mid(anchor + 6));
    }
    return url.toString(QUrl::FullyEncoded);
}

bool isTextSource(const QString& file)
{
    static const char* const endings[] = {".def", ".script", ".js", ".py", ".prefs", ".dat"};
    return std::any_of(std::begin(endings), std::end(endings), [&](const char* ending) {
        return file.endsWith(QLatin1String(ending));
    });
}

/// The argument line is split before the placeholders are filled, so a file name is always within one argument.
/// usedFile tells whether a "%f" was there.
QStringList programArguments(const QString& line, const QString& target, int lineNumber, bool& usedFile)
{
    QStringList arguments = line.isEmpty() ? QStringList() : line.split(QLatin1Char(' '));
    usedFile = false;
    for (QString& argument : arguments) {
        usedFile |= argument.contains(QLatin1String("%f"));
        // The file may itself hold a "%l".
        QStringList parts = argument.split(QStringLiteral("%f"));
        for (QString& part : parts) {
            part.replace(QLatin1String("%l"), QString::number(lineNumber));
        }
        argument = parts.join(target);
    }
    return arguments;
}

bool openWithSystem(const QString& target, const QString& scheme)
{
    static const QStringList allowed{
        QStringLiteral("http"), QStringLiteral("https"), QStringLiteral("ftp"), QStringLiteral("mailto"),
        QStringLiteral("file")};
    if (scheme.isEmpty()) {
        return QDesktopServices::openUrl(QUrl::fromLocalFile(QFileInfo(target).absoluteFilePath()));
    }
    if (!allowed.contains(scheme.toLower())) {
        orvaWarning("ORVAPrefs") << "addresses of this kind are not opened: " << target.toHtmlEscaped();
        return false;
    }
    return QDesktopServices::openUrl(QUrl(target));
}

bool openHtmlWithoutBrowser(const QString& command, const QUrl& page, ORVAModule* module)
{
    ORVAIDEService* const ide = ORVACoreServices::IDE();
    if (!page.isLocalFile() || !ide->mainWindow()) {
        return false;
    }
    if (command == QLatin1String("edit")) {
        ide->openInTextEditor(page.toLocalFile(), module);
        return true;
    }
    return ide->showHelpPage(page.toString(QUrl::FullyEncoded));
}

/// Not beside the modules, where people keep pages that they wrote.
QString userPagesDirectory(const QString& modulePath)
{
    const QString pages = ORVAUtils::getCommonStelmarAppDataPath() + QStringLiteral("/userhelp") + modulePath;
    QDir().mkpath(pages);
    return pages;
}

} // namespace

bool ORVAPrefs::Private::runConfiguredPrograms(
    const ORVAPrefs& prefs, const QString& command, const QString& scheme, const QString& extension,
    const QString& target, int line) const
{
    bool started = false;
    for (const Program& program : programs) {
        const QString name = QLatin1String(program.name);
        const QString handled = prefs.variable(name + QStringLiteral("_Ext"));
        const bool matches =
            (!scheme.isEmpty() && handled.contains(scheme)) || (!extension.isEmpty() && handled.contains(extension));
        const QString executable = prefs.variable(name + QStringLiteral("_Cmd"));
        if (!matches || (program.command && command != QLatin1String(program.command)) || executable.isEmpty()) {
            continue;
        }
        bool usedFile = false;
        QStringList arguments =
            programArguments(prefs.variable(name + QStringLiteral("_Args")), target, line, usedFile);
        if (!usedFile) {
            arguments += target;
        }
        if (QProcess::startDetached(executable, arguments)) {
            started = true;
        } else {
            orvaError("ORVAPrefs") << "could not launch executable: " << executable.toHtmlEscaped()
                                   << " (see Preferences->Programs)";
        }
    }
    return started;
}

bool ORVAPrefs::Private::runExternalCommand(
    const QString& command, const QString& key, const QString& target, int line) const
{
    const ORVATree* extension = externalCommands.value(key, externalCommands.value(QStringLiteral("default")));
    if (!extension) {
        return false;
    }
    const auto tag = QStringLiteral("Command");
    const ORVATree* entry = extension->findLocal(tag, command, ORVATree::MatchNameAndValue);
    if (!entry && command != QLatin1String("windowsDefault") && command != QLatin1String("explore")) {
        entry = extension->findLocal(tag, QStringLiteral("default"), ORVATree::MatchNameAndValue);
    }
    if (!entry) {
        return false;
    }
    const ORVATree* args = entry->findLocalNoCase(QStringLiteral("args"));
    const ORVATree* executable = entry->findLocalNoCase(QStringLiteral("executable"));
    if (!args || !executable) {
        orvaSemanticError(entry) << "missing args or executable";
        return false;
    }
    bool usedFile = false;
    if (!QProcess::startDetached(executable->getValue(), programArguments(args->getValue(), target, line, usedFile))) {
        orvaSemanticError(executable) << "could not launch executable: " << executable->getValue().toHtmlEscaped();
        return false;
    }
    return true;
}

bool ORVAPrefs::runCommandOnFile(
    const QString& givenCommand, const QString& file, int line, ORVAModule* module, bool forceExternal)
{
    QString command = givenCommand;
    QString scheme = schemeOf(file);
    QString target = file;
    if (scheme.isEmpty() && isHtml(file)) {
        target = htmlAddress(file);
        scheme = QStringLiteral("file");
    }
    if (scheme == QLatin1String("file")) {
        target = ORVAReference::prepare(target);
    }
    if (scheme.isEmpty() && !ORVAFile::exists(target)) {
        orvaWarning("ORVAPrefs") << "File does not exist: " << target.toHtmlEscaped();
        return false;
    }

    if ((scheme.isEmpty() || scheme == QLatin1String("file")) && target.endsWith(QLatin1String(".orva"))) {
        const QString local = scheme.isEmpty() ? target : QUrl(target).toLocalFile();
        emit requestLoadNetworkDocument(QFileInfo(local).absoluteFilePath());
        return true;
    }
    if (scheme.isEmpty()) {
        // No program can take a relative name that begins with "-" for an option.
        target = QFileInfo(target).absoluteFilePath();
        if (!QFileInfo::exists(target)) {
            ORVAFile::extractFile(target, QString(), ORVAFile::OverwriteNever);
        }
        if (!forceExternal && isTextSource(target) && variableIsTrue(QStringLiteral("UseInternalTextEditor"))) {
            const QString place = line == -1 ? target : target + QLatin1Char('$') + QString::number(line);
            ORVACoreServices::IDE()->openInTextEditor(place, module);
            return true;
        }
    }
    if (target.endsWith(QLatin1String(".so"))) {
        target = orvaStringRemoveLastPathComponent(target);
        command = QStringLiteral("explore");
    }

    const QString extension = orvaStringGetFileExtension(target);
    const int shownLine = std::max(line, 0);
    if (_p->runConfiguredPrograms(*this, command, scheme, extension, target, shownLine) ||
        _p->runExternalCommand(command, scheme.isEmpty() ? extension : scheme, target, shownLine)) {
        return true;
    }
    const auto openHere = [&] { return isHtml(file) && openHtmlWithoutBrowser(command, QUrl(target), module); };
    // Desktops drop the anchor of a local page on its way to the browser, and the generated help lives on anchors.
    if (command == openCommand && ORVAReference::isGenerated(QUrl(target).toLocalFile())) {
        return openHere() || openWithSystem(target, scheme);
    }
    return openWithSystem(target, scheme) || openHere();
}

bool ORVAPrefs::runCommandOnFileWithLineNo(
    const QString& command, const QString& file, ORVAModule* module, bool forceExternal)
{
    int line = -1;
    const QString name = ORVAFile::splitOffLine(file, line);
    return runCommandOnFile(command, name, line, module, forceExternal);
}

bool ORVAPrefs::openFileAtPath(const QString& file, int line, ORVAModule* module, bool forceExternal)
{
    return runCommandOnFile(openCommand, file, line, module, forceExternal);
}

QString ORVAPrefs::getDefaultBrowser() const
{
    return ORVAUtils::getWindowsRegistryKey(
        QStringLiteral("CLASSES_ROOT"), QStringLiteral("htmlfile/shell/open/command"), QString());
}

bool ORVAPrefs::hasTortoiseSVN() const
{
    static const bool installed =
        !ORVAUtils::getWindowsRegistryKey(
             QStringLiteral("LOCAL_MACHINE"), QStringLiteral("Software/TortoiseSVN"), QStringLiteral("ProcPath"))
             .isEmpty();
    return installed;
}

void ORVAPrefs::runTortoiseSVN(const QString& command, const QStringList& files)
{
    const QString program = ORVAUtils::getWindowsRegistryKey(
        QStringLiteral("LOCAL_MACHINE"), QStringLiteral("Software/TortoiseSVN"), QStringLiteral("ProcPath"));
    if (program.isEmpty()) {
        return;
    }
    const QStringList arguments{
        QStringLiteral("/command:") + command, QStringLiteral("/notempfile"),
        QStringLiteral("/path:") + files.join(QLatin1Char('*'))};
    orvaInfo() << arguments.join(QLatin1Char(' ')).toHtmlEscaped();
    QProcess::startDetached(program, arguments);
}

QString ORVAPrefs::getFakedScriptClassName(const QString& className) const
{
    if (className == QLatin1String("ORVAGlobalScriptAccess")) {
        return QStringLiteral("ORVA");
    }
    QString name = className;
    if (name.endsWith(QLatin1String("Wrapper"))) {
        return name.remove(QStringLiteral("Wrapper"));
    }
    return name.replace(QLatin1String("ORVAScript"), QLatin1String("ORVA"));
}

QString ORVAPrefs::getScriptingHelpURL(const QString& className) const
{
    const QString name = getFakedScriptClassName(className);
    if (name.isEmpty() || name.startsWith(QLatin1String("ORVA"))) {
        return ORVAReference::scriptingAddress() + QLatin1Char('/') + ORVAReference::classFile(name);
    }
    const QString version = QString::fromLatin1(qVersion()).section(QLatin1Char('.'), 0, 1);
    return QStringLiteral("https://doc.qt.io/qt-") + version + QLatin1Char('/') + name.toLower() +
           QStringLiteral(".html");
}

QString ORVAPrefs::getScriptingHelpURL(ORVATreeValidatorTagEntry* entry) const
{
    return entry ? getScriptingHelpURL(entry->getScriptingClassName()) : QString();
}

QString ORVAPrefs::getScriptingHelpURL(ORVATree* tree) const
{
    return getScriptingHelpURL(static_cast<ORVATreeValidatorTagEntry*>(tree->userData()));
}

QString ORVAPrefs::getODLHelpURL(ORVATreeValidatorTagEntry* entry) const
{
    return entry ? ORVAReference::languageIndex() + QLatin1Char('#') + entry->getODLHelpAnchor() : QString();
}

QString ORVAPrefs::getODLHelpURL(ORVATree* tree) const
{
    return getODLHelpURL(static_cast<ORVATreeValidatorTagEntry*>(tree->userData()));
}

void ORVAPrefs::showScriptingHelp(const QString& className)
{
    openFileAtPath(getScriptingHelpURL(className));
}

void ORVAPrefs::showHtmlHelpForModule(const QString& moduleName)
{
    const QString page = createHtmlDocs(moduleName, true);
    if (page.isEmpty()) {
        orvaError("ORVAPrefs") << "error creating help for module " << moduleName.toHtmlEscaped();
    } else {
        openFileAtPath(page);
    }
}

QString ORVAPrefs::fixRichTextUrl(const QString& text) const
{
    const auto fileScheme = QLatin1String("file://");
    return text.startsWith(fileScheme) ? QString(text).replace(fileScheme, QLatin1String("extfile://")) : text;
}

bool ORVAPrefs::isCommandKnown(const QString& command) const
{
    if (command == QLatin1String("open") || command == QLatin1String("edit") || command == QLatin1String("explore")) {
        return true;
    }
    const auto& extensions = _p->externalCommands;
    return std::any_of(extensions.begin(), extensions.end(), [&command](const ORVATree* extension) {
        return extension->findLocal(QStringLiteral("Command"), command, ORVATree::MatchNameAndValue) != nullptr;
    });
}

bool ORVAPrefs::isInModulePath(const QString& file) const
{
    const QString cleaned = orvaAbsolutePath(file);
    QStringList paths = variable(QStringLiteral("UserModulePath")).split(ORVATree::fileListSeparator());
    paths += variable(QStringLiteral("ModulePath"));
    return std::any_of(paths.begin(), paths.end(), [&cleaned](const QString& path) {
        return !path.isEmpty() && orvaIsBelowDirectory(cleaned, orvaAbsolutePath(path));
    });
}

QString ORVAPrefs::getAbsImageDir() const
{
    return variable(QStringLiteral("ModulePath")) + QStringLiteral("/std/core/images");
}

QString ORVAPrefs::getAbsImagePath(const QString& path) const
{
    return QDir::isAbsolutePath(path) ? path : getAbsImageDir() + QLatin1Char('/') + path;
}

QString ORVAPrefs::createHtmlDocs(const QString& moduleName, bool internal)
{
    auto* database = ORVAModuleDatabase::self();
    const QString modulePath = orvaAbsolutePath(variable(QStringLiteral("ModulePath")));
    ORVATreePtr module;
    if (!moduleName.isEmpty()) {
        module = database->findModule(moduleName);
        if (!module) {
            orvaError("ORVAPrefs") << "Module \"" << moduleName.toHtmlEscaped() << "\" not found in database";
            return {};
        }
        internal = orvaIsBelowDirectory(module->getFile(), modulePath);
    }

    QString target;
    QString base;
    if (internal) {
        target = ORVAReference::directory();
        base = modulePath;
        if (target.isEmpty()) {
            orvaSemanticError(_p->globalTree) << "Missing GlobalHelpPrivate tag";
            return {};
        }
    } else {
        const QStringList userPaths =
            variable(QStringLiteral("UserModulePath")).split(ORVATree::fileListSeparator(), Qt::SkipEmptyParts);
        if (userPaths.isEmpty()) {
            orvaError("ORVAPrefs") << "There is no user module path.";
            return {};
        }
        base = orvaAbsolutePath(userPaths.first());
        for (const QString& path : userPaths) {
            if (module && orvaIsBelowDirectory(module->getFile(), orvaAbsolutePath(path))) {
                base = orvaAbsolutePath(path);
            }
        }
        target = userPagesDirectory(base);
        // The user's pages link to the other books.
        ORVAReference::update();
    }

    if (module && module->getValue().contains(QLatin1Char('/'))) {
        orvaSemanticError(module) << "no documentation for a name with a \"/\"";
        return {};
    }
    const QString page = target + QLatin1Char('/') +
                         (module ? module->getValue() + QStringLiteral("Frame.html") : QStringLiteral("index.html"));
    // A read-only installation has brought its documentation along.
    if (!QFileInfo(target).isWritable() && QFileInfo::exists(page)) {
        return page;
    }

    // One module's page leads to the index pages, and these to all others.
    const QString only = module && ORVAReference::isCurrent(target, base) ? module->getValue() : QString();
    for (const QString& name : only.isEmpty() ? database->getAllModules(true).keys() : QStringList(only)) {
        const ORVATree* const known = database->findModule(name);
        if (known && orvaIsBelowDirectory(known->getFile(), base)) {
            database->findUpdatedModule(name);
        }
    }

    ORVAHTMLExport exporter;
    connect(
        &exporter, &ORVAHTMLExport::progress, this, qOverload<const QString&, float>(&ORVAPrefs::showSplashMessage));
    const auto& modules = database->getAllModules(true);
    const bool ok = exporter.exportToHTML(
        &modules, _p->globalTree, _p->globalTree, only, QStringLiteral("OrvaneHelpOfflineStyles"), target, base);
    if (!ok) {
        orvaError("ORVAPrefs") << "Error while exporting to HTML";
    }
    if (only.isEmpty() && internal) {
        ORVAReference::writeLanguageAndClasses();
    }
    if (only.isEmpty() && ok) {
        ORVAReference::markCurrent(target, base);
    }
    return page;
}

QString ORVAPrefs::createHtmlForInternalModules()
{
    orvaInfo() << "Generating HTML documentation for ModulePath.";
    const QString page = createHtmlDocs(QString(), true);
    orvaInfo() << "Generating HTML finished.";
    return page;
}

QString ORVAPrefs::createHtmlForUserModules()
{
    orvaInfo() << "Generating HTML documentation for UserModulePath.";
    const QString page = createHtmlDocs(QString(), false);
    orvaInfo() << "Generating HTML finished.";
    return page;
}

QString ORVAPrefs::createAndShowHtmlForUserModules()
{
    const QString page = createHtmlForUserModules();
    if (!page.isEmpty()) {
        openFileAtPath(page);
    }
    return page;
}
