#include "ORVAKXBaseField.h"
#include "VTKPanels.h"

class TestVTKWidgets : public QObject
{
    Q_OBJECT

public:
    static void initMain() { VTKPanels::requestOpenGL(); }

private slots:
    void initTestCase();
    void init();
    void cleanup();

    void changesAreShownAndDrawnOnce_data() { windows(); }
    void changesAreShownAndDrawnOnce();
    void theMouseTurnsTheCamera_data() { windows(); }
    void theMouseTurnsTheCamera();
    void panelsComeAndGo_data() { windows(); }
    void panelsComeAndGo();
    void modulesMayGoFirst_data() { windows(); }
    void modulesMayGoFirst();
    void twoPanelsTakeTurns_data();
    void twoPanelsTakeTurns();
    void theFieldMayHoldAnything();
    void aMissingFieldIsReported();

private:
    static void windows();
    static QColor colourOf(QOpenGLWidget* view) { return view->grabFramebuffer().pixelColor(150, 150); }
    static void close(QWidget* view);
    QVariant call(const char* function, const QVariantList& arguments = {})
    {
        return _macro->call(function, arguments);
    }

    std::unique_ptr<VTKPanels> _panels;
    QPointer<ORVAModule> _macro;
};

void TestVTKWidgets::initTestCase()
{
    _panels = std::make_unique<VTKPanels>();
    orvaPrefs->loadLibrary("ORVAPython");
    QVERIFY(!NetworkEnvironment::read("/proc/self/maps").contains("libvtk"));

    _panels->write("Ball.orva", "module VTKRenderer { fields { instanceName = view } }");
    _panels->write("vtkmodules.py", "# another VTK\n");
    _panels->write("Ball.py", R"(
import sys
sys.path.insert(0, ctx.expandFilename('$(LOCAL)'))
from vtkmodules.vtkFiltersSources import vtkSphereSource
from vtkmodules.vtkRenderingCore import vtkActor, vtkPolyDataMapper, vtkRenderer
count = [0]
def build():
    global actor, renderer, ball
    ball, mapper, actor = vtkSphereSource(), vtkPolyDataMapper(), vtkActor()
    mapper.SetInputConnection(ball.GetOutputPort())
    actor.SetMapper(mapper)
    actor.GetProperty().LightingOff()
    actor.GetProperty().SetColor(1, 0, 0)
    renderer = vtkRenderer(ctx.field('view.address').value)
    covered = vtkActor()
    covered.SetMapper(mapper)
    renderer.AddActor(covered)
    renderer.AddActor(actor)
    renderer.AddObserver('StartEvent', lambda *event, count=count: count.append(0))
def paint(red, green, blue, touches=1):
    actor.GetProperty().SetColor(red, green, blue)
    for i in range(touches):
        ctx.field('outputRenderer').touch()
        ctx.field('outputvtkKXQtRenderWindow').touch()
def frames(): return len(count)
def cameraX(): return renderer.GetActiveCamera().GetPosition()[0]
)");
    QString script = "Commands { source = \"$(LOCAL)/Ball.py\" initCommand = build } Interface { Outputs {";
    for (const char* field : {"outputRenderer", "outputvtkKXQtRenderWindow", "outputvtkKXQtParent"}) {
        script += QString(" Field %1 { internalName = view.%1 }").arg(field);
    }
    _panels->write("Ball.script", script + R"( } }
        Window plain { vtkRenderWidget {} } Window plain2 { vtkRenderWidget {} }
        Window extended { vtkExtendedRenderWidget {} } Window extended2 { vtkExtendedRenderWidget {} })");
    _panels->define("Ball.def", "MacroModule Ball { externalDefinition = \"$(LOCAL)/Ball.script\" }");
    NetworkEnvironment::takeMessages();
}

void TestVTKWidgets::init()
{
    _macro = _panels->network().createModule("Ball");
    QVERIFY(_macro);
}

void TestVTKWidgets::cleanup()
{
    delete _macro;
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    QCOMPARE(NetworkEnvironment::takeMessages(), QString());
}

void TestVTKWidgets::windows()
{
    QTest::addColumn<QString>("window");
    QTest::newRow("plain") << "plain";
    QTest::newRow("extended") << "extended";
}

void TestVTKWidgets::close(QWidget* view)
{
    const QPointer<QWidget> closed = view;
    view->window()->close();
    QTRY_VERIFY(!closed);
}

void TestVTKWidgets::changesAreShownAndDrawnOnce()
{
    QOpenGLWidget* const view = VTKPanels::open(_macro, QTest::currentDataTag());
    QTRY_COMPARE(colourOf(view), QColor(Qt::red));
    QCOMPARE(view->size(), QSize(300, 300));
    QTest::qWait(50);
    const int before = call("frames").toInt();
    call("paint", {0, 1, 0, 1000});
    QTRY_COMPARE(colourOf(view), QColor(Qt::green));
    QTest::qWait(50);
    QVERIFY(call("frames").toInt() <= before + 2);

    view->hide();
    call("paint", {0, 0, 1});
    view->show();
    QTRY_COMPARE(colourOf(view), QColor(Qt::blue));
}

void TestVTKWidgets::theMouseTurnsTheCamera()
{
    QOpenGLWidget* const view = VTKPanels::open(_macro, QTest::currentDataTag());
    QTRY_COMPARE(colourOf(view), QColor(Qt::red));
    QTest::mousePress(view, Qt::LeftButton, {}, {150, 150});
    QMouseEvent move(QEvent::MouseMove, QPointF(210, 150), Qt::NoButton, Qt::LeftButton, {});
    QApplication::sendEvent(view, &move);
    QTest::mouseRelease(view, Qt::LeftButton, {}, {210, 150});
    QVERIFY(call("cameraX").toDouble() < -1);
}

void TestVTKWidgets::panelsComeAndGo()
{
    for (int round = 0; round < 4; ++round) {
        QOpenGLWidget* const view = VTKPanels::open(_macro, QTest::currentDataTag());
        QTRY_COMPARE(colourOf(view), QColor(Qt::red));
        close(view);
    }
}

void TestVTKWidgets::modulesMayGoFirst()
{
    QVERIFY(VTKPanels::open(_macro, QTest::currentDataTag()));
    _macro->reload();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    QOpenGLWidget* const view = VTKPanels::open(_macro, QTest::currentDataTag());
    QTRY_COMPARE(colourOf(view), QColor(Qt::red));

    delete _macro->module("view");
    call("paint", {0, 1, 0});
    QCOMPARE(qobject_cast<ORVAKXBaseField*>(_macro->field("outputRenderer"))->value(), nullptr);
    view->resize(310, 310);
    QVERIFY(colourOf(view).isValid());
}

void TestVTKWidgets::twoPanelsTakeTurns_data()
{
    QTest::addColumn<QString>("first");
    QTest::addColumn<QString>("second");
    for (const QString first : {"plain", "extended"}) {
        for (const QString second : {"plain2", "extended2"}) {
            QTest::newRow(qPrintable(first + ' ' + second)) << first << second;
        }
    }
}

void TestVTKWidgets::twoPanelsTakeTurns()
{
    QFETCH(QString, first);
    QFETCH(QString, second);
    QOpenGLWidget* const older = VTKPanels::open(_macro, first);
    QTRY_COMPARE(colourOf(older), QColor(Qt::red));
    QOpenGLWidget* const newer = VTKPanels::open(_macro, second);
    QTRY_COMPARE(colourOf(newer), QColor(Qt::red));
    QTRY_COMPARE(colourOf(older), QColor(Qt::black));
    close(newer);
    call("paint", {0, 1, 0});
    QTRY_COMPARE(colourOf(older), QColor(Qt::green));
}

void TestVTKWidgets::theFieldMayHoldAnything()
{
    const std::unique_ptr<ORVAModule> green(_panels->network().createModule("Ball"));
    green->call("paint", {0, 1, 0});
    const std::unique_ptr<ORVAModule> shower(_panels->createModule(
        "Interface { Inputs { Field outputRenderer { type = KXBase } } } Window w { vtkRenderWidget {} }"));
    QOpenGLWidget* const view = VTKPanels::open(shower.get(), "w");
    QCOMPARE(colourOf(view), QColor(Qt::black));

    ORVAField* const field = shower->field("outputRenderer");
    field->connectFrom(_macro->field("outputRenderer"));
    QTRY_COMPARE(colourOf(view), QColor(Qt::red));
    for (const char* wrong : {"outputvtkKXQtParent", "outputvtkKXQtRenderWindow"}) {
        field->connectFrom(green->field(wrong));
        QCoreApplication::processEvents();
        QCOMPARE(colourOf(view), QColor(Qt::red));
    }
    field->connectFrom(green->field("outputRenderer"));
    QTRY_COMPARE(colourOf(view), QColor(Qt::green));
}

void TestVTKWidgets::aMissingFieldIsReported()
{
    ORVAWindowControl* const window = _panels->show("Vertical {\nvtkRenderWidget {}\nvtkExtendedRenderWidget {} }");
    QVERIFY(window);
    const QString messages = NetworkEnvironment::takeMessages();
    QVERIFY2(
        messages.contains(QRegularExpression(R"(\.def\(5\).*unknown field outputRenderer)")), qPrintable(messages));
    QVERIFY(messages.contains("unknown field outputvtkKXQtParent"));
    delete window->module();
}

QTEST_MAIN(TestVTKWidgets)
#include "TestVTKWidgets.moc"
