#include "NetworkEnvironment.h"
#include "ORVAModuleWindowController.h"

#include <QWidget>

/// Notes what windows are asked for, and keeps one control in window 3.
class NotingController : public ORVAModuleWindowController
{
public:
    static ORVAWindowControl* someWindow() { return reinterpret_cast<ORVAWindowControl*>(0x10); }
    static ORVAWidgetControl* someControl() { return reinterpret_cast<ORVAWidgetControl*>(0x20); }

    int windowIdForWidgetControl(ORVAWidgetControl*) override { return 3; }
    ORVAWidgetControl* controlDebug(const QString& name) override
    {
        return name == QLatin1String("slider") ? someControl() : nullptr;
    }
    ORVAWidgetControl* controlForWindowID(const QString& name, int windowId) override
    {
        return windowId == 3 ? controlDebug(name) : nullptr;
    }
    void registerControl(const QString&, ORVAWidgetControl*, int) override {}
    void deregisterControl(const QString&, ORVAWidgetControl*, int) override {}
    int currentWindowID() override { return _current; }
    int setCurrentWindowID(int windowId) override { return std::exchange(_current, windowId); }
    int newWindowID() override { return 1; }
    bool isOpen(int) override { return true; }
    void deleteWindowID(int) override {}
    void closeAllWindows() override {}
    void reshowClosedWindows() override {}
    ORVAWindowControl* showWindowForTree(const QString& name, ORVATree* tree, int flags, QWidget* parent) override
    {
        return note("show", name, tree, flags, parent);
    }
    ORVAWindowControl*
    createWindowForTree(const QString& name, ORVATree* tree, bool&, int flags, QWidget* parent) override
    {
        return note("create", name, tree, flags, parent);
    }
    QWidget* widgetForWidgetControl(ORVAWidgetControl*) override { return nullptr; }
    QWidget* widgetForWindowControl(ORVAWindowControl* window) override { return window ? &_widget : nullptr; }
    void restoreWindowInfos(ORVATree* tree) override { notes.append(QStringLiteral("restore ") + tree->getValue()); }
    void storeWindowInfos(ORVATree* tree) override { tree->addTree(QStringLiteral("windows"), QStringLiteral("open")); }
    void clearWindowInfos() override {}
    void windowClosing(ORVAWindowControl*) override {}
    int execModalDialog(ORVAWindowControl*, const QString& title) override
    {
        notes.append(QStringLiteral("exec ") + title);
        return 7;
    }
    void closeWindow(ORVAWindowControl*) override {}
    ORVAWindowControl* currentWindow() override { return nullptr; }
    bool knowsControl(const QString& tag) override { return controls.contains(tag); }

    static QStringList notes;
    static inline QStringList controls;

private:
    ORVAWindowControl* note(const char* verb, const QString& name, ORVATree* tree, int flags, QWidget* parent)
    {
        notes.append(QStringLiteral("%1 %2 %3 %4%5")
                         .arg(QLatin1String(verb), name, tree->getValue(), QString::number(flags, 16))
                         .arg(parent ? QStringLiteral(" in parent") : QString()));
        return someWindow();
    }

    QWidget _widget;
    int _current = 0;
};

QStringList NotingController::notes;

/// How modules ask for their windows and find their controls.
class TestModuleWindows : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void cleanupTestCase() { _network.reset(); }
    void opensWindowsWithTheirFlags();
    void findsControlsOfTheCurrentWindow();
    void keepsWindowsInTheFile();
    void materialsOpenTheirEditorWhereThereIsOne();

private:
    std::unique_ptr<NetworkEnvironment> _environment;
    std::unique_ptr<ORVANetwork> _network;
    ORVAModule* _module = nullptr;
};

void TestModuleWindows::initTestCase()
{
    _environment = std::make_unique<NetworkEnvironment>();
    ORVAModule::setModuleCreateWindowControllerCB(
        [](void*, ORVAModule*) -> ORVAModuleWindowController* { return new NotingController; }, nullptr);
    _network = std::make_unique<ORVANetwork>();
    _module =
        _network->createMacroModuleFromString(QStringLiteral("scriptOnly = yes Window Main { Label x } Window B {}"));
}

void TestModuleWindows::opensWindowsWithTheirFlags()
{
    ORVAWindowControl* parent = NotingController::someWindow();
    const QString text = QStringLiteral("Window Free { Label x }");
    NotingController::notes.clear();
    _module->showWindow();
    _module->showParameterWindow();
    _module->showWindow(QStringLiteral("B"), parent);
    _module->showWindowFromMenu(1);
    _module->showAutomaticWindow();
    _module->showWindowFromString(text);
    _module->createWindow(QStringLiteral("B"));
    _module->createWindow(QStringLiteral("B"), parent);
    _module->createBorderlessWindow(QStringLiteral("B"), nullptr);
    _module->createBorderlessWindow(QStringLiteral("B"), parent);
    _module->createPopupWindow(QStringLiteral("B"), nullptr);
    _module->createPopupWindow(QStringLiteral("B"), parent);
    QCOMPARE(_module->showModalDialogFromString(text, QStringLiteral("Title")), 7);
    const QStringList expected = {
        "show _default Main 2800",
        "show _default Main d5",
        "show B B 2800 in parent",
        "show B B d5",
        "show _automatic _automatic d5",
        "show Free Free 2800",
        "create B B 2800",
        "create B B 4800 in parent",
        "create B B 2b00",
        "create B B 4b00 in parent",
        "create B B 2500",
        "create B B 4500 in parent",
        "create Free Free 2820",
        "exec Title"};
    QCOMPARE(NotingController::notes, expected);

    NetworkEnvironment::takeMessages();
    QVERIFY(!_module->showWindow(QStringLiteral("C")));
    QVERIFY(!_module->createWindowFromString(QStringLiteral("Panel Free {}")));
    const QString messages = NetworkEnvironment::takeMessages();
    QVERIFY2(messages.contains(QStringLiteral("Window C not found")), qPrintable(messages));
    QVERIFY2(messages.contains(QStringLiteral("Could not find Window tag in string")), qPrintable(messages));
}

void TestModuleWindows::findsControlsOfTheCurrentWindow()
{
    const QString slider = QStringLiteral("slider");
    const ORVATreePtr command = new ORVATree(QStringLiteral("command"), QStringLiteral("run"));
    const int outer = _module->enterScript(command, nullptr, 3);
    QCOMPARE(_module->control(slider), NotingController::someControl());
    _module->leaveScript(command, nullptr, outer);
    QCOMPARE(_module->currentWindowID(), outer);
    NetworkEnvironment::takeMessages();
    QVERIFY(!_module->control(slider));
    QVERIFY(!_module->control(QStringLiteral("knob")));
    const QString messages = NetworkEnvironment::takeMessages();
    QVERIFY2(messages.contains(QStringLiteral("It is defined in window id 3 but")), qPrintable(messages));
    QVERIFY2(messages.contains(QStringLiteral("knob, it is not defined in any opened window")), qPrintable(messages));
    _module->setCurrentWindowID(-1);
    QCOMPARE(_module->control(slider), NotingController::someControl());
    _module->setCurrentWindowID(0);
}

void TestModuleWindows::keepsWindowsInTheFile()
{
    ORVANetwork network;
    network.createModule(QStringLiteral("TestScale"))->windowController();
    const ORVATreePtr stored = network.storeToTree();
    NotingController::notes.clear();
    ORVANetwork loaded;
    loaded.loadFromTree(stored);
    QCOMPARE(NotingController::notes, QStringList({"restore open"}));
}

void TestModuleWindows::materialsOpenTheirEditorWhereThereIsOne()
{
    _environment->define(QStringLiteral("scene.def"), QStringLiteral("InventorModule SoMaterial { genre = Other }"));
    ORVAModule* material = _network->createModule(QStringLiteral("SoMaterial"));
    NotingController::notes.clear();
    material->doubleClickAction();
    NotingController::controls.append(QStringLiteral("MaterialEditor"));
    material->doubleClickAction();
    QCOMPARE(
        NotingController::notes,
        QStringList({"show _default _automatic d5", "show _materialeditor _materialeditor d5"}));
}

QTEST_MAIN(TestModuleWindows)
#include "TestModuleWindows.moc"
