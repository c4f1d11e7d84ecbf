#include "ORVAPrefs.h"

#include "kxCAPI.h"
#include "kxUtilsAPI.h"
#include "ORVABasics.h"
#include "ORVADiagnosis.h"
#include "ORVAFile.h"
#include "ORVAMessage.h"
#include "ORVAPrefsPrivate.h"
#include "ORVAStyle.h"
#include "ORVAUtils.h"

#include <pwd.h>
#include <QDir>
#include <QFileInfo>
#include <QSettings>
#include <QUrl>
#include <sys/resource.h>
#include <unistd.h>

ORVAPrefs* orvaPrefs = nullptr;

const QString ORVAPrefs::VALUE_TRUE = QStringLiteral("True");
const QString ORVAPrefs::VALUE_FALSE = QStringLiteral("False");

namespace {

const auto settingsGroup = QStringLiteral("GlobalSettings/");

int fontMinSize = -1; // until it is read

QString systemUserName()
{
    const passwd* user = getpwuid(getuid());
    if (!user) {
        return {};
    }
    const QString fullName = QString::fromLocal8Bit(user->pw_gecos).section(QLatin1Char(','), 0, 0).trimmed();
    return fullName.isEmpty() ? QString::fromLocal8Bit(user->pw_name) : fullName;
}

QString besideExecutable(const char* relativePath)
{
    return ORVAUtils::cleanupPath(orvaExecutablePath() + QLatin1String(relativePath));
}

/// The directory beside the program, or in a read-only installation the one of that name among the user's data.
QString writableDirectory(const QString& preferred, const QString& name)
{
    if (QFileInfo(preferred).isWritable() || (!QFileInfo::exists(preferred) && QDir().mkpath(preferred))) {
        return preferred;
    }
    return orvaUsersDirectoryFor(preferred, name);
}

QString settingsDefaultDir()
{
    const QString directory = orvaGetHomeDirPath() + QStringLiteral("/OrvaneSettings");
    if (QFileInfo::exists(directory) || QDir().mkpath(directory)) {
        return directory;
    }
    return orvaExecutablePath() + QStringLiteral("/OrvaneSettings");
}

/// Such a setting follows the user about, and a name that began with it would soon mean another file.
bool onlyRemembersFolder(const QString& key)
{
    return key.contains(QLatin1Char('/')) || key == QLatin1String("ScreenShotGallerySaveAsPath");
}

/// The first $(KEY) of the table, in key order, whose directory holds the file; null without one.
QString abbreviated(const QString& file, const QMap<QString, QString>& table)
{
    for (auto entry = table.begin(); entry != table.end(); ++entry) {
        if (onlyRemembersFolder(entry.key()) || !QDir::isAbsolutePath(entry.value())) {
            continue;
        }
        const QString directory = ORVAUtils::cleanupPath(entry.value());
        if (orvaIsBelowDirectory(file, directory)) {
            const QString rest = file.mid(directory.size());
            const QString separator = rest.startsWith(QLatin1Char('/')) ? QString() : QStringLiteral("/");
            return QStringLiteral("$(") + entry.key() + QLatin1Char(')') + separator + rest;
        }
    }
    return {};
}

} // namespace

QString orvaUsersDirectoryFor(const QString& readOnlyDirectory, const QString& name)
{
    const QString directory = ORVAUtils::getCommonStelmarAppDataPath() + QLatin1Char('/') + name;
    if (!QFileInfo::exists(directory) && QDir().mkpath(directory)) {
        orvaInfo() << readOnlyDirectory.toHtmlEscaped() << " is read-only, using " << directory.toHtmlEscaped();
    }
    return directory;
}

void ORVAPrefs::init()
{
    if (!orvaPrefs) {
        orvaPrefs = new ORVAPrefs;
    }
}

void ORVAPrefs::cleanup()
{
    delete orvaPrefs;
}

ORVAPrefs* ORVAPrefs::self()
{
    return orvaPrefs;
}

ORVAPrefs::ORVAPrefs() : QObject(orvaGlobalParent()), _p(std::make_unique<Private>(*this))
{
    _p->readDefaults();
    _p->prefsTree = new ORVATree(QStringLiteral("orvane.prefs"));
    _p->parser.reset(createODLParser());
    connect(this, &ORVAPrefs::settingsChanged, this, &ORVAPrefs::setupFromPrefs);

    _p->installPropertiesHook(this);
}

ORVAPrefs::~ORVAPrefs()
{
    ORVAStyle::clear();
    KXSetApplicationPropertiesHook(nullptr);
    orvaPrefs = nullptr;
}

QString ORVAPrefs::variable(const QString& name) const
{
    for (const auto* table : {&std::as_const(_p->stored), &std::as_const(_p->variables)}) {
        if (const QString value = table->value(name); !value.isEmpty()) {
            return value;
        }
    }
    return _p->defaults.value(name);
}

QString ORVAPrefs::variable(const QString& name, bool stored) const
{
    return (stored ? _p->stored : _p->variables).value(name);
}

bool ORVAPrefs::hasVariable(const QString& name) const
{
    return _p->stored.contains(name) || _p->variables.contains(name) || _p->defaults.contains(name);
}

bool ORVAPrefs::variableIsTrue(const QString& name) const
{
    return orvaValueIsTrue(variable(name));
}

bool ORVAPrefs::variableIsTrue(const QString& name, bool stored) const
{
    return orvaValueIsTrue(variable(name, stored));
}

int ORVAPrefs::variableToInt(const QString& name, int defaultValue) const
{
    bool ok = false;
    for (const QString& text : {variable(name), _p->defaults.value(name)}) {
        if (const int value = text.toInt(&ok); ok) {
            return value;
        }
    }
    return defaultValue;
}

double ORVAPrefs::variableToDouble(const QString& name, double defaultValue) const
{
    bool ok = false;
    for (const QString& text : {variable(name), _p->defaults.value(name)}) {
        if (const double value = text.toDouble(&ok); ok) {
            return value;
        }
    }
    return defaultValue;
}

void ORVAPrefs::setVariable(const QString& name, const QString& value)
{
    _p->variables[name] = value;
}

void ORVAPrefs::setVariable(const QString& name, const QString& value, bool stored)
{
    (stored ? _p->stored : _p->variables)[name] = value;
}

bool ORVAPrefs::lookupVariable(const QString& name, QString& value) const
{
    value = variable(name);
    return !value.isEmpty();
}

bool ORVAPrefs::lookupVariableCB(void* userData, const QString& name, QString& value)
{
    return static_cast<ORVAPrefs*>(userData)->lookupVariable(name, value);
}

QString ORVAPrefs::expandFilename(const QString& file, const QMap<QString, QString>& map) const
{
    const int end = file.indexOf(QLatin1Char(')'));
    if (!file.startsWith(QLatin1String("$(")) || end < 0) {
        return QDir::cleanPath(file);
    }
    const QString name = file.mid(2, end - 2);
    const QString value = map.value(name, variable(name));
    if (value.isEmpty() && !map.contains(name) && !_p->variables.contains(name)) {
        return QDir::cleanPath(file);
    }
    return QDir::cleanPath(value + QLatin1Char('/') + file.mid(end + 1));
}

QString ORVAPrefs::unexpandFilename(const QString& file, const QMap<QString, QString>& map) const
{
    const QString path = ORVAUtils::cleanupPath(file);
    for (const auto* table : {&map, &std::as_const(_p->stored), &std::as_const(_p->variables)}) {
        const QString result = abbreviated(path, *table);
        // A stored setting may hide the variable.
        if (!result.isNull() && ORVAUtils::cleanupPath(expandFilename(result, map)) == path) {
            return result;
        }
    }
    return path;
}

QStringList ORVAPrefs::getCleanedPaths(const QStringList& paths)
{
    QStringList result;
    for (const QString& path : paths) {
        result += ORVAUtils::cleanupPath(path);
    }
    result.sort();
    result.removeDuplicates();
    return result;
}

bool ORVAPrefs::isGroupEnabled(const QString& name) const
{
    return _p->enabledGroups.contains(name);
}

// What the kernel side asks for by name.
void ORVAPrefs::Private::installPropertiesHook(ORVAPrefs* prefs)
{
    static const auto find = [](void* userData, const char* name, short* found) {
        auto* self = static_cast<ORVAPrefs*>(userData);
        const QString variable = QString::fromUtf8(name);
        *found = self->hasVariable(variable);
        return std::pair(self, variable);
    };
    KXApplicationPropertiesHook hook;
    hook.getString = [](void* userData, const char* name, short* found) -> const char* {
        const auto [self, variable] = find(userData, name, found);
        const QString value = self->variable(variable);
        *found = !value.isEmpty();
        if (!*found) {
            return nullptr;
        }
        QByteArray& text = self->_p->propertyTexts[name];
        text = value.toUtf8();
        return text.constData();
    };
    hook.getInt = [](void* userData, const char* name, short* found) {
        const auto [self, variable] = find(userData, name, found);
        return self->variableToInt(variable, 0);
    };
    hook.getDouble = [](void* userData, const char* name, short* found) {
        const auto [self, variable] = find(userData, name, found);
        return self->variableToDouble(variable, 0);
    };
    hook.getBool = [](void* userData, const char* name, short* found) {
        const auto [self, variable] = find(userData, name, found);
        return int(self->variableIsTrue(variable));
    };
    hook.userData = prefs;
    KXSetApplicationPropertiesHook(&hook);
}

QString ORVAPrefs::defaultValue(const QString& name) const
{
    return _p->defaults.value(name);
}

QString ORVAPrefs::registryValue(const QString& key, const QString& defaultValue) const
{
    return _p->stored.value(key, _p->defaults.value(key, defaultValue));
}

bool ORVAPrefs::registryBool(const QString& key, bool defaultValue) const
{
    return orvaValueIsTrue(registryValue(key, defaultValue ? VALUE_TRUE : VALUE_FALSE));
}

int ORVAPrefs::registryInt(const QString& key) const
{
    return registryValue(key).toInt();
}

float ORVAPrefs::registryFloat(const QString& key) const
{
    return registryValue(key).toFloat();
}

void ORVAPrefs::setRegistryValue(const QString& key, const QString& value)
{
    _p->stored[key] = value;
}

void ORVAPrefs::setRegistryBool(const QString& key, bool value)
{
    setRegistryInt(key, value);
}

void ORVAPrefs::setRegistryInt(const QString& key, int value)
{
    _p->stored[key] = QString::number(value);
}

void ORVAPrefs::setRegistryFloat(const QString& key, float value)
{
    _p->stored[key] = QString::number(double(value));
}

QMap<QString, QString>& ORVAPrefs::registrySettingsMap()
{
    return _p->stored;
}

void ORVAPrefs::readRegistry()
{
    QSettings settings;
    for (const QString& key : settings.allKeys()) {
        const QVariant value = settings.value(key);
        if (!key.startsWith(settingsGroup) || !value.canConvert<QString>()) {
            continue;
        }
        const QString name = key.mid(settingsGroup.size());
        // Earlier versions stored these settings' defaults too, which nobody chose.
        if (!name.startsWith(QLatin1String("Network")) || value.toString() != _p->defaults.value(name)) {
            _p->stored[name] = _p->written[name] = value.toString();
        }
    }
    _p->evaluateFlags(*this);
    emit readCustomSettings(&settings);
}

void ORVAPrefs::writeRegistry()
{
    QSettings settings;
    emit writeCustomSettings(&settings);
    for (auto entry = _p->stored.cbegin(); entry != _p->stored.cend(); ++entry) {
        // What this program didn't change may have been set by another one that runs too.
        if (!_p->written.contains(entry.key()) || _p->written.value(entry.key()) != entry.value()) {
            settings.setValue(settingsGroup + entry.key(), entry.value());
        }
    }
    settings.sync();
    if (settings.status() != QSettings::NoError) {
        orvaError("ORVAPrefs") << "could not write the settings to " << settings.fileName();
        return;
    }
    _p->written = _p->stored;
}

void ORVAPrefs::initializeQSettings()
{
    orvaInitializeQSettings(registryBaseKey());
}

QString ORVAPrefs::registryBaseKey() const
{
    return orvaIsStandaloneApplication() ? orvaStandaloneApplication() : QStringLiteral("Orvane");
}

int ORVAPrefs::quickSearchMode() const
{
    return (registryBool(QStringLiteral("QuickSearch/CaseSensitive"), false) ? 1 : 0) |
           (registryBool(QStringLiteral("QuickSearch/Keywords"), true) ? 2 : 0) |
           (registryBool(QStringLiteral("QuickSearch/SubString"), true) ? 4 : 0);
}

// Wanted before there is a module path, and so read from the library's own copy.
void ORVAPrefs::Private::readDefaults()
{
    const std::string_view text = orvaPreferenceDefinitions().begin()->second;
    ORVAODLParser definitions;
    definitions.parseORVAODLString(QString::fromUtf8(text.data(), int(text.size())));
    const ORVATree* const settings = definitions.getTree()->findLocal(
        QStringLiteral("Group"), QStringLiteral("Settings"), ORVATree::MatchNameAndValue);
    for (const ORVATree* setting : settings->findLocal(QStringLiteral("allowTags"))->children()) {
        if (const ORVATree* value = setting->findLocal(QStringLiteral("default"))) {
            defaults[setting->getName()] = value->getValue();
        }
    }
    defaults[QStringLiteral("UserName")] = systemUserName();
    defaults[QStringLiteral("ScreenShotGallerySaveAsPath")] = orvaGetHomeDirPath();
}

void ORVAPrefs::Private::setModulePath(const QString& path)
{
    const QString cleaned = path.isEmpty() ? path : ORVAUtils::cleanupPath(path);
    variables[QStringLiteral("ModulePath")] = cleaned;
    variables[QStringLiteral("MODULES")] = cleaned;
    variables[QStringLiteral("ModulePathURL")] = cleaned.isEmpty() ? cleaned : QUrl::fromLocalFile(cleaned).toString();
}

void ORVAPrefs::Private::evaluateFlags(const ORVAPrefs& prefs)
{
    const bool wasOptimized = releaseOptimized;
    releaseOptimized = prefs.variableIsTrue(QStringLiteral("ReleaseOptimized"));
    hasUndo = !releaseOptimized && prefs.variableIsTrue(QStringLiteral("UndoManager"));
    if (releaseOptimized) {
        scanFiles = false;
    } else if (wasOptimized) {
        scanFiles = true;
    }
}

void ORVAPrefs::readPrefs()
{
    const QString library = ORVAUtils::getEnv(QStringLiteral("STELMAR_LIB"));
    setVariable(QStringLiteral("STELMAR_LIB"), library.isEmpty() ? library : ORVAUtils::cleanupPath(library));
    setVariable(QStringLiteral("DEBUG"), QStringLiteral("false"));
    setVariable(QStringLiteral("RELEASE"), QStringLiteral("true"));
    setVariable(QStringLiteral("WINDOWS"), QStringLiteral("false"));
    setVariable(QStringLiteral("LINUX"), QStringLiteral("true"));

    for (const QString& file : orvaGetPrefsFiles()) {
        _p->readPrefsFile(*this, file);
    }
    const QString buildInformation = orvaExecutablePath() + QStringLiteral("/BuildInformation.odl");
    if (QFileInfo::exists(buildInformation)) {
        _p->readBuildInformationODLFile(*this, buildInformation);
    }
    _p->evaluateFlags(*this);

    setVariable(QStringLiteral("EXECUTABLES"), ORVAUtils::cleanupPath(orvaExecutablePath()));
    setVariable(QStringLiteral("HOME"), orvaGetHomeDirPath());
    _p->setModulePath(variable(QStringLiteral("ModulePath")));
}

void ORVAPrefs::Private::readPrefsFile(ORVAPrefs& prefs, const QString& file)
{
    orvaInfo() << "Loading preferences from " << orvaCreateHyperLinkFullPath(ORVAUtils::cleanupPath(file));
    if (!ORVAFile::isReadable(file)) {
        orvaError("ORVAPrefs") << "could not read the preferences file " << file.toHtmlEscaped();
        return;
    }
    const std::unique_ptr<ORVAODLParser> fileParser(prefs.createODLParser());
    prefsTree->insert(fileParser->getTree());
    fileParser->parseORVAODL(file);

    const QString tag = QStringLiteral("Settings");
    if (!fileParser->getTree()->findLocal(tag)) {
        orvaWarning("ORVAPrefs") << file.toHtmlEscaped() << " missing Settings section";
    }
    for (const ORVATree* section : fileParser->getTree()->children()) {
        if (section->getName() == tag) {
            readSettings(section);
        }
    }
}

void ORVAPrefs::Private::readSettings(const ORVATree* settings)
{
    for (const ORVATree* entry : settings->children()) {
        if (entry->count() == 0) {
            variables[entry->getName()] = entry->getValue();
        }
    }
    if (const ORVATree* commands = settings->findLocal(QStringLiteral("ExternalCommands"))) {
        programs.addCommands(commands);
    }
    if (const ORVATree* environment = settings->findLocal(QStringLiteral("SetEnv"))) {
        for (const ORVATree* entry : environment->children()) {
            qputenv(entry->getName().toUtf8().constData(), entry->getValue().toUtf8());
        }
    }
}

void ORVAPrefs::Private::readBuildInformationODLFile(ORVAPrefs& prefs, const QString& file)
{
    const std::unique_ptr<ORVAODLParser> fileParser(prefs.createODLParser());
    if (!fileParser->parseORVAODL(file)) {
        orvaError("ORVAPrefs") << fileParser->getError().toHtmlEscaped();
        return;
    }
    ORVATree* information = fileParser->getTree()->findLocal(QStringLiteral("BuildInformation"));
    if (information) {
        buildInformation = information;
    } else {
        orvaError("ORVAPrefs") << file.toHtmlEscaped() << " does not contain the global scope 'BuildInformation'";
    }
}

ORVATree* ORVAPrefs::getPrefs() const
{
    return _p->prefsTree;
}

bool ORVAPrefs::hasBuildInformationVariable(const QString& name) const
{
    return _p->buildInformation && _p->buildInformation->findLocal(name);
}

QString ORVAPrefs::buildInformationVariable(const QString& name) const
{
    const ORVATree* entry = _p->buildInformation ? _p->buildInformation->findLocal(name) : nullptr;
    return entry ? entry->getValue() : QString();
}

QHash<QString, QString> ORVAPrefs::getBuildInformationHash() const
{
    QHash<QString, QString> result;
    if (!_p->buildInformation) {
        return result;
    }
    for (const ORVATree* entry : _p->buildInformation->children()) {
        if (result.contains(entry->getName())) {
            orvaError("ORVAPrefs") << "BuildInformation.odl contains the attribute '" << entry->getName()
                                   << "' more than once";
        } else {
            result[entry->getName()] = entry->getValue();
        }
    }
    return result;
}

ORVAODLParser* ORVAPrefs::createODLParser()
{
    auto parser = std::make_unique<ORVAODLParser>();
    parser->setLookupVariableCB(lookupVariableCB, this);
    return parser.release();
}

ORVAODLParser* ORVAPrefs::globalODLParser() const
{
    return _p->parser.get();
}

void ORVAPrefs::getSplashStrings(QString& first, QString& second) const
{
    first = QStringLiteral("Version ") + variable(QStringLiteral("Version")) + QStringLiteral(" (") +
            ORVAUtils::buildDate().toString(Qt::ISODate) + QStringLiteral(" Release)");
    second.clear();
}

bool ORVAPrefs::addZipFileForPath(const QString& path)
{
    QString archive = path;
    if (archive.endsWith(QLatin1Char('/'))) {
        archive.chop(1);
    }
    archive += QStringLiteral(".zip");
    // The preferences are applied again with every change of the settings.
    if (!_p->archives.contains(archive) && QFileInfo::exists(archive) && ORVAFile::addZipFile(archive)) {
        _p->archives.insert(archive);
    }
    return _p->archives.contains(archive);
}

bool ORVAPrefs::readScriptSourceFile(const QString& file, QByteArray& bytes) const
{
    bytes = ORVAFile::readFileAsBytes(file, true);
    return true;
}

ORVATree* ORVAPrefs::getPasteTree() const
{
    return _p->pasteTree;
}

void ORVAPrefs::setPasteTree(ORVATree* tree)
{
    _p->pasteTree = tree;
}

bool ORVAPrefs::isReleaseVersion() const
{
    return _p->releaseVersion;
}

bool ORVAPrefs::isReleaseOptimized() const
{
    return _p->releaseOptimized;
}

bool ORVAPrefs::isVerboseScripting() const
{
    return _p->verboseScripting;
}

void ORVAPrefs::setVerboseScripting(bool on)
{
    _p->verboseScripting = on;
}

bool ORVAPrefs::hasUndo() const
{
    return _p->hasUndo;
}

void ORVAPrefs::setScanFiles(bool on)
{
    _p->scanFiles = on;
}

int ORVAPrefs::globalFontMinSize(bool reread)
{
    if (fontMinSize == -1 || reread) {
        fontMinSize = variableToInt(QStringLiteral("FontMinSize"));
    }
    return fontMinSize;
}

void ORVAPrefs::setupFromPrefs()
{
    const auto text = [this](const char* name) { return variable(QLatin1String(name)); };
    const auto isTrue = [this](const char* name) { return variableIsTrue(QLatin1String(name)); };

    globalFontMinSize(true);

    _orvaDebugState = (isTrue("DebugAll") ? 2 : 0) + (isTrue("DebugClasses") ? 1 : 0);
    KXDebugRemoveAllEnvNames();
    for (const QString& name : text("DebugClassNames").split(ORVATree::listSeparator(), Qt::SkipEmptyParts)) {
        KXDebugAddEnvName(name.toUpper().toUtf8().constData());
        KXDebugAddEnvName(("ORVA" + name.toUpper().toUtf8()).constData());
    }

    if (text("ModulePath").isEmpty()) {
        _p->setModulePath(besideExecutable("/../OrvaModules"));
    }
    if (isTrue("LowPriority")) {
        setpriority(PRIO_PROCESS, 0, 19);
        orvaInfo() << "Running with low priority";
    }

    if (text("DicomBrowserPath").isEmpty()) {
        setVariable(
            QStringLiteral("DicomBrowserPath"),
            writableDirectory(besideExecutable("/../data"), QStringLiteral("data")));
    }
    if (text("DemoDataPath").isEmpty() && !orvaIsStandaloneApplication()) {
        setVariable(
            QStringLiteral("DemoDataPath"),
            writableDirectory(besideExecutable("/../data/demodata"), QStringLiteral("data/demodata")));
    }
    const QString screenshots = text("ScreenshotPath");
    if (screenshots.isEmpty() || !QFileInfo::exists(screenshots)) {
        if (!screenshots.isEmpty()) {
            orvaWarning("ORVAPrefs") << "ScreenshotPath does not exist: " << screenshots.toHtmlEscaped();
        }
        const QString directory = ORVAUtils::cleanupPath(orvaGetHomeDirPath() + QStringLiteral("/orvanescreenshots"));
        QDir().mkpath(directory);
        setVariable(QStringLiteral("ScreenshotPath"), directory);
        // A stored path would go on hiding the new one. The settings store keeps it for the next start.
        _p->stored.remove(QStringLiteral("ScreenshotPath"));
    }

    _p->releaseVersion = isTrue("ReleaseVersion");
    if (!text("DefaultPath").isEmpty()) {
        QDir::setCurrent(text("DefaultPath"));
    }
    if (text("SettingsPath").isEmpty()) {
        setVariable(QStringLiteral("SettingsPath"), settingsDefaultDir());
    }
    if (isTrue("ValidatorFileExistsCheck")) {
        ORVATreeValidator::setFileExistsCheck(true);
    }
    const int cacheSize = variableToInt(QStringLiteral("KXCacheSize"));
    if (cacheSize > 0) {
        KXCacheSetMaxSizeKB(cacheSize);
    }
    if (ORVADiagnosis::self()) {
        ORVADiagnosis::self()->setLogfile(text("Logfile"), false);
    }
    _p->enabledGroups.clear();
    for (const QString& group : text("EnabledGroups").split(ORVATree::commaListSeparator(), Qt::SkipEmptyParts)) {
        _p->enabledGroups.insert(group);
    }

    addZipFileForPath(text("ModulePath"));
    for (const QString& path : text("UserModulePath").split(ORVATree::fileListSeparator(), Qt::SkipEmptyParts)) {
        addZipFileForPath(path);
    }
}

void ORVAPrefs::showSplashMessage(const QString& message)
{
    emit splashMessageChanged(message, 0);
}

void ORVAPrefs::showSplashMessage(const QString& message, float progress)
{
    emit splashMessageChanged(message, progress);
}

void ORVAPrefs::emitSettingsChanged()
{
    emit settingsChanged();
}

void ORVAPrefs::emitLastClickedOutputFieldChanged(ORVAField* field)
{
    emit lastClickedOutputFieldChanged(field);
}

void ORVAPrefs::emitGlobalScreenshotCreated(
    const QString& filename, const QString& application, const QString& module, const QString& instanceName,
    const QString& comment, const QString& techInfo)
{
    emit globalScreenshotCreated(filename, application, module, instanceName, comment, techInfo);
}

#include "moc_ORVAPrefs.cpp"
