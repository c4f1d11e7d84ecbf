#include "../../Controls/tests/PanelEnvironment.h"
#include "ActiveWindow.h"

#include <QDialog>
#include <QLabel>
#include <QMainWindow>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QSignalSpy>
#include <QTimer>

#include <xcb/xcb.h>

namespace {

constexpr int modes = ORVAModule::WindowIsMainWindow | ORVAModule::WindowHasParent | ORVAModule::WindowIsPlainWidget;

const QString smallWindow = QStringLiteral("Empty { name = x w = 200 h = 100 }");

int panelCount()
{
    return ORVAPanelManager::self()->panels().size();
}

void destroyClosedWindows()
{
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

} // namespace

class TestWindows : public QObject
{
    Q_OBJECT

public:
    /// As with a window manager, which Qt asks to activate windows. It then takes them for active by itself.
    static void initMain();

private slots:
    void initTestCase();
    void init() { _environment->takeMessages(); }
    void cleanup() { _environment->network().clear(); }

    void scriptsOpenFindMoveVetoAndClose();
    void windowsComeBackWhereTheyStood();
    void windowsOutsideTheScreenAreNotFollowed();
    void largeWindowsOpenWithinTheScreen();
    void windowsFitTheirContentAtOnce();
    void scriptsMaySizeTheirWindowBeforeItIsShown();
    void flagsChooseTheForm_data();
    void flagsChooseTheForm();
    void titlesFollowTheModule();
    void openPanelsChangeTheirForm();
    void panelsShowAndHideWithTheirNetwork();
    void hiddenPanelsGetNoKeys();
    void deletedPanelsAreForgotten();
    void dialogsCloseOnlyWhenAllowed();
    void windowsAreDragged();
    void windowsStandBesideControls();
    void emptyWindowsSaySo();
    void onlyPendingCallsOutliveTheirWindow();
    void windowsWithoutModuleCanBeClosed();

private:
    ORVAWindowControl* show(const QString& window, int flags, const QString& moreOfModule = QString())
    {
        ORVAModule* module =
            _environment->createModule(QStringLiteral("Window Tool { %1 } %2").arg(window, moreOfModule));
        return module->showWindow(QStringLiteral("Tool"), flags);
    }

    std::unique_ptr<PanelEnvironment> _environment;
};

void TestWindows::initMain()
{
    xcb_connection_t* const x = xcb_connect(nullptr, nullptr);
    const auto atom = [x](const QByteArray& name) {
        const auto cookie = xcb_intern_atom(x, 0, uint16_t(name.size()), name.constData());
        return std::unique_ptr<xcb_intern_atom_reply_t, decltype(&free)>(xcb_intern_atom_reply(x, cookie, {}), free)
            ->atom;
    };
    const xcb_atom_t activation = atom("_NET_ACTIVE_WINDOW");
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(x)).data->root;
    const auto cookie = xcb_change_property_checked(
        x, XCB_PROP_MODE_APPEND, root, atom("_NET_SUPPORTED"), XCB_ATOM_ATOM, 32, 1, &activation);
    free(xcb_request_check(x, cookie));
    xcb_disconnect(x);
}

void TestWindows::initTestCase()
{
    _environment = std::make_unique<PanelEnvironment>();
    QVERIFY(orvaPrefs->loadLibrary(QStringLiteral("ORVAQSA")));
}

void TestWindows::scriptsOpenFindMoveVetoAndClose()
{
    const QString script = _environment->write(QStringLiteral("windows.js"), QStringLiteral(R"js(
        var tool;
        function open() {
            tool = ctx.showWindow("Tool");
            tool.move(300, 200);
            tool.control("text").setToolTip("found by name");
            if (ctx.showWindow("Tool") !== tool) throw "a second window";
        }
        function mayClose() { ctx.window().setCloseAllowed(ctx.field("mayClose").stringValue() == "TRUE"); }
        function close() { tool.close(); }
    )js"));
    ORVAModule* module = _environment->createModule(QStringLiteral(R"(
        Interface { Parameters { Field mayClose { type = Bool } } }
        Commands { source = %1 }
        Window Other {}
        Window Tool { shouldCloseCommand = mayClose Label "some text" { name = text } })")
                                                        .arg(script));
    module->scriptContext()->call(QStringLiteral("open"), {});
    QCOMPARE(panelCount(), 1);
    const QPointer<QWidget> window = ORVAPanelManager::self()->panels().first()->widget();
    QCOMPARE(window->geometry().topLeft(), QPoint(300, 200));
    QCOMPARE(
        ORVAPanelManager::self()->panels().first()->control(QStringLiteral("text"))->widget()->toolTip(),
        QStringLiteral("found by name"));

    module->scriptContext()->call(QStringLiteral("close"), {});
    destroyClosedWindows();
    QVERIFY(window && window->isVisible());
    QCOMPARE(panelCount(), 1);

    module->field(QStringLiteral("mayClose"))->setStringValue(QStringLiteral("yes"));
    module->scriptContext()->call(QStringLiteral("close"), {});
    destroyClosedWindows();
    QVERIFY(!window);
    QCOMPARE(panelCount(), 0);

    // No veto holds against a reload or the module's end.
    module->field(QStringLiteral("mayClose"))->setStringValue(QStringLiteral("no"));
    for (const auto end : {&ORVAModule::reload, &ORVAModule::removeUndoable}) {
        const QPointer<QWidget> stubborn = module->showWindow(QStringLiteral("Tool"))->widget();
        (module->*end)();
        destroyClosedWindows();
        QVERIFY(!stubborn);
    }
    QCOMPARE(_environment->takeMessages(), QString());
}

void TestWindows::windowsComeBackWhereTheyStood()
{
    const QRect place(321, 234, 250, 160);
    ORVAWindowControl* window = show(smallWindow, ORVAModule::ParameterWindowFlags);
    const QPointer<ORVAModule> module = window->module();
    window->setGeometry(place);
    window->close();
    destroyClosedWindows();
    window = module->showWindow(QStringLiteral("Tool"), ORVAModule::ParameterWindowFlags);
    QCOMPARE(window->geometry(), place);

    // Once more through a file, with another window that is closed when the network is saved.
    const QString type = module->type();
    ORVAModule* other = _environment->network().createModule(type);
    window = other->showWindow(QStringLiteral("Tool"), ORVAModule::ParameterWindowFlags);
    window->setGeometry(place.translated(50, 60));
    window->close();
    const QString file = _environment->path(QStringLiteral("windows.orva"));
    QVERIFY(_environment->network().saveToFile(file));
    _environment->network().clear();
    destroyClosedWindows();
    QCOMPARE(panelCount(), 0);

    QVERIFY(_environment->network().loadFromFile(file));
    _environment->network().reshowClosedWindows();
    QCOMPARE(panelCount(), 1);
    QCOMPARE(ORVAPanelManager::self()->panels().first()->geometry(), place);
    other = _environment->network().lookupModule(type + QLatin1Char('1'), false);
    QVERIFY(other);
    window = other->showWindow(QStringLiteral("Tool"), ORVAModule::ParameterWindowFlags);
    QCOMPARE(window->geometry(), place.translated(50, 60));
    QCOMPARE(_environment->takeMessages(), QString());
}

void TestWindows::windowsOutsideTheScreenAreNotFollowed()
{
    ORVAWindowControl* window = show(smallWindow, ORVAModule::ParameterWindowFlags);
    ORVAModule* module = window->module();
    const QRect centered = window->geometry();
    window->setGeometry(QRect(9000, 9000, 200, 100));
    window->close();
    window = module->showWindow(QStringLiteral("Tool"), ORVAModule::ParameterWindowFlags);
    QCOMPARE(window->geometry(), centered);
    QVERIFY(_environment->takeMessages().contains(
        QStringLiteral("stored panel position ignored (outside of the visible screen)")));
}

void TestWindows::largeWindowsOpenWithinTheScreen()
{
    const QRect screen = QGuiApplication::primaryScreen()->geometry();
    const int width = screen.width() * 9 / 10;
    ORVAWindowControl* window =
        show(QStringLiteral("ListView { pw = %1 }").arg(width), ORVAModule::ParameterWindowFlags);
    QVERIFY(window->geometry().width() >= width);
    QVERIFY(screen.contains(window->geometry()));

    // What can't become smaller is scrolled, in one direction only.
    window = show(QStringLiteral("ListView { mh = 5000 }"), ORVAModule::ParameterWindowFlags);
    QVERIFY(screen.contains(window->geometry()));
    const auto* const scroller = window->widget()->findChild<QScrollArea*>();
    QVERIFY(scroller);
    QTRY_VERIFY(scroller->verticalScrollBar()->maximum() > 1000);
    QCOMPARE(scroller->horizontalScrollBar()->maximum(), 0);

    // Some content grows only once it is shown. Then the title bar still has to come above it.
    window = show(QStringLiteral("Empty { name = x w = 300 h = 100 }"), ORVAModule::ParameterWindowFlags);
    window->control(QStringLiteral("x"))->setMinHeight(5000);
    QTRY_VERIFY(window->height() >= 5000);
    window->fitIntoScreen();
    QVERIFY(window->width() >= 300 && screen.adjusted(0, 20, 0, 0).contains(window->geometry()));
}

void TestWindows::windowsFitTheirContentAtOnce()
{
    ORVAWindowControl* window = show(
        QStringLiteral("Box Outer { Vertical { Vertical { Empty { name = x h = 200 } Label rest {} } } }"),
        ORVAModule::ParameterWindowFlags);
    for (const char* fit : {"updateFrame", "resizeToMin", "resizeToHint", "adjustSize"}) {
        window->control(QStringLiteral("x"))->setVisible(true);
        QTRY_VERIFY(window->height() > 200);
        window->control(QStringLiteral("x"))->setVisible(false);
        QMetaObject::invokeMethod(window, fit);
        QVERIFY2(window->height() < 200, fit);
    }
}

void TestWindows::scriptsMaySizeTheirWindowBeforeItIsShown()
{
    for (const char* command : {"initCommand", "wakeupCommand"}) {
        ORVAWindowControl* window = show(
            QStringLiteral("%1 = \"js: ctx.window().resize(512, 345)\" Label { titleField = text }")
                .arg(QLatin1String(command)),
            ORVAModule::ParameterWindowFlags,
            QStringLiteral("Interface { Parameters { Field text { type = String } } }"));
        QCOMPARE(window->geometry().size(), QSize(512, 345));
        // With another content the old size doesn't count.
        ORVAModule* module = window->module();
        window->close();
        module->field(QStringLiteral("text"))->setStringValue(QStringLiteral("wider"));
        window = module->showWindow(QStringLiteral("Tool"), ORVAModule::ParameterWindowFlags);
        QCOMPARE(window->geometry().size(), QSize(512, 345));
    }

    // A size that is too small for the content doesn't put the window beside the middle.
    const ORVAWindowControl* const window = show(
        QStringLiteral("initCommand = \"js: ctx.window().resize(0, 0)\" Empty { w = 300 h = 200 }"),
        ORVAModule::ParameterWindowFlags);
    const QPoint middle = QGuiApplication::primaryScreen()->geometry().center();
    QVERIFY((window->geometry().center() - middle).manhattanLength() < 10);
}

void TestWindows::flagsChooseTheForm_data()
{
    QTest::addColumn<int>("flags");
    QTest::addColumn<QByteArray>("type");
    QTest::addColumn<bool>("hasParent");
    QTest::addColumn<int>("windowFlags");
    QTest::newRow("main window") << 0x2000 << QByteArray("QMainWindow") << false << int(Qt::Window);
    QTest::newRow("child") << 0x4000 << QByteArray("QMainWindow") << true
                           << int(Qt::Dialog | Qt::WindowMinimizeButtonHint | Qt::WindowMaximizeButtonHint);
    QTest::newRow("global mode") << 0 << QByteArray("QMainWindow") << true << int(Qt::Dialog);
    QTest::newRow("frameless child") << 0x4200 << QByteArray("QMainWindow") << true
                                     << int(Qt::Dialog | Qt::FramelessWindowHint);
    QTest::newRow("popup") << 0x2400 << QByteArray("QMainWindow") << false << int(Qt::Popup);
    QTest::newRow("modal") << 0x2820 << QByteArray("QDialog") << true << int(Qt::Dialog);
    QTest::newRow("plain") << 0x8000 << QByteArray("QWidget") << true << int(Qt::Widget);
}

void TestWindows::flagsChooseTheForm()
{
    QFETCH(int, flags);
    QFETCH(QByteArray, type);
    QFETCH(bool, hasParent);
    QFETCH(int, windowFlags);
    QWidget parent;
    ORVAModule* module = _environment->createModule(QStringLiteral("Window { %1 }").arg(smallWindow));
    bool newlyBuilt = false;
    ORVAWindowControl* window =
        module->createWindowForTree(QString(), module->findWindowTreeWithName(QString()), newlyBuilt, flags, &parent);
    QVERIFY(window && newlyBuilt);
    QCOMPARE(QByteArray(window->widget()->metaObject()->className()), type);
    QCOMPARE(window->widget()->parentWidget() == &parent, hasParent);
    QCOMPARE(window->widget()->windowFlags() & windowFlags, Qt::WindowFlags(windowFlags));
    QCOMPARE(panelCount(), type == "QDialog" ? 0 : 1);
    delete window->widget();
    QCOMPARE(panelCount(), 0);
}

void TestWindows::titlesFollowTheModule()
{
    ORVAWindowControl* window =
        show(QStringLiteral("title = Settings ") + smallWindow, ORVAModule::ParameterWindowFlags);
    ORVAModule* module = window->module();
    QCOMPARE(window->title(), module->type() + QStringLiteral(" Settings"));
    module->setName(QStringLiteral("Mine"));
    QCOMPARE(window->title(), module->type() + QStringLiteral("(Mine) Settings"));
    window = module->showWindowFromString(QStringLiteral("Window Other { %1 }").arg(smallWindow));
    QCOMPARE(window->title(), QStringLiteral("Other"));
}

void TestWindows::openPanelsChangeTheirForm()
{
    ORVAWindowControl* window = show(
        QStringLiteral("resizeCommand = resized mw = 222 ") + smallWindow, ORVAModule::ParameterWindowFlags,
        QStringLiteral("Interface { Parameters { Field size { type = String } } } Commands { source = %1 }")
            .arg(_environment->write(
                QStringLiteral("resize.js"),
                QStringLiteral(
                    "function resized() { ctx.field('size').setStringValue(String(ctx.window().width())); }"))));
    ORVAModule* module = window->module();
    window->setGeometry(QRect(100, 120, 300, 200));
    const QPointer<QWidget> old = window->widget();
    const QString title = window->title();

    ORVAPanelManager::self()->applyWindowMode(ORVAModule::WindowIsMainWindow);
    destroyClosedWindows();
    QVERIFY(!old);
    QCOMPARE(panelCount(), 1);
    QVERIFY(window->isVisible() && window->control(QStringLiteral("x"))->isVisible());
    QCOMPARE(window->geometry(), QRect(100, 120, 300, 200));
    QCOMPARE(window->title(), title);
    QCOMPARE(window->minWidth(), 222);
    window->resize(345, 210);
    QTRY_COMPARE(module->field(QStringLiteral("size"))->stringValue(), QStringLiteral("345"));
    window->close();
    QCOMPARE(panelCount(), 0);
    QCOMPARE(_environment->takeMessages(), QString());
}

void TestWindows::panelsShowAndHideWithTheirNetwork()
{
    ORVAWindowControl* window = show(smallWindow, ORVAModule::ParameterWindowFlags);
    const QRect place = window->geometry();
    ORVANetwork other;
    ORVAPanelManager::self()->showOpenPanelsForNetwork(&other);
    QVERIFY(!window->isVisible());
    // As some window managers do with a hidden window.
    QWindow* const native = window->widget()->windowHandle();
    QSignalSpy moved(native, &QWindow::yChanged);
    native->setPosition(place.x(), place.y() - 30);
    QVERIFY(moved.wait());
    QCOMPARE(window->geometry(), place);
    ORVAPanelManager::self()->showOpenPanelsForNetwork(&_environment->network());
    QVERIFY(window->isVisible());
    QCOMPARE(window->geometry(), place);
    _environment->network().setVisibleToUserHint(false);
    ORVAPanelManager::self()->showAllOpenPanelsForVisibleNetworks();
    QVERIFY(!window->isVisible());
    _environment->network().setVisibleToUserHint(true);
    ORVAPanelManager::self()->showAllOpenPanels();
    QVERIFY(window->isVisible());
}

void TestWindows::hiddenPanelsGetNoKeys()
{
    ORVANetwork& network = _environment->network();
    ORVANetwork other;
    QWidget front;
    front.show();
    const auto isHiddenPanelActive = [] {
        // What Qt asks for when the first of these appears has arrived with the second.
        QWidget windows[2];
        for (QWidget& window : windows) {
            window.show();
            (void)QTest::qWaitForWindowExposed(&window);
        }
        const QWidget* const active = QApplication::activeWindow();
        return active && !active->isVisible();
    };

    // Another network comes to the front before the panel has appeared, as when several are opened at once.
    const QString file = _environment->path(QStringLiteral("active.orva"));
    QVERIFY(becomesActive(show(smallWindow, ORVAModule::ParameterWindowFlags)->widget()));
    QVERIFY(network.saveToFile(file));
    QVERIFY(becomesActive(&front));
    QVERIFY(network.loadFromFile(file));
    network.reshowClosedWindows();
    ORVAPanelManager::self()->showOpenPanelsForNetwork(&other);
    QVERIFY(!isHiddenPanelActive());

    // The same with a panel that was active when it was hidden.
    ORVAPanelManager::self()->showAllOpenPanels();
    QVERIFY(becomesActive(ORVAPanelManager::self()->panels().last()->widget()));
    ORVAPanelManager::self()->showOpenPanelsForNetwork(&other);
    QVERIFY(becomesActive(&front));
    ORVAPanelManager::self()->showAllOpenPanels();
    ORVAPanelManager::self()->showOpenPanelsForNetwork(&other);
    QVERIFY(!isHiddenPanelActive());

    // Whoever opens the network again doesn't go on in the panel in which it was saved.
    network.clear();
    QVERIFY(becomesActive(&front));
    QVERIFY(network.loadFromFile(file));
    network.reshowClosedWindows();
    QVERIFY(!isHiddenPanelActive() && front.isActiveWindow());
}

void TestWindows::deletedPanelsAreForgotten()
{
    ORVAWindowControl* window = show(smallWindow, ORVAModule::ParameterWindowFlags);
    ORVAModule* module = window->module();
    QSignalSpy removed(ORVAPanelManager::self(), &ORVAPanelManager::panelRemoved);
    delete window->widget();
    QCOMPARE(removed.size(), 1);
    QCOMPARE(panelCount(), 0);
    ORVAPanelManager::self()->showAllOpenPanels();
    QVERIFY(module->showWindow(QStringLiteral("Tool"), ORVAModule::ParameterWindowFlags));
}

void TestWindows::dialogsCloseOnlyWhenAllowed()
{
    ORVAModule* module = _environment->createModule(
        QStringLiteral("Window Ask { shouldCloseCommand = \"js: note()\" %1 } Commands { source = %2 }"
                       "Interface { Parameters { Field asked { type = Int } } }")
            .arg(
                smallWindow, _environment->write(
                                 QStringLiteral("ask.js"), QStringLiteral(
                                                               R"js(function note() {
                    var asked = parseInt(ctx.field("asked").stringValue()) + 1;
                    ctx.field("asked").setStringValue(asked);
                    ctx.window().setCloseAllowed(asked > 3);
                })js"))));
    ORVAWindowControl* window = nullptr;
    int step = 0;
    QTimer timer;
    connect(&timer, &QTimer::timeout, this, [&] {
        auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        QVERIFY(dialog);
        window = qobject_cast<ORVAWindowControl*>(ORVAWidgetControl::findControlForWidget(dialog));
        switch (++step) {
        case 1:
            return window->reject();
        case 2:
            return QTest::keyClick(dialog, Qt::Key_Escape);
        case 3:
            return window->close();
        default:
            timer.stop();
            window->done(7);
        }
    });
    timer.start(20);
    QCOMPARE(module->showModalDialog(QStringLiteral("Ask"), QStringLiteral("A question")), 7);
    QCOMPARE(step, 4);
    QCOMPARE(module->field(QStringLiteral("asked"))->stringValue(), QStringLiteral("4"));
    QCOMPARE(_environment->takeMessages(), QString());
}

void TestWindows::windowsAreDragged()
{
    ORVAWindowControl* window = show(
        smallWindow, ORVAModule::ParameterWindowFlags,
        QStringLiteral("Interface { Parameters { Field place { type = Vec2f } } }"));
    QWidget* widget = window->widget();
    window->move(100, 100);
    window->setEnableMouseMoving(1);
    window->setMouseMoveField(qobject_cast<ORVAVector2fField*>(window->module()->field(QStringLiteral("place"))));
    const auto send =
        [widget](QEvent::Type type, Qt::MouseButton button, Qt::MouseButtons buttons, const QPoint& place) {
            QMouseEvent event(type, widget->mapFromGlobal(place), place, button, buttons, Qt::NoModifier);
            QCoreApplication::sendEvent(widget, &event);
        };
    send(QEvent::MouseButtonPress, Qt::LeftButton, Qt::LeftButton, {110, 110});
    send(QEvent::MouseMove, Qt::NoButton, Qt::LeftButton, {130, 110});
    send(QEvent::MouseButtonRelease, Qt::LeftButton, Qt::NoButton, {130, 110});
    QCOMPARE(window->geometry().topLeft(), QPoint(100, 100));
    send(QEvent::MouseButtonPress, Qt::MiddleButton, Qt::MiddleButton, {110, 110});
    send(QEvent::MouseMove, Qt::NoButton, Qt::MiddleButton, {130, 115});
    send(QEvent::MouseMove, Qt::NoButton, Qt::MiddleButton, {140, 105});
    send(QEvent::MouseButtonRelease, Qt::MiddleButton, Qt::NoButton, {140, 105});
    send(QEvent::MouseMove, Qt::NoButton, Qt::NoButton, {500, 500});
    QCOMPARE(window->geometry().topLeft(), QPoint(130, 95));
    QCOMPARE(window->module()->field(QStringLiteral("place"))->stringValue(), QStringLiteral("130 95"));

    QSignalSpy hidden(window, &ORVAWindowControl::hiddenCommandRequest);
    QTest::mouseDClick(widget, Qt::MiddleButton);
    QTest::mouseDClick(widget, Qt::LeftButton, Qt::ShiftModifier);
    QCOMPARE(hidden.size(), 0);
    QTest::mouseDClick(widget, Qt::MiddleButton, Qt::ShiftModifier);
    QCOMPARE(hidden.size(), 1);
}

void TestWindows::windowsStandBesideControls()
{
    ORVAWindowControl* reference = show(smallWindow, ORVAModule::ParameterWindowFlags);
    reference->move(500, 400);
    ORVAWidgetControl* control = reference->control(QStringLiteral("x"));
    const QRect area(control->widget()->mapToGlobal(QPoint(0, 0)), control->size());
    ORVAWindowControl* window = show(smallWindow, ORVAModule::ParameterWindowFlags);
    window->moveTo(control, Qt::AlignRight | Qt::AlignTop, 10, 5);
    const QRect place = window->widget()->frameGeometry();
    QCOMPARE(place.bottomLeft(), QPoint(area.right() + 1 + 10, area.top() - 1 - 5));
    window->moveTo(control, 0);
    QCOMPARE(window->widget()->frameGeometry().center(), area.center());
}

void TestWindows::emptyWindowsSaySo()
{
    const ORVAWindowControl* window = show(QStringLiteral("w = 300 Colors {}"), ORVAModule::ParameterWindowFlags);
    const auto* label = qobject_cast<QLabel*>(qobject_cast<QMainWindow*>(window->widget())->centralWidget());
    QVERIFY(label);
    QCOMPARE(label->text(), QStringLiteral("No content specified"));
}

void TestWindows::onlyPendingCallsOutliveTheirWindow()
{
    ORVAWindowControl* window = show(
        QStringLiteral("initCommand = \"js: ctx.callLater(0.05, 'count'); ctx.callWithInterval(0, 'tick')\" ") +
            smallWindow,
        ORVAModule::ParameterWindowFlags,
        QStringLiteral("Window Other { %1 } "
                       "Interface { Parameters { Field count { type = Int } Field ticks { type = Int } } } "
                       "Commands { source = %2 }")
            .arg(
                smallWindow, _environment->write(
                                 QStringLiteral("count.js"),
                                 QStringLiteral("function count() { ctx.callWithInterval(0, 'tick');"
                                                " ctx.field('count').value = ctx.hasControl('x') ? 2 : 1; }\n"
                                                "function tick() { ctx.field('ticks').value += 1; }"))));
    ORVAModule* module = window->module();
    window->close();
    destroyClosedWindows();
    const QString ticks = module->field(QStringLiteral("ticks"))->stringValue();
    // The next window is not the one that the timer knew.
    module->showWindow(QStringLiteral("Other"));
    QTRY_COMPARE(module->field(QStringLiteral("count"))->stringValue(), QStringLiteral("1"));
    QCoreApplication::processEvents();
    QCOMPARE(module->field(QStringLiteral("ticks"))->stringValue(), ticks);
}

void TestWindows::windowsWithoutModuleCanBeClosed()
{
    const QPointer<ORVAWindowControl> window = show(smallWindow, ORVAModule::ParameterWindowFlags);
    window->setCloseAllowed(false);
    delete window->module();
    if (window) {
        window->close();
    }
    destroyClosedWindows();
    QVERIFY(!window);
}

QTEST_MAIN(TestWindows)
#include "TestWindows.moc"
