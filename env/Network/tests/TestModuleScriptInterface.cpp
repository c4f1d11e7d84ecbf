#include "NetworkEnvironment.h"
#include "ORVAInventorModule.h"
#include "ORVAMacroModule.h"

#include <QMetaMethod>

Q_DECLARE_METATYPE(const QMetaObject*)

/// Scripts of three languages call these methods by name and number; taking one away breaks them.
class TestModuleScriptInterface : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase() { _environment = std::make_unique<NetworkEnvironment>(); }
    void methodsAndTheirOrder_data();
    void methodsAndTheirOrder();

private:
    std::unique_ptr<NetworkEnvironment> _environment;
};

namespace {

const char* const moduleMethods = R"(
moduleInit() moduleWakeup() moduleFinalize() parentWakeup() moduleReloaded() moduleInstanceNameChanged()
moduleRemoving() moduleDroppedFile(QString) batchCommand(QStringList,QString) applicationCommand(QStringList,QString)
ORVAMacroModule* parent() ORVAMacroModule* applicationMacro() ORVANetwork* owner() ORVANetwork* network()
bool hasFunction(QString) QVariant call(QString,QVariantList) QVariant call(QString) QVariant call(QString,QObject*)
QObject* callWithObjectReturn(QString,QVariantList) QObject* callWithObjectReturn(QString)
QObject* callWithObjectReturn(QString,QObject*) int callLater(double,QString) int callLater(double,QString,QVariantList)
int callWithInterval(double,QString) int callWithInterval(double,QString,QVariantList) QStringList callableFunctions()
QVariantList deprecatedFieldNames(QString) QVariantList deprecatedFieldNames(ORVAField*)
QVariantMap deprecatedFieldNames() removeTimer(int) removeTimers() QObject* commandHandler(QString)
bool connectField(QString,QString) bool disconnectField(QString) clearCache() ORVAField* field(QString)
bool hasField(QString) ORVAModule* module(QString) bool hasModule(QString) QStringList modules()
ORVAModule* addModule(QString) ORVAModule* addMacroModuleFromString(QString) ORVAModule* addMacroModuleFromFile(QString)
ORVAWidgetControl* control(QString) bool hasControl(QString) ORVAWidgetControl* controlDebug(QString) closeWindow()
ORVAWindowControl* window() QString unexpandFilename(QString) QString expandFilename(QString) QString localPath()
QString networkPath() log(QString) logHTML(QString) int currentWindowID() int setCurrentWindowID(int) remove()
removeUndoable() QVariantMap getDependency() bool checkForStdDistribution() bool isRunningApplication()
QString applicationStyle() runTester() QStringList inputs() QStringList outputs() QStringList parameters() bool isValid()
bool isPersistent() QString type() QString fullName() QRect frame() setFrame(QRect) setFrameTopLeft(int,int)
setFrameCenter(int,int) bool isSelected() setSelected(bool) showWindowFromMenu(int) ORVAWindowControl* showWindow()
ORVAWindowControl* showWindow(ORVAWindowControl*) ORVAWindowControl* showWindow(QString)
ORVAWindowControl* showWindow(QString,ORVAWindowControl*) ORVAWindowControl* showWindowFromString(QString)
ORVAWindowControl* showWindowFromFile(QString) ORVAWindowControl* showAutomaticWindow()
int showModalDialog(QString,QString) int showModalDialog(QString) int showModalDialog()
int showModalDialog(QString,ORVAWindowControl*) int showModalDialogFromString(QString,QString)
int showModalDialogFromString(QString) int showModalDialogFromString(QString,ORVAWindowControl*)
int showModalDialogFromFile(QString,QString) int showModalDialogFromFile(QString)
int showModalDialogFromFile(QString,ORVAWindowControl*) ORVAWindowControl* createWindow()
ORVAWindowControl* createWindow(ORVAWindowControl*) ORVAWindowControl* createWindow(QString)
ORVAWindowControl* createWindow(QString,ORVAWindowControl*) ORVAWindowControl* createWindowFromFile(QString)
ORVAWindowControl* createWindowFromFile(QString,ORVAWindowControl*) ORVAWindowControl* createWindowFromString(QString)
ORVAWindowControl* createWindowFromString(QString,ORVAWindowControl*)
ORVAWindowControl* createBorderlessWindow(QString,ORVAWindowControl*)
ORVAWindowControl* createPopupWindow(QString,ORVAWindowControl*)
ORVAWindowControl* createModalDialog(QString,ORVAWindowControl*) closeAllWindows() reshowClosedWindows()
ORVAWindowControl* showParameterWindow() updateLayout() ORVAFieldListener* addFieldListener(ORVAField*,QString,bool)
removeFieldListener(ORVAFieldListener*) setFieldValues(ORVATree*) ORVATree* getFieldValues() reload() forceReload()
showContextMenu() showScriptConsole() showModuleInNetwork() doubleClickAction() instanceNameFieldChanged()
editInstanceNameWithRequester() openModuleDefinition() showHtmlHelp() editHtmlHelp() QString getHtmlHelpFile()
bool hasHtmlHelp() showExampleNetwork() QString exampleNetworkFile() openRelatedFileFromMenu(int)
runBatchCommand(QStringList,QString) runApplicationCommand(QStringList,QString) QStringList getScriptSourceFiles()
attachPythonDebugger() QString translate(QString) writeODLTranslationFile() cvsCommandFromMenu(int)
sendToModuleGroup(QAction*) removeFromModuleGroup() windowClosing(ORVAWindowControl*))";

const char* const macroMethods = R"(
reloadRequestForActiveX() bool setup(QString,ORVATree*) bool setup(QString) setInnerNetwork(ORVANetwork*)
setExternalTree(ORVATree*) ORVAMacroModule::ORVAMacroRole role() ORVANetwork* network() reload() forceReload()
showInternalNetwork() closeInternalNetwork() setupTree() setupInnerNetwork() ORVAField* lookupField(QString,bool&,bool&)
openModuleScriptFile() loadMacroModuleAsDocument() ORVAModule* module(QString) globalTreeUpdate()
removeInterfaceFields() setNonPersistent() setIsActiveXControl(bool) bool isActiveXControl()
emitReloadRequestForActiveX() willBeRemoved() updateMacroType() setDontReloadNetwork(bool) emitParentWakeup()
storeMacroModulePersistentFields(ORVATree*) restoreMacroModulePersistentFields(ORVATree*))";

const char* const sceneMethods = R"(
bool isGroup() sonodeChanged(ORVAField*) showViewerWindow() showMaterialEditorWindow() bool isOverride()
setOverride(bool) toggleOverride() int getNumChildren() ORVASoNodeField* childAtIndex(int) addChild(ORVAField*)
addChildAtIndex(ORVAField*,int) removeChild(ORVAField*) removeChildAtIndex(int) removeChildren() deleteChild(ORVAField*)
deleteChildAtIndex(int) deleteChildren())";

const char* const networkMethods = R"(
watchListChanged() needsRedraw() selectionChanged(ORVANetwork*) moduleAdded(ORVAModule*) moduleRemoving(ORVAModule*)
moduleInstanceNameChanged(ORVAModule*) fieldConnected(ORVAField*) fieldDisconnected(ORVAField*) filenameChanged()
setOwner(ORVAMacroModule*) ORVAMacroModule* owner() setVisibleToUserHint(bool) bool isVisibleToUserHint()
ORVATreePtr storeToTree(bool) ORVATreePtr storeToTree() loadFromTree(ORVATree*) addFromTree(ORVATree*,bool)
addFromTree(ORVATree*) bool loadFromFile(QString,ORVATreePtr*) bool loadFromFile(QString)
bool saveToFile(QString,ORVATree*) bool saveToFile(QString) QString filename() setFilename(QString) QString localPath()
clearCache() redraw() updateLayout() reshowClosedWindows() closeAllWindowsRecursively() undo() redo()
ORVAField* lastClickedOutputField() setLastClickedOutputField(ORVAField*) ORVAModule* lookupModule(QString)
ORVAField* lookupField(QString,bool&,bool&) ORVAModule* createModule(QString) ORVAModule* createModule(QString,ORVATree*)
ORVAModule* createMacroModuleFromFile(QString) ORVAModule* createMacroModuleFromString(QString) removeModule(ORVAModule*)
removeModuleUndoable(ORVAModule*) removeNonPersistent() removeSelection(bool) removeSelection() copySelection()
pasteSelection() cutSelection() cloneSelection() clearUndoHistory() clear() modules() ORVAModuleList selectedModules()
moduleGroups() ORVAModule* getModuleAt(QPoint) translateSelection(QPoint) deselectAll() selectAll() invertSelection()
snapSelectionToGrid() reloadSelectedModules() reloadAllModules() selectSingleModule(ORVAModule*)
ORVAModule* getSingleSelectedModule() QRect getModulesUnionRect(bool) ORVAUndoManager* undoManager() fieldWatchList()
bool insertWatchField(ORVAField*,ORVAField*) bool insertWatchField(ORVAField*) bool removeWatchField(ORVAField*,bool)
bool removeWatchField(ORVAField*) clearWatchList() cleanupWatchList() emitNeedsRedraw() bool checkForStdDistribution()
collectDependencies(ORVAModuleDependency&))";

} // namespace

void TestModuleScriptInterface::methodsAndTheirOrder_data()
{
    QTest::addColumn<const QMetaObject*>("type");
    QTest::addColumn<QString>("methods");
    QTest::newRow("ORVAModule") << &ORVAModule::staticMetaObject << moduleMethods;
    QTest::newRow("ORVAMacroModule") << &ORVAMacroModule::staticMetaObject << macroMethods;
    QTest::newRow("ORVAInventorModule") << &ORVAInventorModule::staticMetaObject << sceneMethods;
    QTest::newRow("ORVANetwork") << &ORVANetwork::staticMetaObject << networkMethods;
}

void TestModuleScriptInterface::methodsAndTheirOrder()
{
    const ORVANetwork network; // makes the types known
    QFETCH(const QMetaObject*, type);
    QFETCH(QString, methods);
    QStringList found;
    for (int i = type->methodOffset(); i < type->methodCount(); ++i) {
        const QMetaMethod method = type->method(i);
        QString text = QString::fromLatin1(method.methodSignature());
        if (qstrcmp(method.typeName(), "void") != 0) {
            text.prepend(QLatin1String(method.typeName()) + QLatin1Char(' '));
        }
        found.append(text);
        // Panels belong to libraries above.
        if (method.returnType() == QMetaType::UnknownType) {
            QVERIFY2(text.startsWith(QLatin1String("ORVAW")), qPrintable(text));
        }
    }
    // One entry ends with the bracket that no "," or name follows.
    const QStringList expected = methods.simplified().replace(QLatin1String(") "), QLatin1String(")\n")).split('\n');
    for (int i = 0; i < qMin(found.size(), expected.size()); ++i) {
        QCOMPARE(found.at(i), expected.at(i));
    }
    QCOMPARE(found.size(), expected.size());
}

QTEST_MAIN(TestModuleScriptInterface)
#include "TestModuleScriptInterface.moc"
