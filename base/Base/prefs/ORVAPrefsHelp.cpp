// Where help lies, and what hands files and help pages to other programs.

#include "ORVAAbsolutePath.h"
#include "ORVAFile.h"
#include "ORVAMessage.h"
#include "ORVAModulePages.h"
#include "ORVAPrefsPrivate.h"
#include "ORVAReference.h"
#include "ORVATreeValidatorTagEntry.h"
#include "ORVAUtils.h"

#include <algorithm>
#include <QDir>

bool ORVAPrefs::runCommandOnFile(
    const QString& command, const QString& file, int line, ORVAModule* module, bool forceExternal)
{
    return _p->programs.runCommandOnFile(command, file, line, module, forceExternal);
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
    return runCommandOnFile(QStringLiteral("open"), file, line, module, forceExternal);
}

QString ORVAPrefs::getDefaultBrowser() const
{
    return ORVAUtils::getWindowsRegistryKey(
        QStringLiteral("CLASSES_ROOT"), QStringLiteral("htmlfile/shell/open/command"), QString());
}

bool ORVAPrefs::hasTortoiseSVN() const
{
    return ORVAProgramStarter::hasTortoiseSVN();
}

void ORVAPrefs::runTortoiseSVN(const QString& command, const QStringList& files)
{
    ORVAProgramStarter::runTortoiseSVN(command, files);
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
    return _p->programs.isCommandKnown(command);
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
    return ORVAModulePages::write(moduleName, internal);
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
