#pragma once

#include "ORVABaseExport.h"
#include "ORVAModuleEntry.h"

#include <memory>
#include <QDateTime>
#include <QMap>
#include <QObject>
#include <QString>
#include <QStringList>

class ORVATree;

/// Index of all module definitions below the module paths.
///
/// The reload of the global tree fills it; a definition is read again when its file changed. With a valid cache a
/// start parses only the files that changed, and a module's full definition on first use. GUI thread only.
class ORVABASE_EXPORT ORVAModuleDatabase : public QObject
{
    Q_OBJECT

public:
    static const QString DATE_TIME_FORMAT;

    static void init();
    static void cleanup();
    /// Null before init() and after cleanup().
    static ORVAModuleDatabase* self();

    ~ORVAModuleDatabase() override;

    /// Deletes all entries. Recent modules and module ids stay.
    void clearModules();
    /// From here to endReload() the contents before are kept aside, to come back when the new ones are of no use.
    /// The libraries beside the modules are updated at the end.
    void beginReload();
    void endReload(bool keepNew);
    /// Whether the last parse of a definition file, also an external one, since the last reload ended with errors.
    bool hadErrors(const QString& file) const;
    void loadModulesAtPath(const QString& path, const QString& libraryDirectory, bool forceScan);
    void parseFileAndUpdateModules(const QString& file, bool addToGlobalTree, bool validate);
    void markModulesUnknownForFile(const QString& file);

    /// Finds by name or deprecated name. Null when unknown; an entry found by its deprecated name may be invalid.
    ORVAModuleEntry* findModuleEntry(const QString& name) const;
    /// The definition as last read, perhaps its attributes only; null when unknown.
    ORVATree* findModule(const QString& name) const;
    /// The current and complete definition, read again when its file changed; null when unknown.
    /// readAgain tells whether the file was read again.
    ORVATree* findUpdatedModule(const QString& name, bool* readAgain = nullptr);
    /// Merges the external definition file into a module definition, once. False when there is none.
    bool expandTree(ORVATree* tree);
    bool isDeprecatedModule(const QString& name) const;
    void forceModuleUpdate(const QString& name);
    bool isModuleTreeUpToDate(ORVATree* tree) const;

    /// The definitions of all valid modules by name; the map changes with the next call.
    const QMap<QString, ORVATree*>& getAllModules(bool visibleOnly);
    /// All entries by name, invalid ones too.
    const QMap<QString, ORVAModuleEntry*>& modules() const;
    /// Flags as in ORVAPrefs::quickSearchMode(). Recently used modules come first.
    QStringList searchModules(const QString& query, int flags) const;
    void updateVisibility();

    /// Entries NAME#COUNT, newest first.
    QStringList recentModules() const;
    void setRecentModules(const QStringList& modules);
    QStringList recentModulesShort() const;
    void addRecentModule(const QString& name);

    /// Ids hold for the running process only.
    int getIdForModule(const QString& name);
    QString getModuleForId(int id) const;

    QDateTime getModuleCreationTime(const QString& name) const;
    void setModuleCreationTime(const QString& name, const QDateTime& time);

Q_SIGNALS:
    void recentModulesChanged();

private:
    struct Private;

    ORVAModuleDatabase();

    void parseFiles(const QStringList& files);

    std::unique_ptr<Private> _p;
};
