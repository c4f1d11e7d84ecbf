#include "EditorProgram.h"
#include "ORVAGLSLSyntaxHighlighter.h"
#include "ORVAODLSyntaxHighlighter.h"
#include "ORVAParenthesisMatcher.h"
#include "ORVAPythonScopeReader.h"
#include "ORVAPythonSyntaxHighlighter.h"
#include "ORVAQSAIndenter.h"
#include "ORVAQSASyntaxHighlighter.h"
#include "ORVATextDocumentOutline.h"
#include "ORVATextEditorPreferences.h"

#include <QClipboard>
#include <QLabel>

using namespace program;

namespace {

/// One for each type of highlighting.
const QString typeLetters = "lcdikbptvns";

QString testFile(const QString& name)
{
    return sourceFolder() + ("/env/TextEditor/tests/" + name);
}

/// For each character the letter of its colour; blanks have none.
QStringList coloursOf(const QTextDocument& document, const QString& wanted = typeLetters)
{
    QStringList lines;
    for (QTextBlock block = document.begin(); block.isValid(); block = block.next()) {
        const QString text = block.text();
        QString letters(text.size(), ' ');
        for (const QTextLayout::FormatRange& range : block.layout()->formats()) {
            const QChar letter = typeLetters[range.format.foreground().color().red()];
            for (int i = range.start; i < range.start + range.length && wanted.contains(letter); ++i) {
                letters[i] = text[i].isSpace() ? ' ' : letter;
            }
        }
        lines += letters;
    }
    return lines;
}

QStringList outlineRows()
{
    editor().updateOutline();
    QStringList rows;
    for (QTreeWidgetItemIterator item(editor().outline()); *item; ++item) {
        const ORVAOutlineEntry& entry = static_cast<ORVATextDocumentOutlineItem*>(*item)->entry();
        rows +=
            QString("%1%2 %3-%4").arg((*item)->parent() ? ">" : "", entry.text).arg(entry.startLine).arg(entry.endLine);
    }
    return rows;
}

} // namespace

class TestEditorLanguages : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void cleanup() { discardAll(); }
    void pythonIsReadAsPythonReadsIt();
    void colours_data();
    void colours();
    void longLinesHaveNoColours();
    void javaScriptFilesEndWithAllClosed();
    void outlines();
    void scopes_data();
    void scopes();
    void scopesFollowEditsFarAbove();
    void javaScriptIsIndentedAsItWasWritten();
    void indentingChangesOnlyLeadingBlanks();
    void nextLineOfJavaScript_data();
    void nextLineOfJavaScript();
    void keys_data();
    void keys();
    void shiftingAndPasting();
};

void TestEditorLanguages::initTestCase()
{
    for (int type = 0; type < typeLetters.size(); ++type) {
        ORVATextEditorPreferences::current().highlighter().setFormat(type, QColor(type, 0, 0), false);
    }
}

void TestEditorLanguages::pythonIsReadAsPythonReadsIt()
{
    QProcess python;
    python.start("/usr/bin/python3", {testFile("pythonOracle.py")});
    QVERIFY(python.waitForFinished(-1));
    const QJsonArray files = QJsonDocument::fromJson(python.readAllStandardOutput()).array();
    QVERIFY(files.size() > 100);
    for (const QJsonValue& file : files) {
        QTextDocument document(QString::fromUtf8(bytesOf(file["file"].toString())));
        (new ORVAPythonSyntaxHighlighter(&document))->rehighlight();
        QStringList outline;
        std::vector<int> depths;
        for (const ORVAOutlineEntry& entry : ORVAOutlineBuilder::read<ORVAPythonScopeReader>(&document)) {
            depths.push_back(entry.parent < 0 ? 0 : depths[size_t(entry.parent)] + 1);
            outline += QString("%1 %2 %3").arg(depths.back()).arg(entry.text).arg(entry.startLine + 1);
        }
        const QStringList name{file["file"].toString()};
        QCOMPARE(name + coloursOf(document, "scnk"), name + file["kinds"].toVariant().toStringList());
        QCOMPARE(name + outline, name + file["outline"].toVariant().toStringList());
    }
}

void TestEditorLanguages::colours_data()
{
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("letters");
    const auto row = [](const char* name, const char* text, const char* letters) {
        QTest::newRow(name) << text << letters;
    };
    row("py names",                                   //
        "def fΔ(a): a.b (0xFF, 1_0.e-3j, .5, Rb'x')", //
        "kkk dd i   i l  nnnn  nnnnnnnn  nn  sssss ");
    row("js template",                      //
        "`a${ {b: `${c}`} }\n'{\n\n` + $d", //
        "sss   i  ss i s   \nss\n\ns   ii");
    row("js slashes",                                                  //
        "a / b / c; f(/['/*]/g, i++ / 2) // d\n/x/.test(y)\n / 2 / z", //
        "i   i   i  l ssssssss  i     n  cc c\nsss llll i \n   n   i");
    row("js declarations",                                         //
        "function (a) {}; function* g(b) {}; x.catch(); class {m", //
        "kkkkkkkk  i      kkkkkkkk  d i      i lllll    kkkkk  i");
    row("glsl",                              //
        "vec3 f(`) /* a\n*/ 1.0f /b/ const", //
        "kkkk l    cc c\ncc nnnn  i  iiiii");
    row("odl",                                                         //
        "Box a { t = v } #include f\nx = \"{\n\n}\" Box \"t\" { // }", //
        "ttt v b t   s b pppppppp t\nt   ss\n\nss ttt sss b cc c");
}

void TestEditorLanguages::colours()
{
    QFETCH(QString, text);
    const QString language = QString(QTest::currentDataTag()).section(' ', 0, 0);
    QTextDocument document(text);
    const QMap<QString, std::function<QSyntaxHighlighter*()>> highlighters = {
        {"py", [&] { return new ORVAPythonSyntaxHighlighter(&document); }},
        {"js", [&] { return new ORVAQSASyntaxHighlighter(&document); }},
        {"glsl", [&] { return new ORVAGLSLSyntaxHighlighter(&document); }},
        {"odl", [&] { return new ORVAODLSyntaxHighlighter(&document); }}};
    highlighters[language]()->rehighlight();
    QTEST(coloursOf(document).join('\n'), "letters");
    QCOMPARE(document.lastBlock().userState(), 0);
}

void TestEditorLanguages::longLinesHaveNoColours()
{
    QTextDocument document(QString("f(a);").repeated(3000) + "/*\n*/ f(a)");
    (new ORVAQSASyntaxHighlighter(&document))->rehighlight();
    QCOMPARE(coloursOf(document).first().trimmed(), "");
    QCOMPARE(coloursOf(document).last(), "cc l i ");
    QTextCursor cursor(&document);
    cursor.setPosition(1);
    QCOMPARE(ORVAParenthesisMatcher(nullptr).match(&cursor), ORVAParenthesisMatcher::Match);
    QCOMPARE(cursor.selectedText(), "(a)");
}

void TestEditorLanguages::javaScriptFilesEndWithAllClosed()
{
    const QStringList files = projectFiles({"*.js"});
    QVERIFY(files.size() > 1);
    for (const QString& file : files) {
        editor().open(file);
        QTextDocument* const document = editor().activeEdit()->document();
        QCOMPARE(document->lastBlock().userState(), 0);
        for (QTextBlock block = document->begin(); block.isValid(); block = block.next()) {
            for (const ORVAParenthesisInfo& bracket :
                 static_cast<ORVATextBlockUserData*>(block.userData())->parentheses) {
                QTextCursor cursor(block);
                cursor.setPosition(block.position() + bracket.position + bracket.kind);
                QVERIFY2(
                    ORVAParenthesisMatcher::match(&cursor) == ORVAParenthesisMatcher::Match, qPrintable(block.text()));
            }
        }
    }
}

void TestEditorLanguages::outlines()
{
    editor().open(testFile("today.js"));
    QCOMPARE(
        outlineRows(), (QStringList{
                           "function report 4-23", "class Gauge 25-64", ">function constructor 26-33",
                           ">function unit 34-34", ">function values 35-37", ">function delete 38-63"}));
    open("groups.def", "} a = b\nBox = \"Δ\" { // Not { }\n  c = @@\n{@@ In {\n} }");
    QCOMPARE(outlineRows(), (QStringList{"Box Δ 1-4", ">In  3-4"}));
    ORVATextDocumentOutlineContextMenu(
        static_cast<ORVATextDocumentOutlineItem*>(editor().outline()->topLevelItem(0)->child(0)))
        .copyToClipboard();
    QCOMPARE(QApplication::clipboard()->text(), "In {\n}");
}

void TestEditorLanguages::scopes_data()
{
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("scope");
    QTest::newRow("nested.py") << "class A:\n  async def f(a,\nb):\n# c\n    if a: pass\n    else:\n      '''\n''' ^^"
                               << "class A : def f : else : ";
    QTest::newRow("continued.py") << "def f():\n  a = 1 + \\\n2^^"
                                  << "def f : ";
    QTest::newRow("open bracket.py") << "def f():\n  g(\ndef h():\n  a^^"
                                     << "def h : ";
    QTest::newRow("method.js") << "class A { m(a = {}) { if (a) { } f(function () { ^^ }) } }"
                               << "class A : function m : function : ";
    QTest::newRow("after.js") << "function f() { g( }\n`}` ^^"
                              << "";
    QTest::newRow("first.def") << "A abcdefghijklmnopqrstu { B { } C = x { ^^ } }"
                               << "A abcdefghijklmnopqrst... { C x { ";
    QTest::newRow("before brace.def") << "A { B ^^{ } }"
                                      << "A { ";
}

void TestEditorLanguages::scopes()
{
    QFETCH(QString, text);
    open(QTest::currentDataTag(), text.toUtf8());
    QTEST(editor().activeDocumentView()->view()->findChild<QLabel*>()->text(), "scope");
}

void TestEditorLanguages::scopesFollowEditsFarAbove()
{
    for (const auto& [name, start] :
         {std::pair("far.py", "def a():"), {"far.js", "function a() {"}, {"far.def", "G a {"}}) {
        ORVATextEditBase* const edit = open(name, start + QByteArray("\n  x = 1").repeated(200) + "^^");
        const QSignalSpy scopes(edit, &ORVATextEditBase::scopeChanged);
        edit->document()->find("a", 0, QTextDocument::FindWholeWords).insertText("renamed");
        QTest::keyClick(edit, Qt::Key_Up);
        QVERIFY2(!scopes.isEmpty() && scopes.last()[0].toString().contains("renamed"), name);
    }
}

void TestEditorLanguages::javaScriptIsIndentedAsItWasWritten()
{
    const QString written = bytesOf(testFile("today.js"));
    QStringList lines = written.split('\n');
    for (QString& line : lines) {
        const bool isData = line.contains(QRegularExpression("rows.map|^  </td>|^ last|keeps its"));
        line = isData ? line : line.trimmed();
    }
    ORVATextEditBase* const edit = open("flat.js", lines.join('\n').toUtf8());
    edit->selectAll();
    editor().autoIndentSelection();
    QCOMPARE(edit->toPlainText().split('\n'), written.split('\n'));
}

void TestEditorLanguages::indentingChangesOnlyLeadingBlanks()
{
    const QRegularExpression leadingBlanks("^ +", QRegularExpression::MultilineOption);
    QList<std::pair<QString, QByteArray>> texts{{"strings.def", "A {\nb = @@ {\n     data\n@@\n      }\n"}};
    for (const QString& file : projectFiles({"*.js", "*.def", "*.script"})) {
        texts.append({QFileInfo(file).fileName(), "   " + bytesOf(file)});
    }
    for (const auto& [name, bytes] : texts) {
        ORVATextEditBase* const edit = open(name, bytes);
        const auto indentAll = [edit] {
            edit->selectAll();
            edit->autoIndentSelection();
            return edit->toPlainText();
        };
        QString before = edit->toPlainText();
        QString once = indentAll();
        QCOMPARE(indentAll().split('\n'), once.split('\n'));
        QVERIFY(name != "strings.def" || once == "A {\n  b = @@ {\n     data\n@@\n}\n");
        edit->undo();
        QVERIFY2(once != before && edit->toPlainText() == before, qPrintable(name));
        QCOMPARE(once.remove(leadingBlanks), before.remove(leadingBlanks));
        discardAll();
    }
}

void TestEditorLanguages::nextLineOfJavaScript_data()
{
    QTest::addColumn<int>("column");
    const std::pair<const char*, int> rows[] = {
        {"   a()\n", 3},
        {"\tif (a &&\n\t    b) {\n", 12},
        {"if (a)\n{", 0},
        {"x = a ?\n", 4},
        {"x = a\n+ b", 4},
        {"x =\n", 8},
        {"a == b ||\n", 8},
        {"i++\n", 0},
        {"a\n++i", 0},
        {"f(\n", 8},
        {"f( a, \"(;{\" /* { */,\n", 3},
        {"  /*  words\n", 6},
        {"  /*\n", 4},
        {"{\n#x", 0},
        {"switch (a) {\n      case 1:", 6},
        {"}\n}", 0}};
    for (const auto& [text, column] : rows) {
        QTest::newRow(QByteArray(text).replace('\n', "~")) << column;
    }
}

void TestEditorLanguages::nextLineOfJavaScript()
{
    ORVAQSAIndenter::tabWidth = ORVAQSAIndenter::continuationWidth = 8;
    ORVAQSAIndenter::indentWidth = 4;
    QTEST(ORVAQSAIndenter::lastLineIndent(QString(QTest::currentDataTag()).split('~')), "column");
}

void TestEditorLanguages::keys_data()
{
    QTest::addColumn<QString>("before");
    QTest::addColumn<QString>("keys");
    QTest::addColumn<QString>("after");
    QTest::newRow("colon.py") << "  def f(a,\n        b): # c^^"
                              << "\n"
                              << "  def f(a,\n        b): # c\n    ^^";
    QTest::newRow("one line.py") << "if a: b^^"
                                 << "\n"
                                 << "if a: b\n^^";
    QTest::newRow("return.py") << "    return 1^^"
                               << "\n"
                               << "    return 1\n  ^^";
    QTest::newRow("yield.py") << "    yield^^"
                              << "\n"
                              << "    yield\n    ^^";
    QTest::newRow("backspace.py") << "a\n ^^   b"
                                  << "\b"
                                  << "a\n^^  b";
    QTest::newRow("wide.py") << "if a: # b^^\n    c()"
                             << "\n"
                             << "if a: # b\n    ^^\n    c()";
    QTest::newRow("between steps.py") << "if a:\n    b(c,\n      ^^d)"
                                      << "\b"
                                      << "if a:\n    b(c,\n    ^^d)";
    QTest::newRow("shifted.py") << "if a:^^\n        b()"
                                << "\n"
                                << "if a:\n    ^^\n        b()";
    QTest::newRow("shifted first.py") << "if a:^^\n    b()\nif c:\n  d()"
                                      << "\n"
                                      << "if a:\n  ^^\n    b()\nif c:\n  d()";
    QTest::newRow("tab.py") << "a^^"
                            << "\t"
                            << "a  ^^";
    QTest::newRow("braces.js") << "  f() {^^}"
                               << "\n"
                               << "  f() {\n    ^^\n  }";
    QTest::newRow("tab.js") << "if (a)\n^^b"
                            << "\t"
                            << "if (a)\n  ^^b";
    QTest::newRow("template.js") << "  `a^^ b`"
                                 << "\n"
                                 << "  `a\n ^^b`";
    QTest::newRow("braces.def") << "  A {^^ }"
                                << "\n"
                                << "  A {\n    ^^\n  }";
    QTest::newRow("closing.def") << "A {\n  B {\n    ^^"
                                 << "}"
                                 << "A {\n  B {\n  }^^";
    QTest::newRow("tab.txt") << "^^"
                             << "\t"
                             << "\t^^";
}

void TestEditorLanguages::keys()
{
    QFETCH(QString, before);
    QFETCH(QString, keys);
    ORVATextEditBase* const edit = open(QTest::currentDataTag(), before.toUtf8());
    type(edit, keys.toLatin1());
    QTEST(shown(edit), "after");
    edit->undo();
    QCOMPARE(edit->toPlainText(), before.remove("^^"));
}

void TestEditorLanguages::shiftingAndPasting()
{
    ORVATextEditBase* edit = open("shift.txt", " a\n   b\u00a0c\nlast");
    edit->setTextCursor(orvaSelectRange(edit->document(), 1, 10));
    editor().dedentSelection();
    editor().indentSelection();
    editor().copy();
    QCOMPARE(QApplication::clipboard()->text(), "  a\n    b\u00a0c");

    edit = open("paste.def", "A {\n^^\n}");
    QApplication::clipboard()->setText("B {\nc = d\n}");
    editor().paste();
    QCOMPARE(shown(edit), "A {\n  B {\n    c = d\n  }^^\n}");
    edit->undo();
    QCOMPARE(edit->toPlainText(), "A {\n\n}");
}

EDITOR_TEST_MAIN(TestEditorLanguages)
#include "TestEditorLanguages.moc"
