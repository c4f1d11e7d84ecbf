#include "EditorProgram.h"
#include "ORVADiagnosis.h"
#include "ORVAModule.h"
#include "ORVANetwork.h"
#include "ORVAPrefs.h"
#include "ORVAQSATokenizer.h"
#include "ORVAScriptConsole.h"
#include "ORVAScriptContext.h"
#include "ORVAWindowControl.h"

#include <QClipboard>
#include <QJSEngine>
#include <QMenu>
#include <QStatusBar>

using namespace program;

namespace {

const QByteArray probeScript = R"(
    Interface { Parameters {
        Field gain { type = Float value = 2 }
        Field mode { type = Enum items { item coarse {} item fine {} } }
    } }
    Commands { source = $(LOCAL)/Probe.py }
)";

/// Types the keys; "|" waits for the completion that the last choice asked for.
void typeAndWait(ORVAPlainTextEdit* edit, const QByteArray& keys)
{
    for (const char key : keys) {
        if (key == '|') {
            QTRY_VERIFY(!offers(edit).isEmpty());
        } else {
            type(edit, QByteArray(1, key));
        }
    }
}

/// The entries of the context menu at the cursor; the one that begins so is chosen.
QStringList useContextMenu(QTextEdit* edit, const QString& chosen = "nothing")
{
    QStringList texts;
    QTimer::singleShot(0, edit, [&] {
        auto* const menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        for (QAction* action : menu->actions()) {
            texts += action->text();
            if (action->text().startsWith(chosen)) {
                action->trigger();
            }
        }
        menu->close();
    });
    QContextMenuEvent event(QContextMenuEvent::Mouse, edit->cursorRect().center());
    QCoreApplication::sendEvent(edit->viewport(), &event);
    return texts;
}

} // namespace

class TestEditorCompletion : public QObject
{
    Q_OBJECT

private slots:
    void init();
    void cleanup();
    void completing_data();
    void completing();
    void offering_data();
    void offering();
    void aClickBesideTheOffersMovesTheCursor();
    void theBuiltinsAreThoseOfTheEngine();
    void modulesAreMadeOnDemandAndReloaded();
    void menusLeadToFilesAndFunctions();
    void consoleEvaluates_data();
    void consoleEvaluates();
    void consoleKeepsWhatIsAboveThePrompt();
    void consoleOutlivesItsCode_data();
    void consoleOutlivesItsCode();

private:
    /// Of a module without scripts.
    ORVAScriptConsole* openConsole(const QString& language);

    std::unique_ptr<ORVANetwork> _network;
    QPointer<ORVAModule> _module;
};

void TestEditorCompletion::init()
{
    write("Probe.script", probeScript);
    write("Probe.py", "import os\n\ndef measure(depth):\n  pass\n");
    write("Probe.orva", "module SoCone { fields { instanceName = cone } }");
    define("Probe.def", "MacroModule Probe { externalDefinition = $(LOCAL)/Probe.script }");
    _network = std::make_unique<ORVANetwork>();
}

void TestEditorCompletion::cleanup()
{
    discardAll();
    editor().globalTreeReloaded();
    _network.reset();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

void TestEditorCompletion::completing_data()
{
    QTest::addColumn<QString>("before");
    QTest::addColumn<QString>("keys");
    QTest::addColumn<QString>("after");
    QTest::newRow("group and field.script") << "Window { ^^ }"
                                            << "Slid\t|ga\t"
                                            << "Window { Slider gain^^ {} }";
    QTest::newRow("inner field.script") << "Window { Field ^^ {} }"
                                        << "con\t|hei\t"
                                        << "Window { Field cone.height^^ {} }";
    QTest::newRow("tag and function.script") << "Window { Button { ^^ } }"
                                             << "comma\t|mea\t"
                                             << "Window { Button { command = measure^^ } }";
    QTest::newRow("braces.script") << "^^"
                                   << "interf\t"
                                   << "Interface {^^}";
    QTest::newRow("file.script") << "Commands { ^^ }"
                                 << "sour\t|\t|Probe.p\t"
                                 << "Commands { source = $(LOCAL)/Probe.py^^ }";
    QTest::newRow("directive.script") << "^^"
                                      << "#ifd\t|LI\t"
                                      << "#ifdef LINUX^^ { }";
    QTest::newRow("middle of a word.script") << "Window { Field cone.he^^g {} }"
                                             << "i\t"
                                             << "Window { Field cone.height^^ {} }";
    QTest::newRow("setting.prefs") << "Settings { ^^ }"
                                   << "kxc\t"
                                   << "Settings { KXCacheSize = ^^ }";
    QTest::newRow("value of a setting.prefs") << "Settings { GlobalWindowMode = ^^ }"
                                              << "ma\t"
                                              << "Settings { GlobalWindowMode = MainWindow^^ }";
    QTest::newRow("program.prefs")
        << "Settings { ExternalCommands { Extension png { Command open { ^^ } } } }"
        << "exe\t"
        << "Settings { ExternalCommands { Extension png { Command open { executable = ^^ } } } }";
    QTest::newRow("field.py") << "^^"
                              << "ctx.field(\"ga\t).stringV\t"
                              << "ctx.field(\"gain\").stringValue^^";
    QTest::newRow("quoted.py") << "ctx.field('^^')"
                               << "co\t|hei\t"
                               << "ctx.field(\"cone.height\"^^)";
    QTest::newRow("module.py") << "^^"
                               << "ctx.module('\t"
                               << "ctx.module(\"cone\"^^";
    QTest::newRow("builtin.py") << "^^"
                                << "isinst\t"
                                << "isinstance(^^)";
    QTest::newRow("import.py") << "^^"
                               << "import tomll\t"
                               << "import tomllib^^";
    QTest::newRow("own import.py") << "^^"
                                   << "from ste\t"
                                   << "from stelmar^^";
    QTest::newRow("signature.py") << "^^"
                                  << "measure(|\t"
                                  << "measure(^^";
    QTest::newRow("own name.py") << "weight = 3\n^^"
                                 << "wei\t"
                                 << "weight = 3\nweight^^";
    QTest::newRow("case.py") << "^^"
                             << "tr\t"
                             << "try ^^";
    // Nobody chose a row.
    QTest::newRow("line end.py") << "^^"
                                 << "b = y\n"
                                 << "b = y\n^^";
    QTest::newRow("line end.js") << "^^"
                                 << "let c = a\n"
                                 << "let c = a\n^^";
    QTest::newRow("line end.script") << "^^"
                                     << "interf\n"
                                     << "interf\n^^";
}

void TestEditorCompletion::completing()
{
    QFETCH(QString, before);
    QFETCH(QString, keys);
    ORVATextEditBase* const edit = open(QTest::currentDataTag(), before.toUtf8());
    editor().activeDocumentView()->view()->setAssociatedModule(_network->createModule("Probe"));
    typeAndWait(edit, keys.toLatin1());
    QTEST(shown(edit), "after");
}

void TestEditorCompletion::offering_data()
{
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("keys");
    QTest::addColumn<QString>("some");
    QTest::newRow("empty group.script") << "Window {^^}"
                                        << "\v"
                                        << "Vertical {}";
    QTest::newRow("missing value.script") << "Window { TextView { wrap = ^^\n edit = no } }"
                                          << "\v"
                                          << "column";
    QTest::newRow("items.script") << "Description { Field mode { items { item ^^ {} } } }"
                                  << "\v"
                                  << "fine";
    QTest::newRow("comment.script") << "/*\n^^\n*/"
                                    << "Win"
                                    << "";
    QTest::newRow("unknown group.script") << "Nonsense { ^^ }"
                                          << "t"
                                          << "";
    QTest::newRow("top.def") << "^^"
                             << "Macro"
                             << "MacroModule  {}";
    QTest::newRow("member.py") << "^^"
                               << "os.pa"
                               << "path";
    QTest::newRow("result.py") << "^^"
                               << "os.getcwd().pa"
                               << "";
    QTest::newRow("comment.py") << "# ^^"
                                << "o"
                                << "";
    QTest::newRow("long string.py") << "'''\n^^"
                                    << "o"
                                    << "";
    QTest::newRow("closed string.py") << "^^"
                                      << "ctx.field('g'"
                                      << "";
    QTest::newRow("keyword.js") << "^^"
                                << "inst"
                                << "instanceof";
    QTest::newRow("engine.js") << "^^"
                               << "i"
                               << "Infinity";
}

void TestEditorCompletion::offering()
{
    QFETCH(QString, text);
    QFETCH(QString, keys);
    QFETCH(QString, some);
    ORVATextEditBase* const edit = open(QTest::currentDataTag(), text.toUtf8());
    ORVAModule* const module = _network->createModule("Probe");
    module->scriptContext()->evaluate("js", "0", "", 0); // so that the engine lists its names
    editor().activeDocumentView()->view()->setAssociatedModule(module);
    type(edit, keys.toLatin1());
    QStringList rows = offers(edit);
    QVERIFY2(some.isEmpty() ? rows.isEmpty() : rows.contains(some, Qt::CaseInsensitive), qPrintable(rows.join('|')));
    QVERIFY2(rows.removeDuplicates() == 0, qPrintable(rows.join('|')));
}

void TestEditorCompletion::aClickBesideTheOffersMovesTheCursor()
{
    ORVATextEditBase* const edit = open("click.def", "\n\n^^");
    type(edit, "Macro");
    QVERIFY(!offers(edit).isEmpty());
    QWidget* const popup = edit->completer()->popup();
    const QPoint start = edit->cursorRect(QTextCursor(edit->document())).center();
    QTest::mousePress(popup, Qt::LeftButton, {}, popup->mapFromGlobal(edit->viewport()->mapToGlobal(start)));
    QCOMPARE(shown(edit), "^^\n\nMacro");
    // Also when it is outside the window.
    QCOMPARE(QWidget::mouseGrabber(), edit->viewport());
    QTest::mouseRelease(edit->viewport(), Qt::LeftButton);
    QVERIFY(!QWidget::mouseGrabber());

    type(edit, "Macro");
    QTest::mousePress(popup, Qt::LeftButton, {}, popup->mapFromGlobal(edit->viewport()->mapToGlobal(start)));
    QCOMPARE(QWidget::mouseGrabber(), edit->viewport());
    // New offers take the release.
    type(edit, "\v");
    QVERIFY(!offers(edit).isEmpty());
    popup->hide();
    QVERIFY(!QWidget::mouseGrabber());
}

void TestEditorCompletion::theBuiltinsAreThoseOfTheEngine()
{
    QJSEngine engine;
    QStringList names = engine.evaluate("Object.getOwnPropertyNames(this)").toVariant().toStringList();
    for (const QString& other : ORVAQSATokenizer::keywordList() + QStringList{"WeakMap", "WeakSet"}) {
        names.removeAll(other);
    }
    names.sort();
    QCOMPARE(ORVAQSATokenizer::builtinList(), names);
}

void TestEditorCompletion::modulesAreMadeOnDemandAndReloaded()
{
    ORVATextEditBase* const edit = open("Probe.script", probeScript + "Interface { Inputs { ^^ } }");
    ORVATextDocumentViewGUI* view = editor().activeDocumentView()->view();
    QVERIFY(!view->associatedModule());
    edit->setPlainText("Interface { Parameters { Field added { type = Int } } }");
    editor().save();
    editor().handleCtrlR();
    QVERIFY(view->associatedModule() && view->associatedModule()->hasField("added"));
    editor().globalTreeReloaded();
    QVERIFY(!view->associatedModule());

    // In a file of several definitions the module is the one at the cursor.
    ORVATextEditBase* const definitions =
        open("Two.def", "MacroModule Probe { ^^ }\nMacroModule Fresh { scriptOnly = yes }");
    view = editor().activeDocumentView()->view();
    editor().createAttachedModule();
    QCOMPARE(view->associatedModule()->type(), "Probe");
    definitions->moveCursor(QTextCursor::Start);
    QVERIFY(view->associatedModule());
    definitions->setPlainText("MacroModule Fresh { scriptOnly = yes }");
    definitions->document()->setModified(true);
    definitions->setCursorPosition(22);
    QVERIFY(!view->associatedModule());
    editor().handleCtrlR();
    QVERIFY(ORVAModuleDatabase::self()->findModule("Fresh"));
}

void TestEditorCompletion::menusLeadToFilesAndFunctions()
{
    ORVATextEditBase* const edit = open("Probe.script", probeScript + "Window { Button { command = mea^^sure } }");
    QVERIFY(useContextMenu(edit, "Open Definition of measure").contains("Show ODL Help For 'command'"));
    QCOMPARE(editor().activeEdit()->textCursor().block().text(), "def measure(depth):");

    QApplication::setActiveWindow(&editor());
    editor().showContextHelp();
    QCOMPARE(editor().statusBar()->currentMessage(), "No address is set for this help.");
    orvaPrefs->setVariable("PythonDocUrl", "/no/pages");
    QCOMPARE(useContextMenu(editor().activeEdit()).value(0), "Show Help For Keyword 'def'");
    QApplication::setActiveWindow(&editor());
    editor().showContextHelp();
    QVERIFY(editor().statusBar()->currentMessage().endsWith("/no/pages/reference/compound_stmts.html#def"));
    editor().activeEdit()->find("meas");
    QVERIFY(useContextMenu(editor().activeEdit()).value(1).endsWith("Probe.py at 3'"));
}

ORVAScriptConsole* TestEditorCompletion::openConsole(const QString& language)
{
    _module = _network->createModule("SoCone");
    const std::unique_ptr<QMenu> menu(_module->createContextMenu());
    for (QAction* action : menu->actions()) {
        if (action->text() == "Script Console") {
            action->trigger();
        }
    }
    for (QWidget* window : QApplication::topLevelWidgets()) {
        if (auto* console = window->findChild<ORVAScriptConsole*>();
            console && window != &editor() && console->isVisible()) {
            console->setLanguage(language);
            return console;
        }
    }
    return nullptr;
}

void TestEditorCompletion::consoleEvaluates_data()
{
    QTest::addColumn<QString>("pasted");
    QTest::newRow("js") << "var a = 20\nctx.log('said ' + a)\na * 3 + 7";
    QTest::newRow("py") << "a = 20\nprint('said', a)\na * 3 + 7";
}

void TestEditorCompletion::consoleEvaluates()
{
    QFETCH(QString, pasted);
    ORVAScriptConsole* console = openConsole(QTest::currentDataTag());
    QVERIFY(console);
    type(console, "ctx.field(\"");
    QVERIFY(offers(console).contains("height"));
    type(console, "hei\t).value = 41.5 + 1\n");
    QCOMPARE(_module->field("height")->stringValue(), "42.5");

    QApplication::clipboard()->setText(pasted);
    console->paste();
    QTest::keyClick(console, Qt::Key_Enter, Qt::KeypadModifier);
    QVERIFY2(console->toPlainText().contains(QRegularExpression("said 20[^>]*67")), qPrintable(console->toPlainText()));
    type(console, "(1 + ");
    QTest::keyClick(console, Qt::Key_Return, Qt::ShiftModifier);
    QVERIFY(console->toPlainText().endsWith("\n...> "));
    type(console, "xyz)\n");
    QVERIFY(console->toPlainText().contains("is not defined"));
    QVERIFY(console->toPlainText().endsWith(QString("\n%1> ").arg(QTest::currentDataTag())));

    _module->remove();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    QVERIFY(QSettings().value("GlobalSettings/ScriptConsoleHistory/SoCone").toString().contains(pasted));
    console = openConsole("js");
    for (int i = 0; i < 3; ++i) {
        QTest::keyClick(console, Qt::Key_Up);
    }
    QCOMPARE(console->toPlainText(), "js> " + pasted);
}

void TestEditorCompletion::consoleKeepsWhatIsAboveThePrompt()
{
    ORVAScriptConsole* const console = openConsole("js");
    type(console, "1 + 2\n");
    const QString above = console->toPlainText();
    QCOMPARE(above, "js> 1 + 2\n3\n\njs> ");
    const char* const keys[] = {"Backspace", "Ctrl+Backspace", "Del",    "Ctrl+X", "Ctrl+K",
                                "Ctrl+U",    "Ctrl+Z",         "Ctrl+V", "5"};
    QApplication::clipboard()->setText("4");
    for (const auto& [anchor, position] : {std::pair(2, 2), {2, 6}, {2, above.size()}, {above.size(), above.size()}}) {
        for (const char* key : keys) {
            console->setTextCursor(orvaSelectRange(console->document(), anchor, position));
            QTest::keySequence(console, QKeySequence(key));
            QVERIFY2(console->toPlainText().startsWith(above), key);
        }
    }
    console->selectAll();
    QVERIFY(useContextMenu(console).filter("Cu&t").isEmpty());
    console->clear();
    type(console, "ctx.fie");
    console->completer()->hidePopup();
    type(console, "\t");
    QVERIFY(offers(console).contains("field"));
    console->completer()->hidePopup();
}

void TestEditorCompletion::consoleOutlivesItsCode_data()
{
    QTest::addColumn<QString>("language");
    QTest::addColumn<QString>("code");
    for (const char* language : {"js", "py"}) {
        for (const char* call : {"remove", "closeAllWindows", "forceReload"}) {
            QTest::addRow("%s %s", language, call)
                << language << QString("ctx.%1(); ORVA.processEvents(); 1").arg(call);
        }
    }
}

void TestEditorCompletion::consoleOutlivesItsCode()
{
    QFETCH(QString, language);
    QFETCH(QString, code);
    const QPointer<ORVAScriptConsole> console = openConsole(language);
    ORVADiagnosis::self()->clearErrorState();
    console->insertPlainText(language == "py" ? "from stelmar import ORVA; " + code : code);
    QTest::keyClick(console, Qt::Key_Return);
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    QVERIFY2(!ORVADiagnosis::self()->hadError(), qPrintable(ORVADiagnosis::self()->messages().last()));
    QCOMPARE(!_module, code.contains("remove"));
    QVERIFY(_module || !console);
}

EDITOR_TEST_MAIN(TestEditorCompletion)
#include "TestEditorCompletion.moc"
