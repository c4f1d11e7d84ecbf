#include "../../Controls/tests/PanelEnvironment.h"
#include "ActiveWindow.h"
#include "ORVACoreServices.h"
#include "ORVAPushButton.h"
#include "ORVASecureTimer.h"
#include "ORVATriggerField.h"
#include "ScriptWatch.h"

#include <functional>
#include <QAction>
#include <QDialog>
#include <QLineEdit>
#include <QSignalSpy>
#include <QTextEdit>
#include <QTimer>

/// The panel of a kernel module that computes for a minute unless it is stopped.
class TestGlobalEventFilter : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void init();
    void cleanup();

    void inputWaitsForTheComputation();
    void buttonsStopTheComputation();
    void textsKeepTheirKeys();
    void progressIsShown();
    void workThatMayChangeTheNetworkWaits();
    void dialogsOfTheComputationGetTheirAnswer();
    void heldMouseButtonKeepsEventsBack();
    void aClickIsWaitedFor();
    void idleUsersAreNoticed();
    void controlClickLeadsToTheDefinition();
    void eventsHaveNames();
    void widgetsWithHeldInputAreStillDeleted();

private:
    using Step = std::function<void()>;

    /// Starts the module by a click and takes one step at each wake-up of the event loop. The last one must end the
    /// computation.
    void compute(const QList<Step>& steps);
    void pressStop() { QTest::mouseClick(button("skip"), Qt::LeftButton); }
    QWidget* button(const char* name) { return _window->control(QString::fromLatin1(name))->widget(); }
    void type(Qt::Key key, Qt::KeyboardModifiers modifiers = Qt::NoModifier)
    {
        QTest::keyClick(_window->widget()->windowHandle(), key, modifiers);
    }
    QString status() { return _module->field(QStringLiteral("status"))->stringValue(); }

    std::unique_ptr<PanelEnvironment> _environment;
    ORVAModule* _module = nullptr;
    QPointer<ORVAWindowControl> _window;
    QLineEdit* _edit = nullptr;
};

void TestGlobalEventFilter::initTestCase()
{
    _environment = std::make_unique<PanelEnvironment>();
}

void TestGlobalEventFilter::init()
{
    _module = _environment->network().createModule(QStringLiteral("TestSlow"));
    _module->field(QStringLiteral("seconds"))->setStringValue(QStringLiteral("60"));
    _window = _module->showWindowFromString(
        QStringLiteral("Window { Vertical { Button start { name = start } Button skip { name = skip } } }"));
    QVERIFY(_window);
    _edit = new QLineEdit(_window->widget());
    _edit->show();
    QVERIFY(QTest::qWaitForWindowExposed(_window->widget()));
    QVERIFY(becomesActive(_window->widget()));
    _edit->setFocus();
    _environment->takeMessages();
}

void TestGlobalEventFilter::cleanup()
{
    _environment->network().clear();
    QTRY_VERIFY(!QApplication::overrideCursor());
}

void TestGlobalEventFilter::compute(const QList<Step>& steps)
{
    int next = 0;
    QObject owner;
    auto* timer = new QTimer(&owner);
    connect(timer, &QTimer::timeout, this, [&] {
        if (next < steps.size() && ORVAGlobalEventFilter::self()->isComputing()) {
            steps[next++]();
        }
    });
    timer->start(10);
    // As in a program, the click comes from the event loop.
    QEventLoop loop;
    QTimer::singleShot(0, &loop, [&] {
        QTest::mouseClick(button("start"), Qt::LeftButton);
        loop.quit();
    });
    loop.exec();
    QCOMPARE(next, steps.size());
}

void TestGlobalEventFilter::inputWaitsForTheComputation()
{
    QAction save(nullptr);
    save.setShortcut(Qt::CTRL + Qt::Key_S);
    _window->widget()->addAction(&save);
    QStringList saved;
    connect(&save, &QAction::triggered, this, [&] { saved.append(_edit->text()); });
    QString typed;
    connect(_edit, &QLineEdit::textChanged, this, [&](const QString& text) { typed = text; });
    auto* const next = new QLineEdit(_window->widget());
    next->show();
    QString typedAfterTab;
    connect(next, &QLineEdit::textChanged, this, [&](const QString& text) { typedAfterTab = text; });
    compute({
        [&] {
            QTest::mouseClick(_edit, Qt::LeftButton);
            type(Qt::Key_A);
            type(Qt::Key_B);
        },
        [&] { type(Qt::Key_S, Qt::ControlModifier); },
        [&] {
            QInputMethodEvent accent;
            accent.setCommitString(QStringLiteral("\u00e9"));
            QCoreApplication::sendEvent(_edit, &accent);
        },
        [&] { type(Qt::Key_C); },
        [&] { type(Qt::Key_Tab); },
        [&] { type(Qt::Key_D); },
        [&] {
            QCloseEvent titleBar;
            QCoreApplication::sendEvent(_window->widget()->windowHandle(), &titleBar);
            QVERIFY(!titleBar.isAccepted());
        },
        [&] {
            QCOMPARE(typed, QString());
            QVERIFY(_window->isVisible());
            type(Qt::Key_Escape);
        },
    });
    QTRY_VERIFY(!_window);
    QCOMPARE(typed, QStringLiteral("ab\u00e9c"));
    QCOMPARE(typedAfterTab, QStringLiteral("d"));
    QCOMPARE(saved, QStringList(QStringLiteral("ab")));
}

void TestGlobalEventFilter::buttonsStopTheComputation()
{
    // The kernel learns which button it was.
    QObject owner;
    auto* timer = new QTimer(&owner);
    int presses = 0;
    connect(timer, &QTimer::timeout, this, [&] {
        QTest::mouseClick(button("skip"), ++presses == 1 ? Qt::RightButton : Qt::LeftButton);
    });
    timer->start(10);
    void* pressed = nullptr;
    while (!ORVAGlobalEventFilter::self()->breakCheck(&pressed)) {
        QVERIFY(presses < 2);
    }
    QCOMPARE(pressed, qobject_cast<ORVATriggerField*>(_module->field(QStringLiteral("skip")))->representedKXField());
    timer->stop();

    // A stopped script that cleans up may still compute, but learns of the stop when it asks.
    {
        const ScriptWatch::Run script;
        ScriptWatch::letCleanUp();
        _module->field(QStringLiteral("seconds"))->setStringValue(QStringLiteral("0.2"));
        _module->field(QStringLiteral("start"))->touch();
        QCOMPARE(status(), QStringLiteral("done"));
        QVERIFY(ORVAGlobalEventFilter::self()->breakCheck(nullptr));
        _module->field(QStringLiteral("seconds"))->setStringValue(QStringLiteral("60"));
    }
    QTest::qWait(1);

    QWidget marked;
    marked.setObjectName(QStringLiteral("xORVANE_BREAK"));
    QWidget other;
    other.setObjectName(QStringLiteral("orvane_break"));
    const std::pair<const char*, Step> ends[] = {
        {"button", [&] { QTest::mouseClick(&marked, Qt::LeftButton); }}, {"key", [&] { type(Qt::Key_Escape); }}};
    for (const auto& [name, end] : ends) {
        _module->field(QStringLiteral("status"))->setStringValue(QString());
        compute({[&] { QTest::mouseClick(&other, Qt::LeftButton); }, end});
        QVERIFY2(status() == QLatin1String("stopped"), name);
        QTest::qWait(1);
    }

    // The next computation is not stopped by the last one's button.
    _module->field(QStringLiteral("seconds"))->setStringValue(QStringLiteral("0.05"));
    compute({});
    QCOMPARE(status(), QStringLiteral("done"));

    // One that is disabled neither stops it nor is pressed later.
    QSignalSpy clicked(qobject_cast<ORVAPushButton*>(button("skip")), &QAbstractButton::clicked);
    compute({[&] {
        button("skip")->setEnabled(false);
        pressStop();
        button("skip")->setEnabled(true);
    }});
    QCOMPARE(status(), QStringLiteral("done"));
    QTest::qWait(1);
    QCOMPARE(clicked.size(), 0);
}

void TestGlobalEventFilter::textsKeepTheirKeys()
{
    QAction action(nullptr);
    action.setShortcut(QKeySequence::SelectAll);
    _window->widget()->addAction(&action);
    QSignalSpy triggered(&action, &QAction::triggered);
    auto* const text = new QTextEdit(QStringLiteral("words"), _window->widget());
    text->setReadOnly(true);
    text->show();
    text->setFocus();
    type(Qt::Key_A, Qt::ControlModifier);
    QCOMPARE(text->textCursor().selectedText(), QStringLiteral("words"));
    QCOMPARE(triggered.size(), 0);
    text->clearFocus();
    type(Qt::Key_A, Qt::ControlModifier);
    QCOMPARE(triggered.size(), 1);
}

void TestGlobalEventFilter::progressIsShown()
{
    QSignalSpy messages(ORVAGlobalEventFilter::self(), &ORVAGlobalEventFilter::message);
    QTest::qWait(700); // The time that nothing happened is no computation.
    bool hadCursorAtOnce = true;
    bool hadCursorWithMessage = false;
    QObject owner;
    auto* timer = new QTimer(&owner);
    connect(timer, &QTimer::timeout, this, [&] {
        if (messages.size() == 2) {
            hadCursorWithMessage = QApplication::overrideCursor();
            pressStop();
        }
    });
    timer->start(10);
    compute({[&] { hadCursorAtOnce = QApplication::overrideCursor(); }});
    QVERIFY(!hadCursorAtOnce && hadCursorWithMessage);
    QVERIFY(messages.first().first().toString().endsWith(QStringLiteral(" working")));
    QTRY_VERIFY(!QApplication::overrideCursor());
}

void TestGlobalEventFilter::workThatMayChangeTheNetworkWaits()
{
    QStringList done;
    QPointer<QObject> deleted = new QObject;
    connect(deleted, &QObject::destroyed, this, [&] { done.append(QStringLiteral("deletion")); });
    connect(_edit, &QLineEdit::textEdited, this, [&] { done.append(QStringLiteral("key")); });
    QTimer stopped;
    connect(&stopped, &QTimer::timeout, this, [&] { done.append(QStringLiteral("stopped timer")); });
    QObject owner;
    auto* ordinary = new QTimer(&owner);
    connect(ordinary, &QTimer::timeout, this, [&] { done.append(QStringLiteral("ordinary")); });
    ordinary->setSingleShot(true);
    compute({
        [&] {
            _edit->setFocus();
            deleted->deleteLater();
            type(Qt::Key_A);
            stopped.start(0);
            ordinary->start(0);
            QTimer::singleShot(1, this, [&] { done.append(QStringLiteral("single shot")); });
            ORVASecureTimer::singleShot(0, _edit, &QLineEdit::clear);
        },
        [] {},
        [] {},
        [] {},
        [&] {
            stopped.stop();
            QCOMPARE(done, QStringList(QStringLiteral("ordinary")));
            pressStop();
        },
    });
    QTRY_COMPARE(done.size(), 4);
    done.sort();
    QCOMPARE(done.join(QLatin1Char(' ')), QStringLiteral("deletion key ordinary single shot"));
}

void TestGlobalEventFilter::dialogsOfTheComputationGetTheirAnswer()
{
    QDialog dialog;
    QLineEdit answer(&dialog);
    QObject owner;
    auto* typist = new QTimer(&owner);
    connect(typist, &QTimer::timeout, this, [&] {
        if (QApplication::activeModalWidget() == &dialog) {
            typist->stop();
            QTest::keyClick(&answer, Qt::Key_Y);
            QTest::keyClick(&dialog, Qt::Key_Escape);
        }
    });
    typist->start(10);
    compute({[&] { dialog.exec(); }, [&] { pressStop(); }});
    QCOMPARE(answer.text(), QStringLiteral("y"));
}

void TestGlobalEventFilter::heldMouseButtonKeepsEventsBack()
{
    _module->field(QStringLiteral("seconds"))->setStringValue(QStringLiteral("0.2"));
    int events = 0;
    QObject owner;
    auto* timer = new QTimer(&owner);
    connect(timer, &QTimer::timeout, this, [&] { ++events; });
    timer->start(0);
    // Computations that take long ask the display, too. No window is at its corner.
    QCOMPARE(std::system("xdotool mousemove 1599 1199 mousedown 1"), 0);
    QTest::mousePress(_edit, Qt::LeftButton);
    _module->field(QStringLiteral("start"))->touch();
    const int eventsWhileHeld = events;
    // A drag and drop takes the release; the next move tells.
    QMouseEvent move(QEvent::MouseMove, QPoint(1, 1), Qt::NoButton, Qt::NoButton, Qt::NoModifier);
    QCoreApplication::sendEvent(_edit, &move);
    _module->field(QStringLiteral("start"))->touch();
    QCOMPARE(std::system("xdotool mouseup 1"), 0);
    QCOMPARE(eventsWhileHeld, 0);
    QVERIFY(events > 0);
}

void TestGlobalEventFilter::aClickIsWaitedFor()
{
    ORVAGlobalEventFilter* filter = ORVAGlobalEventFilter::self();
    QSignalSpy clicked(qobject_cast<ORVAPushButton*>(button("skip")), &QAbstractButton::clicked);
    QWidget* const target = button("skip");
    QCursor::setPos(target->mapToGlobal(target->rect().center()));
    QTimer::singleShot(20, this, [&] { pressStop(); });
    QCOMPARE(filter->enterModalClickLoop(), target);
    QCOMPARE(clicked.size(), 0);
    QTimer::singleShot(20, this, [&] { type(Qt::Key_Escape); });
    QVERIFY(!filter->enterModalClickLoop());
    pressStop();
    QCOMPARE(clicked.size(), 1);
}

void TestGlobalEventFilter::idleUsersAreNoticed()
{
    ORVAGlobalEventFilter* filter = ORVAGlobalEventFilter::self();
    QSignalSpy inactive(filter, &ORVAGlobalEventFilter::userBecameInactive);
    QSignalSpy active(filter, &ORVAGlobalEventFilter::userBecameActive);
    filter->setUserActivityThreshold(1);
    QTRY_COMPARE(inactive.size(), 1);
    QVERIFY(!filter->isUserActive());
    type(Qt::Key_A);
    QTRY_COMPARE(active.size(), 1);
    QVERIFY(filter->isUserActive());
    QCOMPARE(inactive.size(), 1);
    filter->setUserActivityThreshold(5);
}

void TestGlobalEventFilter::controlClickLeadsToTheDefinition()
{
    class Editor : public ORVAIDEServiceDefault
    {
    public:
        QWidget* mainWindow() override { return &window; }
        void openInTextEditor(const QString& file, ORVAModule*) override { opened = file; }
        void showPopupMenu(ORVATree* element, ORVAModule*) override { menu = element->getValue(); }
        QWidget window;
        QString opened;
        QString menu;
    };
    auto* editor = new Editor;
    ORVACoreServices::installIDEService(editor);
    orvaPrefs->setVariable(QStringLiteral("UseInternalTextEditor"), QStringLiteral("Yes"));
    ORVAWindowControl* window = _environment->show(QStringLiteral("\n\nField instanceName { name = x }"));
    QVERIFY(window);
    QWidget* target = window->control(QStringLiteral("x"))->widget()->findChild<QLineEdit*>();
    ORVAGlobalEventFilter::self()->setDebugWidgets(true);
    QTest::mouseClick(target, Qt::LeftButton, Qt::ControlModifier);
    QTest::mouseClick(target, Qt::RightButton, Qt::ControlModifier);
    ORVAGlobalEventFilter::self()->setDebugWidgets(false);
    QVERIFY2(editor->opened.endsWith(QStringLiteral(".def$6")), qPrintable(editor->opened));
    QCOMPARE(editor->menu, QStringLiteral("instanceName"));
    ORVACoreServices::installIDEService(nullptr);
}

void TestGlobalEventFilter::eventsHaveNames()
{
    QCOMPARE(ORVAGlobalEventFilter::eventName(QEvent::ContextMenu), QStringLiteral("ContextMenu"));
    QCOMPARE(ORVAGlobalEventFilter::eventName(1000), QStringLiteral("user(1000)"));
    QCOMPARE(ORVAGlobalEventFilter::eventType(QStringLiteral("KeyPress")), int(QEvent::KeyPress));
    QCOMPARE(ORVAGlobalEventFilter::eventType(QStringLiteral("keypress")), -1);
    const QStringList names = ORVAGlobalEventFilter::eventNames();
    QCOMPARE(names.first(), QStringLiteral("Timer"));
    QCOMPARE(names.last(), QStringLiteral("HelpRequest"));
    QVERIFY(!names.contains(QStringLiteral("X")) && !names.contains(QStringLiteral("None")));
}

void TestGlobalEventFilter::widgetsWithHeldInputAreStillDeleted()
{
    const QPointer<QWidget> widget = new QWidget(_window->widget());
    compute({
        [&] {
            QTest::keyClick(widget, Qt::Key_A);
            widget->deleteLater();
            QCoreApplication::sendPostedEvents(widget, QEvent::DeferredDelete);
        },
        [&] {
            QVERIFY(widget);
            pressStop();
        },
    });
    QTRY_VERIFY(!widget);
}

QTEST_MAIN(TestGlobalEventFilter)
#include "TestGlobalEventFilter.moc"
