#pragma once

#include "ORVAModule.h"
#include "ORVANetworkExport.h"
#include "ORVATree.h"

#include <optional>
#include <QHash>
#include <QList>
#include <QObject>
#include <QPointer>
#include <QRect>

class ORVAField;
class ORVAMacroModule;
class ORVAModuleDependency;
class ORVAModuleGroup;
class ORVAUndoManager;

using ORVAModuleList = QList<ORVAModule*>;
using ORVAModuleGroupList = QList<ORVAModuleGroup*>;
using ORVAFieldWatchList = QList<QPointer<ORVAField>>;

/// The modules of one document with the connections between their fields.
///
/// Modules are the network's QObject children. Editing calls record their inverse with the undo manager while that is
/// enabled. Public slots and signals are the script interface; their order is part of it.
class ORVANETWORK_EXPORT ORVANetwork : public QObject
{
    Q_OBJECT

public:
    /// While one exists, modules are being created somewhere: their parentWakeup waits for the outermost to end.
    class ORVANETWORK_EXPORT CreationScope
    {
    public:
        CreationScope();
        ~CreationScope();
        CreationScope(const CreationScope&) = delete;
        CreationScope& operator=(const CreationScope&) = delete;
    };

    explicit ORVANetwork(QObject* parent = nullptr);
    ~ORVANetwork() override;

    static int creationStackDepth() { return _creationDepth; }

    bool redrawLocked() const { return _redrawLocked; }
    /// The network is being deleted.
    bool isClosing() const { return _closing; }
    /// Recording of undo steps is on.
    bool isRecording() const;

    // --- lookup --------------------------------------------------------------------------------------------------

    ORVAModule* lookupModule(const QString& name, bool onlySelected);
    /// "module.field"; the module part is looked up in the name table when there is one.
    ORVAField*
    internalLookupField(const QString& name, bool& caseWarning, bool& deprecated, const ORVAModuleNameTable* nameTable);
    /// The module part of such a name.
    ORVAModule* moduleOfField(const QString& name, const ORVAModuleNameTable* nameTable) const;
    bool hasSelection() const;
    bool hasInvalidModules() const;
    void getConnectedParameterFields(QList<ORVAField*>& list);

    // --- creation and removal ------------------------------------------------------------------------------------

    /// Makes a module of any kind and sets it up, but does not wake it. Null when the type cannot be resolved, unless
    /// `createInvalid` asks for a placeholder. With a name table, type and names come from a file: the type must be a
    /// plain name then.
    ORVAModule* internalAddModule(
        const QString& type, ORVATree* stored, ORVAModuleNameTable* nameTable, bool createInvalid, ORVATree* macroTree,
        bool append);
    void addModule(ORVAModule* module, bool append);
    void addModuleFromUndoManager(ORVAModule* module);
    void internalRemoveModule(ORVAModule* module, bool undoable);
    /// Without undo, and without the history of earlier removals.
    void removeAllModules();
    /// Called by a module that is deleted without being removed first.
    void forgetModule(ORVAModule* module);

    // --- groups --------------------------------------------------------------------------------------------------

    ORVAModuleGroup* appendModuleGroup(const QString& name);
    ORVAModuleGroup* moduleGroup(const QString& name);

    // --- views ---------------------------------------------------------------------------------------------------

    /// Gives every module its visual; from then on changes schedule a redraw.
    void createVisuals();
    void emitSelectionChanged();
    void emitFieldConnected(ORVAField* field);
    void emitFieldDisconnected(ORVAField* field);
    void emitModuleInstanceNameChanged(ORVAModule* module, const QString& oldName);

    /// Only a part of its file could be read, so it must not take that file's place.
    bool isFragment() const { return _isFragment; }
    /// For a network that needs the name of its damaged file all the same. Lasts until it is saved under that name.
    void markAsFragment() { _isFragment = true; }
    /// Why saveToFile() failed last, in the system's words.
    const QString& saveError() const { return _saveError; }
    /// Whether somebody else has written its file since the network got that name or was saved under it.
    bool hasFileChanged() const;
    std::optional<qint64> fileTime() const { return _fileTime; }
    /// Reads a copy of the file as if it were the file itself, written at that time.
    bool loadCopy(const QString& copy, const QString& filename, qint64 fileTime);

signals:
    void watchListChanged();
    void needsRedraw();
    void selectionChanged(ORVANetwork* network);
    void moduleAdded(ORVAModule* mod);
    void moduleRemoving(ORVAModule* mod);
    void moduleInstanceNameChanged(ORVAModule* mod);
    void fieldConnected(ORVAField*);
    void fieldDisconnected(ORVAField*);
    void filenameChanged();

public slots:
    void setOwner(ORVAMacroModule* mod) { _owner = mod; }
    /// The macro module whose inner network this is; null at top level.
    ORVAMacroModule* owner() const { return _owner; }
    void setVisibleToUserHint(bool flag) { _visibleToUserHint = flag; }
    bool isVisibleToUserHint() const { return _visibleToUserHint; }

    ORVATreePtr storeToTree(bool onlySelected = false);
    void loadFromTree(ORVATree* tree);
    /// Adds the modules and connections of a stored tree and selects exactly them.
    void addFromTree(ORVATree* tree, bool append = false);
    /// False, with a message, when the file cannot be read whole; the network then has no file name to save under.
    bool loadFromFile(const QString& filename, ORVATreePtr* metadata = nullptr);
    /// Replaces the file in one step: after a failure (false) it still holds what it held before. Without other
    /// metadata, those that were loaded are written back.
    bool saveToFile(const QString& filename, ORVATree* metadata = nullptr);
    QString filename() const { return _filename; }
    void setFilename(const QString& s);
    QString localPath() const;

    void clearCache();
    /// Asks for one needsRedraw() 200 ms later.
    void redraw();
    void updateLayout();
    void reshowClosedWindows();
    void closeAllWindowsRecursively();
    void undo();
    void redo();

    static ORVAField* lastClickedOutputField();
    static void setLastClickedOutputField(ORVAField* field);
    /// "module" or, for a module inside macro modules, "macro.module".
    ORVAModule* lookupModule(const QString& name);
    ORVAField* lookupField(const QString& name, bool& caseWarning, bool& deprecated);
    /// Null when neither the database nor a local script defines the type.
    ORVAModule* createModule(const QString& name);
    ORVAModule* createModule(const QString& name, ORVATree* stored);
    ORVAModule* createMacroModuleFromFile(const QString& file);
    ORVAModule* createMacroModuleFromString(const QString& string);

    void removeModule(ORVAModule* module);
    void removeModuleUndoable(ORVAModule* module);
    void removeNonPersistent();
    void removeSelection(bool undoable = true);
    void copySelection();
    void pasteSelection();
    void cutSelection();
    void cloneSelection();
    void clearUndoHistory();
    void clear();

    const ORVAModuleList& modules() const { return _modules; }
    ORVAModuleList selectedModules() const;
    const ORVAModuleGroupList& moduleGroups() const { return _moduleGroups; }
    ORVAModule* getModuleAt(const QPoint& p) const;
    void translateSelection(const QPoint& delta);
    void deselectAll();
    void selectAll();
    void invertSelection();
    void snapSelectionToGrid();
    void reloadSelectedModules();
    void reloadAllModules();
    void selectSingleModule(ORVAModule* module);
    /// Null when none or several are selected.
    ORVAModule* getSingleSelectedModule() const;
    QRect getModulesUnionRect(bool useSelection) const;
    /// Null when the preferences switch undo off.
    ORVAUndoManager* undoManager() const { return _undoManager; }

    const ORVAFieldWatchList& fieldWatchList() const { return _watchList; }
    bool insertWatchField(ORVAField* field, ORVAField* before = nullptr);
    bool removeWatchField(ORVAField* field, bool signal = true);
    void clearWatchList();
    void cleanupWatchList();

    void emitNeedsRedraw();
    bool checkForStdDistribution();
    void collectDependencies(ORVAModuleDependency& dependency);

private:
    enum class RemovedModules { Selected, NonPersistent };
    void freeRemovedModules();

    /// The new module of the kind that the type asks for, not yet in the network. Corrects the type's spelling.
    ORVAModule* makeModule(QString& type, bool createInvalid, bool hasMacroTree);
    /// Reports and refuses a macro module that would contain itself.
    bool isMacroRefused(const QString& type, const QString& file);
    ORVAModule* finishCreation(ORVAModule* module);
    bool loadText(const QString& file, const QString& filename);
    ORVAModuleNameTable addStoredModules(ORVATree* tree, bool append);
    void removeGroup(RemovedModules kind, bool undoable);
    void followGlobalTree();
    /// False when the module is not there to be removed: a script may have been first.
    bool announceRemoval(ORVAModule* module);
    void takeModule(ORVAModule* module);
    void disposeModule(ORVAModule* module, bool recorded);
    void enterModuleName(ORVAModule* module);
    void leaveModuleName(ORVAModule* module, const QString& name);

    static int _creationDepth;
    static QPointer<ORVAField> _lastClickedOutputField;

    ORVAUndoManager* _undoManager = nullptr;
    QString _filename;
    std::optional<qint64> _fileTime;
    bool _isFragment = false;
    QString _saveError;
    /// What the file says beside the network.
    ORVATreePtr _metadata;
    ORVAModuleList _modules;
    ORVAModuleGroupList _moduleGroups;
    ORVAMacroModule* _owner = nullptr;
    QHash<QString, ORVAModule*> _modulesByName;
    bool _closing = false;
    bool _redrawLocked = false;
    bool _redrawPending = false;
    bool _visualsCreated = false;
    bool _visibleToUserHint = false;
    ORVAFieldWatchList _watchList;
    QList<ORVALostState::Field> _lostWatchFields;
};
