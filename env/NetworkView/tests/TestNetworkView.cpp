#include "NetworkViewEnvironment.h"
#include "ORVATree.h"
#include "ORVAUndoManager.h"

#include <QApplication>
#include <QCursor>
#include <QDropEvent>
#include <QMimeData>
#include <QRandomGenerator>
#include <QScreen>
#include <QSignalSpy>

/// The network view in its user's hands. The pointer of the X server moves, so drags scroll and events compress as usual.
class TestNetworkView : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void init();
    void cleanup();
    void wholeSession();
    void connectorClicksAndDrags_data();
    void connectorClicksAndDrags();
    void shortDragLeavesModulesAlone();
    void shiftBandAddsToSelection();
    void modulesVanishUnderTheMouse_data();
    void modulesVanishUnderTheMouse();
    void keptPictureIsTheFreshOne();
    void thumbnailsAppear();
    void impossibleZoomIsRefused();
    void centersWhileCentering();

private:
    ORVAGLNetworkView& gl() { return *_view->glView(); }
    ORVAModule* add(const char* type, const QPoint& center, const char* name = nullptr);
    ORVAField* field(const char* name);
    /// The middle of a connector or, without a field, of a module, in view coordinates.
    QPoint at(const char* module, const char* fieldName = nullptr);

    void moveTo(const QPoint& point);
    void press(const QPoint& point, Qt::KeyboardModifiers modifiers = {});
    void release(const QPoint& point);
    void drag(const QPoint& from, const QPoint& to, Qt::KeyboardModifiers modifiers = {});
    void key(Qt::Key key) { QTest::keyClick(&gl(), key); }
    bool isCentered(const char* module)
    {
        return (at(module) - QPoint(gl().width(), gl().height()) / 2).manhattanLength() <= 2;
    }
    QImage picture();
    QString description();
    QStringList selected();

    std::unique_ptr<NetworkViewEnvironment> _environment;
    std::unique_ptr<ORVANetwork> _network;
    std::unique_ptr<ORVANetworkView> _view;
};

void TestNetworkView::initTestCase()
{
    _environment = std::make_unique<NetworkViewEnvironment>();
    // Beside the program's own definitions the kernel's test modules, and what reads raw files.
    const QString modules = QString::fromLocal8Bit(buildFolder()) + QStringLiteral("/lib/KXTestModules.def");
    _environment->write(
        QStringLiteral("loaders.def"),
        NetworkEnvironment::read(modules)
            + QStringLiteral("FileFormatLoader TestFields { extensions = \"dat, raw\" filenameField = string }\n"));
    orvaPrefs->setVariable(QStringLiteral("UserModulePath"), _environment->path(QStringLiteral(".")));
    orvaPrefs->setVariable(QStringLiteral("ModuleCache"), QStringLiteral("no"));
    orvaPrefs->setupFromPrefs();
    orvaPrefs->reloadGlobalTree();
}

void TestNetworkView::init()
{
    _network = std::make_unique<ORVANetwork>();
    _view = std::make_unique<ORVANetworkView>(nullptr);
    _view->resize(800, 600);
    _view->setNetwork(_network.get());
    _view->show();
    QVERIFY(QTest::qWaitForWindowExposed(_view.get()));
    moveTo({790, 5});
}

void TestNetworkView::cleanup()
{
    _view.reset();
    _network.reset();
    NetworkEnvironment::takeMessages();
}

ORVAModule* TestNetworkView::add(const char* type, const QPoint& center, const char* name)
{
    ORVAModule* const module = gl().addModuleAtPoint(QString::fromLatin1(type), center);
    if (name) {
        module->setName(QString::fromLatin1(name));
    }
    _network->deselectAll();
    return module;
}

ORVAField* TestNetworkView::field(const char* name)
{
    bool caseWarning = false;
    bool deprecated = false;
    return _network->lookupField(QString::fromLatin1(name), caseWarning, deprecated);
}

QPoint TestNetworkView::at(const char* module, const char* fieldName)
{
    ORVAModule* const found = _network->lookupModule(QString::fromLatin1(module));
    const QRect frame = found->frame();
    if (!fieldName) {
        return gl().mapWorldToView(frame.center());
    }
    const ORVAFieldConnector* const connector =
        ORVAModuleVisualImpl::connectorOf(found->lookupField(QString::fromLatin1(fieldName)));
    return gl().mapWorldToView(frame.topLeft() + connector->center());
}

void TestNetworkView::moveTo(const QPoint& point)
{
    QCursor::setPos(gl().mapToGlobal(point));
    QTest::qWait(10);
}

void TestNetworkView::press(const QPoint& point, Qt::KeyboardModifiers modifiers)
{
    moveTo(point);
    QTest::mousePress(&gl(), Qt::LeftButton, modifiers, point);
}

void TestNetworkView::release(const QPoint& point)
{
    moveTo(point);
    QTest::mouseRelease(&gl(), Qt::LeftButton, {}, point);
}

void TestNetworkView::drag(const QPoint& from, const QPoint& to, Qt::KeyboardModifiers modifiers)
{
    press(from, modifiers);
    for (int i = 1; i <= 4; ++i) {
        moveTo(from + (to - from) * i / 4);
    }
    release(to);
}

QImage TestNetworkView::picture()
{
    gl().updateView();
    QTest::qWait(60);
    const QPoint corner = gl().mapToGlobal({0, 0});
    return QGuiApplication::primaryScreen()->grabWindow(0, corner.x(), corner.y(), gl().width(), gl().height()).toImage();
}

QString TestNetworkView::description()
{
    QStringList lines;
    for (ORVAModule* const module : _network->modules()) {
        const QRect frame = module->frame();
        lines += QStringLiteral("%1 %2 at %3 %4").arg(module->type(), module->name()).arg(frame.center().x()).arg(
            frame.center().y());
        for (const ORVAField* const input : module->inputFields()) {
            if (input->connectedField()) {
                lines += QStringLiteral("%1 = %2").arg(input->fullName(), input->connectedField()->fullName());
            }
        }
    }
    lines.sort();
    return lines.join(QLatin1Char('\n'));
}

QStringList TestNetworkView::selected()
{
    QStringList names;
    for (const ORVAModule* const module : _network->selectedModules()) {
        names += module->objectName();
    }
    names.sort();
    return names;
}

void TestNetworkView::wholeSession()
{
    // A file from the desktop gets a module that reads it.
    QMimeData file;
    file.setUrls({QUrl::fromLocalFile(QStringLiteral("/data/HEAD.RAW"))});
    const QPoint place(104, 104);
    QDragEnterEvent enter(place, Qt::CopyAction, &file, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(&gl(), &enter);
    QVERIFY(enter.isAccepted());
    QDropEvent drop(place, Qt::CopyAction, &file, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(&gl(), &drop);
    QVERIFY(drop.isAccepted());
    QCOMPARE(field("TestFields.string")->stringValue(), QStringLiteral("/data/HEAD.RAW"));

    QVERIFY(gl().addModuleAtCenter(QStringLiteral("TestFormula")));
    QVERIFY(gl().addModuleAtCenter(QStringLiteral("TestSum")));
    QCOMPARE(selected(), QStringList(QStringLiteral("TestSum")));
    // The second module half covers the first.
    drag(at("TestSum"), QPoint(304, 200));
    drag(at("TestFormula", "output0"), at("TestSum", "input0"));
    drag(at("TestSum", "input1"), at("TestFormula", "output0"));
    QVERIFY(field("TestSum.input1")->isConnected());
    _network->undo();
    QVERIFY(!field("TestSum.input1")->isConnected());

    drag({20, 20}, at("TestFields") + QPoint(5, 5));
    QCOMPARE(selected(), QStringList(QStringLiteral("TestFields")));
    drag(at("TestFields"), {600, 400});
    key(Qt::Key_Right);
    key(Qt::Key_Up);

    _network->copySelection();
    gl().pasteSelection();
    QCOMPARE(selected(), QStringList(QStringLiteral("TestFields1")));
    QTest::keyClicks(&gl(), QStringLiteral("++-"));
    QVERIFY(qAbs(gl().zoomFactor() - 1.152F) < 0.001F);

    gl().centerViewAtModule(_network->lookupModule(QStringLiteral("TestSum")), true, 1);
    QTRY_VERIFY(isCentered("TestSum"));
    QCOMPARE(gl().zoomFactor(), 1.0F);

    QCOMPARE(
        description(),
        QStringLiteral("TestFields TestFields at 616 384\n"
                       "TestFields TestFields1 at 392 296\n"
                       "TestFormula TestFormula at 444 320\n"
                       "TestSum TestSum at 304 200\n"
                       "TestSum.input0 = TestFormula.output0"));
}

void TestNetworkView::connectorClicksAndDrags_data()
{
    QTest::addColumn<QString>("from");
    QTest::addColumn<QPoint>("way");
    QTest::addColumn<QString>("to");
    QTest::addColumn<QString>("remaining");
    const QString both = QStringLiteral("sum.input0 sum.input1");
    QTest::newRow("click on an input") << "sum.input0" << QPoint() << QString() << both;
    QTest::newRow("click on an output") << "image.output0" << QPoint() << QString() << both;
    QTest::newRow("slip off an input") << "sum.input0" << QPoint(0, 60) << QString() << "sum.input1";
    QTest::newRow("slip off an output") << "image.output0" << QPoint(90, -40) << QString() << QString();
    QTest::newRow("onto another kind") << "image.output0" << QPoint() << "objects.inObject" << both;
    QTest::newRow("near a free input") << "image.output0" << QPoint(0, 12) << "scale.input0"
                                       << "sum.input0 sum.input1 scale.input0";
}

void TestNetworkView::connectorClicksAndDrags()
{
    QFETCH(QString, from);
    QFETCH(QPoint, way);
    QFETCH(QString, to);
    QFETCH(QString, remaining);
    add("TestFormula", {300, 400}, "image");
    add("TestSum", {300, 200}, "sum");
    add("TestScale", {500, 200}, "scale");
    add("TestObjects", {100, 200}, "objects");
    QVERIFY(field("sum.input0")->connectFrom(field("image.output0")));
    QVERIFY(field("sum.input1")->connectFrom(field("image.output0")));

    const auto position = [this](const QString& name) {
        return at(name.section('.', 0, 0).toLatin1(), name.section('.', 1).toLatin1());
    };
    const QPoint start = position(from);
    drag(start, (to.isEmpty() ? start : position(to)) + way);

    QStringList connected;
    for (const char* name : {"sum.input0", "sum.input1", "scale.input0"}) {
        if (field(name)->isConnected()) {
            connected += QString::fromLatin1(name);
        }
    }
    QCOMPARE(connected.join(' '), remaining);
}

void TestNetworkView::shortDragLeavesModulesAlone()
{
    ORVAModule* const module = add("TestFormula", {304, 304});
    const QRect frame = module->frame();
    drag(at("TestFormula"), at("TestFormula") + QPoint(4, 4));
    QCOMPARE(module->frame(), frame);
    drag(at("TestFormula"), at("TestFormula") + QPoint(43, 0));
    QVERIFY(module->frame().left() > frame.left());
    QCOMPARE(module->frame().center().x() % 8, 0);
}

void TestNetworkView::shiftBandAddsToSelection()
{
    add("TestFormula", {104, 104}, "first");
    add("TestFormula", {304, 104}, "second");
    add("TestFormula", {504, 104}, "third");
    drag({20, 30}, {180, 180});
    // Up and to the left selects as well.
    drag({400, 180}, {220, 30}, Qt::ShiftModifier);
    QCOMPARE(selected().join(' '), QStringLiteral("first second"));
    press(at("first"), Qt::ShiftModifier);
    release(at("first"));
    QCOMPARE(selected().join(' '), QStringLiteral("second"));
    drag({600, 30}, {440, 180});
    QCOMPARE(selected().join(' '), QStringLiteral("third"));
}

void TestNetworkView::modulesVanishUnderTheMouse_data()
{
    QTest::addColumn<bool>("dragging");
    QTest::addColumn<QString>("victim");
    QTest::newRow("hovering") << false << "image";
    QTest::newRow("source of a dragged connection") << true << "image";
    QTest::newRow("its target") << true << "sum";
}

void TestNetworkView::modulesVanishUnderTheMouse()
{
    QFETCH(bool, dragging);
    QFETCH(QString, victim);
    add("TestFormula", {300, 400}, "image");
    add("TestSum", {300, 200}, "sum");
    const QPoint output = at("image", "output0");
    const QPoint input = at("sum", "input0");
    if (dragging) {
        press(output);
        moveTo(input);
    } else {
        moveTo(output);
    }
    _network->removeModule(_network->lookupModule(victim));
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    moveTo(input + QPoint(3, 3));
    moveTo(output);
    if (dragging) {
        release(output + QPoint(80, 0));
    }
    moveTo({700, 20});
    QCOMPARE(_network->modules().size(), 1);
}

void TestNetworkView::keptPictureIsTheFreshOne()
{
    QRandomGenerator random(7);
    const auto anywhere = [&random] { return QPoint(random.bounded(1200), random.bounded(900)); };
    for (int i = 0; i < 14; ++i) {
        add(i % 3 ? "TestSum" : "TestFormula", anywhere());
    }
    const ORVAModuleList modules = _network->modules();
    for (ORVAModule* const target : modules) {
        for (ORVAField* const input : target->inputFields()) {
            ORVAModule* const source = modules.at(random.bounded(modules.size()));
            if (source->inputFields().isEmpty()) {
                input->connectFrom(source->outputFields().first());
            }
        }
    }
    for (int round = 0; round < 3; ++round) {
        for (int i = 0; i < 5; ++i) {
            QTest::mousePress(&gl(), Qt::MiddleButton, {}, {400, 300});
            moveTo({300 + random.bounded(200), 200 + random.bounded(200)});
            QTest::mouseRelease(&gl(), Qt::MiddleButton, {}, {400, 300});
            if (ORVAModule* const module = _network->getModuleAt(gl().mapViewToWorld({400, 300}))) {
                drag(gl().mapWorldToView(module->frame().center()), {random.bounded(700), random.bounded(500)});
            }
        }
        moveTo({795, 595});
        const QImage kept = picture();
        // A view that has drawn nothing yet has nothing to keep.
        const float x = gl().originX();
        const float y = gl().originY();
        gl().setZoomFactor(1.5);
        gl().setZoomFactor(1);
        gl().setOrigin(x, y);
        const QImage fresh = picture();
        int different = 0;
        for (int row = 0; row < kept.height(); ++row) {
            for (int column = 0; column < kept.width(); ++column) {
                const QRgb a = kept.pixel(column, row);
                const QRgb b = fresh.pixel(column, row);
                different += qAbs(qRed(a) - qRed(b)) + qAbs(qGreen(a) - qGreen(b)) + qAbs(qBlue(a) - qBlue(b)) > 12;
            }
        }
        QCOMPARE(different, 0);
    }
}

void TestNetworkView::thumbnailsAppear()
{
    ORVAModule* const module = add("TestFormula", {400, 300});
    module->setSelected(true);
    const QImage plain = picture();
    ORVANetworkPrefs::self()->setShowConnectorImagePreview(true);
    picture();
    QTest::qWait(250);
    const QImage withPreview = picture();
    ORVANetworkPrefs::self()->setShowConnectorImagePreview(false);
    // The formula's image has a dark and a bright side.
    const QPoint above = gl().mapWorldToView({module->frame().center().x(), module->frame().top() - 40});
    const int left = qGray(withPreview.pixel(above - QPoint(24, 0)));
    const int right = qGray(withPreview.pixel(above + QPoint(24, 0)));
    QVERIFY2(qAbs(left - right) >= 30, qPrintable(QStringLiteral("%1 %2").arg(left).arg(right)));
    QVERIFY(plain.pixel(above) != withPreview.pixel(above - QPoint(24, 0)));
}

void TestNetworkView::impossibleZoomIsRefused()
{
    gl().setZoomFactor(2);
    NetworkEnvironment::takeMessages();
    gl().setZoomFactor(0);
    QVERIFY(NetworkEnvironment::takeMessages().contains(QStringLiteral("Cannot set the network zoom to \"0\"")));
    gl().setZoomFactor(-1);
    QCOMPARE(gl().zoomFactor(), 2.0F);
    gl().zoomToCenter(-3);
    QVERIFY(gl().zoomFactor() > 0);
}

void TestNetworkView::centersWhileCentering()
{
    add("TestFormula", {304, 304}, "near");
    add("TestFormula", {2304, 1304}, "far");
    gl().centerViewAtModule(_network->lookupModule(QStringLiteral("far")));
    QTest::qWait(100);
    gl().centerViewAtModule(_network->lookupModule(QStringLiteral("near")));
    QTRY_VERIFY(isCentered("near"));
    QTest::qWait(200);
    QVERIFY(isCentered("near"));
    QVERIFY(!NetworkEnvironment::takeMessages().contains(QStringLiteral("operation")));
}

int main(int argc, char** argv)
{
    NetworkViewEnvironment::requestOpenGL();
    QApplication application(argc, argv);
    TestNetworkView test;
    return QTest::qExec(&test, argc, argv);
}

#include "TestNetworkView.moc"
