#include "EditorTest.h"
#include "ORVAApplicationManager.h"
#include "ORVACoreServices.h"
#include "ORVADiagnosis.h"
#include "ORVAField.h"
#include "ORVAFile.h"
#include "ORVAGLNetworkView.h"
#include "ORVAGLWidgets.h"
#include "ORVAIDEMainWindow.h"
#include "ORVAIDEService.h"
#include "ORVAMacroModule.h"
#include "ORVAMain.h"
#include "ORVAModuleDatabase.h"
#include "ORVANetwork.h"
#include "ORVANetworkPrefs.h"
#include "ORVANetworkView.h"
#include "ORVANetworkWindow.h"
#include "ORVAPanelManager.h"
#include "ORVAPrefs.h"
#include "ORVAQuickSearch.h"
#include "ORVATextDocumentView.h"
#include "ORVATextDocumentViewGUI.h"
#include "ORVATextEditBase.h"
#include "ORVATextEditor.h"
#include "ORVAWindowControl.h"
#include "sceneBridge.h"
#include "TestFolders.h"

#include <QAbstractButton>
#include <QAction>
#include <QComboBox>
#include <QFileDialog>
#include <QInputDialog>
#include <QLineEdit>
#include <QMenu>
#include <QMessageBox>
#include <QScrollArea>
#include <QScrollBar>
#include <QShortcut>
#include <QTextBlock>
#include <QTextBrowser>
#include <QTranslator>
#include <QtTest>

namespace {

/// Presses the button of the next question or file dialog; `asked` tells whether one came.
class Answer
{
public:
    explicit Answer(const QString& button, const Answer* earlier = nullptr)
    {
        QObject::connect(&_timer, &QTimer::timeout, [this, button, earlier] {
            if (earlier && !earlier->asked) {
                return;
            }
            const QWidget* const box = QApplication::activeModalWidget();
            for (QAbstractButton* offered : box ? box->findChildren<QAbstractButton*>() : QList<QAbstractButton*>()) {
                if (offered->text().remove('&') == button) {
                    asked = true;
                    text =
                        qobject_cast<const QFileDialog*>(box) ? box->windowTitle() : box->property("text").toString();
                    _timer.stop();
                    offered->click();
                }
            }
        });
        _timer.start(10);
    }

    bool asked = false;
    QString text;

private:
    QTimer _timer;
};

QString path(const QString& name)
{
    return QDir::homePath() + '/' + name;
}

QByteArray contents(const QString& file)
{
    QFile reader(file);
    return reader.open(QIODevice::ReadOnly) ? reader.readAll() : QByteArray();
}

QString write(const QString& name, const QByteArray& text)
{
    QFile writer(path(name));
    writer.open(QIODevice::WriteOnly);
    writer.write(text);
    return writer.fileName();
}

/// Notes which texts of a module are to be translated.
class Translator : public QTranslator
{
public:
    bool isEmpty() const override { return false; }
    QString translate(const char* context, const char* text, const char*, int) const override
    {
        if (qstrcmp(context, "Translated") == 0) {
            asked.insert(QString::fromUtf8(text));
        }
        return {};
    }

    mutable QSet<QString> asked;
};

/// Drags with the left button, as somebody does who looks at a scene from another side.
void turn(QWidget* viewer)
{
    const QPoint from = viewer->rect().center();
    QTest::mousePress(viewer, Qt::LeftButton, {}, from);
    for (int step = 1; step <= 5; ++step) {
        const QPoint place = from + QPoint(10, 4) * step;
        QMouseEvent event(
            QEvent::MouseMove, place, viewer->mapToGlobal(place), Qt::NoButton, Qt::LeftButton, Qt::NoModifier);
        QCoreApplication::sendEvent(viewer, &event);
        QCoreApplication::processEvents();
    }
    QTest::mouseRelease(viewer, Qt::LeftButton, {}, from + QPoint(50, 20));
}

const QByteArray coneNetwork =
    "network {}\nmodule SoCone { internal { frame = \"0 0 80 56\" } fields { instanceName = cone } }\n"
    "connections {}\nmetadata { remark = kept }\n";

} // namespace

/// The editor with everything below it, in this process.
class TestMainWindow : public QObject
{
    Q_OBJECT

private slots:
    void cleanup();
    void modulesAreFoundAddedSavedAndOpenedAgain();
    void everyKindOfWorkIsAskedFor_data();
    void everyKindOfWorkIsAskedFor();
    void lookingAroundIsNoWork_data();
    void lookingAroundIsNoWork();
    void whatMovesByItselfIsWorkWhenSomebodyMovesIt_data();
    void whatMovesByItselfIsWorkWhenSomebodyMovesIt();
    void lostWorkStaysUntilItIsDiscarded();
    void aDamagedFileIsShownButNeverOverwritten();
    void someFilesAreNotSavedOverWithoutAQuestion_data();
    void someFilesAreNotSavedOverWithoutAQuestion();
    void aPanelSavesItsDocument_data();
    void aPanelSavesItsDocument();
    void aPanelReloadsDefinitions();
    void placedModulesFollowReloadedDefinitions();
    void panelsOfDocumentsBehindStayHiddenAfterAReload();
    void viewersFollowInnerModules_data();
    void viewersFollowInnerModules();
    void theWindowOfAnInnerNetworkGoesWithItsMacro();
    void panelsGoWithTheirTab();
    void aClosedNetworkGivesItsMemoryBack();
    void whoCancelsAtTheLastQuestionLosesNothing();
    void theScriptBesideANetworkShowsItsWindow();
    void theViewMenuSwitchesPreviews();
    void newModulesCoverNoOthers();
    void aModulesMenuEditsOnlyASelectionThatHoldsIt();
    void aKernelModuleIsTestedFromItsMenu();
    void scrollingAPanelChangesNoValues();
    void touchpadsZoomAsTheWheelDoes();
    void translatorsGetAllTextsOfAPanel();
    void helpShowsWithoutABrowser();
    void ownHelpGoesOnFromTheGeneratedPage();
    void textsReloadTheModuleThatIsShown();
    void examplesStartWithoutComplaint_data();
    void examplesStartWithoutComplaint();
    void examplesOpenAsTheyWereSaved();
    void theImageExampleShowsColoursAsBrightAsTheyAre();
    void theDicomExampleShowsTheChosenImage();
    void droppedFilesOpenAsChosenOnesDo();
    void aNetworkMovesWithItsImages_data();
    void aNetworkMovesWithItsImages();
    void aNetworkSavedElsewhereFindsItsImagesAndTellsWhatItMisses();
    void scriptsLearnWhatIsNotStored();

private:
    ORVAIDEMainWindow& editor() const { return *ORVAMain::self()->mainWindow(); }
    ORVANetworkWindow& document() const { return *editor().activeNetworkWindow(); }
    /// Somebody begins to work: what is there now counts as what the file holds.
    void begin() const { QTest::keyClick(&editor(), Qt::Key_Shift); }
    bool open(const QString& file) const;
    void saveUnder(const QString& name, const QString& action) const;
    static void setByHand(ORVAField* field, const QString& value);
};

void TestMainWindow::cleanup()
{
    for (ORVANetworkWindow* window : editor().networkWindows()) {
        window->closeNow();
    }
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

bool TestMainWindow::open(const QString& file) const
{
    const bool isWhole = editor().openNetworkFile(file);
    begin();
    return isWhole;
}

void TestMainWindow::saveUnder(const QString& name, const QString& action) const
{
    QTimer typist;
    connect(&typist, &QTimer::timeout, [&typist, name] {
        if (auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget())) {
            typist.stop();
            QApplication::setActiveWindow(dialog);
            dialog->findChild<QLineEdit*>("fileNameEdit")->setText(path(name));
            // The desktop's own dialogs ask nothing about a name without its ending.
            static_cast<QDialog*>(dialog)->done(QDialog::Accepted);
        }
    });
    typist.start(10);
    editor().action(action)->trigger();
}

void TestMainWindow::setByHand(ORVAField* field, const QString& value)
{
    field->setChangedFromGUI();
    field->setStringValue(value);
}

void TestMainWindow::modulesAreFoundAddedSavedAndOpenedAgain()
{
    // The second name is also the beginning of longer ones, and the first one was used more recently.
    for (const char* typed : {"SoMaterialBinding", "somaterial", "examinerviewer"}) {
        QTest::keyClicks(editor().quickSearch(), typed);
        QTest::keyClick(editor().quickSearch(), Qt::Key_Return);
    }
    const ORVAModuleList modules = document().network()->modules();
    QCOMPARE(modules.size(), 3);
    QCOMPARE(modules[1]->type(), "SoMaterial");
    QVERIFY(!modules[0]->frame().intersects(modules[1]->frame()));
    // Letters that waited for a computation all come through the network's view.
    editor().quickSearch()->setText("left there");
    QTest::keyClicks(document().view()->glView(), "so");
    QCOMPARE(editor().quickSearch()->text(), "so");

    saveUnder("first", "saveNetwork");
    QCOMPARE(document().windowTitle(), "first.orva");
    saveUnder("first of 29.12", "saveNetworkAs");
    QCOMPARE(document().windowTitle(), "first of 29.12.orva");
    const Answer keep("No");
    const Answer leave("Cancel", &keep);
    saveUnder("first", "saveNetworkAs");
    QVERIFY(keep.asked && leave.asked);
    QCOMPARE(document().windowTitle(), "first of 29.12.orva");
    editor().action("closeNetwork")->trigger();
    QVERIFY(editor().networkWindows().isEmpty());

    QVERIFY(editor().openNetworkFile(editor().recentFiles().value(0)));
    QCOMPARE(document().network()->modules().size(), 3);
    QVERIFY(!document().hasChanged());
    QVERIFY(QFile::link(path("first of 29.12.orva"), path("alias.orva")));
    QVERIFY(editor().openNetworkFile(path("alias.orva")));
    QCOMPARE(editor().networkWindows().size(), 1);

    // What was deleted leaves the list when it is asked for, and what lies on a drive that is out stays.
    QVERIFY(QDir().mkdir(path("stick")));
    saveUnder("stick/mine", "saveNetworkAs");
    QVERIFY(QFile::rename(path("stick"), path("out")) && QFile::remove(path("first.orva")));
    QVERIFY2(QDir().mkdir(path("stick")), "the folder for a drive may stay");
    for (const char* file : {"stick/mine.orva", "first.orva"}) {
        QVERIFY(editor().recentFiles().contains(path(file)));
        QVERIFY(!editor().openNetworkFile(path(file)));
    }
    QVERIFY(editor().recentFiles().contains(path("stick/mine.orva")));
    QVERIFY(!editor().recentFiles().contains(path("first.orva")));
}

void TestMainWindow::everyKindOfWorkIsAskedFor_data()
{
    QTest::addColumn<QString>("work");
    for (const char* work :
         {"module", "value", "move", "drag", "connection", "a panel's script", "a panel's script, later",
          "value, and a step that is undone", "a text that is not applied yet", "a text, and a reload"}) {
        QTest::newRow(work) << work;
    }
}

void TestMainWindow::everyKindOfWorkIsAskedFor()
{
    QFETCH(QString, work);
    const QString file = write("work.orva", coneNetwork);
    QVERIFY(open(file));
    ORVAModule* const cone = document().network()->lookupModule("cone");
    ORVAGLNetworkView* const view = document().view()->glView();
    QTest::mouseClick(view, Qt::LeftButton, {}, view->mapWorldToView(cone->frame().center()));
    QVERIFY(cone->isSelected() && !document().hasChanged());

    if (work.startsWith("value")) {
        setByHand(cone->field("height"), "7");
    }
    if (work == "move") {
        QTest::keyClick(view, Qt::Key_Right);
    } else if (work == "drag") {
        const QPoint from = view->mapWorldToView(cone->frame().center());
        QTest::mousePress(view, Qt::LeftButton, {}, from);
        QTest::mouseMove(view, from + QPoint(40, 0));
        QTest::mouseMove(view, from + QPoint(80, 0));
        QTRY_VERIFY(view->mapWorldToView(cone->frame().center()) != from);
        QTest::mouseRelease(view, Qt::LeftButton, {}, from + QPoint(80, 0));
    } else if (work == "connection") {
        cone->field("height")->connectFrom(cone->field("bottomRadius"));
    } else if (work.startsWith("a panel's script")) {
        const QString panel = "Window { Button { title = Higher command = \"js:ctx.field('height').value = 7\" } }";
        auto* const button = cone->showWindowFromString(panel)->widget()->findChild<QAbstractButton*>();
        QTest::mouseClick(button, Qt::RightButton);
        QVERIFY(!document().hasChanged());
        if (work.endsWith("later")) {
            // The click has started it, and was forgotten when it ends.
            QTimer::singleShot(0, [cone] { cone->field("height")->setStringValue("7"); });
            QTRY_COMPARE(cone->field("height")->stringValue(), "7");
        } else {
            QTest::mouseClick(button, Qt::LeftButton);
        }
    } else if (work.startsWith("a text")) {
        QWidget* const panel = cone->showWindowFromString("Window { TextView height {} }")->widget();
        QTest::keyClick(panel->findChild<QTextEdit*>(), '7');
        if (work.endsWith("reload")) {
            cone->forceReload();
        }
    } else if (work != "value") {
        editor().addModule("SoCube");
    }
    if (work.endsWith("undone")) {
        editor().undo();
    }
    {
        const Answer answer("Cancel");
        QVERIFY(!editor().closeAllDocuments());
    }
    const Answer answer("Save");
    QVERIFY(editor().closeAllDocuments());
    QVERIFY(answer.asked);
    QVERIFY(contents(file) != coneNetwork);
    QVERIFY(contents(file).contains("kept"));
    QVERIFY(QDir(path(".orvaAutoSave")).isEmpty());
}

void TestMainWindow::lookingAroundIsNoWork_data()
{
    QTest::addColumn<QString>("file");
    const QDir examples(orvaPrefs->variable("ModulePath") + "/std/examples");
    for (const QFileInfo& file : examples.entryInfoList({"*.orva"})) {
        const QString name = file.baseName();
        QTest::newRow(qPrintable("inside " + name)) << file.filePath();
        const QString around = "network {}\nmodule %1 { fields { instanceName = example } }\nconnections {}\n";
        QTest::newRow(qPrintable(name)) << write(name + "Around.orva", around.arg(name).toUtf8());
    }
    QTest::newRow("a running engine") << write(
        "running.orva", "network {} module SoElapsedTime { fields { instanceName = clock } } "
                        "module SoCone { fields { instanceName = cone } } connections { cone.height = clock.timeOut }");
}

void TestMainWindow::lookingAroundIsNoWork()
{
    QFETCH(QString, file);
    QVERIFY(open(file));
    ORVANetwork* const network = document().network();
    const QStringList before = network->storeToTree()->writeToString().split('\n');
    ORVAGLNetworkView* const view = document().view()->glView();
    for (ORVAModule* module : network->modules()) {
        QTest::mouseClick(view, Qt::LeftButton, {}, view->mapWorldToView(module->frame().center()));
        ORVAWindowControl* const panel = module->showWindow();
        if (!panel || !QTest::qWaitForWindowExposed(panel->widget())) {
            continue;
        }
        for (QWidget* viewer : panel->widget()->findChildren<QWidget*>()) {
            if (viewer->inherits("QGLWidget") || viewer->inherits("QOpenGLWidget")) {
                turn(viewer);
            }
        }
    }
    // Whatever runs goes on.
    QTest::qWait(50);
    QStringList after = network->storeToTree()->writeToString().split('\n');
    for (const QString& line : before) {
        after.removeOne(line);
    }
    QVERIFY2(!document().hasChanged(), qPrintable(after.join('\n')));
}

void TestMainWindow::whatMovesByItselfIsWorkWhenSomebodyMovesIt_data()
{
    QTest::addColumn<QString>("type");
    QTest::addColumn<QString>("name");
    QTest::addColumn<QString>("value");
    write("Around.orva", "network {} module SoPerspectiveCamera { fields { instanceName = camera } } connections {}");
    write("Around.script", "Interface { Parameters { Field eye { internalName = camera.position } } }");
    const QStringList rows[] = {
        {"SoRotor", "rotation", "1 0 0 1"},
        {"SoPendulum", "rotation", "1 0 0 1"},
        {"SoShuttle", "translation", "1 2 3"},
        {"SoBlinker", "whichChild", "1"},
        {"SoPerspectiveCamera", "position", "1 2 3"},
        {"SoExaminerViewer", "viewing", "FALSE"},
        {"Around", "eye", "1 2 3"},
    };
    for (const QStringList& row : rows) {
        QTest::newRow(qPrintable(row[0])) << row[0] << row[1] << row[2];
    }
}

void TestMainWindow::whatMovesByItselfIsWorkWhenSomebodyMovesIt()
{
    QFETCH(QString, type);
    QFETCH(QString, name);
    QFETCH(QString, value);
    const QByteArray entry = " module " + type.toLatin1() + " {}";
    QVERIFY(open(write("moving.orva", "network {}" + entry + entry + " connections {}")));
    ORVAModule* const module = document().network()->modules()[0];
    ORVAField* const field = module->field(name);
    const bool isInside = !field->isInventorField();
    ORVAField* const moved = isInside ? module->field("camera.position") : field;
    const QString start = field->stringValue();
    const auto move = [&](const QString& to) {
        InvFieldSetValue(moved->inventorField(), to.toLatin1().constData());
        QTRY_VERIFY(!isInside || field->stringValue() == to);
    };
    // The second time, what is written is what was written before the network was saved with another value.
    for (ORVAField* written : {field, moved}) {
        move(start);
        editor().action("saveNetwork")->trigger();
        move(value);
        QVERIFY(!document().hasChanged());
        setByHand(written, value);
        QVERIFY(document().hasChanged());
    }
    editor().action("saveNetwork")->trigger();
    QVERIFY(field->connectFrom(document().network()->modules()[1]->field(name)));
    field->disconnect();
    QVERIFY(document().hasChanged());
}

void TestMainWindow::lostWorkStaysUntilItIsDiscarded()
{
    editor().addModule("SoCone");
    setByHand(document().network()->modules()[0]->field("height"), "7");
    QTRY_VERIFY_WITH_TIMEOUT(!QDir(path(".orvaAutoSave")).entryList({"*.auto"}).isEmpty(), 60000);
    const auto crash = [this] {
        document().abandon();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    };
    const auto offer = [this](const char* button) {
        const Answer answer(button);
        editor().offerLostDocuments();
        return answer.asked;
    };
    crash();
    QTimer::singleShot(0, [] {
        // The first was meant for the name of a module.
        for (const Qt::Key key : {Qt::Key_D, Qt::Key_Escape}) {
            QTest::keyClick(QApplication::activeModalWidget(), key);
        }
    });
    editor().offerLostDocuments();
    QVERIFY(offer("Ask Next Time"));
    QVERIFY(offer("Restore"));
    QCOMPARE(document().network()->modules()[0]->field("height")->stringValue(), "7");
    QVERIFY(document().hasChanged() && document().network()->filename().isEmpty());
    QVERIFY(!offer("Restore"));

    // What came last is in the copy, too.
    setByHand(document().network()->modules()[0]->field("height"), "8");
    crash();
    QVERIFY(offer("Restore"));
    QCOMPARE(document().network()->modules()[0]->field("height")->stringValue(), "8");

    crash();
    QVERIFY(offer("Discard"));
    QVERIFY(!offer("Restore"));
}

void TestMainWindow::aDamagedFileIsShownButNeverOverwritten()
{
    QVERIFY(!open(write("half.orva", coneNetwork.left(coneNetwork.indexOf("connections")))));
    QVERIFY(document().network()->lookupModule("cone"));
    QCOMPARE(document().network()->filename(), QString());
    QVERIFY(ORVACoreServices::IDE()->isActionChecked("showMessages"));
    ORVACoreServices::IDE()->setActionChecked("showMessages", false);

    QVERIFY(!open(write("nothing.orva", "network { {")));
    QCOMPARE(editor().networkWindows().size(), 1);
}

void TestMainWindow::someFilesAreNotSavedOverWithoutAQuestion_data()
{
    QTest::addColumn<QString>("question");
    QTest::newRow("damaged inner network") << "Save Network";
    QTest::newRow("example") << "Save Network";
    QTest::newRow("saved by somebody else") << "from somewhere else";
    QTest::newRow("folder gone") << "No such file or directory";
}

void TestMainWindow::someFilesAreNotSavedOverWithoutAQuestion()
{
    const QString kind = QTest::currentDataTag();
    const auto restore =
        qScopeGuard([modules = orvaPrefs->variable("ModulePath")] { orvaPrefs->setVariable("ModulePath", modules); });
    QDir::home().mkdir("folder");
    QString file = write("folder/work.orva", coneNetwork);
    if (kind == "example") {
        // As a package of the installation; the real ones are not at stake if this fails.
        QVERIFY(QDir::home().mkpath("installed/std") && QFile::link(path("folder"), path("installed/std/examples")));
        orvaPrefs->setVariable("ModulePath", path("installed"));
    }
    QVERIFY(open(file));
    if (kind == "damaged inner network") {
        write("folder/Torn.script", "Interface {}");
        file = write("folder/Torn.orva", coneNetwork.left(coneNetwork.indexOf("connections")));
        qobject_cast<ORVAMacroModule*>(document().network()->createModule("Torn"))->showInternalNetwork();
        begin();
    } else if (kind == "saved by somebody else") {
        ORVAFile::modifyFileDate(file, QDateTime::currentDateTime().addSecs(60));
    } else if (kind == "folder gone") {
        QVERIFY(QDir(path("folder")).removeRecursively());
    }
    const QByteArray before = contents(file);
    editor().addModule("SoCube");

    // Closing asks, saving asks, and after "Cancel" the work is still there.
    const Answer save("Save");
    Answer cancel("Cancel", &save);
    const QPointer<ORVANetworkWindow> window = &document();
    editor().closeNetwork();
    QFETCH(QString, question);
    QVERIFY2(cancel.text.contains(question), qPrintable(cancel.text));
    QVERIFY(window && !window->isClosing() && window->hasChanged());
    QCOMPARE(contents(file), before);

    if (kind == "saved by somebody else") {
        const Answer overwrite("Overwrite");
        QVERIFY(window->save() && contents(file).contains("SoCube"));
        QVERIFY(window->save());
    }
}

void TestMainWindow::aPanelSavesItsDocument_data()
{
    QTest::addColumn<QString>("content");
    QTest::newRow("one line") << "Field height {}";
    QTest::newRow("several lines") << "TextView height {}";
}

void TestMainWindow::aPanelSavesItsDocument()
{
    QFETCH(QString, content);
    const QString file = write("panel.orva", coneNetwork);
    QVERIFY(open(file));
    ORVAModule* const cone = document().network()->lookupModule("cone");
    QWidget* const panel = cone->showWindowFromString("Window { " + content + " }")->widget();
    QApplication::setActiveWindow(panel);
    QWidget* const line = panel->findChild<QLineEdit*>();
    QWidget* const edit = line ? line : panel->findChild<QTextEdit*>();
    edit->setFocus();
    QTest::keyClick(edit, Qt::Key_A, Qt::ControlModifier);
    QTest::keyClicks(edit, "17");
    QTest::keyClick(edit, Qt::Key_S, Qt::ControlModifier);
    QVERIFY(contents(file).contains("height = 17"));
}

void TestMainWindow::aPanelReloadsDefinitions()
{
    QVERIFY(open(write("panel.orva", coneNetwork)));
    ORVAModule* const cone = document().network()->lookupModule("cone");
    QSignalSpy reloaded(cone, &ORVAModule::moduleReloaded);
    QWidget* const own = cone->showWindowFromString("Window { Accel { key = F5 } }")->widget();
    QSignalSpy used(own->findChild<QShortcut*>(), &QShortcut::activated);
    QApplication::setActiveWindow(own);
    QTest::keyClick(own, Qt::Key_F5);
    QCOMPARE(used.size(), 1);
    const QString filtered = "Window { Field height { name = it } EventFilter { control = it filter = KeyPress } }";
    QWidget* const watched = cone->showWindowFromString(filtered)->widget();
    QApplication::setActiveWindow(watched);
    watched->findChild<QLineEdit*>()->setFocus();
    QTest::keyClick(watched->focusWidget(), Qt::Key_F5);
    QVERIFY(!reloaded.wait(100));
    QWidget* const panel = cone->showWindow()->widget();
    QApplication::setActiveWindow(panel);
    QTest::keyClick(panel->findChild<QLineEdit*>(), Qt::Key_F5);
    QVERIFY(reloaded.wait());
}

void TestMainWindow::placedModulesFollowReloadedDefinitions()
{
    const QByteArray interface = "Interface { Parameters { Field height { internalName = cone.height } %1 } }";
    write("Growing.orva", coneNetwork);
    write("Growing.script", QByteArray(interface).replace("%1", ""));
    QVERIFY(open(write(
        "grown.orva", "network {} module SoCube { fields { instanceName = cube } } "
                      "module Growing { fields { instanceName = macro } } connections {}")));
    ORVANetwork* const network = document().network();
    const auto reloadWith = [&](const char* field) {
        write(
            "Growing.script",
            QByteArray(interface).replace("%1", QByteArray("Field %2 { type = Int }").replace("%2", field)));
        editor().reloadDefinitions();
        QTRY_VERIFY(network->lookupModule("macro")->lookupField(field));
        begin();
    };
    network->selectSingleModule(network->lookupModule("cube"));
    editor().action("removeSelection")->trigger();
    reloadWith("added");
    QVERIFY(!network->lookupModule("cube") && document().hasChanged());
    editor().undo();
    QVERIFY(network->lookupModule("cube") && !document().hasChanged());

    // What was undone before can still be done again.
    reloadWith("another");
    QVERIFY(!document().hasChanged());
    editor().redo();
    QVERIFY(!network->lookupModule("cube") && document().hasChanged());
    editor().undo();
    QVERIFY(!document().hasChanged());

    // A script that was at work before writes its results later.
    editor().reloadDefinitions();
    ORVAField* const result = network->lookupModule("cube")->field("width");
    int value = 10;
    QTRY_VERIFY((result->setStringValue(QString::number(++value)), document().hasChanged()));
}

void TestMainWindow::panelsOfDocumentsBehindStayHiddenAfterAReload()
{
    QVERIFY(open(write("behind.orva", coneNetwork)));
    ORVAModule* const cone = document().network()->lookupModule("cone");
    cone->showWindow();
    editor().newNetwork();
    QSignalSpy reloaded(cone, &ORVAModule::moduleReloaded);
    editor().reloadDefinitions();
    QVERIFY(reloaded.wait());
    const auto panels = ORVAPanelManager::self()->panels();
    QCOMPARE(panels.size(), 1);
    QTRY_VERIFY(!panels.first()->isVisible());
}

void TestMainWindow::viewersFollowInnerModules_data()
{
    QTest::addColumn<QByteArray>("control");
    QTest::newRow("viewer") << QByteArray("Viewer seen.view {}");
    QTest::newRow("panel") << QByteArray("Panel { module = seen }");
}

void TestMainWindow::viewersFollowInnerModules()
{
    QFETCH(const QByteArray, control);
    write(
        "Seen.script", "Interface { Outputs { Field view { internalName = viewer.self } } } Window { Viewer view {} }");
    write("Seen.orva", "network {} module SoExaminerViewer { fields { instanceName = viewer } } connections {}");
    write(
        "Seeing.script",
        "Interface { Parameters { Field text { type = String } } } Window { Vertical { LineEdit text {} " + control +
            " } }");
    write("Seeing.orva", "network {} module Seen { fields { instanceName = seen } } connections {}");
    QVERIFY(open(write("views.orva", "network {} module Seeing { fields { instanceName = macro } } connections {}")));
    ORVAModule* const macro = document().network()->lookupModule("macro");
    QWidget* const panel = macro->showWindow()->widget();
    QVERIFY(becomesActive(panel));
    QWidget* const typed = panel->findChild<QLineEdit*>();
    for (const bool isTyping : {true, false}) {
        const QPointer<QWidget> earlier = orvaFindGLWidget(panel);
        QVERIFY(earlier);
        (isTyping ? typed : earlier.data())->setFocus();
        macro->module("seen")->reload();
        QVERIFY2(earlier, "an event of its own may have led here");
        QTRY_VERIFY(!earlier && orvaFindGLWidget(panel));
        QCOMPARE(panel->focusWidget(), isTyping ? typed : orvaFindGLWidget(panel));
    }
}

void TestMainWindow::theWindowOfAnInnerNetworkGoesWithItsMacro()
{
    write("Inner.script", "Interface {}");
    const QString inner = write("Inner.orva", coneNetwork);
    QVERIFY(open(write("outer.orva", "network {} module Inner { fields { instanceName = macro } } connections {}")));
    ORVANetwork* const outer = document().network();
    auto* const macro = qobject_cast<ORVAMacroModule*>(outer->lookupModule("macro"));
    macro->showInternalNetwork();
    macro->showInternalNetwork();
    QCOMPARE(editor().networkWindows().size(), 2);
    QCOMPARE(document().network(), macro->network());
    begin();
    editor().addModule("SoCube");

    {
        const Answer cancel("Cancel");
        macro->forceReload();
        QVERIFY(cancel.asked && document().network() == macro->network());
        const Answer again("Cancel");
        editor().networkWindows().first()->parentWidget()->close();
        QVERIFY(again.asked);
        QCOMPARE(editor().networkWindows().size(), 2);
    }
    const Answer save("Save");
    macro->forceReload();
    QCOMPARE(editor().networkWindows().size(), 1);
    QVERIFY(contents(inner).contains("SoCube") && contents(inner).contains("kept"));

    macro->showInternalNetwork();
    outer->removeModule(macro);
    QTRY_COMPARE(editor().networkWindows().size(), 1);
}

void TestMainWindow::panelsGoWithTheirTab()
{
    write("Inner.script", "Interface {}");
    write("Inner.orva", coneNetwork);
    write("Around.script", "Interface {}");
    write("Around.orva", QByteArray(coneNetwork).append("module Inner { fields { instanceName = inner } }"));
    QVERIFY(open(write("outer.orva", "network {} module Around { fields { instanceName = macro } } connections {}")));
    const auto showInside = [this](const char* macro) {
        qobject_cast<ORVAMacroModule*>(document().network()->lookupModule(macro))->showInternalNetwork();
    };
    showInside("macro");
    ORVANetworkWindow& around = document();
    const QPointer<ORVAWindowControl> panel = around.network()->lookupModule("cone")->showWindow();
    showInside("inner");
    QCoreApplication::processEvents();
    QVERIFY(panel->isVisible());
    around.parentWidget()->close();
    QTRY_VERIFY(!panel->isVisible());
    editor().closeNetwork();

    showInside("macro");
    QTRY_VERIFY(panel->isVisible());
    editor().closeNetwork();
    QTRY_VERIFY(!panel->isVisible());
}

void TestMainWindow::aClosedNetworkGivesItsMemoryBack()
{
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
    QSKIP("the sanitizers' allocators keep what is freed");
#endif
    const auto usedMB = [] { return contents("/proc/self/statm").split(' ')[1].toInt() / 256; };
    editor().newNetwork();
    using Page = std::vector<char>;
    auto pages = std::make_shared<std::vector<Page>>(3200, Page(1 << 16, 1));
    const Page ofAnother(3 << 15); // too large for a hole below them
    connect(document().network(), &QObject::destroyed, this, [pages] {});
    pages.reset();
    const int before = usedMB();
    editor().closeNetwork();
    QTRY_VERIFY(usedMB() < before - 150);
}

void TestMainWindow::whoCancelsAtTheLastQuestionLosesNothing()
{
    write("Inner.script", "Interface {}");
    write("Inner.orva", coneNetwork);
    QVERIFY(open(write("outer.orva", "network {} module Inner {} module Inner {} connections {}")));
    const ORVAModuleList macros = document().network()->modules();
    for (ORVAModule* macro : macros) {
        qobject_cast<ORVAMacroModule*>(macro)->showInternalNetwork();
        begin();
        editor().addModule("SoCube");
    }
    const Answer discard("Discard");
    const Answer cancel("Cancel", &discard);
    editor().reloadDefinitions();
    QVERIFY(cancel.asked);
    const QList<ORVANetworkWindow*> windows = editor().networkWindows();
    QVERIFY(windows.size() == 3 && windows[1]->hasChanged() && windows[2]->hasChanged());

    // What is discarded with a window stays in the module, and is asked about when it is shown again.
    const Answer again("Discard");
    QVERIFY(windows[1]->parentWidget()->close() && again.asked);
    qobject_cast<ORVAMacroModule*>(macros[0])->showInternalNetwork();
    QVERIFY(document().network()->lookupModule("SoCube") && document().hasChanged());
}

void TestMainWindow::theScriptBesideANetworkShowsItsWindow()
{
    write("scripted.script", "Window { title = Beside Category { Field cone.height { name = height } } }");
    QVERIFY(open(write("scripted.orva", coneNetwork)));
    ORVADiagnosis::self()->clearErrorState();
    ORVACoreServices::IDE()->activateNetworkWindowOf(document().networkScript());
    QVERIFY(document().networkScript()->controlDebug("height"));
    QVERIFY(!ORVADiagnosis::self()->hadError());
    QVERIFY(document().network()->lookupModule("cone") && !document().hasChanged());
}

void TestMainWindow::theViewMenuSwitchesPreviews()
{
    QVERIFY(ORVANetworkPrefs::self()->showConnectorImagePreview());
    editor().action("showImagePreview")->trigger();
    QVERIFY(!ORVANetworkPrefs::self()->showConnectorImagePreview());
    editor().action("showConnectorDetails")->trigger();
    const ORVAIDEMainWindow nextTime;
    QVERIFY(!nextTime.action("showImagePreview")->isChecked() && nextTime.action("showConnectorDetails")->isChecked());
}

void TestMainWindow::newModulesCoverNoOthers()
{
    QVERIFY(open(write("crowd.orva", coneNetwork)));
    QCOMPARE(editor().windowTitle(), "crowd.orva - Orvane");
    for (int round = 0; round < 12; ++round) {
        editor().addModule("SoExaminerViewer");
        editor().duplicate();
        editor().paste();
    }
    const ORVAModuleList& modules = document().network()->modules();
    QCOMPARE(modules.size(), 37);
    for (const ORVAModule* one : modules) {
        for (const ORVAModule* other : modules) {
            QVERIFY(one == other || !one->frame().intersects(other->frame()));
        }
    }
    QVERIFY(document().hasChanged());
    QCOMPARE(editor().windowTitle(), "crowd.orva* - Orvane");
}

void TestMainWindow::aModulesMenuEditsOnlyASelectionThatHoldsIt()
{
    editor().addModule("SoCone");
    editor().addModule("SoCube");
    for (ORVAModule* module : document().network()->modules()) {
        const std::unique_ptr<QMenu> menu(module->createContextMenu());
        QCOMPARE(menu->actions().contains(editor().action("removeSelection")), module->type() == "SoCube");
    }

    // Questions for a name belong to the window that gets the keys back.
    editor().activateWindow();
    QTRY_VERIFY(editor().isActiveWindow());
    QList<const QWidget*> owners;
    QTimer user;
    connect(&user, &QTimer::timeout, [&owners] {
        if (auto* const question = qobject_cast<QInputDialog*>(QApplication::activeModalWidget())) {
            owners += question->parentWidget();
            question->setTextValue("SoCone");
            question->done(owners.size() == 1 ? QDialog::Accepted : QDialog::Rejected);
        }
    });
    user.start(10);
    document().network()->lookupModule("SoCube")->editInstanceNameWithRequester();
    QCOMPARE(owners, QList<const QWidget*>({&editor(), &editor()}));
}

void TestMainWindow::aKernelModuleIsTestedFromItsMenu()
{
    ORVANetwork network;
    ORVAModule* const module = network.createModule("BadModule");
    QString shown;
    QTimer reader;
    connect(&reader, &QTimer::timeout, [&shown] {
        auto* const dialog = QApplication::activeModalWidget();
        for (const QTextEdit* view : dialog ? dialog->findChildren<QTextEdit*>() : QList<QTextEdit*>()) {
            shown += view->toPlainText();
        }
        if (dialog && !shown.isEmpty()) {
            dialog->close();
        }
    });
    reader.start(10);
    module->runTester();
    reader.stop();
    QVERIFY2(shown.contains("names occurring more than"), qPrintable(shown));

    // Not an empty report, which would look like a test without faults.
    {
        const Answer answer("OK");
        network.createModule("SoImageSlice")->runTester();
        QVERIFY2(answer.text.contains("SoImageSlice: good"), qPrintable(answer.text));
    }

    ORVAPrefs::self()->setRegistryBool("ModuleTester/kxTesterCheck", false);
    const Answer answer("OK");
    network.createModule("ImageThreshold")->runTester();
    ORVAPrefs::self()->setRegistryBool("ModuleTester/kxTesterCheck", true);
    QVERIFY(answer.text.contains("ImageThreshold: good"));
}

void TestMainWindow::scrollingAPanelChangesNoValues()
{
    editor().addModule("SoBrixVolRen");
    QWidget* const panel = document().network()->modules()[0]->showAutomaticWindow()->widget();
    panel->activateWindow();
    QTRY_VERIFY(panel->isActiveWindow());
    auto* const choice = panel->findChild<QComboBox*>();
    const QScrollArea* area = nullptr;
    for (const QWidget* widget = choice; !area; widget = widget->parentWidget()) {
        area = qobject_cast<const QScrollArea*>(widget);
    }
    QTRY_VERIFY(area->verticalScrollBar()->maximum() > 0);
    const int chosen = choice->currentIndex();
    for (const int turn : {-120, 120}) {
        QWheelEvent event(
            {1, 1}, choice->mapToGlobal({1, 1}), {}, {0, turn}, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
        QSpontaneKeyEvent::setSpontaneous(&event); // only the user's gives the keys
        qApp->notify(choice, &event);
        QCOMPARE(choice->currentIndex(), chosen);
        QCOMPARE(area->verticalScrollBar()->value() > 0, turn < 0);
    }
}

void TestMainWindow::touchpadsZoomAsTheWheelDoes()
{
    QVERIFY(open(write(
        "zoom.orva", "network {} module SoExaminerViewer { fields { instanceName = viewer } } "
                     "module SoOrthographicCamera { fields { instanceName = camera } } "
                     "connections { viewer.children = camera.self }")));
    QWidget* const panel = document().network()->lookupModule("viewer")->showWindow("_viewer")->widget();
    QVERIFY(QTest::qWaitForWindowExposed(panel));
    ORVAField* const height = document().network()->lookupModule("camera")->field("height");
    ORVAGLNetworkView* const view = document().view()->glView();
    for (const int pieces : {1, 20}) {
        view->setZoomFactor(1);
        height->setStringValue("2");
        for (QWidget* const widget : {static_cast<QWidget*>(view), orvaFindGLWidget(panel)}) {
            for (int i = 0; i < pieces; ++i) {
                QWheelEvent event(
                    {5, 5}, widget->mapToGlobal({5, 5}), {}, {0, 120 / pieces}, {}, {}, Qt::NoScrollPhase, false);
                QCoreApplication::sendEvent(widget, &event);
            }
        }
        QCOMPARE(view->zoomFactor(), 0.9F);
        QVERIFY(height->stringValue().startsWith("2.2103"));
    }
}

void TestMainWindow::translatorsGetAllTextsOfAPanel()
{
    const QString file = write("Translated.def", R"(// ODL v1 utf8
MacroModule Translated { scriptOnly = yes
  Interface { Parameters {
    Field on { type = Bool } Field upperLimit { type = Float } Field longText { type = String } Field go { type = Trigger }
    Field side { type = Enum items { item L { title = Links } item R {} } } } }
  Box "A part" { panelName = part Label "Inside" {} }
  Window "A window" { Vertical { Panel { panel = part }
    MenuBar { SubMenu "A menu" { MenuItem "An entry" { whatsThis = "About it" } } }
    Label "A label" { tooltip = "A tip" } Label Hidden { title = "A title" } Box "A box" { Field upperLimit {} }
    TabView { TabViewItem "A page" { Button go {} } Vertical "Another page" { CheckBox on {} } Grid { tabTitle = Third } }
    ComboBox longText { items { item "A choice" {} item { title = "Another choice" } } }
    TextView longText {} Field side {} ButtonBar side { items { item L { title = Left } } } ToolButton on { title = Tool } } } })");
    ORVAModuleDatabase::self()->parseFileAndUpdateModules(file, false, true);
    Translator translator;
    QCoreApplication::installTranslator(&translator);
    editor().newNetwork();
    ORVAModule* const module = document().network()->createModule("Translated");
    QVERIFY(module && module->showWindow());
    QStringList collected;
    module->collectODLTranslationStrings(collected, QString());
    QVERIFY(translator.asked.size() > 20);
    QStringList missing;
    for (const QString& text : translator.asked) {
        if (!text.isEmpty() && !collected.contains("Translated:" + text)) {
            missing += text;
        }
    }
    QCOMPARE(missing.join('|'), QString());
}

void TestMainWindow::helpShowsWithoutABrowser()
{
    QDir().mkpath(path("pages"));
    write("pages/inner.html", "<html><head><title>x</title></head><body>Größe <a href=\"next.html\">on</a></body>");
    const QString page = write("frames.html", "<body>above <iframe src=\"pages/inner.html\"></iframe></body>");
    QVERIFY(!ORVACoreServices::IDE()->showHelpPage(QUrl::fromLocalFile(path("none.html")).toString()));
    QVERIFY(ORVACoreServices::IDE()->showHelpPage(QUrl::fromLocalFile(page).toString()));
    const auto* browser = editor().findChild<QMainWindow*>()->findChild<QTextBrowser*>();
    QCOMPARE(browser->toPlainText().simplified(), "above Größe on");
    QVERIFY(browser->toHtml().contains(path("pages/next.html")));

    // A page that is shown already is read again, and goes to the new anchor.
    const QByteArray gap = QByteArray("<p>line</p>").repeated(100);
    for (const QByteArray anchor : {"first", "second"}) {
        const QString file = write(
            "long.html", anchor + gap + "<h2 id=\"first\">first</h2>" + gap + "<h2 id=\"second\">second</h2>" + gap);
        QVERIFY(ORVACoreServices::IDE()->showHelpPage(QUrl::fromLocalFile(file).toString() + '#' + anchor));
        QVERIFY(browser->toPlainText().startsWith(anchor));
        QCOMPARE(browser->cursorForPosition({30, 8}).block().text(), anchor);
    }
    browser->window()->close();
}

void TestMainWindow::ownHelpGoesOnFromTheGeneratedPage()
{
    const QString definition = write(
        "Dosed.def", "// ODL v1 utf8\nMacroModule Dosed { scriptOnly = yes  Interface { Parameters {"
                     " Field dose { type = Float  comment = \"Für Große\" } } } }");
    ORVAModuleDatabase::self()->parseFileAndUpdateModules(definition, false, true);
    editor().newNetwork();
    document().network()->createModule("Dosed")->editHtmlHelp();
    const ORVATextDocumentView* const page = ORVATextEditor::self()->activeDocumentView();
    QVERIFY(page);
    QCOMPARE(page->currentFile(), path("html/Dosed.html"));
    QVERIFY(page->editor()->toPlainText().contains("Für Große"));
    ORVATextEditor::self()->close();
}

void TestMainWindow::textsReloadTheModuleThatIsShown()
{
    const QString definition = write("Shown.def", "MacroModule Shown { scriptOnly = yes }");
    // A module that still lacks its definition doesn't keep that from being read.
    editor().openNetworkFile(write("lacking.orva", "network {}\nmodule Shown {}\nconnections {}\n"));
    // As a click on an error's file does.
    ORVACoreServices::IDE()->openInTextEditor(definition, nullptr);
    ORVATextDocumentView* const page = ORVATextEditor::self()->activeDocumentView();
    page->editor()->setCursorPosition(20);
    ORVATextEditor::self()->handleCtrlR();
    // As long as no network has one, the editor makes one for itself.
    ORVATextEditor::self()->handleCtrlR();
    QVERIFY(page->view()->associatedModule());
    editor().newNetwork();
    ORVAModule* const shown = document().network()->createModule("Shown");
    QVERIFY(shown);
    ORVATextEditor::self()->handleCtrlR();
    QCOMPARE(page->view()->associatedModule(), shown);
    shown->remove();
    // The panel of a macro may show one that is inside.
    ORVAModule* const macro = document().network()->createMacroModuleFromString("scriptOnly = yes");
    ORVAModule* const inner = macro->network()->createModule("Shown");
    ORVATextEditor::self()->handleCtrlR();
    QCOMPARE(page->view()->associatedModule(), inner);
    ORVATextEditor::self()->close();
}

void TestMainWindow::examplesStartWithoutComplaint_data()
{
    QTest::addColumn<QString>("field");
    QTest::addColumn<QString>("value");
    QTest::addColumn<QString>("follower");
    QTest::addColumn<QString>("result");
    QTest::newRow("SceneExample") << "wireframe"
                                  << "TRUE"
                                  << "style.style"
                                  << "LINES";
    QTest::newRow("ImageExample") << "bone"
                                  << ""
                                  << "window.width"
                                  << "2000";
    QTest::newRow("VTKExample") << "level"
                                << "150"
                                << "level"
                                << "150";
    QTest::newRow("ContrastDose") << "weight"
                                  << "140"
                                  << "volume"
                                  << "200";
}

void TestMainWindow::examplesStartWithoutComplaint()
{
    QFETCH(QString, field);
    QFETCH(QString, value);
    QFETCH(QString, follower);
    ORVAWindowControl* const window = ORVAApplicationManager::self()->runApplication(QTest::currentDataTag(), {});
    QVERIFY(window && QTest::qWaitForWindowExposed(window->widget()));
    ORVAModule* const example = window->module();
    value.isEmpty() ? example->field(field)->touch() : setByHand(example->field(field), value);
    QFETCH(QString, result);
    QTRY_COMPARE(example->field(follower)->stringValue(), result);
    QVERIFY(!ORVADiagnosis::self()->hadError() && !ORVADiagnosis::self()->hadWarning());
    example->closeAllWindows();
}

void TestMainWindow::examplesOpenAsTheyWereSaved()
{
    const struct
    {
        QString type, passedOn, field, value, shown;
    } cases[] = {
        {"SceneExample", "height", "wireframe", "TRUE", "style.style LINES"},
        {"ImageExample", "filename", "slice", "3", "picture.slice 3"},
        {"RenderingExample", "filename", "threshold", "1300", "surface.threshold 1300"},
    };
    for (const auto& each : cases) {
        ORVANetwork network;
        ORVAModule* const first = network.createModule(each.type);
        ORVAModule* const second = network.createModule(each.type);
        QVERIFY(second->field(each.passedOn)->connectFrom(first->field(each.passedOn)));
        second->field(each.field)->setStringValue(each.value);
        ORVANetwork opened;
        opened.loadFromTree(network.storeToTree());
        const QStringList shown = each.shown.split(' ');
        QCOMPARE(opened.lookupModule(second->name())->field(shown[0])->stringValue(), shown[1]);
    }
}

void TestMainWindow::theImageExampleShowsColoursAsBrightAsTheyAre()
{
    editor().newNetwork();
    ORVAModule* const example = document().network()->createModule("ImageExample");
    const std::pair<QByteArray, QString> cases[] = {
        {"P6 1 1 255\n\x01\x02\x20", "255"},
        {"P6 1 1 65535\n\x01\x02\x03\x04\x0b\x06", "4095"},
        {"P6 1 1 65535\n\x01\x02\x03\x04\x80\x06", "65535"}};
    for (const auto& [picture, width] : cases) {
        setByHand(example->field("filename"), write("colours" + width + ".ppm", picture));
        QTRY_COMPARE(example->field("width")->stringValue(), width);
    }
    // Another picture of the same name, with the same values.
    setByHand(example->field("width"), "9");
    write("colours65535.ppm", "P6 1 2 65535\n" + cases[2].first.right(6) + cases[2].first.right(6));
    example->field("filename")->touch();
    QTRY_COMPARE(example->field("width")->stringValue(), "65535");

    // Its 16 bits number the colours of a palette, which have 8.
    const QByteArray table("\2\0\0\0\x8\0", 6);
    const std::pair<quint32, QByteArray> tags[] = {{0x00020028, "\1"},   {0x00040028, "PALETTE COLOR "},
                                                   {0x00100028, "\1"},   {0x00110028, "\1"},
                                                   {0x01000028, "\x10"}, {0x01010028, "\x10"},
                                                   {0x01020028, "\xf"},  {0x01030028, ""},
                                                   {0x11010028, table},  {0x11020028, table},
                                                   {0x11030028, table},  {0x12010028, "\1\2"},
                                                   {0x12020028, "\1\2"}, {0x12030028, "\1\2"},
                                                   {0x00107fe0, "\1"}};
    QByteArray picture = QByteArray(128, '\0') + "DICM";
    for (const auto& [tag, text] : tags) {
        const QByteArray value = text.leftJustified(2, '\0');
        const quint32 head[] = {tag, quint32(value.size())};
        picture.append(reinterpret_cast<const char*>(head), sizeof head).append(value);
    }
    setByHand(example->field("filename"), write("palette.dcm", picture));
    QTRY_COMPARE(example->field("width")->stringValue(), "255");
}

void TestMainWindow::theDicomExampleShowsTheChosenImage()
{
    ORVAWindowControl* const window = ORVAApplicationManager::self()->runApplication("DicomExample", {});
    QVERIFY(window && QTest::qWaitForWindowExposed(window->widget()));
    ORVAModule* const example = window->module();
    // With gaps, and named against their order.
    QDir().mkpath(path("series"));
    for (const char* names : {"01e", "02d", "12c", "13b", "14a"}) {
        const QString from =
            example->expandFilename(example->field("filename")->stringValue()) + '/' + QString(names).left(2) + ".dcm";
        QVERIFY(QFile::copy(from, path("series/") + names[2]));
    }
    setByHand(example->field("folder"), path("series"));
    // No picture from the former folder stays beside the names of this one.
    QCOMPARE(example->field("filename")->stringValue(), "");
    QString slices;
    for (const char name : {'d', 'b', 'e', 'a', 'c'}) {
        QMetaObject::invokeMethod(window->control("tree"), "datasetDblClicked", Q_ARG(QString, path("series/") + name));
        slices += example->field("slice")->stringValue();
    }
    QCOMPARE(slices, "13042");
    example->closeAllWindows();
}

void TestMainWindow::droppedFilesOpenAsChosenOnesDo()
{
    QVERIFY(open(write("drops.orva", "network {} connections {}")));
    ORVANetwork& network = *document().network();
    ORVAGLNetworkView* const view = document().view()->glView();
    const auto drop = [&](const QList<QUrl>& files, const QPoint& place) {
        QMimeData data;
        data.setUrls(files);
        const QPoint position = view->mapWorldToView(place);
        QDragEnterEvent enter(position, Qt::CopyAction, &data, Qt::LeftButton, {});
        QCoreApplication::sendEvent(view, &enter);
        QDropEvent event(position, Qt::CopyAction, &data, Qt::LeftButton, {});
        QCoreApplication::sendEvent(view, &event);
        QCoreApplication::processEvents();
        QStringList images;
        for (ORVAModule* const module : network.modules()) {
            images += module->field("status")->stringValue().section(';', 0, 0);
        }
        images.sort();
        return images;
    };
    // As a scanner names them.
    const QString folder = path(QStringLiteral("M\u00fcller #1 %41/"));
    QDir().mkpath(folder);
    QList<QUrl> series;
    for (const char* const name : {"01", "02", "03"}) {
        QVERIFY(QFile::copy(
            QString::fromLocal8Bit(sourceFolder()) + "/modules/std/examples/HeadCT/" + name + ".dcm", folder + name));
        series += QUrl::fromLocalFile(folder + name);
    }
    const QUrl photo = QUrl::fromLocalFile(write("photo.PGM", "P5 2 3 255\nabcdef"));
    const QUrl text = QUrl::fromLocalFile(write("notes", "no image"));
    const QString volume = "256 x 256 x 3 int16", picture = "2 x 3 unsigned int8";
    QCOMPARE(drop(QList<QUrl>{text, photo} + series, {0, 0}), QStringList({picture, volume}));
    editor().undo();
    QVERIFY(network.modules().isEmpty());

    QCOMPARE(drop({photo}, {0, 0}), QStringList(picture));
    ORVAModule* const load = network.modules().first();
    QCOMPARE(drop(series, load->frame().center()), QStringList(volume));
    QCOMPARE(load->field("filename")->stringValue(), folder + "01");
    editor().undo();
    QCOMPARE(load->field("filename")->stringValue(), photo.toLocalFile());
    QCOMPARE(drop(QList<QUrl>{photo} + series, load->frame().center()), QStringList({picture, volume}));

    // Images of several frames stand alone, also in one series.
    network.clear();
    QList<QUrl> clips;
    for (const char* const name : {"a", "b"}) {
        const char* const clip = "/imagefile/formats/tests/data/emri_small_jpeg_2k_lossless.dcm";
        QVERIFY(QFile::copy(QString::fromLocal8Bit(sourceFolder()) + clip, path(name)));
        clips += QUrl::fromLocalFile(path(name));
    }
    QCOMPARE(drop(clips, {0, 0}).size(), 2);
}

void TestMainWindow::aNetworkMovesWithItsImages_data()
{
    QTest::addColumn<QString>("type");
    QTest::addColumn<QString>("name");
    QTest::newRow("beside the network") << "ImageLoad"
                                        << "$(NETWORK)/scan.pgm";
    QTest::newRow("as in definitions") << "ImageLoad"
                                       << "$(LOCAL)/scan.pgm";
    QTest::newRow("through another module") << "ImageExample"
                                            << "$(NETWORK)/scan.pgm";
    QTest::newRow("in the home folder") << "ImageLoad"
                                        << "~/moved/scan.pgm";
}

void TestMainWindow::aNetworkMovesWithItsImages()
{
    QFETCH(QString, type);
    QFETCH(QString, name);
    QDir().mkpath(path("moved"));
    write("moved/scan.pgm", "P5 2 3 255\nabcdef");
    const QString network =
        "network {}\nmodule %1 { fields { instanceName = load filename = \"%2\" } }\nconnections {}\n";
    QVERIFY(open(write("moved/scan.orva", network.arg(type, name).toUtf8())));
    ORVAModule* const load = document().network()->modules().value(0);
    QCOMPARE(load->field("status")->stringValue(), "2 x 3 unsigned int8");
    QCOMPARE(load->field("filename")->stringValue(), name);
    QVERIFY(!document().hasChanged());
}

void TestMainWindow::aNetworkSavedElsewhereFindsItsImagesAndTellsWhatItMisses()
{
    for (const char* folder : {"scans", "elsewhere"}) {
        QDir::home().mkdir(folder);
    }
    write("scans/scan.pgm", "P5 2 3 255\nabcdef");
    write("scans/Beside.script", "scriptOnly = yes");
    QVERIFY(open(write(
        "scans/scan.orva", "network {} module Beside {} module ImageLoad { fields { instanceName = load "
                           "filename = \"$(NETWORK)/scan.pgm\" } } connections {}")));
    const Answer answer("OK");
    saveUnder("elsewhere/scan", "saveNetworkAs");
    QVERIFY(answer.text.contains("\nBeside\n"));
    editor().closeNetwork();
    QVERIFY(open(path("elsewhere/scan.orva")));
    QCOMPARE(document().network()->lookupModule("load")->field("status")->stringValue(), "2 x 3 unsigned int8");

    const QByteArray whole = contents(path("scans/scan.orva"));
    QVERIFY(!open(write("scans/torn.orva", whole.left(whole.indexOf("connections")))));
    saveUnder("scans/mended", "saveNetworkAs");
    QVERIFY(contents(path("scans/mended.orva")).contains("$(NETWORK)/scan.pgm"));
}

void TestMainWindow::scriptsLearnWhatIsNotStored()
{
    QObject* const scriptObject = ORVAMain::self()->findChild<QObject*>("ORVA");
    const auto store = [&](const QString& value) {
        ORVADiagnosis::self()->clearErrorState();
        QMetaObject::invokeMethod(scriptObject, "setStoredValue", Q_ARG(QString, "patient"), Q_ARG(QString, value));
        return !ORVADiagnosis::self()->hadError();
    };
    QVERIFY(store("Ann"));
    const QFileInfo settings(QSettings().fileName());
    QDir folder = settings.dir();
    QVERIFY(folder.rename(settings.path(), settings.path() + "Away"));
    QFile inTheWay(settings.path());
    QVERIFY(inTheWay.open(QIODevice::WriteOnly));
    const bool isStored = store("Bob");
    QVERIFY(inTheWay.remove() && folder.rename(settings.path() + "Away", settings.path()));
    QVERIFY(!isStored && store("Bob"));
}

int main(int argc, char** argv)
{
    return runTestInEditor<TestMainWindow>(argc, argv);
}

#include "TestMainWindow.moc"
