#include "ORVAProgramStarter.h"

#include "ORVABasics.h"
#include "ORVACoreServices.h"
#include "ORVAFile.h"
#include "ORVAMessage.h"
#include "ORVAPrefs.h"
#include "ORVAReference.h"
#include "ORVATree.h"
#include "ORVAUtils.h"

#include <algorithm>
#include <QDesktopServices>
#include <QFileInfo>
#include <QProcess>
#include <QRegularExpression>
#include <QUrl>

namespace {

const auto openCommand = QStringLiteral("open");
const auto editCommand = QStringLiteral("edit");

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
    if (command == editCommand) {
        ide->openInTextEditor(page.toLocalFile(), module);
        return true;
    }
    return ide->showHelpPage(page.toString(QUrl::FullyEncoded));
}

} // namespace

ORVAProgramStarter::ORVAProgramStarter(ORVAPrefs& prefs) : _prefs(prefs) {}

void ORVAProgramStarter::addCommands(const ORVATree* externalCommands)
{
    for (const ORVATree* entry : externalCommands->children()) {
        if (entry->getName() != QLatin1String("Extension")) {
            continue;
        }
        for (const QString& extension : entry->getValue().split(ORVATree::listSeparator(), Qt::SkipEmptyParts)) {
            _commandsByExtension[extension] = entry;
        }
    }
}

bool ORVAProgramStarter::isCommandKnown(const QString& command) const
{
    if (command == openCommand || command == editCommand || command == QLatin1String("explore")) {
        return true;
    }
    const auto& extensions = _commandsByExtension;
    return std::any_of(extensions.begin(), extensions.end(), [&command](const ORVATree* extension) {
        return extension->findLocal(QStringLiteral("Command"), command, ORVATree::MatchNameAndValue) != nullptr;
    });
}

bool ORVAProgramStarter::runConfiguredPrograms(
    const QString& command, const QString& scheme, const QString& extension, const QString& target, int line) const
{
    bool started = false;
    for (const Program& program : programs) {
        const QString name = QLatin1String(program.name);
        const QString handled = _prefs.variable(name + QStringLiteral("_Ext"));
        const bool matches =
            (!scheme.isEmpty() && handled.contains(scheme)) || (!extension.isEmpty() && handled.contains(extension));
        const QString executable = _prefs.variable(name + QStringLiteral("_Cmd"));
        if (!matches || (program.command && command != QLatin1String(program.command)) || executable.isEmpty()) {
            continue;
        }
        bool usedFile = false;
        QStringList arguments =
            programArguments(_prefs.variable(name + QStringLiteral("_Args")), target, line, usedFile);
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

bool ORVAProgramStarter::runExternalCommand(
    const QString& command, const QString& key, const QString& target, int line) const
{
    const ORVATree* extension = _commandsByExtension.value(key, _commandsByExtension.value(QStringLiteral("default")));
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

bool ORVAProgramStarter::runCommandOnFile(
    const QString& givenCommand, const QString& file, int line, ORVAModule* module, bool forceExternal) const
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

    ORVAIDEService* const ide = ORVACoreServices::IDE();
    // An application has no editors of its own, neither for networks nor for texts.
    const bool hasEditors = ide->mainWindow();
    if (hasEditors && (scheme.isEmpty() || scheme == QLatin1String("file")) &&
        target.endsWith(QLatin1String(".orva"))) {
        const QString local = scheme.isEmpty() ? target : QUrl(target).toLocalFile();
        emit _prefs.requestLoadNetworkDocument(QFileInfo(local).absoluteFilePath());
        return true;
    }
    if (scheme.isEmpty()) {
        // No program can take a relative name that begins with "-" for an option.
        target = QFileInfo(target).absoluteFilePath();
        if (!QFileInfo::exists(target)) {
            ORVAFile::extractFile(target, QString(), ORVAFile::OverwriteNever);
        }
        if (!forceExternal && hasEditors && isTextSource(target) &&
            _prefs.variableIsTrue(QStringLiteral("UseInternalTextEditor"))) {
            const QString place = line == -1 ? target : target + QLatin1Char('$') + QString::number(line);
            ide->openInTextEditor(place, module);
            return true;
        }
    }
    if (target.endsWith(QLatin1String(".so"))) {
        target = orvaStringRemoveLastPathComponent(target);
        command = QStringLiteral("explore");
    }

    const QString extension = orvaStringGetFileExtension(target);
    const int shownLine = std::max(line, 0);
    if (runConfiguredPrograms(command, scheme, extension, target, shownLine) ||
        runExternalCommand(command, scheme.isEmpty() ? extension : scheme, target, shownLine)) {
        return true;
    }
    const auto openHere = [&] { return isHtml(file) && openHtmlWithoutBrowser(command, QUrl(target), module); };
    // Browsers can't edit. Desktops drop the anchor of a local page on its way to the browser, and the generated help
    // lives on anchors.
    const bool isEdited = command == editCommand && !forceExternal;
    if (isEdited || (command == openCommand && ORVAReference::isGenerated(QUrl(target).toLocalFile()))) {
        return openHere() || openWithSystem(target, scheme);
    }
    return openWithSystem(target, scheme) || openHere();
}

bool ORVAProgramStarter::hasTortoiseSVN()
{
    static const bool installed =
        !ORVAUtils::getWindowsRegistryKey(
             QStringLiteral("LOCAL_MACHINE"), QStringLiteral("Software/TortoiseSVN"), QStringLiteral("ProcPath"))
             .isEmpty();
    return installed;
}

void ORVAProgramStarter::runTortoiseSVN(const QString& command, const QStringList& files)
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
