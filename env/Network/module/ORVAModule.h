#pragma once

#include "ORVAFieldList.h"
#include "ORVAFieldObserver.h"
#include "ORVAFieldOwner.h"
#include "ORVALostState.h"
#include "ORVANetworkExport.h"
#include "ORVATree.h"

#include <QHash>
#include <QMap>
#include <QPointer>
#include <QRect>
#include <QSet>
#include <QStringList>
#include <QVariant>

#include <memory>

class ORVAEnumField;
class ORVAFieldListener;
class ORVAFieldSynchronizer;
class ORVAFileWatch;
class ORVAMacroModule;
class ORVAModule;
class ORVAModuleDependency;
class ORVAModuleGroup;
class ORVAModuleVisual;
class ORVAModuleWindowController;
class ORVANetwork;
class ORVAScriptContext;
class ORVAScriptTimer;
class ORVAWidgetControl;
class ORVAWindowControl;
class QAction;
class QDropEvent;
class QMenu;
class QMimeData;

Q_DECLARE_METATYPE(ORVATree*)
Q_DECLARE_METATYPE(ORVATreePtr)

using ORVAModuleCreateVisualCB = ORVAModuleVisual* (*)(void* userData, ORVAModule* module);
using ORVAModuleCreateWindowControllerCB = ORVAModuleWindowController* (*)(void* userData, ORVAModule* module);

/// One box of a network: typed fields, the definition behind them, scripts and windows.
///
/// A module is a QObject child of its network and owns its fields. The kinds (ORVAKXModule, ORVAInventorModule,
/// ORVAMacroModule, ORVAInvalidModule) say how the fields come into being. Public slots and signals are the script
/// interface; their order is part of it.
class ORVANETWORK_EXPORT ORVAModule : public ORVAFieldOwner
{
    Q_OBJECT
    Q_PROPERTY(QString name READ name WRITE setName)

public:
    /// Flags that modules pass to their window controller.
    enum WindowFlags {
        WindowFollowsName = 0x1,
        WindowRestoresGeometry = 0x10,
        WindowIsModal = 0x20,
        /// Its labels show how fields are connected and let users drag them.
        WindowShowsConnections = 0x40,
        WindowIsRemembered = 0x80,
        WindowIsApplication = 0x100,
        WindowIsFrameless = 0x200,
        WindowIsPopup = 0x400,
        WindowIsApplicationWhileRunning = 0x800,
        WindowIsMainWindow = 0x2000,
        WindowHasParent = 0x4000,
        WindowIsPlainWidget = 0x8000,
        DefaultWindowFlags = 0x2800,
        ParameterWindowFlags = 0xD5,
        ModalDialogFlags = 0x2820
    };

    explicit ORVAModule(ORVANetwork* network);
    ~ORVAModule() override;

    static void setModuleCreateVisualCB(ORVAModuleCreateVisualCB callback, void* userData);
    static void setModuleCreateWindowControllerCB(ORVAModuleCreateWindowControllerCB callback, void* userData);

    virtual void setOwner(ORVANetwork* network);

    // --- definition and life -------------------------------------------------------------------------------------

    /// Builds the module. `stored` is its "module" entry of a network file, or null.
    virtual bool setup(const QString& type, ORVATree* stored);
    /// Wakes the module up once everything it was created with is in place.
    virtual void setupFinished();
    virtual void emitParentWakeup();
    /// Reloads when the definition's files changed and automatic reloading is on; true when it did.
    virtual bool reloadIfNeeded();
    virtual void willBeRemoved();
    /// Whether only an undo step keeps it, or a macro around it.
    bool isRemoved() const;
    /// Those of this module and of the ones inside, which rest while it is removed.
    void resumeTimers();
    /// Finalizes the module and frees it once control is back in the event loop: the caller may be its own script. A
    /// network that closes takes it along at once.
    void deleteYourself();

    ORVATree* odlTree() const { return _tree; }
    void setTree(ORVATree* tree);
    bool isInSetup() const { return _inSetup; }
    /// Closes its windows whatever their scripts say: they would be dead without the module as it is now.
    void forceWindowsClosed();
    bool isForcingWindowsClosed() const { return _isForcingWindowsClosed; }
    /// Removed modules wait for the event loop, which a batch job never reaches. This frees those that the running
    /// script has made itself; for calls that come straight from that script.
    static void freeRemovedModules();
    void setRunningApplication(bool flag) { _runningApplication = flag; }
    void setApplicationStyle(const QString& name) { _applicationStyle = name; }
    static bool loadLibrary(ORVATree* tree, bool force);
    /// Files whose change makes the module reloadable; created on first need.
    ORVAFileWatch* fileWatch();

    // --- names ---------------------------------------------------------------------------------------------------

    QString name() const { return objectName(); }
    virtual void setName(const QString& name);
    virtual void setUniqueName();
    bool isNameAlreadyUsed(const QString& name) const;
    /// The name when it is free in the network, else the stem with a number that makes it free.
    QString uniqueName(const QString& name, const QString& stem) const;
    /// What the network view writes on the box.
    QString getDrawText() const;
    virtual QString toolTipInfo();

    // --- fields --------------------------------------------------------------------------------------------------

    ORVAFieldList& inputFields() { return _inputs; }
    ORVAFieldList& outputFields() { return _outputs; }
    ORVAFieldList& parameterFields() { return _parameters; }
    ORVAField* instanceNameField() const { return _instanceNameField; }

    /// The field that the node's value names, with warnings at the node about wrong case and deprecated names.
    virtual ORVAField* lookupField(ORVATree* tree);
    virtual ORVAField* lookupField(const QString& name, ORVATree* tree);
    virtual ORVAField* lookupField(const QString& name);
    virtual ORVAField* lookupField(const QString& name, bool& caseWarning, bool& deprecated);

    /// A new field owned by the module; a string field when the type is unknown. `kind` is the factory's kind code.
    ORVAField* createField(const QString& typeName, int& kind);
    void addDeprecatedField(const QString& oldName, ORVAField* field);
    const QList<ORVAFieldListener*>& fieldListeners() const { return _fieldListeners; }

    bool connectUndoable(ORVAField* field, ORVAField* source) override;
    void disconnectUndoable(ORVAField* field, ORVAField* source) override;
    void fieldDisconnected(ORVAField* field) override;
    void fieldDisconnecting(ORVAField* field) override;
    void fieldConnected(ORVAField* field) override;
    void fieldSetStringValueUndoable(ORVAField* field, const QString& value) override;

    // --- network file --------------------------------------------------------------------------------------------

    virtual void storeToTree(ORVATree* root);
    virtual void storeConnectionsToTree(ORVATree* connections, bool onlySelected);
    void storeFieldsToTree(ORVATree* fields);
    virtual void storeInternalsToTreeDelegate(ORVATree* internal);
    virtual void storeMacroModulePersistentFields(ORVATree* tree);
    virtual void restoreMacroModulePersistentFields(ORVATree* tree);
    virtual void restoreFieldsFromTree(ORVATree* stored);
    virtual void restoreInternalsFromTree(ORVATree* stored);
    virtual void restoreInternalsFromTreeDelegate(ORVATree* internal);
    /// True when the connection from that field belongs into the record of this module's network.
    bool isSourceStored(ORVAField* source, bool onlySelected) const;
    /// Connects a field from the one that `source` names ("module.field" with the names of the file).
    virtual void restoreFieldConnection(
        const QString& fieldName, const QString& source, const ORVAModuleNameTable* nameTable, ORVATree* tree);

    // --- network view --------------------------------------------------------------------------------------------

    /// Null without a network view.
    ORVAModuleVisual* visual();
    bool hasVisual() const { return _visual != nullptr; }
    virtual void createVisual();
    ORVAModuleGroup* group() const { return _group; }
    /// The wrapped kernel module, scene node or engine; null for other kinds.
    virtual void* internalModule();

    // --- windows and controls ------------------------------------------------------------------------------------

    /// Null without a control framework.
    ORVAModuleWindowController* windowController();
    int newWindowID();
    void deleteWindowID(int windowId);
    void registerControl(const QString& name, ORVAWidgetControl* control, int windowId);
    void deregisterControl(const QString& name, ORVAWidgetControl* control, int windowId);
    ORVAWidgetControl* controlForWindowID(const QString& name, int windowId);

    /// The definition of a window; "_default", "_automatic" and "_scriptconsole" always exist. Null when there is none.
    virtual ORVATreePtr findWindowTreeWithName(const QString& name);
    ORVATreePtr createAutomaticTree();
    ORVATreePtr parseWindowFromString(const QString& text);
    ORVATreePtr parseWindowFromFile(const QString& file);
    ORVAWindowControl* showWindow(const QString& name, int windowFlags, ORVAWindowControl* parent = nullptr);
    ORVAWindowControl*
    showWindowForTree(const QString& name, ORVATree* tree, int windowFlags, ORVAWindowControl* parent);
    ORVAWindowControl* showWindowFromString(const QString& text, int windowFlags);
    ORVAWindowControl* showWindowFromFile(const QString& file, int windowFlags);
    ORVAWindowControl* createWindow(const QString& name, int windowFlags, QWidget* parent = nullptr);
    ORVAWindowControl*
    createWindowForTree(const QString& name, ORVATree* tree, bool& newlyBuilt, int windowFlags, QWidget* parent);
    ORVAWindowControl*
    createWindowFromString(const QString& text, int windowFlags, ORVAWindowControl* parent = nullptr);
    ORVAWindowControl* createWindowFromFile(const QString& file, int windowFlags, ORVAWindowControl* parent = nullptr);

    // --- menus, drops, files -------------------------------------------------------------------------------------

    /// The caller deletes the menu.
    virtual QMenu* createContextMenu();
    /// These append entries to a menu and return their number.
    int fillWindowsMenu(QMenu* menu);
    int fillRelatedFilesMenu(QMenu* menu);
    int fillSVNMenu(QMenu* menu);
    bool acceptable(const QMimeData* data) const;
    void dropEvent(QDropEvent* event);
    QStringList relatedFiles();
    void openRelatedFile(const QString& file);
    QString getCppProjectFile();
    QString libraryName() const;

    void collectDependencies(ORVAModuleDependency& dependency);
    void collectInlineJavaScript(ORVATree* tree, ORVAModuleDependency& dependency);
    /// Adds "context:text" entries of one window or panel, or of all windows when the name is empty.
    void collectODLTranslationStrings(QStringList& list, const QString& windowName);
    void collectODLTranslationStrings(QStringList& list, ORVATree* tree);
    QString translate(ORVATree* tree);

    // --- scripts -------------------------------------------------------------------------------------------------

    ORVAScriptContext* scriptContext();
    /// Opens the bracket around a script command and makes its window current; returns the window id to restore.
    int enterScript(ORVATree* command, ORVATree* scope, int windowId);
    void leaveScript(ORVATree* command, ORVATree* scope, int windowId);
    QStringList scriptingSourceFiles() const;

signals:
    void moduleInit();
    void moduleWakeup();
    void moduleFinalize();
    void parentWakeup();
    void moduleReloaded();
    void moduleInstanceNameChanged();
    void moduleRemoving();
    void moduleDroppedFile(const QString& file);
    void batchCommand(const QStringList& args, const QString& currPath);
    void applicationCommand(const QStringList& args, const QString& currPath);

public slots:
    /// The macro module around the module's network; null at top level.
    ORVAMacroModule* parent() const;
    /// The outermost macro module around the module, or the module itself at top level.
    ORVAMacroModule* applicationMacro();
    ORVANetwork* owner() override;
    /// The inner network; only macro modules have one.
    virtual ORVANetwork* network();

    bool hasFunction(const QString& functionName);
    QVariant call(const QString& func, const QVariantList& args);
    QVariant call(const QString& func);
    QVariant call(const QString& func, QObject* obj);
    QObject* callWithObjectReturn(const QString& func, const QVariantList& args);
    QObject* callWithObjectReturn(const QString& func);
    QObject* callWithObjectReturn(const QString& func, QObject* obj);
    int callLater(double seconds, const QString& func);
    int callLater(double seconds, const QString& func, const QVariantList& args);
    int callWithInterval(double seconds, const QString& func);
    int callWithInterval(double seconds, const QString& func, const QVariantList& args);
    QStringList callableFunctions();

    QVariantList deprecatedFieldNames(const QString& fieldName);
    QVariantList deprecatedFieldNames(ORVAField* field);
    QVariantMap deprecatedFieldNames();

    void removeTimer(int id);
    void removeTimers();
    QObject* commandHandler(const QString& name);

    bool connectField(const QString& dst, const QString& src);
    bool disconnectField(const QString& input);
    virtual void clearCache();
    /// Script access to a field: reports missing, deprecated and wrongly spelled names.
    virtual ORVAField* field(const QString& name);
    bool hasField(const QString& name);
    virtual ORVAModule* module(const QString& name);
    bool hasModule(const QString& name);
    QStringList modules();
    virtual ORVAModule* addModule(const QString& name);
    virtual ORVAModule* addMacroModuleFromString(const QString& string);
    virtual ORVAModule* addMacroModuleFromFile(const QString& file);

    /// Script access to a panel control of the current window; reports missing ones.
    virtual ORVAWidgetControl* control(const QString& name);
    bool hasControl(const QString& name);
    ORVAWidgetControl* controlDebug(const QString& name);
    virtual void closeWindow();
    ORVAWindowControl* window();

    QString unexpandFilename(const QString& file);
    QString expandFilename(const QString& file);
    QString localPath() const;
    QString networkPath() const;
    void log(const QString& msg);
    void logHTML(const QString& msg);

    int currentWindowID();
    int setCurrentWindowID(int windowID);

    void remove();
    void removeUndoable();
    QMap<QString, QVariant> getDependency();
    bool checkForStdDistribution();
    bool isRunningApplication();
    QString applicationStyle() const;
    void runTester();
    QStringList inputs() const;
    QStringList outputs() const;
    QStringList parameters() const;
    bool isValid() const { return _valid; }
    bool isPersistent() override;
    QString type() const { return _type; }
    QString fullName() override;

    QRect frame() const { return _frame; }
    /// Whoever lays many modules out asks the network for the redraw; the other two do so themselves.
    void setFrame(const QRect& frame) { _frame = frame; }
    void setFrameTopLeft(int x, int y);
    void setFrameCenter(int x, int y);
    bool isSelected() const override;
    /// Sets the flag only; ORVANetwork::emitSelectionChanged tells the views.
    void setSelected(bool flag) { _selected = flag; }

    void showWindowFromMenu(int id);
    ORVAWindowControl* showWindow();
    ORVAWindowControl* showWindow(ORVAWindowControl* parent);
    ORVAWindowControl* showWindow(const QString& name);
    ORVAWindowControl* showWindow(const QString& name, ORVAWindowControl* parent);
    ORVAWindowControl* showWindowFromString(const QString& string);
    ORVAWindowControl* showWindowFromFile(const QString& file);
    ORVAWindowControl* showAutomaticWindow();
    int showModalDialog(const QString& name, const QString& title);
    int showModalDialog(const QString& name);
    int showModalDialog();
    int showModalDialog(const QString& name, ORVAWindowControl* parent);
    int showModalDialogFromString(const QString& odlString, const QString& title);
    int showModalDialogFromString(const QString& odlString);
    int showModalDialogFromString(const QString& odlString, ORVAWindowControl* parent);
    int showModalDialogFromFile(const QString& file, const QString& title);
    int showModalDialogFromFile(const QString& file);
    int showModalDialogFromFile(const QString& file, ORVAWindowControl* parent);
    ORVAWindowControl* createWindow();
    ORVAWindowControl* createWindow(ORVAWindowControl* parent);
    ORVAWindowControl* createWindow(const QString& name);
    ORVAWindowControl* createWindow(const QString& name, ORVAWindowControl* parent);
    ORVAWindowControl* createWindowFromFile(const QString& file);
    ORVAWindowControl* createWindowFromFile(const QString& file, ORVAWindowControl* parent);
    ORVAWindowControl* createWindowFromString(const QString& string);
    ORVAWindowControl* createWindowFromString(const QString& string, ORVAWindowControl* parent);
    ORVAWindowControl* createBorderlessWindow(const QString& name, ORVAWindowControl* parent);
    ORVAWindowControl* createPopupWindow(const QString& name, ORVAWindowControl* parent);
    ORVAWindowControl* createModalDialog(const QString& name, ORVAWindowControl* parent);
    void closeAllWindows();
    void reshowClosedWindows();
    virtual ORVAWindowControl* showParameterWindow();
    void updateLayout();

    ORVAFieldListener* addFieldListener(ORVAField* f, const QString& script, bool init);
    void removeFieldListener(ORVAFieldListener* listener);
    void setFieldValues(ORVATree* tree);
    /// The caller owns the new tree.
    ORVATree* getFieldValues();

    virtual void reload();
    virtual void forceReload();
    void showContextMenu();
    void showScriptConsole();
    void showModuleInNetwork();
    virtual void doubleClickAction();
    void instanceNameFieldChanged();
    void editInstanceNameWithRequester();
    void openModuleDefinition();
    void showHtmlHelp();
    void editHtmlHelp();
    QString getHtmlHelpFile();
    bool hasHtmlHelp();
    void showExampleNetwork();
    QString exampleNetworkFile();
    void openRelatedFileFromMenu(int i);
    void runBatchCommand(const QStringList& args, const QString& currPath);
    void runApplicationCommand(const QStringList& args, const QString& currPath);
    QStringList getScriptSourceFiles();
    void attachPythonDebugger();
    QString translate(const QString& text);
    void writeODLTranslationFile();
    void cvsCommandFromMenu(int index);

protected slots:
    void sendToModuleGroup(QAction* action);
    void removeFromModuleGroup();
    void windowClosing(ORVAWindowControl* w);

protected:
    friend class ORVALostState;
    friend class ORVAModuleGroup;
    friend class ORVANetwork;

    enum class FieldSection { Inputs, Outputs, Parameters };

    /// The steps that every kind's setup ends with; `stored` may be null.
    void commonSetup(ORVATree* stored);
    /// Takes the instance name from the stored entry, before the module has fields.
    void setupInternalName(ORVATree* stored);
    void setupInstanceNameValidatorAndUniqueName();
    virtual void setupTree();
    virtual void createOwnFields();
    virtual void setupInterfaceFields();
    /// That of the definition, if it has translations.
    void installTranslator();
    virtual void setupFieldSettings(ORVATree* stored);
    virtual void internalReload();
    virtual bool shouldReload();
    /// What a kind's destructor starts with: scripts, listeners, validators and connections go.
    void cleanupModule();

    /// A field of the module itself, without global and deprecated names.
    ORVAField* lookupOwnField(const QString& name, bool& caseWarning) const;
    void setupInterfaceFields(ORVAFieldList& target, ORVAFieldList& oldFields, FieldSection section, ORVATree* tree);
    void setupInterfaceField(ORVAFieldList& target, ORVAFieldList& oldFields, FieldSection section, ORVATree* entry);
    /// False after a report. Finds the inner field that the entry names, if it names one.
    bool checkInterfaceEntry(
        const ORVAFieldList& declared, FieldSection section, ORVATree* entry, ORVAField*& internalField);
    void refuseInterfaceEntry(ORVATree* entry, const QString& reason);
    /// The field that an entry declares: the old one of that name while its class stays, else a new one. Null after a
    /// report when such a field doesn't belong into the section.
    ORVAField* createInterfaceField(
        ORVAFieldList& oldFields, FieldSection section, ORVATree* entry, ORVAField* internalField, bool& isNew);
    /// Gives it its state and first value.
    void
    fillInterfaceField(ORVAField* field, FieldSection section, ORVATree* entry, ORVAField* internalField, bool isNew);
    void connectInterfaceField(ORVAField* field, FieldSection section, ORVAField* internalField, bool isNew);
    /// Early tags describe the fields, late ones limit their values.
    void setupFieldTags(bool early);
    void setupFieldTagsEarly(const ORVATreeVector& entries, bool description);
    void setupFieldTagsLate(const ORVATreeVector& entries);
    void cleanupFieldTags(const ORVAFieldList& fields);
    void setupEnumFieldFromTree(ORVAEnumField* field, ORVATree* tree, bool titlesOnly);
    void createFieldListeners();
    void removeFieldListeners();
    void removeFieldSynchronizers();

    /// Reads command handlers, import paths and script files of "Commands", then binds its command tags.
    void setupScripts(ORVATree* commands);
    void initModuleScriptHandlers(ORVATree* commands);
    void removeModuleScriptHandlers();

    QList<ORVAScriptTimer*> timers() const;
    int startScriptTimer(double seconds, bool repeat, const QString& func, const QVariantList& args);
    void traceScript(const char* step, const ORVATree* command, const ORVATree* scope);
    /// What "$(LOCAL)" and its like stand for in file names of this module.
    QMap<QString, QString> pathVariables() const;
    QWidget* widgetFor(ORVAWindowControl* window);
    ORVAWindowControl* createParsedWindow(const ORVATreePtr& tree, int windowFlags, ORVAWindowControl* parent);
    void addFieldsToAutomaticTree(ORVATree* tree, const ORVAFieldList& fields);
    int internalShowModalDialog(ORVAWindowControl* window, const QString& title);
    void setGroup(ORVAModuleGroup* group) { _group = group; }

    QString _type;
    QRect _frame;
    ORVANetwork* _owner;
    ORVATreePtr _tree;
    ORVAFieldList _inputs;
    ORVAFieldList _outputs;
    ORVAFieldList _parameters;
    QString _applicationStyle;
    ORVAField* _instanceNameField = nullptr;
    bool _selected = false;
    bool _updatingName = false;
    bool _valid = false;
    /// False before the network took the module and while an undo step keeps it.
    bool _inNetwork = false;
    /// The network is removing it; scripts that run meanwhile may ask for that again.
    bool _leavingNetwork = false;
    bool _persistent = true;
    bool _inSetup = true;
    bool _restoringFromTree = false;
    bool _runningApplication = false;
    bool _reloading = false;
    bool _isForcingWindowsClosed = false;
    /// The latest run of a script when the module was made.
    quint64 _birth = 0;
    std::unique_ptr<ORVAModuleVisual> _visual;
    std::unique_ptr<ORVAModuleWindowController> _windowController;
    std::unique_ptr<ORVAFileWatch> _fileWatch;
    ORVAScriptContext* _scriptContext = nullptr;
    /// Both tables are keyed by lower-case names.
    QHash<QString, ORVATreePtr> _removedFieldNames;
    QMultiHash<QString, QPair<QString, ORVAField*>> _deprecatedFieldNames;
    /// What the definition gave to the interface parameters at first.
    QHash<ORVAField*, QString> _firstValues;
    QList<ORVAFieldSynchronizer*> _fieldSynchronizers;
    QList<ORVAFieldListener*> _fieldListeners;
    ORVAModuleGroup* _group = nullptr;
    ORVALostState _lost{*this};
    /// The name under which a scene-graph group's children are stored, parted by blanks.
    static const QString childrenRecord;

    void storeConnection(ORVATree* connections, ORVAField* field) const;
    /// Where connections of that stored name go to; null when there is none. The children of a scene-graph group share
    /// one name, and the place is the number of those before it.
    virtual ORVAField* connectionTarget(const QString& name, int place);
    /// Of a scene-graph group.
    virtual int getNumChildren() const { return 0; }
    /// Keeps a connection that ends because a reload takes one of its fields away.
    void keepLostConnection(ORVAField* field, const QString& name, int place);
    /// Those that storeMacroModulePersistentFields writes.
    virtual QList<ORVAField*> storedInnerFields();

private:
    /// False for a field that the definition declares as removed.
    bool mayReturn(const QString& fieldName) const { return !_removedFieldNames.contains(fieldName.toLower()); }

    ORVAFieldObserver _instanceNameObserver;
    QSet<QString> _panelsInCollection;
};
