#include "ActiveWindow.h"
#include "PanelEnvironment.h"

#include "ORVAInventorModule.h"
#include "ORVAInventorViewer.h"
#include "ORVAInventorViewerControl.h"
#include "ORVAMovieCreationDialog.h"
#include "sceneBridgeGUI.h"
#include "SoViewerNode.h"

#include <QGLWidget>
#include <QMenu>
#include <QTimer>

#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/nodes/SoCallback.h>
#include <Inventor/nodes/SoCube.h>
#include <Inventor/nodes/SoGroup.h>
#include <Inventor/sensors/SoOneShotSensor.h>

/// Notes the events that a script's filter would get, and eats keys.
class Watcher : public QObject
{
public:
    bool eventFilter(QObject*, QEvent* event) override
    {
        types << event->type();
        return event->type() == QEvent::KeyPress;
    }
    QList<QEvent::Type> types;
};

class TestViewer : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void settingsReachTheViewer();
    void picturesNeedNoScreen();
    void picturesShowTheFirstShapeWhole();
    void viewerNodeIsShownTwice();
    void unknownTypesAreReported();
    void eventsComeToThePanelFirst();
    void otherWidgetsTakeTheFocus();
    void hiddenBeforeItAppears();
    void recordedFramesBecomeAMovie();
    void recordingsOutliveTheirViewer();

private:
    /// A window of a scene module with a green cube below it; the text is the window's content.
    ORVAWindowControl* show(const QString& content, const QString& type = QStringLiteral("SoSeparator"));
    static QGLWidget* glWidget(ORVAWindowControl* window, const char* control = "viewer");
    static QColor colorAt(QGLWidget* view, int x, int y);

    std::unique_ptr<PanelEnvironment> _environment;
    std::unique_ptr<ORVANetwork> _network;
    ORVAInventorModule* _module = nullptr;
};

void TestViewer::initTestCase()
{
    InvInitToolkit();
    _environment = std::make_unique<PanelEnvironment>();
    _environment->define(
        QStringLiteral("nodes.def"),
        PanelEnvironment::read(QString::fromLocal8Bit(buildFolder()) + "/OrvaModules/std/scene/nodes.def"));
    _network = std::make_unique<ORVANetwork>();
    PanelEnvironment::takeMessages();
}

ORVAWindowControl* TestViewer::show(const QString& content, const QString& nodeType)
{
    static int number = 0;
    const QString type = QStringLiteral("ViewerTest%1").arg(++number);
    _environment->define(
        type + QStringLiteral(".def"),
        QStringLiteral("InventorModule %1 {\n class = %2 hasGroupInputs = yes\n Window {\n%3\n}\n}\n")
            .arg(type, nodeType, content));
    _module = qobject_cast<ORVAInventorModule*>(_network->createModule(type));
    ORVAModule* const light = _network->createModule(QStringLiteral("SoMaterial"));
    light->field(QStringLiteral("emissiveColor"))->setStringValue(QStringLiteral("0 1 0"));
    _module->addChild(light->field(QStringLiteral("self")));
    _module->addChild(_network->createModule(QStringLiteral("SoCube"))->field(QStringLiteral("self")));
    ORVAWindowControl* const window = _module->showWindow();
    return window && QTest::qWaitForWindowExposed(window->widget()) ? window : nullptr;
}

QGLWidget* TestViewer::glWidget(ORVAWindowControl* window, const char* control)
{
    const QString name = QString::fromLatin1(control);
    QGLWidget* view = nullptr;
    const bool isVisible = QTest::qWaitFor([&] {
        view = window->control(name)->widget()->findChild<QGLWidget*>();
        return view && view->isVisible();
    });
    return isVisible ? view : nullptr;
}

QColor TestViewer::colorAt(QGLWidget* view, int x, int y)
{
    // On a busy machine the X server may learn the widget's size only after the viewer's last frame.
    view->update();
    return view->grabFrameBuffer().pixelColor(x, y);
}

void TestViewer::settingsReachTheViewer()
{
    ORVAWindowControl* const window = show(QStringLiteral(
        "Viewer self { name = viewer backgroundColor = #ff0080 viewing = no values = \"decoration FALSE\" }"));
    QVERIFY(window);
    QGLWidget* const view = glWidget(window);
    QVERIFY(view);
    QTRY_COMPARE(colorAt(view, 2, 2), QColor(255, 0, 128));
    QTRY_COMPARE(colorAt(view, view->width() / 2, view->height() / 2).green(), 255);
    QTRY_COMPARE(window->control(QStringLiteral("viewer"))->widget()->width() - 4, view->width());
    QCOMPARE(PanelEnvironment::takeMessages(), QString());

    const QString file = _environment->path(QStringLiteral("viewer.png"));
    QVERIFY(window->control(QStringLiteral("viewer"))->createScreenshot(file));
    const QImage shot(file);
    QCOMPARE(shot.size(), view->size());
    QCOMPARE(shot.pixelColor(0, 0), QColor(255, 0, 128));

    // The next picture shows what was set for it.
    _network->lookupModule(QStringLiteral("SoMaterial"))
        ->field(QStringLiteral("emissiveColor"))
        ->setStringValue(QStringLiteral("0 0 1"));
    QVERIFY(window->control(QStringLiteral("viewer"))->createScreenshot(file));
    QCOMPARE(QImage(file).pixelColor(shot.rect().center()).blue(), 255);
    window->control(QStringLiteral("viewer"))->widget()->setMinimumHeight(view->height() + 40);
    QVERIFY(window->control(QStringLiteral("viewer"))->createScreenshot(file));
    QVERIFY(view->height() > shot.height());
    QCOMPARE(QImage(file).size(), view->size());
}

void TestViewer::picturesNeedNoScreen()
{
    ORVAWindowControl* const window =
        show(QStringLiteral("Viewer self { name = viewer values = \"decoration FALSE\" }"));
    QVERIFY(window);
    QVERIFY(glWidget(window));
    const QString file = _environment->path(QStringLiteral("picture.png"));
    const auto middle = [&] {
        const bool isSaved = window->control(QStringLiteral("viewer"))->createScreenshot(file);
        const QImage picture(file);
        return isSaved ? picture.pixelColor(picture.rect().center()) : QColor();
    };
    QWidget cover;
    cover.setPalette(Qt::red);
    cover.setGeometry(window->widget()->frameGeometry());
    cover.show();
    QVERIFY(QTest::qWaitForWindowExposed(&cover));
    QCOMPARE(middle().green(), 255);

    window->widget()->hide();
    window->widget()->show();
    QCOMPARE(middle().green(), 255);

    // While a scene loads images, the window repaints itself.
    auto* const load = new SoCallback;
    load->setCallback(
        [](void* view, SoAction* action) {
            if (action->isOfType(SoGLRenderAction::getClassTypeId())) {
                static_cast<QWidget*>(view)->repaint();
            }
        },
        glWidget(window));
    auto* const scene = static_cast<SoGroup*>(_module->internalModule());
    scene->addChild(load);
    QCOMPARE(middle().green(), 255);
    QVERIFY(!NetworkEnvironment::takeMessages().contains("repaint"));
    scene->removeChild(load);
}

void TestViewer::picturesShowTheFirstShapeWhole()
{
    _environment->define(
        QStringLiteral("empty.def"),
        QStringLiteral("InventorModule EmptyScene { class = SoSeparator  hasGroupInputs = yes  Window {"
                       " Viewer self { name = viewer  values = \"decoration FALSE\" } } }"));
    auto* const module = qobject_cast<ORVAInventorModule*>(_network->createModule(QStringLiteral("EmptyScene")));
    ORVAWindowControl* const window = module->showWindow();
    // The X server may report an old size before it shows the view.
    QWidget* const viewer = window->control(QStringLiteral("viewer"))->widget();
    QVERIFY(QMetaObject::invokeMethod(viewer, "delayedShow"));
    viewer->findChild<QGLWidget*>()->resize(100, 30);

    // A slice knows its size only when its image has come.
    auto* const scene = static_cast<SoGroup*>(module->internalModule());
    SoOneShotSensor image(
        [](void* group, SoSensor*) {
            auto* const slice = new SoCube;
            slice->width = slice->height = 40;
            static_cast<SoGroup*>(group)->addChild(slice);
        },
        scene);
    scene->touch();
    image.schedule();
    const QString file = _environment->path(QStringLiteral("first.png"));
    QVERIFY(window->control(QStringLiteral("viewer"))->createScreenshot(file));
    const QImage picture(file);
    QVERIFY(picture.pixelColor(picture.rect().center()) != QColor(Qt::black));
    QCOMPARE(picture.pixelColor(2, picture.height() / 2), QColor(Qt::black));
}

void TestViewer::viewerNodeIsShownTwice()
{
    ORVAWindowControl* const window = show(
        QStringLiteral("Horizontal { Viewer self { name = viewer } Viewer self { name = other } }"),
        QStringLiteral("SoExaminerViewer"));
    QVERIFY(window);
    QVERIFY(PanelEnvironment::takeMessages().contains(QStringLiteral("viewer is shown twice")));
    for (const char* control : {"viewer", "other"}) {
        QGLWidget* const view = glWidget(window, control);
        QVERIFY(view);
        QTRY_COMPARE(colorAt(view, view->width() / 2, view->height() / 2).green(), 255);
    }
}

void TestViewer::unknownTypesAreReported()
{
    ORVAWindowControl* const window = show(
        QStringLiteral("Vertical { Viewer self { name = a type = NoViewer } Viewer self { name = b type = SoCube } }"));
    QVERIFY(window);
    const QString messages = PanelEnvironment::takeMessages();
    QVERIFY2(messages.contains(QStringLiteral("Could not find viewer of type NoViewer")), qPrintable(messages));
    QVERIFY2(messages.contains(QStringLiteral("Could not create viewer of type SoCube")), qPrintable(messages));
}

void TestViewer::eventsComeToThePanelFirst()
{
    QDir().mkpath(_environment->path(QStringLiteral("shots")));
    orvaPrefs->setVariable(QStringLiteral("ScreenshotPath"), _environment->path(QStringLiteral("shots")));
    ORVAWindowControl* const window =
        show(QStringLiteral("Viewer self { name = viewer popupMenu { MenuItem Reset { name = reset } } }"));
    QVERIFY(window);
    QGLWidget* const view = glWidget(window);
    QVERIFY(view);
    auto* const control = qobject_cast<ORVAInventorViewerControl*>(window->control(QStringLiteral("viewer")));
    Watcher watcher;
    control->setEventFilter(&watcher);

    QTest::keyClick(view, Qt::Key_F11);
    QCOMPARE(QDir(_environment->path(QStringLiteral("shots"))).entryList({QStringLiteral("*.thumb.png")}).size(), 1);
    QCOMPARE(watcher.types, QList<QEvent::Type>{QEvent::KeyRelease});
    watcher.types.clear();
    QTest::keyClick(view, Qt::Key_A);
    QTest::mouseMove(view, QPoint(20, 20));
    QVERIFY(watcher.types.contains(QEvent::KeyPress));
    QTRY_VERIFY(watcher.types.contains(QEvent::MouseMove));
    control->clearEventFilter();
    watcher.types.clear();
    QTest::keyClick(view, Qt::Key_A);
    QCOMPARE(watcher.types, QList<QEvent::Type>());

    QString menu;
    QTimer::singleShot(0, this, [&menu] {
        if (auto* const popup = qobject_cast<QMenu*>(QApplication::activePopupWidget())) {
            menu = popup->actions().value(0)->text();
            popup->close();
        }
    });
    QContextMenuEvent click(QContextMenuEvent::Mouse, QPoint(10, 10), view->mapToGlobal(QPoint(10, 10)));
    QApplication::sendEvent(view, &click);
    QCOMPARE(menu, QStringLiteral("Reset"));
}

void TestViewer::otherWidgetsTakeTheFocus()
{
    ORVAWindowControl* const window =
        show(QStringLiteral("Vertical { Viewer self { name = viewer } LineEdit instanceName { name = edit } }"));
    QVERIFY(window);
    QGLWidget* const view = glWidget(window);
    QVERIFY(becomesActive(window->widget()));
    view->setFocus();
    QTRY_COMPARE(QApplication::focusWidget(), view);
    QWidget* const edit = window->control(QStringLiteral("edit"))->widget();
    QTest::mouseClick(edit, Qt::LeftButton);
    QCOMPARE(QApplication::focusWidget(), edit);
}

void TestViewer::hiddenBeforeItAppears()
{
    ORVAInventorViewer viewer(nullptr);
    viewer.showDelayed(true);
    viewer.show();
    auto* const container = viewer.findChild<QWidget*>(QString(), Qt::FindDirectChildrenOnly);
    QVERIFY(!container->isVisible());
    viewer.hide();
    QTest::qWait(20);
    QVERIFY(container->isHidden());
    viewer.show();
    QTRY_VERIFY(container->isVisible());
}

void TestViewer::recordedFramesBecomeAMovie()
{
    ORVAWindowControl* const window =
        show(QStringLiteral("Viewer self { name = viewer }"), QStringLiteral("SoExaminerViewer"));
    QVERIFY(window);
    QDir().mkpath(_environment->path(QStringLiteral("frames")));
    const QString prefix = _environment->path(QStringLiteral("frames/frame"));
    QVERIFY(glWidget(window));
    QVERIFY(window->control(QStringLiteral("viewer"))->createScreenshot(prefix + QStringLiteral("0.png")));
    const QString movie = _environment->path(QStringLiteral("m\u00f6vie.avi"));

    ORVAMovieCreationDialog::setShouldAsk(false);
    static_cast<SoViewerNode*>(_module->internalModule())
        ->generateMovie(QFile::encodeName(prefix).constData(), ".png", 1, 25, movie.toUtf8().constData());
    QTRY_VERIFY(!QFile::exists(prefix + QStringLiteral("0.png")));
    QVERIFY(QFileInfo(movie).size() > 0);
}

void TestViewer::recordingsOutliveTheirViewer()
{
    ORVAWindowControl* const window =
        show(QStringLiteral("Viewer self { name = viewer }"), QStringLiteral("SoExaminerViewer"));
    QVERIFY(window);
    QGLWidget* const view = glWidget(window);
    QVERIFY(view);
    QTimer user;
    connect(&user, &QTimer::timeout, [&user] {
        auto* const menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        QAction* const last = menu ? menu->actions().constLast() : nullptr;
        if (last && last->text() == QLatin1String("Record Movie")) {
            user.stop();
            last->trigger();
            menu->close();
        }
    });
    user.start(10);
    QTest::mouseClick(view, Qt::RightButton);
    QTRY_VERIFY(!user.isActive());
    QTest::qWait(200); // for a frame

    orvaPrefs->setVariable(QStringLiteral("ScreenshotPath"), _environment->path(QStringLiteral("gallery")));
    ORVAMovieCreationDialog::setShouldAsk(false);
    QSignalSpy written(orvaPrefs, &ORVAPrefs::globalScreenshotCreated);
    window->close();
    QTRY_COMPARE(written.size(), 1);
    QVERIFY(QFileInfo(written.first().first().toString()).size() > 0);
}

QTEST_MAIN(TestViewer)
#include "TestViewer.moc"
