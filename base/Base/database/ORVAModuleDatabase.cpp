/*
 * Keeps the modules that definition files declare and finds them by name, by former name and by
 * file. loadModulesAtPath() takes unchanged modules from the cache of a path and parses the other
 * files; later lookups read a single file again when its entry needs it. Before a file is parsed,
 * its entries are marked invalid, so that modules which have left it are no longer found. A reload
 * runs from beginReload() over the module paths to endReload(), which keeps the new contents or
 * brings back the old.
 */
#include "ORVAModuleDatabase.h"

#include "ORVAAbsolutePath.h"
#include "ORVABasics.h"
#include "ORVAFile.h"
#include "ORVAMessage.h"
#include "ORVAModuleCache.h"
#include "ORVAODLParser.h"
#include "ORVAPrefs.h"
#include "ORVATree.h"
#include "ORVATreeValidator.h"
#include "ORVAUtils.h"

#include <algorithm>
#include <deque>
#include <QElapsedTimer>
#include <QFileInfo>
#include <QHash>
#include <QMultiMap>
#include <QSet>
#include <utility>

namespace {

// Set by init() and reset by the destructor, so self() gives null before the one and after the
// other, whoever deletes the object.
ORVAModuleDatabase* theDatabase = nullptr;

/// The name part of NAME#COUNT. The count is -1 when there is none.
QString recentName(const QString& entry, int& count)
{
    const int mark = entry.indexOf(QLatin1Char('#'));
    // A mark at the very start belongs to the name: "#3" is a name without a count. "Load#3" gives
    // "Load" and 3, and a count that is no number gives 0.
    count = mark > 0 ? entry.mid(mark + 1).toInt() : -1;
    return mark > 0 ? entry.left(mark) : entry;
}

QString recentName(const QString& entry)
{
    int count = 0;
    return recentName(entry, count);
}

/// 0 for the modules used most.
int useClass(int count)
{
    // 21 uses or more are class 0, 11 to 20 class 1, 2 to 10 class 2. A single use or an unknown
    // count of -1 is class 3.
    return count > 20 ? 0 : count > 10 ? 1 : count > 1 ? 2 : 3;
}

bool isGlobalDefinition(const ORVATree* entry)
{
    return !entry->isModule() && entry->getName() != QLatin1String("Scope");
}

/// All definition files and module libraries below the path, on disk and in archives.
void scanModulePath(const QString& path, QStringList& definitions, QStringList& libraries)
{
    if (QFileInfo::exists(path)) {
        ORVAUtils::findFiles(path, QStringLiteral(".def"), definitions, QStringLiteral(".so"), libraries);
    }
    if (ORVAFile::isInsideZipFile(path)) {
        const int flags = ORVAFile::ListArchivesOnly | ORVAFile::ListFiles | ORVAFile::ListRecursive;
        ORVAFile::joinLists(definitions, ORVAFile::contentOfDirectory(path, flags, QStringLiteral("*.def")));
        ORVAFile::joinLists(libraries, ORVAFile::contentOfDirectory(path, flags, QStringLiteral("*.so")));
    }
}

/// What is there now: found by a scan, or else the files that the cache knows.
ORVAModuleCache currentFiles(const QString& path, bool scan, const ORVAModuleCache& cache)
{
    ORVAModuleCache current;
    current.stamp = QDateTime::currentDateTime();
    QStringList definitions;
    if (scan) {
        orvaInfo() << "Scanning module path " << orvaCreateHyperLinkFullPath(path);
        orvaPrefs->showSplashMessage(QStringLiteral("Scanning files..."));
        scanModulePath(path, definitions, current.libraries);
    } else {
        // New files go unnoticed here until the next scan. A known file that has gone gets no date
        // below, and so it shows up as changed. When the cache was read without its files, this
        // list is empty.
        for (const ORVAModuleCache::File& file : cache.files) {
            definitions += file.path;
        }
        current.libraries = cache.libraries;
    }
    for (const QString& file : std::as_const(definitions)) {
        current.files.push_back({file, ORVAModuleCache::currentDate(file)});
    }
    return current;
}

/// Whether a module comes from an included file, whose changes the cache would not see.
bool includesModules(const ORVATree* scope, const QString& file)
{
    return std::any_of(scope->children().begin(), scope->children().end(), [&file](const ORVATree* entry) {
        return entry->isModule() ? entry->getFile() != file
                                 : entry->getName() == QLatin1String("Scope") && includesModules(entry, file);
    });
}

/// Module paths may overlap, also by way of links.
bool isSameFile(const ORVATree* one, const ORVATree* other)
{
    // The plain comparison comes first, as it spares the file system in the common case.
    return one->getFile() == other->getFile() || QFileInfo(one->getFile()) == QFileInfo(other->getFile());
}

} // namespace

struct ORVAModuleDatabase::Private
{
    /// What a reload replaces.
    struct Contents
    {
        /// Also those that newer ones have replaced: callers may hold them until the next reload.
        std::deque<ORVAModuleEntry> entries;
        // One entry for each current name, valid or not. The pointers in these tables lead into
        // the deque above, which does not move its elements when it grows at the end.
        QMap<QString, ORVAModuleEntry*> modules;
        // One former name can belong to several entries; formerlyNamed() picks the one that
        // counts.
        QMultiMap<QString, ORVAModuleEntry*> deprecated;
        /// Made when a file is first asked for: a start from the cache needs none.
        QMultiHash<QString, ORVAModuleEntry*> byFile;
        // Once this is set, addModule() and overwriteModule() have to keep the table up to date.
        bool hasByFile = false;
        /// Definition files whose last parse ended with errors.
        QSet<QString> broken;
        /// The date of the file when it was last read again for an entry, which is invalid from then on.
        QHash<const ORVAModuleEntry*, std::optional<qint64>> readAgainAt;
        /// Module paths and their definition files, in the order of their loading.
        std::vector<std::pair<QString, QStringList>> paths;
    };

    // The previous contents are held only between beginReload() and endReload(), so that a reload
    // can be undone.
    std::unique_ptr<Contents> contents = std::make_unique<Contents>();
    std::unique_ptr<Contents> previous;
    /// Files of the module path being loaded that are parsed at every start, in the order of their loading.
    QStringList requiredFiles;
    /// So are files that define a name which another file defines, too: the cache knows one module of each name.
    QSet<QString> rivalFiles;
    /// What a reload has found, by the folder that it is to be copied to.
    QMap<QString, QStringList> libraries;

    // The last answer of getAllModules(), which hands out a reference to it.
    QMap<QString, ORVATree*> allModules;
    // NAME#COUNT, the latest first.
    QStringList recentModules;
    // An id is an index into the list of names. Neither is touched by a reload, so ids stay good
    // as long as the database.
    QHash<QString, int> ids;
    QStringList namesById;

    ORVAModuleEntry* validEntry(const QString& name) const
    {
        ORVAModuleEntry* entry = contents->modules.value(name);
        return entry && entry->isValid() ? entry : nullptr;
    }

    static bool readModuleCache(const QString& path, bool withDates, ORVAModuleCache& cache);
    void writeModuleCache(const QString& path, ORVAModuleCache& cache) const;
    bool readAgain(ORVAModuleDatabase& database, const ORVAModuleEntry* entry);
    bool isLoadedLater(const QString& file, const QString& other) const;
    bool winsName(const ORVATree* newcomer, const ORVATree* holder);
    void addModule(ORVATree* tree, bool parsed);
    void overwriteModule(ORVAModuleEntry* entry, ORVATree* tree);
    void addDeprecatedNames(ORVAModuleEntry* entry);
    void removeDeprecatedNames(const ORVAModuleEntry* entry);
    ORVAModuleEntry* formerlyNamed(const QString& name) const;
    void recursiveUpdateModules(ORVATree* tree, bool validate);

    void addCachedModules(const ORVAModuleCache& cache, const QSet<QString>& changedFiles);
    ORVATreePtr attributesOfModulesBelow(const QString& path) const;
};

void ORVAModuleDatabase::init()
{
    if (!theDatabase) {
        theDatabase = new ORVAModuleDatabase;
    }
}

void ORVAModuleDatabase::cleanup()
{
    delete theDatabase;
}

ORVAModuleDatabase* ORVAModuleDatabase::self()
{
    return theDatabase;
}

ORVAModuleDatabase::ORVAModuleDatabase() : QObject(orvaGlobalParent()), _p(std::make_unique<Private>()) {}

ORVAModuleDatabase::~ORVAModuleDatabase()
{
    theDatabase = nullptr;
}

void ORVAModuleDatabase::clearModules()
{
    // These trees come from the contents that go next. Pointers to entries from before are
    // dangling after this, unless beginReload() has put the contents aside.
    _p->allModules.clear();
    _p->contents = std::make_unique<Private::Contents>();
}

void ORVAModuleDatabase::beginReload()
{
    // The contents move out first, as clearModules() would destroy them. Their entries live on
    // until endReload().
    _p->previous = std::move(_p->contents);
    clearModules();
}

void ORVAModuleDatabase::endReload(bool keepNew)
{
    // Together, so that no older one is in use until a later module path brings the newer.
    for (auto found = _p->libraries.begin(); found != _p->libraries.end(); ++found) {
        orvaPrefs->showSplashMessage(QStringLiteral("Updating dlls..."));
        ORVAUtils::updateDlls(*found, found.key(), orvaPrefs, SLOT(showSplashMessage(const QString&, float)));
    }
    _p->libraries.clear();
    // Going back needs a beginReload() before, or there would be no contents left. The libraries
    // have been updated by then in either case.
    if (!keepNew) {
        _p->allModules.clear();
        _p->contents = std::move(_p->previous);
    }
    _p->previous.reset();
}

bool ORVAModuleDatabase::hadErrors(const QString& file) const
{
    return _p->contents->broken.contains(file);
}

void ORVAModuleDatabase::loadModulesAtPath(const QString& givenPath, const QString& libraryDirectory, bool forceScan)
{
    const QString path = orvaAbsolutePath(givenPath);
    const bool exists = ORVAFile::exists(path);
    if (exists) {
        orvaInfo() << "Loading modules from " << orvaCreateHyperLinkFullPath(path);
    } else {
        orvaError("ORVAModuleDatabase") << "Module path not found: " << orvaCreateHyperLinkFullPath(path);
    }

    // A release-optimized start does not look at the dates of files, unless a scan is forced.
    const bool checkDates = forceScan || !orvaPrefs->isReleaseOptimized();
    ORVAModuleCache cache;
    // Also read before a forced scan: files that have not changed since still come from the cache,
    // and only the others are parsed.
    const bool cached = Private::readModuleCache(path, checkDates, cache);
    const bool scan = forceScan || !cached;
    ORVAModuleCache current = currentFiles(path, scan, cache);
    // Without a cache the old list is empty, so each file found counts as changed and is parsed.
    const QSet<QString> changedFiles = cache.changedFiles(current);
    QStringList filesToParse;
    for (const ORVAModuleCache::File& file : current.files) {
        // A file without a date has gone. It is not parsed, and as a changed file its cached
        // modules are left out, too.
        if (file.date && (cache.requiredFiles.contains(file.path) || changedFiles.contains(file.path))) {
            filesToParse += file.path;
        }
    }
    if (cached && !checkDates) {
        // A release-optimized start trusts the cache for all files but these.
        filesToParse = cache.requiredFiles;
    }

    QStringList allFiles = cached && !checkDates ? cache.requiredFiles : QStringList();
    for (const ORVAModuleCache::File& file : current.files) {
        allFiles += file.path;
    }
    // This must happen before any module is added, since isLoadedLater() looks up both the path
    // and the place of a file in this list.
    _p->contents->paths.emplace_back(path, allFiles);
    _p->requiredFiles.clear();
    _p->rivalFiles.clear();
    if (cached) {
        // The cached modules come before the parsed ones, although the files may stand the other
        // way round. winsName() makes up for that.
        _p->addCachedModules(cache, changedFiles);
    }
    parseFiles(filesToParse);
    // The list is put together anew in the order of the files, not in that of parsing, so that it
    // compares equal to the cached one when nothing has changed.
    for (const QString& file : std::as_const(allFiles)) {
        if (_p->requiredFiles.contains(file) || _p->rivalFiles.contains(file)) {
            current.requiredFiles += file;
        }
    }

    const bool outdated =
        !changedFiles.isEmpty() || current.libraries != cache.libraries || current.requiredFiles != cache.requiredFiles;
    // Without a look at the dates, an existing cache is never rewritten, as the current list is
    // then incomplete.
    if (exists && (!cached || (checkDates && outdated))) {
        _p->writeModuleCache(path, current);
    }
    const bool updateLibraries =
        scan || (checkDates && !orvaPrefs->variableIsTrue(QStringLiteral("NoDLLUpdateWhenNotScanning")));
    if (updateLibraries && !current.libraries.isEmpty()) {
        // Only noted here; endReload() copies the libraries of all paths together.
        _p->libraries[libraryDirectory] += current.libraries;
    }
}

bool ORVAModuleDatabase::Private::readModuleCache(const QString& path, bool withDates, ORVAModuleCache& cache)
{
    // Without a cache the caller scans the path and parses its files.
    if (!orvaPrefs->shouldUseModuleCache()) {
        return false;
    }
    orvaPrefs->showSplashMessage(QStringLiteral("Reading cache..."));
    return cache.read(path, withDates);
}

void ORVAModuleDatabase::Private::writeModuleCache(const QString& path, ORVAModuleCache& cache) const
{
    // Writing has its own switch, apart from the one for reading. The modules are collected only
    // now, after parsing, while the caller has filled in the rest.
    if (orvaPrefs->variableIsTrue(QStringLiteral("ModuleCache"))) {
        orvaPrefs->showSplashMessage(QStringLiteral("Writing cache..."));
        cache.modules = attributesOfModulesBelow(path);
        cache.write(path);
    }
}

void ORVAModuleDatabase::parseFiles(const QStringList& files)
{
    const auto message = QStringLiteral("Parsing files...");
    orvaPrefs->showSplashMessage(message);
    QElapsedTimer sinceReport;
    sinceReport.start();
    for (int i = 0; i < files.size(); ++i) {
        // Has to come before the parsing: the modules still in the file get new valid entries, and
        // those removed from it stay invalid.
        markModulesUnknownForFile(files[i]);
        parseFileAndUpdateModules(files[i], true, false);
        // At most four reports a second, so that many small files are not slowed down by messages.
        if (sinceReport.elapsed() > 250) {
            sinceReport.restart();
            orvaPrefs->showSplashMessage(message, float(i + 1) / files.size());
        }
    }
    orvaPrefs->showSplashMessage(message, 1);
}

void ORVAModuleDatabase::Private::addCachedModules(const ORVAModuleCache& cache, const QSet<QString>& changedFiles)
{
    for (ORVATree* module : cache.modules->children()) {
        // These files are about to be parsed or have gone, so what the cache says of them may be
        // outdated.
        if (cache.requiredFiles.contains(module->getFile()) || changedFiles.contains(module->getFile())) {
            continue;
        }
        if (const ORVAModuleEntry* old = contents->modules.value(module->getValue())) {
            // The same file can be met twice through overlapping paths, and then the first entry
            // stays. Different files compete for the name.
            if (isSameFile(old->tree(), module) || !winsName(module, old->tree())) {
                continue;
            }
            // The loser stays among the entries for those who hold it, but it must no longer
            // answer to its former names.
            removeDeprecatedNames(old);
        }
        addModule(module, false);
    }
}

// Trees that share the attributes with the full definitions.
ORVATreePtr ORVAModuleDatabase::Private::attributesOfModulesBelow(const QString& path) const
{
    ORVATreePtr result = new ORVATree(QStringLiteral("ModuleCache"));
    // The map runs through the names in order, so the cache is written sorted, which addModule()
    // profits from at the next start.
    for (const ORVAModuleEntry* entry : contents->modules) {
        const ORVATree* tree = entry->tree();
        if (!entry->isValid() || !orvaIsBelowDirectory(tree->getFile(), path)) {
            continue;
        }
        auto* module = new ORVATree(tree->getName(), tree->getValue(), tree->getFile(), tree->getLine());
        result->insert(module);
        for (ORVATree* child : tree->children()) {
            // Only children without children of their own are attributes. A module's nested parts
            // are missing from the cache and are read when findUpdatedModule() needs them.
            if (child->count() == 0) {
                module->insertReference(child);
            }
        }
    }
    return result;
}

void ORVAModuleDatabase::parseFileAndUpdateModules(const QString& file, bool addToGlobalTree, bool validate)
{
    ORVAODLParser* parser = orvaPrefs->globalODLParser();
    parser->clear();
    const bool ok = parser->parseORVAODL(file);
    // The parser is shared by all, so the tree is taken over before the parser is cleared for the
    // next user.
    const ORVATreePtr root = parser->getTree();
    parser->clear();

    bool hasGlobals = false;
    for (ORVATree* entry : root->children()) {
        if (!isGlobalDefinition(entry)) {
            continue;
        }
        hasGlobals = true;
        // False when a single file is read again, or its global definitions would be inserted a
        // second time.
        if (addToGlobalTree) {
            orvaPrefs->globalTree()->insert(entry);
        }
        if (validate && orvaPrefs->validator()) {
            orvaPrefs->validator()->validate(entry, false, false);
        }
    }
    if (ok) {
        _p->contents->broken.remove(file);
    } else {
        _p->contents->broken.insert(file);
    }
    // Removing it first keeps a file from being listed twice when it is read again.
    _p->requiredFiles.removeOne(file);
    // A file with errors is parsed at the next start as well, so that its errors are reported
    // again instead of being hidden by the cache.
    if (hasGlobals || !ok || includesModules(root, file)) {
        _p->requiredFiles += file;
    }
    // Also after errors: the modules that the parser did get are usable.
    _p->recursiveUpdateModules(root, validate);
}

void ORVAModuleDatabase::Private::recursiveUpdateModules(ORVATree* tree, bool validate)
{
    if (!tree->isModule()) {
        // Modules are looked for only in the root and in scopes, not inside other modules or
        // definitions.
        if (tree->getName() == QLatin1String("Scope") || tree->getName() == QLatin1String("root")) {
            for (ORVATree* child : tree->children()) {
                recursiveUpdateModules(child, validate);
            }
        }
        return;
    }
    if (validate && orvaPrefs->validator()) {
        orvaPrefs->validator()->validate(tree, false, false);
    }
    const ORVATree* hidden = tree->findLocalNoCase(QStringLiteral("hideModule"));
    // An empty or hidden module gets no entry. If it had one from this file, marking the file has
    // made that invalid, so hiding a module takes it out of use.
    if (tree->count() == 0 || (hidden && hidden->boolValue())) {
        return;
    }
    // After the marking, a valid entry of this name comes from another file or from earlier in
    // this one. When a file is merely read again, its modules get new entries, and the old trees
    // stay with their holders.
    if (ORVAModuleEntry* entry = validEntry(tree->getValue())) {
        overwriteModule(entry, tree);
    } else {
        addModule(tree, true);
    }
}

void ORVAModuleDatabase::Private::addModule(ORVATree* tree, bool parsed)
{
    // The entry replaces an invalid or defeated one in the map of names, but the older entry
    // itself is not removed.
    ORVAModuleEntry* entry = &contents->entries.emplace_back(tree, parsed);
    // Caches are sorted by name, so the end is often the right place.
    contents->modules.insert(contents->modules.constEnd(), tree->getValue(), entry);
    if (contents->hasByFile) {
        contents->byFile.insert(tree->getFile(), entry);
    }
    addDeprecatedNames(entry);
}

/// False where the module paths don't tell.
bool ORVAModuleDatabase::Private::isLoadedLater(const QString& file, const QString& other) const
{
    const auto placeOf = [this](const QString& name) {
        // Searched from the end, so a file below two overlapping paths counts for the one loaded
        // last. The second number is its place in that path's list, or -1 when it is not listed.
        for (int i = int(contents->paths.size()) - 1; i >= 0; --i) {
            const auto& [path, files] = contents->paths[size_t(i)];
            if (orvaIsBelowDirectory(name, path)) {
                return std::pair(i, files.indexOf(name));
            }
        }
        return std::pair(-1, -1);
    };
    const auto place = placeOf(file), otherPlace = placeOf(other);
    // The other file must have a known place, else the comparison would mean nothing. Place (1, 0)
    // is later than (0, 5), but (0, 3) against (0, -1) tells nothing and gives false.
    const bool isKnown = place.first == otherPlace.first ? otherPlace.second >= 0 : otherPlace.first >= 0;
    return isKnown && place > otherPlace;
}

/// The file that a start without a cache reads last has the name, in whichever order files are really read.
bool ORVAModuleDatabase::Private::winsName(const ORVATree* newcomer, const ORVATree* holder)
{
    // The newcomer also wins when the order is unknown.
    const bool wins = !isLoadedLater(holder->getFile(), newcomer->getFile());
    const ORVATree* const winner = wins ? newcomer : holder;
    const ORVATree* const loser = wins ? holder : newcomer;
    orvaSemanticWarning(winner) << "There are two modules " << winner->getValue().toHtmlEscaped() << ". The one in "
                                << orvaCreateHyperLinkFullPath(winner->getFile()) << " counts, and not the one in "
                                << orvaCreateHyperLinkFullPath(loser->getFile());
    const QString path = contents->paths.empty() ? QString() : contents->paths.back().first;
    // Only a rival within the path being loaded matters here, as each path has its own cache. Both
    // files are then parsed at every start, since either may have to supply the module.
    if (orvaIsBelowDirectory(holder->getFile(), path)) {
        rivalFiles += {holder->getFile(), newcomer->getFile()};
    }
    return wins;
}

void ORVAModuleDatabase::Private::overwriteModule(ORVAModuleEntry* entry, ORVATree* tree)
{
    if (entry->tree()->getFile() != tree->getFile()) {
        // A file reached through a link is no rival, and a new definition in the same file
        // replaces the earlier one without a question.
        if (!isSameFile(entry->tree(), tree) && !winsName(tree, entry->tree())) {
            return;
        }
        if (contents->hasByFile) {
            // Must precede the update, since the old key is taken from the tree that the entry
            // still has.
            contents->byFile.remove(entry->tree()->getFile(), entry);
            contents->byFile.insert(tree->getFile(), entry);
        }
    }
    // The entry keeps its address and only gets another tree, so the map of names needs no change.
    // The former names come from the tree and are therefore added after the update.
    removeDeprecatedNames(entry);
    entry->update(tree);
    addDeprecatedNames(entry);
}

void ORVAModuleDatabase::Private::addDeprecatedNames(ORVAModuleEntry* entry)
{
    for (const ORVATree* child : entry->tree()->children()) {
        if (child->getName() != QLatin1String("deprecatedName")) {
            continue;
        }
        const QString& name = child->getValue();
        // Looked up before the insertion, so this is the entry that counted until now. The second
        // lookup below sees the new one, too, and tells which of them wins.
        const ORVAModuleEntry* const other = formerlyNamed(name);
        contents->deprecated.insert(name, entry);
        if (other && other->isValid() && other->tree()->getValue() != entry->tree()->getValue()) {
            const ORVAModuleEntry* const winner = formerlyNamed(name);
            orvaSemanticWarning(child) << "Two modules were once called " << name.toHtmlEscaped() << ": "
                                       << winner->tree()->getValue().toHtmlEscaped() << " counts, and not "
                                       << (winner == entry ? other : entry)->tree()->getValue().toHtmlEscaped();
        }
    }
}

/// The one that a start without a cache reads last, in whichever order files were read since; null without one.
ORVAModuleEntry* ORVAModuleDatabase::Private::formerlyNamed(const QString& name) const
{
    const auto counts = [this](const ORVAModuleEntry* entry, const ORVAModuleEntry* other) {
        // A valid entry beats an invalid one. Within one file the later line counts, otherwise the
        // file loaded later. The result can still be invalid when no valid one exists, so callers
        // have to check.
        if (entry->isValid() != other->isValid()) {
            return entry->isValid();
        }
        const ORVATree* const tree = entry->tree();
        const ORVATree* const otherTree = other->tree();
        return tree->getFile() == otherTree->getFile() ? tree->getLine() > otherTree->getLine()
                                                       : isLoadedLater(tree->getFile(), otherTree->getFile());
    };
    ORVAModuleEntry* result = nullptr;
    const auto [begin, end] = std::as_const(contents->deprecated).equal_range(name);
    for (auto item = begin; item != end; ++item) {
        if (!result || counts(*item, result)) {
            result = *item;
        }
    }
    return result;
}

void ORVAModuleDatabase::Private::removeDeprecatedNames(const ORVAModuleEntry* entry)
{
    for (auto item = contents->deprecated.begin(); item != contents->deprecated.end();) {
        // The whole table is walked, since an entry can stand under several names. Erasing gives
        // the next item, so the loop must not advance by itself.
        item = *item == entry ? contents->deprecated.erase(item) : std::next(item);
    }
}

void ORVAModuleDatabase::markModulesUnknownForFile(const QString& file)
{
    Private::Contents& contents = *_p->contents;
    if (!contents.hasByFile) {
        for (ORVAModuleEntry& entry : contents.entries) {
            contents.byFile.insert(entry.tree()->getFile(), &entry);
        }
        contents.hasByFile = true;
    }
    // Entries of one file lie next to each other in the table. They are only marked, not deleted,
    // because callers may hold them or their trees.
    for (auto entry = contents.byFile.find(file); entry != contents.byFile.end() && entry.key() == file; ++entry) {
        (*entry)->setIsValid(false);
    }
}

ORVAModuleEntry* ORVAModuleDatabase::findModuleEntry(const QString& name) const
{
    ORVAModuleEntry* entry = _p->validEntry(name);
    // A module's present name goes before any former one. The entry from a former name may be
    // invalid.
    return entry ? entry : _p->formerlyNamed(name);
}

ORVATree* ORVAModuleDatabase::findModule(const QString& name) const
{
    const ORVAModuleEntry* entry = findModuleEntry(name);
    return entry && entry->isValid() ? entry->tree() : nullptr;
}

ORVATree* ORVAModuleDatabase::findUpdatedModule(const QString& name, bool* readAgain)
{
    if (readAgain) {
        *readAgain = false;
    }
    ORVAModuleEntry* entry = findModuleEntry(name);
    if (!entry) {
        // Perhaps its file could not be parsed when it was last read, and is mended now.
        entry = _p->contents->modules.value(name);
    }
    if (!entry) {
        return nullptr;
    }
    // Reading the file again makes new entries, so the old pointer must not be used further and
    // the name is looked up once more.
    if (entry->needsUpdate() && _p->readAgain(*this, entry)) {
        entry = findModuleEntry(name);
        if (readAgain) {
            *readAgain = true;
        }
    }
    if (!entry || !entry->isValid()) {
        return nullptr;
    }
    // The external definition is read at the first use only. The validator runs after that, so it
    // sees the complete module.
    if (!entry->tree()->isExpanded()) {
        expandTree(entry->tree());
        orvaPrefs->runValidatorOnTree(entry->tree());
    }
    return entry->tree();
}

// False for a module that has left its file: each new reading makes the trees of the file's other modules outdated.
bool ORVAModuleDatabase::Private::readAgain(ORVAModuleDatabase& database, const ORVAModuleEntry* entry)
{
    const QString file = entry->tree()->getFile();
    const std::optional<qint64> date = ORVAFile::modificationTime(file);
    const auto last = contents->readAgainAt.constFind(entry);
    // This entry was already tried with the file as it is now, so another reading would bring
    // nothing new. A file with errors is tried every time.
    if (last != contents->readAgainAt.constEnd() && *last == date && !contents->broken.contains(file)) {
        return false;
    }
    // Noted before the parsing, so a module that has left the file is not searched for there again
    // until the date changes.
    contents->readAgainAt.insert(entry, date);
    database.markModulesUnknownForFile(file);
    database.parseFileAndUpdateModules(file, false, false);
    // Only tells that the file was read. Whether the module is still in it shows in the next
    // lookup.
    return true;
}

bool ORVAModuleDatabase::expandTree(ORVATree* tree)
{
    // Set first, so that a missing or broken external file is not tried again with each lookup.
    tree->setIsExpanded(true);
    const ORVATree* external = tree->findLocal(QStringLiteral("externalDefinition"));
    if (!external) {
        return false;
    }
    if (!ORVAFile::exists(external->getValue())) {
        orvaSemanticError(external) << "file does not exist";
        _p->contents->broken.insert(external->getValue());
        return false;
    }
    // A parser of its own is built on the module's tree, and the shared one stays untouched. Its
    // variables are looked up through the preferences.
    ORVAODLParser parser(tree);
    parser.setLookupVariableCB(ORVAPrefs::lookupVariableCB, orvaPrefs);
    if (parser.parseORVAODL(external->getValue())) {
        _p->contents->broken.remove(external->getValue());
    } else {
        _p->contents->broken.insert(external->getValue());
    }
    // True also after errors in the external file, which are kept for hadErrors().
    return true;
}

bool ORVAModuleDatabase::isDeprecatedModule(const QString& name) const
{
    // A former name that a valid module bears again does not count as deprecated.
    return !_p->validEntry(name) && _p->contents->deprecated.contains(name);
}

void ORVAModuleDatabase::forceModuleUpdate(const QString& name)
{
    if (ORVAModuleEntry* entry = findModuleEntry(name)) {
        // Nothing is read here. The next findUpdatedModule() sees the mark and does it.
        entry->setNeedsUpdate();
    }
}

bool ORVAModuleDatabase::isModuleTreeUpToDate(ORVATree* tree) const
{
    const ORVAModuleEntry* entry = findModuleEntry(tree->getValue());
    // The addresses are compared, so a tree from before a new reading is outdated even if its text
    // is the same. A module that the database doesn't know counts as up to date.
    return !entry || (entry->tree() == tree && !entry->needsUpdate());
}

const QMap<QString, ORVATree*>& ORVAModuleDatabase::getAllModules(bool visibleOnly)
{
    // The map is filled anew, so a reference from an earlier call shows the result of the latest
    // one.
    _p->allModules.clear();
    for (const ORVAModuleEntry* entry : std::as_const(_p->contents->modules)) {
        if (visibleOnly ? entry->isVisibleToUser() : entry->isValid()) {
            _p->allModules.insert(entry->tree()->getValue(), entry->tree());
        }
    }
    return _p->allModules;
}

const QMap<QString, ORVAModuleEntry*>& ORVAModuleDatabase::modules() const
{
    return _p->contents->modules;
}

void ORVAModuleDatabase::updateVisibility()
{
    // Runs over the replaced entries as well, since callers may still hold them.
    for (ORVAModuleEntry& entry : _p->contents->entries) {
        entry.updateVisiblity();
    }
}

QStringList ORVAModuleDatabase::searchModules(const QString& query, int flags) const
{
    const QStringList words = query.split(QLatin1Char(' '), Qt::SkipEmptyParts);
    // Bit 1 of the flags minds the letter case, bit 2 looks into the keywords, and bit 4 accepts a
    // word anywhere in the name instead of only at its start.
    const Qt::CaseSensitivity sensitivity = flags & 1 ? Qt::CaseSensitive : Qt::CaseInsensitive;
    const bool inKeywords = flags & 2;
    const bool anywhere = flags & 4;
    const auto keywordsTag = QStringLiteral("keywords");

    QStringList atStart;
    QStringList inside;
    QStringList byKeyword;
    for (const ORVAModuleEntry* entry : std::as_const(_p->contents->modules)) {
        if (!entry->isVisibleToUser()) {
            continue;
        }
        const QString& name = entry->tree()->getValue();
        int found = 0;
        for (const QString& word : words) {
            const int position = name.indexOf(word, 0, sensitivity);
            if (position == 0 || (anywhere && position > 0)) {
                // The position of the last word decides on the list. With bit 4, "oad" puts "Load"
                // into the second one. An empty query has no words and finds nothing.
                if (++found == words.size()) {
                    (position == 0 ? atStart : inside) += name;
                }
            } else if (found == 0 && inKeywords) {
                const ORVATree* keywords = entry->tree()->findLocal(keywordsTag);
                found = keywords && keywords->getValue().contains(word, sensitivity);
                if (found == words.size()) {
                    byKeyword += name;
                }
            }
        }
    }
    atStart.sort();
    inside.sort();
    byKeyword.sort();

    QHash<QString, int> ranks;
    for (const QString& recent : _p->recentModules) {
        int count = 0;
        const QString name = recentName(recent, count);
        // Modules that have not been used lately get no rank and come after the ranked ones.
        ranks[name] = useClass(count);
    }
    std::vector<std::pair<int, QString>> ranked;
    QStringList unranked;
    for (const QStringList* names : {&atStart, &inside}) {
        for (const QString& name : *names) {
            const auto rank = ranks.constFind(name);
            if (rank == ranks.constEnd()) {
                unranked += name;
            } else {
                // A match inside the name costs one class: with 25 uses it ranks 0 + 1, level with
                // a match at the start with 15 uses. Equal ranks are sorted by name.
                ranked.emplace_back(*rank + (names == &inside), name);
            }
        }
    }
    std::sort(ranked.begin(), ranked.end());

    QStringList result;
    for (const auto& [rank, name] : ranked) {
        result += name;
    }
    return result + unranked + byKeyword;
}

QStringList ORVAModuleDatabase::recentModules() const
{
    return _p->recentModules;
}

void ORVAModuleDatabase::setRecentModules(const QStringList& modules)
{
    _p->recentModules = modules;
    emit recentModulesChanged();
}

QStringList ORVAModuleDatabase::recentModulesShort() const
{
    QStringList result;
    // The first 30, without their counts.
    for (const QString& entry : _p->recentModules.mid(0, 30)) {
        result += recentName(entry);
    }
    return result;
}

void ORVAModuleDatabase::addRecentModule(const QString& name)
{
    QStringList& recent = _p->recentModules;
    int count = 1;
    const auto known =
        std::find_if(recent.begin(), recent.end(), [&](const QString& entry) { return recentName(entry) == name; });
    if (known != recent.end()) {
        recentName(*known, count);
        // An entry without a count has -1 and is treated as 0, so "Load" becomes "Load#1" and
        // "Load#3" becomes "Load#4".
        count = std::max(count, 0) + 1;
        recent.erase(known);
    }
    // Cutting to 99 first leaves at most 100 with the new entry in front.
    recent = recent.mid(0, 99);
    recent.prepend(name + QLatin1Char('#') + QString::number(count));
    emit recentModulesChanged();
}

int ORVAModuleDatabase::getIdForModule(const QString& name)
{
    const auto known = _p->ids.constFind(name);
    if (known != _p->ids.constEnd()) {
        return *known;
    }
    _p->namesById += name;
    // Ids start at 0 and follow the order of asking. The name is not checked against the modules.
    return _p->ids[name] = _p->namesById.size() - 1;
}

QString ORVAModuleDatabase::getModuleForId(int id) const
{
    if (id < 0 || id >= _p->namesById.size()) {
        orvaError("ORVAModuleDatabase") << "unknown module id: " << id;
        return {};
    }
    return _p->namesById[id];
}

QDateTime ORVAModuleDatabase::getModuleCreationTime(const QString& name) const
{
    const ORVAModuleEntry* entry = _p->contents->modules.value(name);
    // Only present names are looked up, not former ones. An unknown module gets a fixed valid date
    // instead of a null one.
    return entry ? entry->lastCreation() : QDateTime(QDate(1973, 6, 2), QTime(0, 0));
}

void ORVAModuleDatabase::setModuleCreationTime(const QString& name, const QDateTime& time)
{
    // A time for an unknown name is dropped silently.
    if (ORVAModuleEntry* entry = _p->contents->modules.value(name)) {
        entry->setLastCreation(time);
    }
}

#include "moc_ORVAModuleDatabase.cpp"
