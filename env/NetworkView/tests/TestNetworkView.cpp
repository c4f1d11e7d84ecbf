#include "NetworkViewEnvironment.h"
#include "ORVAGLTexture.h"
#include "ORVATree.h"
#include "ORVAUndoManager.h"

#include <QApplication>
#include <QCursor>
#include <QDropEvent>
#include <QMimeData>
#include <QRandomGenerator>
#include <QScreen>
#include <QScrollBar>
#include <QSignalSpy>

#include <xcb/xcb.h>

static bool isNear(QRgb a, QRgb b)
{
    return qAbs(qRed(a) - qRed(b)) + qAbs(qGreen(a) - qGreen(b)) + qAbs(qBlue(a) - qBlue(b)) <= 12;
}

/// The network view in its user's hands: the X server's pointer moves, and pictures are taken from the screen.
class TestNetworkView : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void init();
    void cleanup();
    void wholeSession();
    void aModulesOwnCommandGetsDroppedFilesAlone();
    void connectorClicksAndDrags_data();
    void connectorClicksAndDrags();
    void closeConnectorsConnectFromAfar();
    void shortDragLeavesModulesAlone();
    void shiftBandAddsToSelection();
    void modulesVanishUnderTheMouse_data();
    void modulesVanishUnderTheMouse();
    void keptPictureIsTheFreshOne_data();
    void keptPictureIsTheFreshOne();
    void thumbnailsAreComputedOutsideThePaint();
    void thumbnailsOfAnyImage_data();
    void thumbnailsOfAnyImage();
    void boxesAreAsLargeAsInStoredNetworks();
    void groupsGrowSlots();
    void connectionsShow();
    void badgeFadesAway();
    void modulesCascadeAndPasteInTheMiddle();
    void fittingAndScrollBars();
    void hasItsSizeWithoutAWindowManager();
    void dragScrollsAtTheBorder();
    void impossibleZoomIsRefused();
    void centersWhileCentering();

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    ORVAGLNetworkView& gl() { return *_view->glView(); }
    ORVAModule* add(const char* type, const QPoint& center, const char* name = nullptr);
    ORVAField* field(const char* name);
    /// The middle of a connector or, without a field, of a module, in view coordinates.
    QPoint at(const char* module, const char* fieldName = nullptr);

    void moveTo(const QPoint& point);
    void press(const QPoint& point, Qt::KeyboardModifiers modifiers = {});
    void release(const QPoint& point);
    void drag(const QPoint& from, const QPoint& to, Qt::KeyboardModifiers modifiers = {});
    /// A file from the desktop.
    void drop(const char* name, const QPoint& place);
    void key(Qt::Key key) { QTest::keyClick(&gl(), key); }
    bool isCentered(const char* module)
    {
        return (at(module) - QPoint(gl().width(), gl().height()) / 2).manhattanLength() <= 2;
    }
    /// Straight to the view, for moves with modifiers.
    void sendMove(const QPoint& point, Qt::KeyboardModifiers modifiers);
    /// What the screen shows, without a repaint.
    QImage picture();
    QImage freshPicture();
    QString description();
    QStringList selected();

    std::unique_ptr<NetworkViewEnvironment> _environment;
    std::unique_ptr<ORVANetwork> _network;
    std::unique_ptr<ORVANetworkView> _view;
    QPoint _lastMove;
};

void TestNetworkView::initTestCase()
{
    _environment = std::make_unique<NetworkViewEnvironment>();
    // Beside the program's own definitions the kernel's test modules, and what reads raw files.
    const QString modules = QString::fromLocal8Bit(buildFolder()) + QStringLiteral("/lib/KXTestModules.def");
    _environment->write(
        QStringLiteral("loaders.def"),
        NetworkEnvironment::read(modules) +
            QStringLiteral(R"(FileFormatLoader TestFields { extensions = "dat, raw" filenameField = string }
FileFormatLoader Receiver { extensions = img filenameField = file }
MacroModule Receiver {
  scriptOnly = yes
  Interface { Parameters { Field file { type = String } } }
  Commands { droppedFileCommand = take }
}
)"));
    orvaPrefs->setVariable(QStringLiteral("UserModulePath"), _environment->path(QStringLiteral(".")));
    orvaPrefs->setVariable(QStringLiteral("ModuleCache"), QStringLiteral("no"));
    orvaPrefs->setupFromPrefs();
    // The help pages are written beside it.
    orvaPrefs->setVariable(QStringLiteral("EXECUTABLES"), _environment->path(QStringLiteral("bin")));
    orvaPrefs->reloadGlobalTree();
}

void TestNetworkView::init()
{
    _network = std::make_unique<ORVANetwork>();
    _view = std::make_unique<ORVANetworkView>(nullptr);
    _view->resize(800, 600);
    _view->move(100, 100);
    _view->setNetwork(_network.get());
    _view->show();
    QVERIFY(QTest::qWaitForWindowExposed(_view.get()));
    gl().installEventFilter(this);
    moveTo({750, 5});
}

void TestNetworkView::cleanup()
{
    _view.reset();
    _network.reset();
    ORVANetworkPrefs::self()->setShowConnectorDetailInfo(false);
    ORVANetworkPrefs::self()->setShowConnectorImagePreview(false);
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

bool TestNetworkView::eventFilter(QObject* /*watched*/, QEvent* event)
{
    if (event->type() == QEvent::MouseMove) {
        _lastMove = static_cast<QMouseEvent*>(event)->pos();
    } else if (event->type() == QEvent::Enter) {
        _lastMove = static_cast<QEnterEvent*>(event)->pos();
    }
    return false;
}

void TestNetworkView::moveTo(const QPoint& point)
{
    if (QCursor::pos() != gl().mapToGlobal(point)) {
        _lastMove = {-1, -1};
        QCursor::setPos(gl().mapToGlobal(point));
        QVERIFY(QTest::qWaitFor([&] { return _lastMove == point; }, 30000));
    }
}

void TestNetworkView::sendMove(const QPoint& point, Qt::KeyboardModifiers modifiers)
{
    QMouseEvent move(QEvent::MouseMove, point, gl().mapToGlobal(point), Qt::NoButton, Qt::LeftButton, modifiers);
    QCoreApplication::sendEvent(&gl(), &move);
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
    const QPoint corner = gl().mapToGlobal({0, 0});
    return QGuiApplication::primaryScreen()
        ->grabWindow(0, corner.x(), corner.y(), gl().width(), gl().height())
        .toImage();
}

QImage TestNetworkView::freshPicture()
{
    // Nothing is kept from another zoom.
    const float zoom = gl().zoomFactor();
    gl().updateView();
    gl().setZoomFactor(zoom * 2);
    gl().setZoomFactor(zoom);
    return picture();
}

QString TestNetworkView::description()
{
    QStringList lines;
    for (ORVAModule* const module : _network->modules()) {
        const QRect frame = module->frame();
        lines += QStringLiteral("%1 %2 at %3 %4")
                     .arg(module->type(), module->name())
                     .arg(frame.center().x())
                     .arg(frame.center().y());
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

void TestNetworkView::drop(const char* name, const QPoint& place)
{
    QMimeData file;
    file.setUrls({QUrl::fromLocalFile(QString::fromLatin1(name))});
    QDragEnterEvent enter(place, Qt::CopyAction, &file, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(&gl(), &enter);
    QVERIFY(enter.isAccepted());
    QDropEvent drop(place, Qt::CopyAction, &file, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(&gl(), &drop);
    QVERIFY(drop.isAccepted());
}

void TestNetworkView::wholeSession()
{
    // A file from the desktop gets a module that reads it.
    drop("/data/HEAD.RAW", {104, 104});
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
    drag(at("TestSum", "input0"), {700, 20});
    QVERIFY(!field("TestSum.input0")->isConnected());
    _network->undo();
    QVERIFY(field("TestSum.input0")->isConnected());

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
    QTRY_COMPARE(gl().zoomFactor(), 1.0F);

    QCOMPARE(
        description(), QStringLiteral("TestFields TestFields at 616 384\n"
                                      "TestFields TestFields1 at 392 296\n"
                                      "TestFormula TestFormula at 444 320\n"
                                      "TestSum TestSum at 304 200\n"
                                      "TestSum.input0 = TestFormula.output0"));
}

void TestNetworkView::aModulesOwnCommandGetsDroppedFilesAlone()
{
    const QSignalSpy command(add("Receiver", {104, 104}), &ORVAModule::moduleDroppedFile);
    drop("/data/head.img", at("Receiver"));
    drop("/data/head.raw", at("Receiver"));
    QCOMPARE(command.size(), 2);
    QCOMPARE(field("Receiver.file")->stringValue(), QString());
    QCOMPARE(_network->modules().size(), 1);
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
    QTest::newRow("tap on an input") << "sum.input0" << QPoint(0, 8) << QString() << both;
    QTest::newRow("tap on an output") << "image.output0" << QPoint(0, -8) << QString() << both;
    QTest::newRow("slip off an input") << "sum.input0" << QPoint(0, 60) << QString() << "sum.input1";
    QTest::newRow("slip off an output") << "image.output0" << QPoint(90, -40) << QString() << QString();
    QTest::newRow("onto another kind") << "image.output0" << QPoint() << "objects.inObject" << both;
    QTest::newRow("onto an occupied input") << "image.output0" << QPoint() << "sum.input0" << both;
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
    _network->undoManager()->clear();
    const QPoint start = position(from);
    drag(start, (to.isEmpty() ? start : position(to)) + way);

    QStringList connected;
    for (const char* name : {"sum.input0", "sum.input1", "scale.input0"}) {
        if (field(name)->isConnected()) {
            connected += QString::fromLatin1(name);
        }
    }
    QCOMPARE(connected.join(' '), remaining);

    // One step back, however many connections the drag has changed.
    _network->undo();
    QVERIFY(field("sum.input0")->isConnected() && field("sum.input1")->isConnected());
    QVERIFY(!field("scale.input0")->isConnected());
}

void TestNetworkView::closeConnectorsConnectFromAfar()
{
    add("TestFormula", {304, 304}, "image");
    add("TestScale", {304, 240}, "scale");
    gl().setZoomFactor(0.25F);
    drag(at("image", "output0"), at("scale", "input0"));
    QVERIFY(field("scale.input0")->isConnected());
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
    QTest::addColumn<QString>("grip");
    QTest::addColumn<QString>("victim");
    QTest::addColumn<bool>("undoable");
    QTest::addColumn<bool>("movesOn");
    const char* const cases[][3] = {
        {"hovering", "", "image"},
        {"source of a dragged connection", "output0", "image"},
        {"its target", "output0", "sum"},
        {"dragged module", "box", "image"}};
    for (const auto& [name, grip, victim] : cases) {
        for (const int variant : {0, 1, 2, 3}) {
            QTest::addRow("%s %d", name, variant) << grip << victim << bool(variant & 1) << bool(variant & 2);
        }
    }
}

void TestNetworkView::modulesVanishUnderTheMouse()
{
    QFETCH(QString, grip);
    QFETCH(QString, victim);
    QFETCH(bool, undoable);
    QFETCH(bool, movesOn);
    add("TestFormula", {300, 400}, "image");
    add("TestSum", {300, 200}, "sum");
    add("TestScale", {500, 200}, "scale");
    QVERIFY(field("scale.input0")->connectFrom(field("image.output0")));
    const QPoint start = at("image", grip == QLatin1String("box") ? nullptr : "output0");
    QPoint end = grip.isEmpty() ? start : at("sum", "input0");
    if (!grip.isEmpty()) {
        press(start);
    }
    moveTo(end);
    // An undo step keeps the module alive.
    _network->internalRemoveModule(_network->lookupModule(victim), undoable);
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    if (movesOn) {
        end += QPoint(1, 1);
    }
    release(end);
    moveTo({700, 20});
    QCOMPARE(_network->modules().size(), 2);
    if (victim == QLatin1String("sum")) {
        QVERIFY(field("scale.input0")->isConnected());
    } else {
        QVERIFY(!field("sum.input0")->isConnected());
    }
}

void TestNetworkView::keptPictureIsTheFreshOne_data()
{
    QTest::addColumn<float>("zoom");
    QTest::newRow("titles wider than boxes") << 0.375F;
    QTest::newRow("100 %") << 1.0F;
    QTest::newRow("close") << 2.0F;
}

void TestNetworkView::keptPictureIsTheFreshOne()
{
    QFETCH(float, zoom);
    QRandomGenerator random(7);
    const auto anywhere = [&random] { return QPoint(60 + random.bounded(660), 60 + random.bounded(460)); };
    gl().setZoomFactor(zoom);
    for (int i = 0; i < 14; ++i) {
        const QByteArray name = "aModuleWithALongName" + QByteArray::number(i);
        add(i % 3 ? "TestSum" : "TestFormula", gl().mapViewToWorld(anywhere()), name);
    }
    const ORVAModuleList modules = _network->modules();
    const auto anyModule = [&] { return modules.at(random.bounded(modules.size())); };
    for (ORVAModule* const target : modules) {
        for (ORVAField* const input : target->inputFields()) {
            ORVAModule* const source = anyModule();
            if (source->inputFields().isEmpty()) {
                input->connectFrom(source->outputFields().first());
            }
        }
    }
    QVERIFY(field("aModuleWithALongName0.offset")->connectFrom(field("aModuleWithALongName3.offset")));
    ORVANetworkPrefs::self()->setShowConnectorDetailInfo(true);

    // No events are processed before the button is released: a repaint of everything would hide what was left out.
    const auto check = [this](Qt::MouseButton button, const QPoint& from, const QPoint& to) {
        gl().repaint();
        QTest::mousePress(&gl(), button, {}, from);
        for (int i = 1; i <= 5; ++i) {
            sendMove(from + (to - from) * i / 5, {});
        }
        const QImage kept = picture();
        const QImage fresh = freshPicture();
        QTest::mouseRelease(&gl(), button, {}, to);
        int different = 0;
        for (int row = 0; row < kept.height(); ++row) {
            for (int column = 0; column < kept.width(); ++column) {
                different += !isNear(kept.pixel(column, row), fresh.pixel(column, row));
            }
        }
        return different;
    };
    for (int round = 0; round < 4; ++round) {
        // By whole world units, or the fresh picture would lie on other pixels.
        const QPoint way = (anywhere() - anywhere()) / 24 * 6;
        QCOMPARE(check(Qt::MiddleButton, {400, 300}, QPoint(400, 300) + way), 0);
        const QByteArray name = anyModule()->name().toLatin1();
        QCOMPARE(check(Qt::LeftButton, at(name), anywhere()), 0);
        QCOMPARE(check(Qt::LeftButton, at(name, "output0"), anywhere()), 0);
        QCOMPARE(check(Qt::LeftButton, {2, 2}, anywhere()), 0);
    }
}

void TestNetworkView::thumbnailsAreComputedOutsideThePaint()
{
    ORVAModule* const module = add("TestFormula", {400, 300}, "image");
    module->setSelected(true);
    ORVANetworkPrefs::self()->setShowConnectorImagePreview(true);
    freshPicture();
    QCOMPARE(field("image.numPages")->stringValue(), QStringLiteral("0"));

    // The formula's image gets brighter to the right, and from slice to slice.
    const QPoint above = gl().mapWorldToView({module->frame().center().x(), module->frame().top() - 30});
    const auto grey = [&](int x) { return qGray(picture().pixel(above + QPoint(x, 0))); };
    QTRY_VERIFY(grey(24) - grey(-24) >= 30);
    const int first = grey(0);
    press(above);
    sendMove(above + QPoint(0, 20), {});
    release(above);
    QTRY_VERIFY(grey(0) >= first + 30);
    QCOMPARE(selected(), QStringList(QStringLiteral("image")));
}

void TestNetworkView::thumbnailsOfAnyImage_data()
{
    QTest::addColumn<QString>("extent");
    QTest::addColumn<QSize>("size");
    QTest::newRow("one voxel, without a range") << "1 1 1 1 1 1" << QSize(1, 1);
    QTest::newRow("wide") << "1024 512 3 1 1 1" << QSize(64, 32);
    QTest::newRow("a line") << "1 1000 1 1 1 1" << QSize(1, 64);
    QTest::newRow("six channels") << "20 10 1 6 1 1" << QSize(20, 10);
    QTest::newRow("a slide that the cache can't hold") << "20000 20000 1 3 1 1" << QSize(0, 0);
}

void TestNetworkView::thumbnailsOfAnyImage()
{
    QFETCH(QString, extent);
    QFETCH(QSize, size);
    add("TestFormula", {400, 300}, "image");
    field("image.extent")->setStringValue(extent);
    void* const image = field("image.output0")->getInputKXField();
    ORVAGLTexture texture;
    QCOMPARE(texture.setImageFromKX(image, 0, 0, 64), !size.isEmpty());
    QVERIFY(!texture.setImageFromKX(image, 99, 0, 8));
    QCOMPARE(QSize(texture.width(), texture.height()), size);
}

void TestNetworkView::boxesAreAsLargeAsInStoredNetworks()
{
    // Another font than one with Arial's widths would change them.
    ORVANetworkPrefs::self()->setSnapToGrid(false);
    QCOMPARE(add("TestFormula", {100, 100})->frame().size(), QSize(99, 50));
    ORVANetworkPrefs::self()->setSnapToGrid(true);
    ORVAModule* const named = add("TestFormula", {-301, 301}, "image");
    QCOMPARE(named->frame(), QRect(-355, 273, 104, 64));
    named->updateLayout();
    QCOMPARE(named->frame(), QRect(-355, 273, 104, 64));
}

void TestNetworkView::groupsGrowSlots()
{
    _environment->define(
        QStringLiteral("scene.def"),
        QStringLiteral("InventorModule SoGroup { comment = group } InventorModule SoCube { comment = cube }"));
    ORVAModule* const group = add("SoGroup", {300, 200}, "group");
    add("SoCube", {200, 400}, "first");
    add("SoCube", {400, 400}, "second");
    const auto slot = [&](int index) {
        const ORVAFieldConnector* const connector = ORVAModuleVisualImpl::connectorOf(group->inputFields()[index]);
        return gl().mapWorldToView(group->frame().topLeft() + connector->center());
    };
    const auto children = [&] {
        QStringList names;
        for (const ORVAField* const input : group->inputFields()) {
            names += input->isConnected() ? input->connectedField()->fullName() : QStringLiteral("-");
        }
        return names.join(' ');
    };
    drag(at("first", "self"), slot(0));
    drag(at("second", "self"), slot(0));
    QCOMPARE(children(), QStringLiteral("- second.self - first.self -"));
    drag(slot(1), {100, 100});
    QCOMPARE(children(), QStringLiteral("- first.self -"));
}

void TestNetworkView::connectionsShow()
{
    add("TestFormula", {304, 400}, "image");
    add("TestScale", {304, 200}, "scale");
    add("TestObjects", {504, 200}, "objects");
    const QPoint between(at("image", "output0").x(), 300);
    QVERIFY(isNear(freshPicture().pixel(between), ORVANetworkPrefs::networkBgColor()));

    // Whichever is the line's middle pixel, its strongest colour is the one of the line.
    const auto strongest = [this](const QPoint& point) {
        const QRgb color = picture().pixel(point);
        const int most = std::max({qRed(color), qGreen(color), qBlue(color)});
        const int least = std::min({qRed(color), qGreen(color), qBlue(color)});
        return most - least < 30 ? "none" : most == qRed(color) ? "red" : most == qGreen(color) ? "green" : "blue";
    };
    press(at("image", "output0"));
    moveTo(at("objects", "inObject"));
    QCOMPARE(strongest((at("image", "output0") + at("objects", "inObject")) / 2), "red");
    moveTo(at("scale", "input0"));
    QCOMPARE(strongest(between), "green");
    release(at("scale", "input0"));
    QCOMPARE(strongest(between), "blue");
}

void TestNetworkView::badgeFadesAway()
{
    _environment->define(
        QStringLiteral("draft.def"), QStringLiteral("MacroModule Draft { status = work-in-progress }"));
    orvaPrefs->setVariable(QStringLiteral("StelmarInternal"), QStringLiteral("true"));
    orvaPrefs->setRegistryBool(QStringLiteral("ModuleShowDevelopmentStatusInitially"), true);
    orvaPrefs->setRegistryFloat(QStringLiteral("ModuleDevelopmentStatusDisplayPeriod"), 0.1F);
    ORVANetworkPrefs::self()->setupFromPrefs();
    const QRect frame = add("Draft", {304, 304})->frame();
    const QPoint aboveTheBox = gl().mapWorldToView(frame.topRight() + QPoint(-10, -3));
    const auto hasBadge = [&] { return !isNear(picture().pixel(aboveTheBox), ORVANetworkPrefs::networkBgColor()); };
    gl().repaint();
    QVERIFY(hasBadge());
    QTRY_VERIFY_WITH_TIMEOUT(!hasBadge(), 30000);
}

void TestNetworkView::modulesCascadeAndPasteInTheMiddle()
{
    const QPoint middle(gl().width() / 2, gl().height() / 2);
    for (int i = 0; i < 3; ++i) {
        QCOMPARE(gl().addModuleAtCenter(QStringLiteral("TestSum"))->frame().topLeft(), middle + i * QPoint(16, 16));
    }
    QVERIFY(!gl().addModuleAtCenter(QStringLiteral("NoSuchModule")));
    _network->copySelection();
    gl().setOrigin(1000, 0);
    gl().pasteSelection();
    QVERIFY((at("TestSum3") - middle).manhattanLength() <= 8);
}

void TestNetworkView::fittingAndScrollBars()
{
    const QRect first = add("TestFormula", {-2000, 0}, "first")->frame();
    gl().showAll();
    QCOMPARE(gl().zoomFactor(), 1.0F);
    QVERIFY(isCentered("first"));

    const QRect second = add("TestFormula", {2000, 304}, "second")->frame();
    gl().repaint();
    for (QScrollBar* const bar : _view->findChildren<QScrollBar*>()) {
        bar->setValue(bar->maximum());
    }
    QCOMPARE(gl().mapWorldToView(second.bottomRight() + QPoint(1, 1)), QPoint(gl().width(), gl().height()));

    gl().showAllWithTimer();
    QTRY_COMPARE(gl().originX(), float(first.left()));
    QVERIFY(qAbs(gl().mapWorldToView(second.topRight()).x() - gl().width()) <= 1);
}

void TestNetworkView::hasItsSizeWithoutAWindowManager()
{
    // This one never carries out what it is asked for.
    xcb_connection_t* const manager = xcb_connect(nullptr, nullptr);
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(manager)).data->root;
    const uint32_t requests = XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT;
    free(xcb_request_check(manager, xcb_change_window_attributes_checked(manager, root, XCB_CW_EVENT_MASK, &requests)));
    const ORVANetworkView view(nullptr);
    const QWidget* const inner = view.findChild<ORVAGLNetworkView*>();
    QGuiApplication::sync();
    xcb_get_geometry_reply_t* const place =
        xcb_get_geometry_reply(manager, xcb_get_geometry(manager, xcb_window_t(inner->winId())), nullptr);
    const QSize size(place->width, place->height);
    free(place);
    xcb_disconnect(manager);
    QCOMPARE(size, inner->size());
}

void TestNetworkView::dragScrollsAtTheBorder()
{
    ORVAModule* const module = add("TestFormula", {104, 304}, "image");
    press(at("image"));
    moveTo({50, 304});
    QCursor::setPos(gl().mapToGlobal({-40, 304}));
    QTRY_VERIFY(gl().originX() <= -48);
    QVERIFY(module->frame().right() < -30);
    release({50, 304});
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

    // A drag with Alt zooms, however far one move goes.
    gl().setZoomFactor(1);
    press({400, 10});
    for (const int y : {266, 580}) {
        const float before = gl().zoomFactor();
        sendMove({400, y}, Qt::AltModifier);
        QVERIFY(gl().zoomFactor() > before && gl().zoomFactor() < 100);
    }
    release({400, 10});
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
