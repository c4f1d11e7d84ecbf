// The tree of all definitions: loading it, validating it, and what the preferences take from it.

#include "ORVABasics.h"
#include "ORVAFile.h"
#include "ORVAMessage.h"
#include "ORVAModuleDatabase.h"
#include "ORVAPrefsPrivate.h"
#include "ORVAStyle.h"
#include "ORVATreeValidatorGroupEntry.h"
#include "ORVAUtils.h"

#include <QApplication>
#include <QDir>
#include <QFileInfo>

// The global definition tree, its reload and the libraries it brings.

QStringList ORVAPrefs::pluginLibraryDirs;

namespace {

const auto validatorDefinition = QStringLiteral("OrvaneValidatorDefinition");

bool runsWithGui()
{
    return qobject_cast<QApplication*>(QCoreApplication::instance());
}

ORVATreeVector topEntries(const ORVATree* tree, const char* tag)
{
    ORVATreeVector result;
    tree->findAllLocal(result, QLatin1String(tag));
    return result;
}

/// The directory itself, or the one that a file in its place names in its first line; empty when there is none.
QString linkedDirectory(const QString& path)
{
    QString directory = path;
    if (QFileInfo(path).isFile()) {
        QFile link(path);
        link.open(QIODevice::ReadOnly | QIODevice::Text);
        const QString target = QString::fromUtf8(link.readLine()).remove(QLatin1Char('\n'));
        directory = target.isEmpty() ? QString() : QFileInfo(path).dir().absoluteFilePath(target);
    }
    return QFileInfo(directory).isDir() ? QDir::cleanPath(directory) : QString();
}

/// The module directories of the plug-in packages; their library directories go to pluginLibraryDirs.
QStringList scanPluginDir()
{
    ORVAPrefs::pluginLibraryDirs.clear();
    QStringList modules;
    const QDir packages(QDir::cleanPath(orvaExecutablePath() + QStringLiteral("/../orva-plugins")));
    const auto entries =
        packages.entryInfoList(QDir::Dirs | QDir::Files | QDir::NoDotAndDotDot, QDir::Name | QDir::IgnoreCase);
    for (const QFileInfo& entry : entries) {
        const QString package = linkedDirectory(entry.absoluteFilePath());
        if (package.isEmpty()) {
            continue;
        }
        const QString moduleDirectory = linkedDirectory(package + QStringLiteral("/OrvaModules"));
        if (!moduleDirectory.isEmpty()) {
            modules += moduleDirectory;
        }
        const QString libraryDirectory = linkedDirectory(package + QStringLiteral("/bin"));
        if (!libraryDirectory.isEmpty()) {
            ORVAPrefs::pluginLibraryDirs += libraryDirectory;
        }
    }
    return modules;
}

/// Libraries are loaded the same way in every mode.
void checkLibraryLoadMode(const QString& mode)
{
    static const QStringList modes{
        QStringLiteral("STRICT"), QStringLiteral("MIXED_DEBUG_FIRST"), QStringLiteral("MIXED_RELEASE_FIRST")};
    if (!mode.isEmpty() && !modes.contains(mode, Qt::CaseInsensitive)) {
        orvaError("ORVAPrefs") << "Unknown library loading mode '" << mode.toHtmlEscaped() << "' - Using 'STRICT' mode";
    }
}

/// All that a validator is made from.
QString languageOf(const ORVATree* globalTree)
{
    const ORVATree* const definition = globalTree->findLocal(validatorDefinition);
    QString text = definition ? definition->writeToString() : QString();
    for (const ORVATree* control : topEntries(globalTree, "WidgetControl")) {
        text += control->writeToString();
    }
    return text;
}

/// How many letters are wrong, missing, too many or swapped with their neighbour.
int countSlips(const QString& written, const QString& meant)
{
    const int width = meant.size() + 1;
    std::vector<int> slips(size_t((written.size() + 1) * width));
    const auto at = [&](int i, int j) -> int& { return slips[size_t(i * width + j)]; };
    for (int i = 0; i <= written.size(); ++i) {
        for (int j = 0; j < width; ++j) {
            if (i == 0 || j == 0) {
                at(i, j) = i + j;
                continue;
            }
            const int change = written[i - 1] != meant[j - 1];
            at(i, j) = std::min({at(i - 1, j) + 1, at(i, j - 1) + 1, at(i - 1, j - 1) + change});
            if (i > 1 && j > 1 && written[i - 1] == meant[j - 2] && written[i - 2] == meant[j - 1]) {
                at(i, j) = std::min(at(i, j), at(i - 2, j - 2) + 1);
            }
        }
    }
    return slips.back();
}

/// The setting that somebody may have meant with a name that is none; empty when it looks like no setting.
QString meantSetting(const QString& written, const QStringList& settings)
{
    // "ModulePath2" is somebody's own variable: nobody adds a number by mistake.
    if (written.isEmpty() || written.back().isDigit() || settings.contains(written)) {
        return {};
    }
    QString meant;
    int fewest = written.size() / 6 + 1;
    for (const QString& name : settings) {
        const bool beginsAlike = written.left(1).compare(name.left(1), Qt::CaseInsensitive) == 0;
        const int slips = beginsAlike ? countSlips(written.toLower(), name.toLower()) : fewest;
        if (slips < fewest) {
            meant = name;
            fewest = slips;
        }
    }
    return meant;
}

template <class Entries> QStringList namesOf(const Entries& entries)
{
    QStringList names;
    for (const auto* entry : entries) {
        names += entry->name();
    }
    names.sort();
    return names;
}

} // namespace

ORVATree* ORVAPrefs::globalTree() const
{
    return _p->globalTree;
}

ORVATreeValidator* ORVAPrefs::validator() const
{
    return _p->validator.get();
}

bool ORVAPrefs::shouldUseModuleCache() const
{
    return _p->useModuleCache && variableIsTrue(QStringLiteral("ModuleCache"));
}

void ORVAPrefs::runValidatorOnTree(ORVATree* tree)
{
    if (_p->validator) {
        _p->validator->validate(tree, false, runsWithGui());
    }
}

void ORVAPrefs::validateAllModules()
{
    for (const ORVAModuleEntry* entry : ORVAModuleDatabase::self()->modules()) {
        if (entry->isValid()) {
            runValidatorOnTree(entry->tree());
        }
    }
}

ORVATree* ORVAPrefs::getGenreScopes()
{
    if (!_p->genreScopes) {
        _p->genreScopes = _p->releaseOptimized || !_p->globalTree
                              ? new ORVATree(QStringLiteral("genres"))
                              : _p->globalTree->createGenreHierarchy(ORVAModuleDatabase::self()->getAllModules(true));
    }
    return _p->genreScopes;
}

void ORVAPrefs::reloadGlobalTreeNoCache()
{
    _p->useModuleCache = false;
    reloadGlobalTree();
    _p->useModuleCache = true;
}

void ORVAPrefs::reloadGlobalTree()
{
    checkLibraryLoadMode(variable(QStringLiteral("UNIXLibraryLoadMode")));

    // At start nothing can go on without module path and validator definition. Later the session keeps what it has.
    const bool running = _p->validator != nullptr;
    const QString modulePath = variable(QStringLiteral("ModulePath"));
    if (!ORVAFile::exists(modulePath + QStringLiteral("/.orvaidtag"))) {
        const QString text = tr("ModulePath does not exist, change to a valid path in <b>orvane.prefs</b> file<br>%1")
                                 .arg(modulePath.toHtmlEscaped());
        if (!running) {
            orvaFatalMessage(text);
        }
        orvaError("ORVAPrefs") << text;
        return;
    }

    auto* database = ORVAModuleDatabase::self();
    const ORVATreePtr previousTree = _p->globalTree;
    const QStringList previousLibraryDirs = pluginLibraryDirs;
    _p->globalTree = new ORVATree(QStringLiteral("root"));
    database->beginReload();

    QString libraryDirectory = orvaExecutablePath();
    database->loadModulesAtPath(modulePath, libraryDirectory, _p->scanFiles);
    for (const QString& directory : scanPluginDir()) {
        database->loadModulesAtPath(directory, libraryDirectory, _p->scanFiles);
    }
    const QString userLibraries = variable(QStringLiteral("UserLibraryPath"));
    if (!userLibraries.isEmpty()) {
        libraryDirectory = userLibraries;
        if (!QFileInfo::exists(userLibraries)) {
            orvaError("ORVAPrefs") << "UserLibraryPath does not exist:" << userLibraries.toHtmlEscaped();
        } else if (!QFileInfo(userLibraries).isWritable()) {
            orvaError("ORVAPrefs") << "UserLibraryPath is not writeable:" << userLibraries.toHtmlEscaped();
        }
    }
    const QStringList userPaths =
        variable(QStringLiteral("UserModulePath")).split(ORVATree::fileListSeparator(), Qt::SkipEmptyParts);
    for (const QString& path : userPaths) {
        database->loadModulesAtPath(path, libraryDirectory, true);
    }

    if (!_p->updateValidator(previousTree)) {
        _p->globalTree = previousTree;
        pluginLibraryDirs = previousLibraryDirs;
        database->endReload(false);
        showSplashMessage(QStringLiteral("Ready."));
        return;
    }
    database->endReload(true);
    _p->genreScopes = nullptr;

    _p->parseAllColors(*this);
    if (runsWithGui()) {
        _p->parseAllStyles();
    }
    _p->parseAllPreloadDlls(*this);

    showSplashMessage(QStringLiteral("Validating..."));
    _p->validator->validate(_p->globalTree, false, false);
    validateAllModules();
    if (!running) {
        _p->checkSettings();
    }

    emit globalTreeReloadedInternal();
    emit globalTreeReloaded();

    showSplashMessage(QStringLiteral("Ready."));
    orvaInfo() << "Ready.";
}

// False when a running session must keep its tree. The new tree is in place already, since the validator reads the
// controls from it.
bool ORVAPrefs::Private::updateValidator(const ORVATree* previousTree)
{
    const bool running = validator != nullptr;
    ORVATree* definition = globalTree->findLocal(validatorDefinition);
    const bool complete = definition && !ORVAModuleDatabase::self()->hadErrors(definition->getFile());
    if (!definition && !running) {
        orvaFatalMessage(
            tr("The definition of the language (%1) was not found or is not valid.<br>Is ModulePath right?")
                .arg(validatorDefinition));
    }
    if (!complete && running) {
        orvaError("ORVAPrefs") << "The definition of the language (" << validatorDefinition
                               << ") was not found or is not valid. The modules are not reloaded.";
        return false;
    }
    // Open modules and panels still point into the old one, so a replaced one has to stay.
    if (running && languageOf(previousTree) == languageOf(globalTree)) {
        return true;
    }
    ORVATreeValidator::retire(validator.release());
    validator = std::make_unique<ORVATreeValidator>(definition);
    return true;
}

/// Every name in a preference file makes a variable, so only what looks like a misspelt setting is reported.
void ORVAPrefs::Private::checkSettings()
{
    const QString tag = QStringLiteral("Settings");
    const QList<const ORVATreeValidatorGroupEntry*> groups = validator->groups();
    const auto group = std::find_if(
        groups.begin(), groups.end(), [&](const ORVATreeValidatorGroupEntry* entry) { return entry->name() == tag; });
    if (group == groups.end()) {
        return;
    }
    const QStringList settings = namesOf((*group)->getAllowedSimpleTags());
    const QStringList sections = namesOf((*group)->getAllowedChildren());
    for (const ORVATree* file : prefsTree->children()) {
        for (ORVATree* section : topEntries(file, "Settings")) {
            for (const ORVATree* entry : section->children()) {
                const QString meant = meantSetting(entry->getName(), entry->count() == 0 ? settings : sections);
                if (!meant.isEmpty()) {
                    orvaSemanticWarning(entry) << "There is no such setting. Is " << meant << " meant?";
                }
            }
            validator->validate(section, false, false);
        }
    }
}

void ORVAPrefs::Private::parseAllColors(ORVAPrefs& prefs)
{
    colors.clear();
    for (ORVATree* entry : topEntries(globalTree, "Colors")) {
        prefs.addColorsToMap(entry);
    }
}

void ORVAPrefs::Private::parseAllStyles()
{
    ORVAStyle::clear();
    const ORVATreeVector styles = topEntries(globalTree, "DefineStyle");
    for (ORVATree* style : styles) {
        ORVAStyle::registerStyle(style);
    }
    for (const QString& scope : {QStringLiteral("Panel"), QStringLiteral("Application")}) {
        for (const ORVATree* style : styles) {
            ORVAStyle::lookupStyle(style->getValue(), scope, QString());
        }
    }
}

void ORVAPrefs::Private::parseAllPreloadDlls(ORVAPrefs& prefs)
{
    for (const ORVATree* entry : topEntries(globalTree, "PreloadDLL")) {
        if (!prefs.loadLibrary(entry->getValue())) {
            orvaSemanticError(entry) << "Failed to preload library";
        }
    }
}

QString ORVAPrefs::findLibrary(const QString& name) const
{
    for (const QString& candidate : _p->libraryCandidates(*this, name)) {
        if (QFileInfo(candidate).isFile()) {
            return candidate;
        }
    }
    return name;
}

bool ORVAPrefs::loadLibrary(const QString& name)
{
    auto library = std::make_unique<QLibrary>(findLibrary(name));
    // All symbols are looked up now, so that a library that does not fit is refused here and not in its first call.
    library->setLoadHints(QLibrary::ResolveAllSymbolsHint | QLibrary::PreventUnloadHint);
    if (!library->load()) {
        orvaError("ORVAPrefs") << "LoadLibrary failed: " << library->errorString().toHtmlEscaped();
        return false;
    }
    const auto initPlugin = library->resolve("initORVAPlugin");
    _p->libraries[name] = std::move(library);
    if (initPlugin) {
        initPlugin();
    }
    return true;
}

// Where a library with a plain name may lie, best first.
QStringList ORVAPrefs::Private::libraryCandidates(const ORVAPrefs& prefs, const QString& name) const
{
    if (name.isEmpty() || name.contains(QLatin1Char('/'))) {
        return {};
    }
    const QString executables = orvaExecutablePath();
    QStringList directories{prefs.variable(QStringLiteral("UserLibraryPath"))};
    directories += pluginLibraryDirs;
    directories += {executables, executables + QStringLiteral("/../lib")};

    QStringList names{name};
    if (!name.endsWith(QLatin1String(".so"))) {
        names = QStringList{QStringLiteral("lib%1.so").arg(name), name + QStringLiteral(".so")};
    }
    QStringList result;
    for (const QString& directory : std::as_const(directories)) {
        for (const QString& file : std::as_const(names)) {
            if (!directory.isEmpty()) {
                result += QDir::cleanPath(directory + QLatin1Char('/') + file);
            }
        }
    }
    return result;
}

bool ORVAPrefs::isLibraryLoaded(const QString& name) const
{
    return _p->libraries.count(name) > 0;
}

bool ORVAPrefs::unloadLibrary(const QString& name)
{
    return _p->libraries.erase(name) > 0;
}

void ORVAPrefs::setColorForName(const QString& name, const QColor& color)
{
    _p->colors[name] = color;
}

void ORVAPrefs::addColorsToMap(ORVATree* tree)
{
    for (const ORVATree* entry : tree->children()) {
        const QString& value = entry->getValue();
        if (value.startsWith(QLatin1Char('#'))) {
            setColorForName(entry->getName(), QColor(value));
            continue;
        }
        const QStringList parts = value.simplified().split(QLatin1Char(' '));
        int components[3] = {};
        for (int i = 0; i < std::min(parts.size(), 3); ++i) {
            const double number = parts[i].toDouble();
            components[i] = int(number <= 1 ? number * 255 + 0.5 : number);
        }
        setColorForName(entry->getName(), QColor(components[0], components[1], components[2]));
    }
}

QColor ORVAPrefs::getColor(const QString& name) const
{
    const auto color = _p->colors.constFind(name);
    if (color != _p->colors.constEnd()) {
        return *color;
    }
    return QColor::isValidColor(name) ? QColor(name) : QColor();
}

void ORVAPrefs::installTranslator(const QString& name, const QString& directory)
{
    removeTranslator(name);
    QString locale = variable(QStringLiteral("Locale"));
    if (locale.isEmpty()) {
        locale = QLocale::system().name();
    }
    auto translator = std::make_unique<QTranslator>();
    if (translator->load(directory + QLatin1Char('/') + name + QLatin1Char('_') + locale + QStringLiteral(".qm"))) {
        QCoreApplication::installTranslator(translator.get());
        _p->translators[name] = std::move(translator);
    }
}

void ORVAPrefs::removeTranslator(const QString& name)
{
    // Its destructor takes it out of the application.
    _p->translators.erase(name);
}
