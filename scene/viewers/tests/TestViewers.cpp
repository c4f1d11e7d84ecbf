#include "ActiveWindow.h"
#include "ScriptedPad.h"

#include "sceneBridge.h"
#include "sceneBridgeGUI.h"
#include "SoMouseWheelEvent.h"
#include "SoViewerElement.h"
#include "SoViewerProxy.h"
#include "SoViewers.h"
#include "YTStatus.h"

#include <QApplication>
#include <QHBoxLayout>
#include <QMenu>
#include <QScreen>
#include <QTemporaryDir>
#include <QtTest>
#include <QWheelEvent>

#include <array>
#include <dlfcn.h>
#include <functional>
#include <random>

#include <Inventor/actions/SoHandleEventAction.h>
#include <Inventor/draggers/SoDragger.h>
#include <Inventor/events/SoMotion3Event.h>
#include <Inventor/events/SoMouseButtonEvent.h>
#include <Inventor/nodes/SoCallback.h>
#include <Inventor/nodes/SoCamera.h>
#include <Inventor/nodes/SoCone.h>
#include <Inventor/nodes/SoCube.h>
#include <Inventor/nodes/SoEventCallback.h>
#include <Inventor/nodes/SoNode.h>
#include <Inventor/nodes/SoSeparator.h>
#include <Inventor/nodes/SoTranslation.h>
#include <Inventor/Qt/SoQtRenderArea.h>
#include <Inventor/Qt/viewers/SoQtFullViewer.h>
#include <Inventor/sensors/SoOneShotSensor.h>

namespace {

/// Those that were shown at once, and those that waited for the screen.
std::array<int, 2> numFrames{};

} // namespace

/// Software OpenGL never waits for the screen.
extern "C" __attribute__((visibility("default"))) QFunctionPointer glXGetProcAddressARB(const char* name)
{
    using Find = QFunctionPointer (*)(const char*);
    static const auto find = reinterpret_cast<Find>(dlsym(RTLD_NEXT, "glXGetProcAddressARB"));
    const auto setInterval = [](void*, unsigned long, int interval) { ++numFrames[interval]; };
    return qstrcmp(name, "glXSwapIntervalEXT") ? find(name) : reinterpret_cast<QFunctionPointer>(+setInterval);
}

/// A window with a viewer for the nodes of a scene text, as panels have them.
class ViewerWindow
{
public:
    explicit ViewerWindow(const char* type, const char* scene = nullptr, void* copyOf = nullptr)
    {
        node = copyOf ? InvNodeCopy(copyOf) : InvCreateNodeFromName(type);
        InvNodeRef(node);
        if (copyOf) {
            InvViewerNodeSyncFromViewerNode(node, copyOf);
        }
        if (scene) {
            InvGroupAddChild(
                node, InvCreateSceneFromString((QByteArray("#Inventor V2.1 ascii\n") + scene).constData()));
        }
        auto* container = new QWidget;
        (new QHBoxLayout(container))->setContentsMargins(0, 0, 0, 0);
        auto* layout = new QHBoxLayout(&window);
        layout->setContentsMargins(0, 0, 0, 0);
        layout->addWidget(container);
        window.resize(400, 400);
        viewer = InvViewerNodeCreateViewer(node, container, node);
        window.show();
        static_cast<void>(QTest::qWaitForWindowExposed(&window));
        becomesActive(&window);
        glWidget()->setFocus();
        settle();
    }

    ~ViewerWindow()
    {
        InvViewerNodeDeleteViewer(node, viewer);
        InvNodeUnref(node);
    }

    /// Lets a frame be drawn. What a test waits for, it waits for by itself.
    static void settle() { QTest::qWait(50); }

    QWidget* glWidget() const { return static_cast<SoQtRenderArea*>(viewer)->getGLWidget(); }
    SoCamera* camera() const { return static_cast<SoQtViewer*>(static_cast<SoQtRenderArea*>(viewer))->getCamera(); }

    QImage picture() const
    {
        settle();
        const QRect place(glWidget()->mapToGlobal(QPoint()), glWidget()->size());
        return QGuiApplication::primaryScreen()->grabWindow(0).copy(place).toImage();
    }

    /// The colour in the middle.
    QColor middle() const
    {
        const QImage image = picture();
        return image.pixelColor(image.rect().center());
    }

    void turnWheel(QPoint angle) const
    {
        const QPointF position(10, 20);
        QWheelEvent event(
            position, glWidget()->mapToGlobal(position.toPoint()), QPoint(), angle, Qt::NoButton, Qt::NoModifier,
            Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(glWidget(), &event);
    }

    void hold(QPoint from, QPoint to) const
    {
        QTest::mousePress(glWidget(), Qt::LeftButton, Qt::NoModifier, from);
        for (int step = 1; step <= 10; ++step) {
            const QPoint position = from + (to - from) * step / 10;
            QMouseEvent event(
                QEvent::MouseMove, position, glWidget()->mapToGlobal(position), Qt::NoButton, Qt::LeftButton,
                Qt::NoModifier);
            QCoreApplication::sendEvent(glWidget(), &event);
            QTest::qWait(5);
        }
    }

    void drag(QPoint from, QPoint to) const
    {
        hold(from, to);
        // A viewer that is let go in full motion keeps spinning.
        QTest::qWait(200);
        QTest::mouseRelease(glWidget(), Qt::LeftButton, Qt::NoModifier, to);
    }

    /// The menu opens with the right button and closes after \a use.
    void useMenu(const std::function<void(QMenu*)>& use) const
    {
        QTimer poll;
        QObject::connect(&poll, &QTimer::timeout, [&] {
            auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
            if (menu && menu->actions().constLast()->text().contains("Record")) {
                poll.stop();
                use(menu);
                menu->close();
            }
        });
        poll.start(50);
        // A busy program gets several clicks at once.
        QTest::mouseClick(glWidget(), Qt::RightButton);
        QTest::mouseClick(glWidget(), Qt::RightButton);
        QTRY_VERIFY(!poll.isActive());
        QTest::qWait(200);
    }

    QWidget window;
    void* node;
    void* viewer;
};

class TestViewers : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void hiddenPanelStaysHidden();
    void mouseTurnsAndWheelZooms();
    void plainAreaShowsSceneWithoutCamera();
    void fieldsSetTheViewer();
    void sceneMayComeLater();
    void firstFrameShowsAllOfTheScene();
    void drawingMayChangeBesideARecordedScene();
    void oddScenesAreDrawn();
    void aDragMayLoseItsRelease();
    void lastFrameStaysWhileNodesGiveUp();
    void copyStartsWithTheSameView();
    void sceneReceivesOneEventForTheWheel();
    void clicksArriveWhereTheyWere();
    void nodesAskForCursors();
    void panelSeesEventsFirst();
    void spacemouseMovesAnObject();
    void spacemouseTurnsTheExaminedObject();
    void menuRecordsAMovie();
    void everythingInTheMenuCanBeChosen();
    void bothEyesSeeDepthInLargeScenes_data();
    void bothEyesSeeDepthInLargeScenes();
    void viewersShareASceneWithShaders();
    void viewersWaitForTheScreenTogether();
    void cleanupTestCase();

private:
    ScriptedPad* _pad = nullptr;
};

void TestViewers::initTestCase()
{
    auto pad = std::make_unique<ScriptedPad>();
    _pad = pad.get();
    PadLink::install(std::move(pad));
    InvInitToolkit();
    initORVAPlugin();
}

void TestViewers::cleanupTestCase()
{
    QCOMPARE(_pad->numClosed, _pad->numOpened);
    PadLink::install(nullptr);
}

void TestViewers::hiddenPanelStaysHidden()
{
    QWidget window;
    window.setWindowTitle("Panel");
    auto* container = new QWidget(&window);
    (new QHBoxLayout(container))->setContentsMargins(0, 0, 0, 0);
    (new QHBoxLayout(&window))->addWidget(container);
    container->hide();
    void* node = InvCreateNodeFromName("SoExaminerViewer");
    InvNodeRef(node);
    InvGroupAddChild(node, InvCreateNodeFromName("SoCone"));
    void* viewer = InvViewerNodeCreateViewer(node, container, node);
    ViewerWindow::settle();
    QVERIFY(!window.isVisible());
    window.show();
    ViewerWindow::settle();
    QVERIFY(!container->isVisible());
    container->show();
    ViewerWindow::settle();
    QTRY_VERIFY(static_cast<SoQtRenderArea*>(viewer)->getGLWidget()->isVisible());
    QCOMPARE(window.windowTitle(), QString("Panel"));
    InvViewerNodeDeleteViewer(node, viewer);
    InvNodeUnref(node);
}

void TestViewers::mouseTurnsAndWheelZooms()
{
    ViewerWindow viewer("SoExaminerViewer", "Cone {}");
    QVERIFY(viewer.viewer);
    QTRY_VERIFY2(viewer.middle().red() > 100 && viewer.middle().red() == viewer.middle().blue(), "a lit, grey cone");
    const QImage before = viewer.picture();
    QCOMPARE(before.pixelColor(5, 5), QColor(Qt::black));

    QTemporaryDir folder;
    const QString file = folder.filePath("cone.png");
    QVERIFY(before.save(file));
    QCOMPARE(QImage(file).size(), viewer.glWidget()->size());

    const SbRotation orientation = viewer.camera()->orientation.getValue();
    viewer.drag(QPoint(150, 150), QPoint(150, 250));
    QVERIFY(!viewer.camera()->orientation.getValue().equals(orientation, 0.01f));
    QTRY_VERIFY(viewer.picture() != before);

    const auto distance = [&] { return viewer.camera()->position.getValue().length(); };
    const float start = distance();
    viewer.turnWheel(QPoint(0, 120));
    const float afterOneWay = distance();
    QVERIFY(afterOneWay > start + 0.1f);
    viewer.turnWheel(QPoint(0, -120));
    QVERIFY(std::abs(distance() - start) < 0.01f);
}

void TestViewers::plainAreaShowsSceneWithoutCamera()
{
    ViewerWindow viewer("SoRenderArea", "Separator { Material { diffuseColor 1 0 0 } Cube {} }");
    QTRY_VERIFY(viewer.middle().red() > 100);
    QVERIFY(viewer.middle().green() < 50);
}

void TestViewers::fieldsSetTheViewer()
{
    ViewerWindow viewer("SoExaminerViewer", "Separator {}");
    QCOMPARE(
        InvNodeSetValues(viewer.node, "viewing FALSE popupMenuEnabled FALSE background 0 0 1 decoration FALSE"), 1);
    QVERIFY(!static_cast<SoQtViewer*>(static_cast<SoQtRenderArea*>(viewer.viewer))->isViewing());
    QTRY_COMPARE(viewer.middle(), QColor(Qt::blue));
    QCOMPARE(viewer.glWidget()->mapTo(&viewer.window, QPoint()), QPoint());

    // What the user switches stays so when another field changes.
    auto* examiner = static_cast<SoQtFullViewer*>(static_cast<SoQtRenderArea*>(viewer.viewer));
    examiner->setDecoration(TRUE);
    QTest::keyClick(viewer.glWidget(), Qt::Key_Escape);
    QCOMPARE(InvSFBoolFieldGetValue(InvNodeGetField(viewer.node, "viewing")), 1);
    InvNodeSetFieldValue(viewer.node, "background", "0 1 0");
    QVERIFY(examiner->isViewing() && examiner->isDecoration());
}

void TestViewers::sceneMayComeLater()
{
    for (const char* type : {"SoExaminerViewer", "SoRenderArea"}) {
        ViewerWindow viewer(type);
        QTRY_COMPARE(viewer.middle(), QColor(Qt::black));
        void* scene = InvCreateSceneFromString(
            "#Inventor V2.1 ascii\nSeparator { Translation { translation 100 0 0 } Sphere { radius 20 } }");
        InvGroupAddChild(viewer.node, scene);
        QTRY_VERIFY2(viewer.middle().red() > 100, type);

        // A camera that looks elsewhere takes over.
        void* camera = InvCreateSceneFromString("#Inventor V2.1 ascii\nPerspectiveCamera { position 0 500 0 }");
        InvGroupInsertChild(viewer.node, camera, 0);
        QTRY_VERIFY2(viewer.middle().red() < 10, type);
        InvGroupRemoveChildAtIndex(viewer.node, 0);
        QTRY_VERIFY2(viewer.middle().red() > 100, type);
    }

    // The view of a VRML scene leaves with it.
    ViewerWindow viewer("SoExaminerViewer", "Separator { VRMLViewpoint { position 0 500 0 } Sphere {} }");
    QTRY_COMPARE(viewer.middle(), QColor(Qt::black));
    InvGroupRemoveChildAtIndex(InvGroupGetChildAtIndex(viewer.node, 0), 0);
    QTRY_VERIFY(viewer.middle().red() > 100);
}

void TestViewers::firstFrameShowsAllOfTheScene()
{
    // As the slice of an image does, a shape gets its size after the viewer was made.
    SoOneShotSensor widener(
        [](void*, SoSensor*) { static_cast<SoCube*>(SoNode::getByName("late"))->width = 20; }, nullptr);
    widener.schedule();
    const ViewerWindow viewer("SoExaminerViewer", "DEF late Cube {}");
    const auto isWhole = [&] {
        const QImage image = viewer.picture();
        const int middle = image.height() / 2;
        return image.pixelColor(2, middle) == QColor(Qt::black) &&
               image.pixelColor(image.width() / 2, middle).red() > 100;
    };
    QTRY_VERIFY(isWhole());
    auto* const examiner = static_cast<SoQtViewer*>(static_cast<SoQtRenderArea*>(viewer.viewer));
    examiner->resetToHomePosition();
    QTRY_VERIFY(isWhole());

    // A narrow view shows it as large as it can.
    const float distance = viewer.camera()->position.getValue().length();
    viewer.glWidget()->window()->resize(200, 400);
    QTRY_VERIFY(examiner->getViewportRegion().getViewportAspectRatio() < 0.6f);
    examiner->viewAll();
    QVERIFY(viewer.camera()->position.getValue().length() < 1.1f * distance);
    QTRY_VERIFY(isWhole());

    widener.schedule();
    const ViewerWindow viewerOfKit(
        "SoExaminerViewer", "Group { CameraKit { camera PerspectiveCamera { position 0 0 9 } } DEF late Cube {} }");
    viewerOfKit.settle();
    QVERIFY(viewerOfKit.camera()->position.getValue() == SbVec3f(0, 0, 9));
}

void TestViewers::drawingMayChangeBesideARecordedScene()
{
    const std::array<const char*, 3> cases[] = {
        {"CacheHint", "memValue", "1"},
        {"BumpMap", "image", "2 2 3 0x8080ff 0x8080ff 0x8080ff 0x8080ff"},
    };
    for (const auto& [type, field, value] : cases) {
        const QByteArray text = "Separator { " + QByteArray(type) + " {} Separator { renderCaching ON Sphere {} } }";
        ViewerWindow viewer("SoExaminerViewer", text);
        auto* area = static_cast<SoQtRenderArea*>(viewer.viewer);
        for (int frame = 0; frame < 5; ++frame) {
            area->render();
        }
        InvNodeSetFieldValue(InvGroupGetChildAtIndex(InvGroupGetChildAtIndex(viewer.node, 0), 0), field, value);
        area->render();
        QTRY_VERIFY2(viewer.middle().red() > 100, type);
    }
}

void TestViewers::oddScenesAreDrawn()
{
    // Each of these once ended the program.
    const char* const cases[] = {
        "MaterialBinding { value PER_PART_INDEXED } Coordinate3 { point [ 0 0 0, 1 0 0 ] } "
        "IndexedLineSet { coordIndex [ 0, 1, -1 ] }",
        "SceneTexture2 { scene Annotation {} }",
        "SceneTexture2 { scene Cube {} sceneTransparencyType TransparencyType { value DELAYED_BLEND } }",
        "TrackballDragger { isActive TRUE }",
    };
    for (const char* text : cases) {
        const ViewerWindow viewer(
            "SoExaminerViewer", QByteArray("Separator { Separator { ") + text +
                                    " } LightModel { model BASE_COLOR } BaseColor { rgb 1 0 0 } Cube {} }");
        InvNodeSetFieldValue(viewer.node, "viewing", "FALSE");
        viewer.drag(QPoint(200, 200), QPoint(210, 210));
        QTRY_VERIFY2(viewer.middle() == QColor(Qt::red), text);
    }
}

void TestViewers::aDragMayLoseItsRelease()
{
    const ViewerWindow viewer("SoExaminerViewer", "HandleBoxDragger {}");
    InvNodeSetFieldValue(viewer.node, "viewing", "FALSE");
    QTest::mousePress(viewer.glWidget(), Qt::LeftButton, Qt::NoModifier, QPoint(200, 200));
    // The viewer turns to navigation, and back.
    QTest::keyClick(viewer.glWidget(), Qt::Key_Escape);
    QTest::mouseRelease(viewer.glWidget(), Qt::LeftButton, Qt::NoModifier, QPoint(200, 200));
    QTest::keyClick(viewer.glWidget(), Qt::Key_Escape);
    viewer.drag(QPoint(200, 200), QPoint(250, 200));
    auto* const dragger = static_cast<SoDragger*>(InvGroupGetChildAtIndex(viewer.node, 0));
    QVERIFY(!dragger->isActive.getValue());
    QVERIFY(dragger->getMotionMatrix() != SbMatrix::identity());

    for (const char* type : {"SoExaminerViewer", "SoRenderArea"}) {
        const ViewerWindow closed(type, "HandleBoxDragger {}");
        const auto* const held = static_cast<SoDragger*>(InvGroupGetChildAtIndex(closed.node, 0));
        InvNodeSetFieldValue(closed.node, "viewing", "FALSE");
        closed.hold(QPoint(200, 200), QPoint(250, 200));
        QVERIFY(held->isActive.getValue());
        InvViewerNodeDeleteViewer(closed.node, closed.viewer);
        QVERIFY2(!held->isActive.getValue(), type);
    }
}

void TestViewers::lastFrameStaysWhileNodesGiveUp()
{
    ViewerWindow viewer(
        "SoRenderArea", "Separator { LightModel { model BASE_COLOR } BaseColor {} Cube {} Callback {} }");
    const auto child = [&](int index) {
        return InvGroupGetChildAtIndex(InvGroupGetChildAtIndex(viewer.node, 0), index);
    };
    InvNodeSetFieldValue(child(1), "rgb", "1 0 0");
    QTRY_COMPARE(viewer.middle(), QColor(Qt::red));
    auto* const node = static_cast<SoCallback*>(child(3));
    node->setCallback([](void*, SoAction*) { YTStatus::setWasAborted(YTStatus::abortIsHandled()); });
    InvNodeSetFieldValue(child(1), "rgb", "0 1 0");
    static_cast<SoQtRenderArea*>(viewer.viewer)->render();
    QCOMPARE(viewer.middle(), QColor(Qt::red));

    node->setCallback(nullptr);
    node->touch();
    QTRY_COMPARE(viewer.middle(), QColor(Qt::green));
}

void TestViewers::copyStartsWithTheSameView()
{
    ViewerWindow viewer("SoExaminerViewer", "Cone {}");
    viewer.drag(QPoint(150, 150), QPoint(200, 250));
    ViewerWindow copy(nullptr, "Cone {}", viewer.node);
    QVERIFY(copy.viewer != viewer.viewer);
    QVERIFY(copy.camera() != viewer.camera());
    QCOMPARE(copy.camera()->orientation.getValue(), viewer.camera()->orientation.getValue());
}

namespace {

/// Lets a scene in a viewer write down which events reach it.
SoEventCallback* makeLogNode(QStringList& log)
{
    auto* node = new SoEventCallback;
    node->addEventCallback(
        SoEvent::getClassTypeId(),
        [](void* user, SoEventCallback* callback) {
            *static_cast<QStringList*>(user) += callback->getEvent()->getTypeId().getName().getString();
        },
        &log);
    return node;
}

} // namespace

void TestViewers::sceneReceivesOneEventForTheWheel()
{
    for (const char* type : {"SoExaminerViewer", "SoRenderArea"}) {
        ViewerWindow viewer(type, "Cone {}");
        QStringList log;
        InvGroupInsertChild(viewer.node, makeLogNode(log), 0);
        if (type == QByteArray("SoExaminerViewer")) {
            InvNodeSetFieldValue(viewer.node, "viewing", "FALSE");
        }
        viewer.turnWheel(QPoint(0, 120));
        QCOMPARE(log, QStringList("SoMouseWheelEvent"));
    }
}

void TestViewers::clicksArriveWhereTheyWere()
{
    ViewerWindow viewer("SoRenderArea", "Cone {}");
    auto* node = new SoEventCallback;
    SbVec2f place(0, 0);
    node->addEventCallback(
        SoMouseButtonEvent::getClassTypeId(),
        [](void* user, SoEventCallback* callback) {
            const SbViewportRegion& region = callback->getAction()->getViewportRegion();
            *static_cast<SbVec2f*>(user) = callback->getEvent()->getNormalizedPosition(region);
        },
        &place);
    InvGroupInsertChild(viewer.node, node, 0);
    viewer.settle();
    const QSize size = viewer.glWidget()->size();
    QTest::mouseClick(viewer.glWidget(), Qt::LeftButton, {}, {size.width() / 4, size.height() / 4});
    QVERIFY2(
        (place - SbVec2f(0.25f, 0.75f)).length() < 0.02f, qPrintable(QString("%1 %2").arg(place[0]).arg(place[1])));
}

void TestViewers::nodesAskForCursors()
{
    ViewerWindow viewer("SoRenderArea", "Cone {}");
    static int shape;
    shape = SoViewerProxy::zoomCursor;
    auto* node = new SoEventCallback;
    node->addEventCallback(SoEvent::getClassTypeId(), [](void*, SoEventCallback* callback) {
        SoViewerElement::setCursor(callback->getAction()->getState(), shape);
        callback->setHandled();
    });
    InvGroupInsertChild(viewer.node, node, 0);
    QTest::mouseMove(viewer.glWidget(), QPoint(50, 50));
    QTRY_COMPARE(viewer.glWidget()->cursor().shape(), Qt::BitmapCursor);
    QCOMPARE(viewer.glWidget()->cursor().pixmap().toImage(), QPixmap(":/cursors/zoomCursor.png").toImage());

    shape = SoViewerProxy::pointingHandCursor;
    QTest::mouseMove(viewer.glWidget(), QPoint(60, 50));
    QTRY_COMPARE(viewer.glWidget()->cursor().shape(), Qt::PointingHandCursor);
    shape = -1;
    QTest::mouseMove(viewer.glWidget(), QPoint(70, 50));
    QTRY_COMPARE(viewer.glWidget()->cursor().shape(), Qt::ArrowCursor);
}

void TestViewers::panelSeesEventsFirst()
{
    ViewerWindow viewer("SoRenderArea", "Cone {}");
    QStringList log;
    InvGroupInsertChild(viewer.node, makeLogNode(log), 0);
    static QList<int> seen;
    seen.clear();
    InvViewerNodeSetHandleEventCB(
        viewer.node,
        [](void*, void*, void* event) {
            const QEvent::Type type = static_cast<QEvent*>(event)->type();
            seen += type;
            return int(type == QEvent::KeyPress);
        },
        &seen);
    QTest::keyClick(viewer.glWidget(), Qt::Key_F11);
    QContextMenuEvent menu(QContextMenuEvent::Mouse, QPoint(5, 5));
    QCoreApplication::sendEvent(viewer.glWidget(), &menu);
    QCOMPARE(seen, QList<int>({QEvent::KeyPress, QEvent::KeyRelease, QEvent::ContextMenu}));
    QCOMPARE(log, QStringList("SoKeyboardEvent"));
    InvViewerNodeSetHandleEventCB(viewer.node, nullptr, nullptr);
}

void TestViewers::spacemouseMovesAnObject()
{
    ViewerWindow viewer("SoRenderArea", "Cone {}");
    auto* place = new SoTranslation;
    auto* node = new SoEventCallback;
    node->addEventCallback(
        SoMotion3Event::getClassTypeId(),
        [](void* user, SoEventCallback* callback) {
            auto* motion = static_cast<const SoMotion3Event*>(callback->getEvent());
            auto* translation = &static_cast<SoTranslation*>(user)->translation;
            translation->setValue(translation->getValue() + motion->getTranslation());
        },
        place);
    InvGroupInsertChild(viewer.node, place, 0);
    InvGroupInsertChild(viewer.node, node, 0);
    QTRY_VERIFY(viewer.middle().red() > 100);
    for (int i = 0; i < 10; ++i) {
        _pad->scriptMotion(50, 0, 0, 0, 0, 0);
    }
    QTRY_VERIFY(std::abs(place->translation.getValue()[0] - 3) < 0.001f);
    QTRY_COMPARE(viewer.middle(), QColor(Qt::black));
}

void TestViewers::spacemouseTurnsTheExaminedObject()
{
    ViewerWindow viewer("SoExaminerViewer", "Separator { Translation { translation 3 0 0 } Cone {} }");
    QTRY_VERIFY(viewer.middle().red() > 100);
    const auto interest = [&] {
        const SoCamera* camera = viewer.camera();
        SbVec3f forward;
        camera->orientation.getValue().multVec(SbVec3f(0, 0, -camera->focalDistance.getValue()), forward);
        return camera->position.getValue() + forward;
    };
    const SbVec3f before = interest();
    const SbRotation start = viewer.camera()->orientation.getValue();
    // The same turn in many reports and in few takes the same time, and so leads as far.
    QElapsedTimer clock;
    clock.start();
    while (clock.elapsed() < 400) {
        _pad->scriptMotion(0, 0, 0, 0, 300, 0);
        QTest::qWait(clock.elapsed() < 200 ? 5 : 20);
    }
    SbVec3f axis;
    float angle = 0;
    (viewer.camera()->orientation.getValue() * start.inverse()).getValue(axis, angle);
    QVERIFY2(angle > 0.1f && angle <= 1.8f * 0.001f * clock.elapsed() + 0.1f, qPrintable(QString::number(angle)));
    QVERIFY((interest() - before).length() < 0.001f);
    QVERIFY(viewer.middle().red() > 50);
}

void TestViewers::menuRecordsAMovie()
{
    ViewerWindow viewer("SoExaminerViewer", "Cone {}");
    InvNodeSetFieldValue(viewer.node, "background", "0 0 1");
    QList<QImage> frames;
    InvViewerNodeSetGenerateMovieCB(
        viewer.node,
        [](void* user, void*, const char* prefix, const char* suffix, int, float, const char*) {
            QDir folder = QFileInfo(prefix).dir();
            for (const QFileInfo& file : folder.entryInfoList({QString("*") + suffix}, QDir::Files, QDir::Name)) {
                static_cast<QList<QImage>*>(user)->append(QImage(file.filePath()));
            }
            folder.removeRecursively();
        },
        &frames);
    const auto choose = [&viewer](const QString& entry) {
        viewer.useMenu([&entry](QMenu* menu) {
            QAction* const last = menu->actions().constLast();
            QCOMPARE(last->text(), entry);
            QTest::mouseClick(menu, Qt::LeftButton, {}, menu->actionGeometry(last).center());
        });
    };
    const QImage before = viewer.picture().convertToFormat(QImage::Format_RGB32);
    choose("Record Movie");
    viewer.drag({150, 100}, {150, 250});
    viewer.window.resize(200, 400);
    QTest::qWait(300);
    choose("Stop Recording");

    QVERIFY(frames.size() >= 10);
    QCOMPARE(frames.first().convertToFormat(QImage::Format_RGB32), before);
    QCOMPARE(frames.last().size(), before.size());
    QVERIFY(frames.last() != frames.first());
    QCOMPARE(frames.last().pixelColor(0, 9), QColor(Qt::black));
    QCOMPARE(frames.last().pixelColor(frames.last().width() / 2, 9), QColor(Qt::blue));
}

void TestViewers::everythingInTheMenuCanBeChosen()
{
    ViewerWindow viewer("SoExaminerViewer", "Cone {}");
    int numChosen = 0;
    const std::function<void(QMenu*)> chooseAll = [&](QMenu* menu) {
        for (QAction* entry : menu->actions()) {
            if (entry->menu()) {
                chooseAll(entry->menu());
            } else if (entry->isVisible() && !entry->isSeparator() && entry->text() != "Record Movie") {
                entry->trigger();
                QTest::qWait(20);
                ++numChosen;
            }
        }
    };
    viewer.useMenu(chooseAll);
    QVERIFY(numChosen > 30);
}

void TestViewers::bothEyesSeeDepthInLargeScenes_data()
{
    QTest::addColumn<QByteArray>("camera");
    QTest::newRow("the viewer's camera") << QByteArray();
    QTest::newRow("the scene's camera") << QByteArray("PerspectiveCamera { position 0 0 900 focalDistance 900 }");
}

void TestViewers::bothEyesSeeDepthInLargeScenes()
{
    QFETCH(QByteArray, camera);
    ViewerWindow viewer("SoExaminerViewer", "Separator { " + camera + " Cube { width 300 height 300 depth 300 } }");
    viewer.useMenu([](QMenu* menu) {
        for (const QAction* group : menu->actions()) {
            for (QAction* entry : group->menu() ? group->menu()->actions() : QList<QAction*>()) {
                if (entry->text().contains("Anaglyph")) {
                    entry->trigger();
                }
            }
        }
    });
    // Only one eye sees the face there.
    const QImage image = viewer.picture();
    int numApart = 0;
    for (int x = 0; x < image.width(); ++x) {
        const QColor color = image.pixelColor(x, image.height() / 2);
        numApart += std::abs(color.red() - color.green()) > 100;
    }
    QVERIFY2(numApart >= 4, QByteArray::number(numApart));
}

void TestViewers::viewersShareASceneWithShaders()
{
    auto* const scene = static_cast<SoGroup*>(InvCreateSceneFromString(
        "#Inventor V2.1 ascii\nSeparator { Separator { DEF program ShaderProgram {} Sphere {} } Cone {} }"));
    const ViewerWindow first("SoExaminerViewer"), second("SoExaminerViewer");
    InvGroupAddChild(first.node, scene);
    InvGroupAddChild(second.node, scene);
    SoNode* const program = SoNode::getByName("program");
    SoNode* const shaded = scene->getChild(0);
    shaded->ref();
    // The driver goes wrong only after some of all these orders.
    std::minstd_rand random;
    for (int step = 0; step <= 60; ++step) {
        const QByteArray green = step == 60 ? "1.0" : "0." + QByteArray::number(int(random() % 10));
        program->set(
            "shaderObject FragmentShader { sourceType GLSL_PROGRAM sourceProgram \"void main() { gl_FragColor = "
            "vec4(0.0, " +
            green + ", 0.0, 1.0); }\" }");
        scene->removeAllChildren();
        if (step == 60 || random() % 5) {
            scene->addChild(shaded);
        }
        scene->addChild(new SoCone);
        QTest::qWait(30);
    }
    shaded->unref();
    QTRY_COMPARE(first.middle(), QColor(0, 255, 0));
    QTRY_COMPARE(second.middle(), QColor(0, 255, 0));
}

void TestViewers::viewersWaitForTheScreenTogether()
{
    const ViewerWindow first("SoExaminerViewer", "Cone {}"), second("SoExaminerViewer", "Cone {}");
    numFrames = {};
    for (int num = 1; num <= 10; ++num) {
        first.camera()->touch();
        second.camera()->touch();
        QTRY_COMPARE(numFrames, (std::array{num, num}));
    }
}

QTEST_MAIN(TestViewers)
#include "TestViewers.moc"
