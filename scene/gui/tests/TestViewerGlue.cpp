#include "sceneBridge.h"
#include "sceneBridgeGUI.h"
#include "SoMouseWheelEvent.h"
#include "SoQtMouseWheel.h"
#include "SoQtViewerProxy.h"
#include "SoViewerNode.h"
#include "YTStatus.h"

#include "kxUtilsAPI.h"

#include <QApplication>
#include <QBuffer>
#include <QTemporaryDir>
#include <QtTest>
#include <QWheelEvent>

#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/actions/SoHandleEventAction.h>
#include <Inventor/fields/SoSFFloat.h>
#include <Inventor/fields/SoSFTime.h>
#include <Inventor/nodes/SoCube.h>
#include <Inventor/nodes/SoSeparator.h>
#include <Inventor/Qt/SoQtRenderArea.h>
#include <Inventor/SbImage.h>
#include <Inventor/sensors/SoFieldSensor.h>
#include <Inventor/sensors/SoNodeSensor.h>
#include <Inventor/SoDB.h>

#include <random>

class TestViewerGlue : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void baseViewerNodeHasNoViewer();
    void callbacksDecideOverEvents();
    void cursorsAreLoadedWithTheFirstOne();
    void cursorsAreDefinedOnce();
    void wheelEventsAreTranslated_data();
    void wheelEventsAreTranslated();
    void texturesAreReadFromTheBottomUp_data();
    void texturesAreReadFromTheBottomUp();
    void damagedTexturesAreRefused();
    void theClockTicksOnlyForThoseWhoFollowIt();
    void changesThroughOutputsReachAnIdleProgram();

private:
    QTemporaryDir _folder;
};

namespace {

QByteArray _overrideFolder;

const char* propertyOf(void*, const char* name, short* found)
{
    *found = QByteArray(name) == "OverrideCursorDirectory";
    return _overrideFolder.constData();
}

} // namespace

void TestViewerGlue::initTestCase()
{
    _overrideFolder = _folder.path().toUtf8();
    QImage image(16, 16, QImage::Format_ARGB32);
    image.fill(Qt::red);
    QVERIFY(image.save(_folder.filePath("zoomCursor.png")));
    KXApplicationPropertiesHook hook;
    hook.getString = propertyOf;
    KXSetApplicationPropertiesHook(&hook);

    QCOMPARE(InvInitToolkit(), 0);
    QCOMPARE(InvInitToolkit(), 0);
}

void TestViewerGlue::baseViewerNodeHasNoViewer()
{
    void* node = InvCreateNodeFromName("SoViewerNode");
    QVERIFY(node);
    InvNodeRef(node);
    QVERIFY(InvNodeIsDerivedFrom(node, "SoSeparator"));
    QCOMPARE(InvViewerNodeCreateViewer(node, nullptr, nullptr), nullptr);
    QCOMPARE(InvViewerNodeIsViewerCreated(node), 0);
    QCOMPARE(InvViewerNodeCreateViewer(nullptr, nullptr, nullptr), nullptr);
    InvNodeUnref(node);
}

void TestViewerGlue::callbacksDecideOverEvents()
{
    auto* node = static_cast<SoViewerNode*>(InvCreateNodeFromName("SoViewerNode"));
    node->ref();
    int event = 7;
    QVERIFY(!node->handleEventNotify(&event));
    InvViewerNodeSetHandleEventCB(node, [](void* user, void*, void* given) { return int(user == given); }, &event);
    QVERIFY(node->handleEventNotify(&event));
    QVERIFY(!node->keyPressedNotify(&event));

    static QString movie;
    InvViewerNodeSetGenerateMovieCB(
        node,
        [](void*, void*, const char* prefix, const char* suffix, int count, float rate, const char* file) {
            movie = QString("%1 %2 %3 %4 %5").arg(prefix, suffix).arg(count).arg(rate).arg(file);
        },
        nullptr);
    node->generateMovie("frame", "png", 10, 25, "a.avi");
    QCOMPARE(movie, QString("frame png 10 25 a.avi"));
    node->unref();

    InvSetBreakCheckCallback([] { return 1; });
    QVERIFY(YTStatus::_breakCallback);
    InvSetBreakCheckCallback(nullptr);
}

void TestViewerGlue::cursorsAreLoadedWithTheFirstOne()
{
    SoQtRenderArea area;
    SoQtViewerProxy proxy(&area);
    QVERIFY(!proxy.hasShape(5));

    SoHandleEventAction events(SbViewportRegion(100, 100));
    SoGLRenderAction rendering(SbViewportRegion(100, 100));
    const auto cursorFor = [&](int shape) {
        SoQtViewerProxy::resetCursorCB(&proxy, &events);
        proxy.setCursor(shape);
        // Only events move the cursor.
        SoQtViewerProxy::resetCursorCB(&proxy, &rendering);
        SoQtViewerProxy::evaluateCursorCB(&proxy, &events);
        return area.getGLWidget()->cursor();
    };
    QCOMPARE(cursorFor(5).shape(), Qt::SizeAllCursor);
    QVERIFY(proxy.hasShape(5));
    QCOMPARE(cursorFor(-1).shape(), Qt::ArrowCursor);
    QCOMPARE(cursorFor(1000).shape(), Qt::ArrowCursor);
    for (int shape = 10; shape < 40; ++shape) {
        const QCursor cursor = cursorFor(shape);
        QCOMPARE(cursor.shape(), Qt::BitmapCursor);
        // One shape has an image of its own, whose centre is the hot spot.
        QCOMPARE(cursor.pixmap().width(), shape == 15 ? 16 : 32);
    }
    QCOMPARE(cursorFor(15).hotSpot(), QPoint(8, 8));
    QCOMPARE(cursorFor(11).hotSpot(), QPoint(10, 8));
}

void TestViewerGlue::cursorsAreDefinedOnce()
{
    SoQtViewerProxy proxy(nullptr);
    const QByteArray file = _folder.filePath("zoomCursor.png").toLatin1();
    const int first = proxy.defineCursor(file, 1, 2, -1);
    QVERIFY(first >= 40);
    QCOMPARE(proxy.defineCursor(file, 1, 2, -1), first + 1);
    QCOMPARE(proxy.defineCursor("/no/such/image.png", 1, 2, first), first);
    QCOMPARE(proxy.defineCursor("/no/such/image.png", 1, 2, -1), -1);
}

void TestViewerGlue::wheelEventsAreTranslated_data()
{
    QTest::addColumn<QPoint>("turn");
    QTest::addColumn<int>("rotation");
    QTest::addColumn<int>("orientation");
    QTest::newRow("vertical") << QPoint(0, -120) << -120 << 1;
    QTest::newRow("horizontal") << QPoint(240, 0) << 240 << 0;
    QTest::newRow("both") << QPoint(8, 120) << 120 << 1;
}

void TestViewerGlue::wheelEventsAreTranslated()
{
    QFETCH(QPoint, turn);
    SoQtMouseWheel device;
    device.setWindowSize(SbVec2s(200, 100));
    QWheelEvent event(
        QPointF(7, 0), QPointF(7, 0), QPoint(), turn, Qt::NoButton, Qt::ShiftModifier, Qt::NoScrollPhase, false);
    const auto* translated = static_cast<const SoMouseWheelEvent*>(device.translateEvent(&event));
    QVERIFY(translated);
    QTEST(int(translated->getWheelRotation()), "rotation");
    QTEST(int(translated->getWheelOrientation()), "orientation");
    QCOMPARE(translated->getPosition(), SbVec2s(7, 99));
    QVERIFY(translated->wasShiftDown() && !translated->wasCtrlDown());

    QEvent other(QEvent::User);
    QCOMPARE(device.translateEvent(&other), nullptr);
}

namespace {

/// Two rows of two pixels: blue and red below, black and white above.
const QByteArray rgbHeader = QByteArray::fromHex("01da0001000300020002000300000000000000ff").leftJustified(512, '\0');
const QByteArray rgbPixels = QByteArray::fromHex("00ff00ff 000000ff ff0000ff");

QByteArray packedRgb()
{
    // A run of two different values for each row of each channel, and a zero that ends it.
    QByteArray offsets;
    QByteArray lengths;
    QByteArray rows;
    for (int row = 0; row < 6; ++row) {
        offsets += QByteArray::fromHex("000002") + char(48 + 4 * row);
        lengths += QByteArray::fromHex("00000004");
        rows += char(0x82) + rgbPixels.mid(2 * row, 2) + '\0';
    }
    return QByteArray(rgbHeader).replace(2, 1, "\1") + offsets + lengths + rows;
}

} // namespace

void TestViewerGlue::texturesAreReadFromTheBottomUp_data()
{
    QTest::addColumn<QByteArray>("bytes");
    QImage image(2, 2, QImage::Format_RGB32);
    image.setPixelColor(0, 1, Qt::blue);
    image.setPixelColor(1, 1, Qt::red);
    image.setPixelColor(0, 0, Qt::black);
    image.setPixelColor(1, 0, Qt::white);
    for (const char* format : {"png", "bmp", "tiff"}) {
        QBuffer buffer;
        image.save(&buffer, format);
        QTest::newRow(format) << buffer.data();
    }
    QTest::newRow("rgb") << rgbHeader + rgbPixels;
    QTest::newRow("packed rgb") << packedRgb();
}

void TestViewerGlue::texturesAreReadFromTheBottomUp()
{
    QFETCH(QByteArray, bytes);
    QFile file(_folder.filePath("texture"));
    QVERIFY(file.open(QIODevice::WriteOnly));
    file.write(bytes);
    file.close();
    SbImage texture;
    QVERIFY(texture.readFile(file.fileName().toUtf8().constData()));
    SbVec2s size;
    int channels = 0;
    const auto* pixels = reinterpret_cast<const char*>(texture.getValue(size, channels));
    QVERIFY(size == SbVec2s(2, 2));
    QCOMPARE(channels, 3);
    QCOMPARE(QByteArray(pixels, 12).toHex(), QByteArray("0000ffff0000000000ffffff"));
}

void TestViewerGlue::damagedTexturesAreRefused()
{
    const QString name = _folder.filePath("texture");
    const QByteArray whole = packedRgb();
    std::mt19937 random(1);
    for (int i = 0; i < 2000; ++i) {
        QByteArray bytes = whole.left(int(random() % whole.size()) + 1);
        bytes[int(random() % bytes.size())] = char(random());
        QFile file(name);
        QVERIFY(file.open(QIODevice::WriteOnly));
        file.write(bytes);
        file.close();
        // Whether it shows something is as good as chance; it ends, and leaves the memory alone.
        SbImage().readFile(name.toUtf8().constData());
    }
    // More rows than the scene graph can count.
    QImage tall(1, 40'000, QImage::Format_RGB32);
    tall.fill(Qt::red);
    QVERIFY(tall.save(name, "png"));
    SbImage().readFile(name.toUtf8().constData());
    SbImage endless;
    endless.readFile("/dev/zero");
    QVERIFY(!endless.hasData());
}

void TestViewerGlue::theClockTicksOnlyForThoseWhoFollowIt()
{
    const auto runLoop = [] {
        QTimer::singleShot(300, qApp, &QCoreApplication::quit);
        InvRunMainLoop();
    };
    const auto* const clock = static_cast<SoSFTime*>(SoDB::getGlobalField("realTime"));
    runLoop();
    const SbTime stopped = clock->getValue();
    runLoop();
    QVERIFY(clock->getValue() == stopped);

    // An animation begins at its beginning, however long the clock has stood.
    void* const engine = InvCreateNodeFromName("SoElapsedTime");
    InvNodeRef(engine);
    const SbTime created = clock->getValue();
    QVERIFY(created > stopped);
    QTRY_VERIFY((runLoop(), clock->getValue() > created));
    InvNodeUnref(engine);
}

void TestViewerGlue::changesThroughOutputsReachAnIdleProgram()
{
    auto* const scene = new SoSeparator;
    scene->ref();
    auto* const shown = new SoCube;
    scene->addChild(shown);
    SoSFFloat input;
    SoFieldSensor output([](void* cube, SoSensor*) { static_cast<SoCube*>(cube)->width = 3; }, shown);
    output.setPriority(0);
    output.attach(&input);
    int pictures = 0;
    const auto draw = [](void* count, SoSensor*) {
        ++*static_cast<int*>(count);
        QCoreApplication::quit();
    };
    SoNodeSensor viewer(draw, &pictures);
    viewer.attach(scene);

    QTimer::singleShot(100, qApp, [&input] { input = 1; });
    QTimer patience;
    connect(&patience, &QTimer::timeout, [] { QCoreApplication::exit(1); });
    patience.start(5000);
    QCOMPARE(InvRunMainLoop(), 0);

    // A script that runs the events itself needn't end first. The timers of the first picture are over by then.
    QTimer::singleShot(200, qApp, [&] {
        input = 2;
        QTRY_COMPARE(pictures, 2);
    });
    InvRunMainLoop();
    scene->unref();
}

QTEST_MAIN(TestViewerGlue)
#include "TestViewerGlue.moc"
