#include "EditorProgram.h"
#include "ORVACoreServices.h"
#include "ORVAIDEService.h"
#include "ORVAPrefs.h"
#include "ORVATextEditorFindReplaceDialog.h"
#include "ORVATextEditorPreferencesDialog.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDockWidget>
#include <QMenuBar>

#include <climits>
#include <csignal>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

using namespace program;

namespace {

/// Permissions don't bind the superuser.
struct OrdinaryUser
{
    OrdinaryUser()
    {
        chmod(qPrintable(QDir::homePath()), 0755);
        [[maybe_unused]] const int refused = seteuid(65534);
    }
    ~OrdinaryUser() { [[maybe_unused]] const int refused = seteuid(getuid()); }
};

/// Whether the drive refuses only when the file is closed what it took before.
bool isRefusedLate = false;

struct FullDisk
{
    FullDisk()
    {
        std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &before);
        const rlimit small{2, before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &before); }

    rlimit before{};
};

ORVATextDocumentView& document()
{
    return *editor().activeDocumentView();
}

ORVATextEditorFindReplaceDialog& findDialog()
{
    return *editor().findChild<ORVATextEditorFindReplaceDialog*>();
}

} // namespace

// The libraries find this one before the system's. Closing what it gives then fails.
extern "C" [[gnu::visibility("default")]] int dup(int file) noexcept
{
    return isRefusedLate ? INT_MAX : int(syscall(SYS_dup, file));
}

class TestEditorFiles : public QObject
{
    Q_OBJECT

private slots:
    void cleanup() { discardAll(); }
    void bytesSurvive_data();
    void bytesSurvive();
    void savingAsksBeforeItChangesMore_data();
    void savingAsksBeforeItChangesMore();
    void modeAndLinkStay();
    void namesAndLines();
    void aFailedSaveLosesNothing_data();
    void aFailedSaveLosesNothing();
    void saveAsChangesTheLanguage();
    void closingStaysWithAFailedSave();
    void anUnreadableFileIsNotOpened();
    void changesOnDiskAreAskedAbout();
    void theProgramAsksBeforeItEnds();
    void replaceAll_data();
    void replaceAll();
    void findingGoesRound();
    void settingsComeBack();
    void menusHaveOneLetterForEachEntry();
};

void TestEditorFiles::bytesSurvive_data()
{
    QTest::addColumn<QByteArray>("bytes");
    QTest::newRow("letters.py") << QByteArray("# à\u00a0Δ 😀 \u2028\n");
    QTest::newRow("mark.def") << QByteArray("\xEF\xBB\xBF// à\r\n");
    QTest::newRow("latin1.js") << QByteArray("// \xE0\xA0\xFF\n");
    QTest::newRow("crlf.script") << QByteArray("a = 1\r\n\r\nb = 2");
    QTest::newRow("page.html") << QByteArray("<html><b>a &amp; b</b></html>\n");
    QTest::newRow("table.dat") << QByteArray("\ta\tb\n1\t\t2\t\n");
    QTest::newRow("tabs.py") << QByteArray("a =\t'''\n\tdata\n'''\n");
    QTest::newRow("empty.js") << QByteArray();
    for (const QString& file : projectFiles({"*.def", "*.script", "*.orva", "*.js", "*.py"})) {
        QTest::newRow(qPrintable(file.mid(int(qstrlen(sourceFolder()))).replace('/', '_'))) << bytesOf(file);
    }
}

void TestEditorFiles::bytesSurvive()
{
    QFETCH(QByteArray, bytes);
    const Answers answers;
    editor().open(write(QTest::currentDataTag(), bytes));
    QVERIFY(!document().isWindowModified());
    type(editor().activeEdit(), "x\b");
    QVERIFY(document().isWindowModified());
    QFile::remove(document().currentFile());
    QVERIFY(document().save() && !document().isWindowModified() && QFile::exists(document().currentFile()));
    QCOMPARE(bytesOf(document().currentFile()), bytes);
    QCOMPARE(answers.asked, QStringList());
}

void TestEditorFiles::savingAsksBeforeItChangesMore_data()
{
    QTest::addColumn<QByteArray>("before");
    QTest::addColumn<QString>("typed");
    QTest::addColumn<QString>("answer");
    QTest::addColumn<QByteArray>("after");
    const auto row = [](const char* name, const char* before, const char* typed, const char* answer,
                        const char* after) {
        QTest::newRow(name) << QByteArray(before) << typed << answer << QByteArray(after);
    };
    row("ascii.js", "a", "à", "", "aà");
    row("header.def", "// ODL v1 latin1\n", "à", "", "// ODL v1 latin1\n\xE0");
    row("header2.def", "// ODL v1 latin1\n", "Δ", "Save as UTF-8", "// ODL v1 utf8\nΔ");
    row("lossy.txt", "\xE0", "Δ", "Lose Characters", "\xE0?");
    row("kept.txt", "\xE0", "Δ", "Cancel", "\xE0");
    row("mixed.txt", "a\r\nb\rc\r\n", "d", "Save", "a\r\nb\r\nc\r\nd");
    row("indented.py", "if a:\n\tb =\t1\n", "", "", "if a:\n  b =\t1\n");
}

void TestEditorFiles::savingAsksBeforeItChangesMore()
{
    QFETCH(QByteArray, before);
    QFETCH(QString, typed);
    QFETCH(QString, answer);
    ORVATextEditBase* const edit = open(QTest::currentDataTag(), before);
    edit->moveCursor(QTextCursor::End);
    edit->insertPlainText(typed);
    const Answers answers({answer});
    QCOMPARE(document().save(), answer != "Cancel");
    QTEST(bytesOf(document().currentFile()), "after");
    if (answer == "Save" || answer == "Save as UTF-8") {
        QVERIFY(document().save());
    }
    QCOMPARE(answers.asked.size(), answer.isEmpty() ? 0 : 1);
}

void TestEditorFiles::modeAndLinkStay()
{
    const QString file = write("tool.py", "a");
    chmod(qPrintable(file), 0750);
    const QFile::Permissions mode = QFile::permissions(file);
    QFile::link(file, path("link.py"));
    editor().open(path("link.py"));
    QTest::keyClick(editor().activeEdit(), Qt::Key_Return, Qt::ShiftModifier);
    editor().save();
    QCOMPARE(bytesOf(file), "\na");
    QCOMPARE(QFile::permissions(file), mode);
    QVERIFY(QFileInfo(path("link.py")).isSymLink());
    editor().open(file);
    QCOMPARE(editor().documentViews().size(), 1);
}

void TestEditorFiles::namesAndLines()
{
    orvaPrefs->runCommandOnFileWithLineNo("open", write("a$b.js", "1\n2\n3\n") + "$3");
    QCOMPARE(shown(editor().activeEdit()), "1\n2\n^^3\n");
    editor().open(write("price$2", "whole\nname"));
    QCOMPARE(shown(editor().activeEdit()), "^^whole\nname");
    editor().open(path("missing.PY"));
    QVERIFY(document().type() == ORVATextDocumentView::Python && !document().isWindowModified());

    // Dropped on the text of another file.
    QMimeData files;
    files.setUrls({QUrl::fromLocalFile(write("dropped.js", "own text"))});
    QWidget* const text = editor().activeEdit()->viewport();
    QDragEnterEvent enter({5, 5}, Qt::CopyAction, &files, Qt::LeftButton, {});
    QDropEvent drop({5, 5}, Qt::CopyAction, &files, Qt::LeftButton, {});
    QCoreApplication::sendEvent(text, &enter);
    QCoreApplication::sendEvent(text, &drop);
    QCOMPARE(shown(editor().activeEdit()), "^^own text");
}

void TestEditorFiles::aFailedSaveLosesNothing_data()
{
    QTest::addColumn<int>("unused");
    for (const char* name : {"full", "late", "locked", "elsewhere"}) {
        QTest::newRow(name);
    }
}

void TestEditorFiles::aFailedSaveLosesNothing()
{
    const QString failure = QTest::currentDataTag();
    QDir::home().mkdir(failure);
    ORVATextEditBase* const edit = open(failure + "/work.js", "old text");
    type(edit, "new ");
    const Answers answers;
    if (failure == "full") {
        const FullDisk disk;
        QVERIFY(!document().save());
    } else if (failure == "late") {
        const QScopedValueRollback<bool> late(isRefusedLate, true);
        QVERIFY(!document().save());
    } else if (failure == "locked") {
        chmod(qPrintable(path(failure)), 0555);
        const OrdinaryUser user;
        QVERIFY(!document().save());
    } else {
        QVERIFY(!document().saveFile(path("no/such/folder.py")));
    }
    chmod(qPrintable(path(failure)), 0755);
    QVERIFY(answers.asked.size() == 1 && answers.asked[0].startsWith("Cannot write file"));
    QCOMPARE(bytesOf(document().currentFile()), "old text");
    QCOMPARE(QDir(path(failure)).entryList(QDir::Files | QDir::Hidden), QStringList{"work.js"});
    QVERIFY(editor().activeEdit() == edit && document().isWindowModified() && document().isUndoAvailable());
    QCOMPARE(shown(edit), "new ^^old text");
}

void TestEditorFiles::closingStaysWithAFailedSave()
{
    ORVATextEditBase* const edit = open("close.js", "old text");
    type(edit, "new ");
    const Answers answers({"Save", "OK"});
    {
        const FullDisk disk;
        QVERIFY(!document().close());
    }
    QCOMPARE(shown(edit), "new ^^old text");
}

void TestEditorFiles::saveAsChangesTheLanguage()
{
    editor().newFile();
    type(editor().activeEdit(), "def f(): pass");
    const Answers answers({path("named.py")});
    editor().save();
    QCOMPARE(bytesOf(path("named.py")), "def f(): pass");
    QVERIFY(document().type() == ORVATextDocumentView::Python && !document().isWindowModified());
    type(editor().activeEdit(), "\n");
    QVERIFY(document().isWindowModified());
    QCOMPARE(editor().recentFilePath(), path("named.py"));
}

void TestEditorFiles::anUnreadableFileIsNotOpened()
{
    const QString file = write("secret.js", "a");
    chmod(qPrintable(file), 0);
    const Answers answers;
    const OrdinaryUser user;
    editor().open(file);
    editor().open(QDir::homePath());
    QCOMPARE(answers.asked.filter("Cannot read file").size(), 2);
    QVERIFY(editor().documentViews().isEmpty());
}

void TestEditorFiles::changesOnDiskAreAskedAbout()
{
    ORVATextEditBase* const edit = open("shared.txt", "first");
    type(edit, "my ");
    const auto check = [] {
        QApplication::setActiveWindow(&editor());
        editor().checkChangedOnDisk();
    };
    const Answers answers({"Cancel", "Cancel", "OK", "OK", "OK"});
    write("shared.txt", "second");
    check();
    check();
    QVERIFY(answers.asked.size() == 1 && answers.asked[0].contains("edits will be lost"));
    QVERIFY(!document().save() && answers.asked.last().contains("overwrite"));
    QCOMPARE(bytesOf(path("shared.txt")), "second");

    QFile::remove(path("shared.txt"));
    QDir::home().mkdir("shared.txt");
    check();
    QVERIFY(answers.asked.last().startsWith("Cannot read file"));
    QCOMPARE(shown(edit), "my ^^first");

    QDir::home().rmdir("shared.txt");
    const ORVATextDocumentView& shared = document();
    const ORVATextEditBase* const inFront = open("other.txt", "");
    write("shared.txt", "the third");
    check();
    QCOMPARE(edit->toPlainText(), "the third");
    QVERIFY(answers.asked.size() == 5 && !shared.isWindowModified());
    QCOMPARE(editor().activeEdit(), inFront);
}

void TestEditorFiles::theProgramAsksBeforeItEnds()
{
    type(open("first.txt", ""), "dropped, or not");
    type(open("last.txt", ""), "words");
    const Answers answers({"Discard", "Cancel", "Discard", "Cancel", "Discard", "Save"});
    QVERIFY(!ORVAMain::self()->mainWindow()->close());
    ORVACoreServices::IDE()->restartWithOpenNetworks();
    QCOMPARE(answers.asked.filter("Do you want to save your changes?").size(), 4);
    QVERIFY(editor().isVisible() && document().isWindowModified());
    editor().saveOrDiscardAll();
    QCOMPARE(answers.offered, QMessageBox::Save | QMessageBox::Discard);
    QCOMPARE(bytesOf(path("last.txt")), "words");
}

void TestEditorFiles::replaceAll_data()
{
    QTest::addColumn<QString>("replacement");
    QTest::addColumn<QString>("result");
    QTest::newRow("x*") << "-"
                        << "-a--b-\n--";
    QTest::newRow("x") << "xx"
                       << "axxxxb\nxx";
    QTest::newRow("^.") << ""
                        << "xxb\n";
}

void TestEditorFiles::replaceAll()
{
    QFETCH(QString, replacement);
    ORVATextEditBase* const edit = open("replace.txt", "axxb\nx");
    findDialog().findChild<QCheckBox*>("useregexp")->setChecked(true);
    findDialog().lineEdit()->setText(QTest::currentDataTag());
    findDialog().findChild<QComboBox*>("previousReplace")->setEditText(replacement);
    const Answers answers;
    findDialog().replaceAll();
    QTEST(edit->toPlainText(), "result");
    editor().undo();
    QVERIFY(edit->toPlainText() == "axxb\nx" && !document().isUndoAvailable());
    QVERIFY(becomesActive(&editor()));
    QTest::keyClick(edit, Qt::Key_Y, Qt::ControlModifier);
    QTEST(edit->toPlainText(), "result");
    editor().undo();
    QTest::keyClick(edit, Qt::Key_Z, Qt::ControlModifier | Qt::ShiftModifier);
    QTEST(edit->toPlainText(), "result");
}

void TestEditorFiles::findingGoesRound()
{
    const ORVATextEditBase* const edit = open("find.txt", "one ^^two One");
    editor().find();
    type(findDialog().lineEdit(), "one\n");
    QCOMPARE(shown(edit), "one two One^^");
    QCOMPARE(findDialog().findNext(), ORVATextEditorFindReplaceDialog::Wrapped);
    findDialog().findChild<QComboBox*>("previousReplace")->setEditText("1");
    findDialog().replaceNext();
    QCOMPARE(shown(edit), "1 two One^^");
    findDialog().close();
}

void TestEditorFiles::settingsComeBack()
{
    // As another running program does.
    QSettings().setValue("TextEdit/RecentlyOpenedFiles", "theirs.txt");
    open("a,b.txt", "");
    open("A,b.txt", "");
    findDialog().lineEdit()->setText("needle, kept");
    const Answers answers;
    findDialog().findNext();
    editor().findChild<QDockWidget*>("Outline")->close();
    editor().showPreferences();
    auto* const dialog = editor().findChild<ORVATextEditorPreferencesDialog*>();
    dialog->settings().editableDefaultFont().setPointSize(17);
    dialog->settings().highlighter().setFormat(ORVATextEditorHighlighterPrefs::Keyword, Qt::magenta, true);
    dialog->okPressed();
    QCOMPARE(editor().activeEdit()->font().pointSize(), 17);

    QSettings().setValue("TextEdit/defaultTabSize", 7);
    QVERIFY(editor().close());
    ORVATextEditor::cleanup();
    ORVATextEditorPreferences::setCurrent(ORVATextEditorPreferences::internalDefault());
    ORVATextEditor::init();
    editor().showNormalOrMaximized();
    QCOMPARE(
        QSettings().value("TextEdit/RecentlyOpenedFiles").toStringList(),
        QStringList({path("A,b.txt"), path("a,b.txt"), "theirs.txt"}));
    QCOMPARE(editor().recentFilePath(), path("A,b.txt"));
    QCOMPARE(findDialog().lineEdit()->text(), "needle, kept");
    QCOMPARE(ORVATextEditorPreferences::current().defaultPrefs().tabSize, 7);
    QVERIFY(editor().findChild<QDockWidget*>("Outline")->isHidden());
    const ORVATextEditBase* const edit = open("colours.py", "pass");
    QCOMPARE(edit->font().pointSize(), 17);
    QCOMPARE(edit->document()->firstBlock().layout()->formats().value(0).format.foreground().color(), Qt::magenta);
}

void TestEditorFiles::menusHaveOneLetterForEachEntry()
{
    QList<QWidget*> menus{editor().menuBar()};
    for (QMenu* menu : editor().menuBar()->findChildren<QMenu*>()) {
        menus += menu;
    }
    for (const QWidget* menu : menus) {
        QString letters;
        for (const QAction* action : menu->actions()) {
            const QString key = QKeySequence::mnemonic(action->text()).toString();
            QVERIFY2(key.isEmpty() || !letters.contains(key), qPrintable(action->text()));
            letters += key + ' ';
        }
    }
}

EDITOR_TEST_MAIN(TestEditorFiles)
#include "TestEditorFiles.moc"
