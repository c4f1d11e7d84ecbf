#include "FieldPanel.h"
#include "ORVAColorWidget.h"
#include "ORVADiagnosisConsole.h"
#include "ORVAFloatFieldSlider.h"
#include "ORVAGLNetworkView.h"
#include "ORVAMessage.h"
#include "ORVAModuleVisualImpl.h"
#include "ORVANetworkPrefs.h"
#include "ORVANetworkViewControl.h"
#include "ORVASharedGLWidget.h"
#include "ORVASharedTextures.h"
#include "sceneBridgeGUI.h"

/// The tags MaterialEditor, NetworkView, Log, MoviePlayer and ActiveXControl.
class TestEmbeddedControls : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void cleanupTestCase();
    void cleanup() { QCOMPARE(NetworkEnvironment::takeMessages(), QString()); }

    void materialsAreEdited();
    void networkViewFollowsAReload();
    void logShowsNewMessages();
    void mistakesAreReported_data();
    void mistakesAreReported();

private:
    std::unique_ptr<PanelEnvironment> _environment;
};

void TestEmbeddedControls::initTestCase()
{
    InvInitToolkit();
    _environment = std::make_unique<PanelEnvironment>();
    ORVAModuleVisualImpl::init();
    ORVASharedGLWidget::init();
    ORVANetworkPrefs::init();
    orvaPrefs->loadLibrary("ORVAQSA");
    ORVAModuleDatabase::self()->parseFileAndUpdateModules(
        QString::fromLocal8Bit(buildFolder()) + "/OrvaModules/std/scene/nodes.def", true, false);
    _environment->write(
        "Inner.orva", "module SoCone { internal { frame = \"2000 900 80 50\" } fields { instanceName = cone } }");
    _environment->write("Inner.script", "Interface {}");
    _environment->define("Inner.def", "MacroModule Inner { externalDefinition = \"$(LOCAL)/Inner.script\" }");
    NetworkEnvironment::takeMessages();
}

void TestEmbeddedControls::cleanupTestCase()
{
    ORVASharedGLWidget::cleanup();
    ORVASharedTextures::cleanup();
}

void TestEmbeddedControls::materialsAreEdited()
{
    ORVAModule* const material = _environment->network().createModule("SoMaterial");
    material->field("diffuseColor")->setStringValue("[1 0 0, 0 1 0]");
    material->field("transparency")->setStringValue("[0.29, 1]");
    const auto state = [material] { return ORVATreePtr(material->getFieldValues())->writeToString(); };
    const QString before = state();

    material->doubleClickAction();
    QWidget* window = nullptr;
    for (QWidget* widget : QApplication::topLevelWidgets()) {
        window = widget->findChild<ORVAFloatFieldSlider*>() ? widget : window;
    }
    QVERIFY(window && QTest::qWaitForWindowExposed(window));
    const auto sliders = window->findChildren<ORVAFloatFieldSlider*>();
    QCOMPARE(sliders.last()->value(), 289);
    QCOMPARE(state(), before);

    material->field("shininess")->setStringValue("7");
    QTRY_COMPARE(sliders.first()->value(), 1000);
    QCOMPARE(material->field("shininess")->stringValue(), "7");
    sliders.last()->setValue(333);
    QCOMPARE(material->field("transparency")->stringValue().toFloat(), 0.333f);
    window->findChildren<ORVAColorWidget*>().at(1)->setColor(Qt::blue, true);
    QCOMPARE(material->field("diffuseColor")->stringValue(), "0 0 1");
    material->remove();
}

void TestEmbeddedControls::networkViewFollowsAReload()
{
    ORVAModule* const macro = _environment->network().createModule("Inner");
    ORVAWindowControl* const window = _environment->show(
        "NetworkView { name = x module = \"parent:" + macro->name() +
        "\" initCommand = \"js:arguments[0].widget().glView().addModuleAtCenter('SoCube')\" }");
    QVERIFY(window && macro->hasModule("SoCube"));
    auto* const control = qobject_cast<ORVANetworkViewControl*>(window->control("x"));
    auto* const view = FieldPanel::part<ORVAGLNetworkView>(control);
    for (int round = 0; round < 2; ++round) {
        QCOMPARE(view->network(), macro->network());
        ORVAModule* const cone = macro->module("cone");
        QCOMPARE(view->zoomFactor(), 1.0f);
        QVERIFY(QRect(QPoint(int(view->originX()), int(view->originY())), view->size()).contains(view->modulesRect()));
        control->selectModule(cone);
        QVERIFY(cone->isSelected());
        control->selectModule(nullptr);
        QVERIFY(!cone->isSelected());
        macro->reload();
    }
    macro->remove();
    QTest::qWait(10);
    control->selectAll();
    view->repaint();
    window->module()->remove();
}

void TestEmbeddedControls::logShowsNewMessages()
{
    orvaInfo() << "too early";
    ORVAWindowControl* const window = _environment->show("Log { name = x }");
    orvaInfo() << "in time";
    auto* const console = FieldPanel::part<ORVADiagnosisConsole>(window->control("x"));
    QTRY_VERIFY(console->toPlainText().contains("in time"));
    QVERIFY(!console->toPlainText().contains("too early"));
    NetworkEnvironment::takeMessages();
    window->module()->remove();
}

void TestEmbeddedControls::mistakesAreReported_data()
{
    QTest::addColumn<QString>("control");
    QTest::addColumn<QString>("message");
    const auto row = [](const char* control, const char* message) { QTest::newRow(message) << control << message; };
    row("MaterialEditor {", "attached module is not a material");
    row("NetworkView { module = nobody", "Module not found");
    row("NetworkView { module = \"parent:plain\" initCommand = \"js:arguments[0].selectAll()\"",
        "Module has no sub network");
    row("MoviePlayer { autoStart = 1 filename = /nowhere/film.avi", "film.avi");
    row("ActiveXControl { classId = Some.Control", "ActiveX control could not be created");
    row("IconView { initCommand = \"js:arguments[0].insertItem('/nowhere/icon.png', 'a')\"", "icon.png");
    row("ListView { initCommand = \"js:arguments[0].insertItem().setPixmapFile(0, 'no.png')\"",
        "could not load pixmap file no.png");
}

void TestEmbeddedControls::mistakesAreReported()
{
    QFETCH(QString, control);
    QFETCH(QString, message);
    ORVAModule* const plain = _environment->network().createModule("SoCube");
    plain->setName("plain");
    ORVAWindowControl* const window =
        _environment->show("Vertical { " + control + " name = x } Label after { name = y } }");
    const QString messages = NetworkEnvironment::takeMessages();
    QVERIFY2(messages.contains(message), qPrintable(messages));
    QVERIFY(window && window->control("x") && window->control("y"));
    window->module()->remove();
    plain->remove();
}

QTEST_MAIN(TestEmbeddedControls)
#include "TestEmbeddedControls.moc"
