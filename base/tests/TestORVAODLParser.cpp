#include "MessageLog.h"
#include "ORVAodlFileRead.h"
#include "ORVAODLParser.h"

#include <QTemporaryDir>
#include <QtTest>

class TestORVAODLParser : public QObject
{
    Q_OBJECT

private slots:
    void init() { _directory = std::make_unique<QTemporaryDir>(); }

    void syntax_data();
    void syntax();
    void errors_data();
    void errors();
    void linesAndFiles();
    void conditions_data();
    void conditions();
    void variables();
    void unresolvedValuesAreKept();
    void encodings_data();
    void encodings();
    void textsBeyondLatin1();
    void includedFilesBelongToTheirScope();
    void includeErrors();
    void damagedNesting();
    void tooManyErrors();
    void errorsCountUntilCleared();
    void unreadableFileIsAnError();
    void pathHelpers();

private:
    QString write(const QString& name, const QByteArray& bytes) const
    {
        QFile file(_directory->filePath(name));
        file.open(QIODevice::WriteOnly);
        file.write(bytes);
        return file.fileName();
    }

    std::unique_ptr<QTemporaryDir> _directory;
};

namespace {

/// The tree on one line, each value in brackets.
QString outline(const ORVATree* tree)
{
    QStringList nodes;
    for (const ORVATree* child : tree->children()) {
        const QString inner = child->count() > 0 ? "{" + outline(child) + "}" : QString();
        nodes += child->getName() + "[" + child->getValue() + "]" + inner;
    }
    return nodes.join(" ");
}

} // namespace

void TestORVAODLParser::syntax_data()
{
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("expected");
    const auto row = [](const char* text, const char* expected) {
        QTest::addRow("%s", text) << QString(text) << QString(expected);
    };
    row("a = 1", "a[1]");
    row("a=1 b=2", "a[1] b[2]");
    row("a 1 { b = 2 }", "a[1]{b[2]}");
    row("a = 1 { b = 2 }", "a[1]{b[2]}");
    row("a { }", "a[]");
    row("a { b { c = 1 } d = 2 } e = 3", "a[]{b[]{c[1]} d[2]} e[3]");
    row("a = \"x y\"", "a[x y]");
    row("a = \"x\\\"y\\\\z\\n\"", "a[x\"y\\zn]");
    row("a = \"* say \"hi\" * *\"", "a[ say \"hi\" * ]");
    row("a = @@x y@@ b = @x", "a[x y] b[x]");
    row("a = c:\\dir\\\"x\"", "a[c:\\dir\\\"x\"]");
    row("a = 1//c // comment", "a[1//c]");
    row("/* a = 1 \n * / */ b = /* x */ 2 /", "b[2]");
    row("\"Tag<with suffix>\"=1", "Tag[1]");
    row("Tag<x>=2 <y>=3", "Tag[2] [3]");
    row("a = \"open", "a[open]");
    row("a = \"end\\", "a[end]");
    row("#unknown = 1 \"\" = 2", "#unknown[1] [2]");
}

void TestORVAODLParser::syntax()
{
    QFETCH(QString, text);
    QFETCH(QString, expected);
    ORVAODLParser parser;
    parser.parseORVAODLString(text);
    QCOMPARE(outline(parser.getTree()).left(expected.size()), expected);
}

void TestORVAODLParser::errors_data()
{
    QTest::addColumn<QString>("text");
    QTest::addColumn<QStringList>("messages");
    QTest::addColumn<QString>("expected");
    const auto row = [](const char* text, const QStringList& messages, const char* expected = "") {
        QTest::addRow("%s", text) << QString(text) << messages << QString(expected);
    };
    row("{", {"(1) Unexpected Open-Brace after token:"});
    row("a = 1\n}", {"(2) Unexpected Close-Brace after token: 1"}, "a[1]");
    row("= 1 = b", {"(1) Unexpected Equal char after token:"}, "1[b]");
    row("a }", {"(1) Unexpected close brace after token: a", "(1) Unexpected Close-Brace after token: a"});
    row("a\nb = 1", {"(1) Missing a '=' between 'a b' or missing an opening '{'."}, "b[1]");
    row("a = }", {"(1) Expected a string after '=' token", "(1) Unexpected Close-Brace"}, "a[]");
    row("a = 1 b", {"(1) Reached end of file too early after token: b"}, "a[1]");
    row("a { b {\nc = 1", {"(2) Missing 2 close-brace(s) at end of file"}, "a[]{b[]{c[1]}}");
    for (const char* word : {"echo", "abort", "if", "ifdef", "ifndef", "ifset", "ifnset", "include"}) {
        row(qPrintable(QString("#%1").arg(word)), {QString("(1) Incomplete #%1-statement").arg(word)});
    }
    row("#ifdef X = 1", {"(1) Incomplete #ifdef-statement", "(1) Reached end of file"});
    row("x { #abort stop } y = 1", {"x :stop", "(1) #aborted stop"}, "x[] y[1]");
}

void TestORVAODLParser::errors()
{
    QFETCH(QString, text);
    QFETCH(QStringList, messages);
    QFETCH(QString, expected);
    MessageLog log;
    ORVAODLParser parser;
    QVERIFY(!parser.parseORVAODLString(text));
    const QStringList printed = log.take();
    QCOMPARE(printed.size(), messages.size());
    for (int i = 0; i < messages.size(); ++i) {
        QVERIFY2(printed[i].contains(messages[i]), qPrintable(printed[i]));
    }
    QCOMPARE(outline(parser.getTree()), expected);
}

void TestORVAODLParser::linesAndFiles()
{
    const QString file = write("a.def", "// comment\r\na = 1\r\nb\r\n{ c = \"x\r\ny\rz\"\n  d\n=\n\n\"last\" }");
    ORVAODLParser parser;
    QVERIFY(parser.parseORVAODL(file, _directory->path() + "/"));
    const ORVATree* const b = parser.getTree()->findLocal("b");
    QCOMPARE(b->getLine(), 3);
    QCOMPARE(b->getFile(), QString("a.def"));
    QCOMPARE(b->getChild(0)->getValue(), QString("x\ny\rz"));
    QCOMPARE(b->getChild(1)->getLine(), 6);
    QCOMPARE(b->getChild(1)->getValueLine(), 9);

    parser.clear();
    QVERIFY(parser.parseORVAODL(file));
    QCOMPARE(parser.getTree()->getChild(0)->getFile(), file);
}

void TestORVAODLParser::conditions_data()
{
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("expected");
    const auto row = [](const char* text, const char* expected) {
        QTest::addRow("%s", text) << QString(text) << QString(expected);
    };
    row("#if \"3 < 10\" { a = 1 } b = 2", "a[1] b[2]");
    row("#if \"b < a\" { a = 1 }", "");
    row("#if \"$(NUMBER) >= 2.0\" { a = 1 }", "a[1]");
    row("#if \"$(NUMBER) ~ 2\" { a = 1 }", "");
    row("#if Yes { a = 1 } #if \"yes no\" { b = 1 }", "a[1]");
    row("#ifdef NUMBER { a = 1 } #ifdef NONE { b = 1 } #ifdef LOCAL { c = 1 }", "a[1] c[1]");
    row("#ifndef NUMBER { a = 1 } #ifndef NONE { b = 1 }", "b[1]");
    row("#ifset SWITCH { a = 1 } #ifset NUMBER { b = 1 } #ifnset SWITCH { c = 1 } #ifnset NONE { d = 1 }", "a[1] d[1]");
    row("x { #ifdef NUMBER { a { b = 1 } } c = 1 }", "x[]{a[]{b[1]} c[1]}");
    row("#ifdef NONE { a x { b = 1 } #if yes { c = 1 } #include nowhere #abort x { } } d = 1", "d[1]");
}

void TestORVAODLParser::conditions()
{
    QFETCH(QString, text);
    QFETCH(QString, expected);
    ORVAODLParser parser;
    parser.setLookupVariableCB(
        [](void*, const QString& name, QString& value) {
            value = name == "NUMBER" ? "2" : name == "SWITCH" ? "On" : "";
            return !value.isEmpty();
        },
        nullptr);
    QVERIFY2(parser.parseORVAODLString(text), qPrintable(parser.getError()));
    QCOMPARE(outline(parser.getTree()), expected);

    parser.clear();
    parser.setKeepConditions(true);
    parser.parseORVAODLString("#ifdef X { a = 1 }");
    QCOMPARE(outline(parser.getTree()), QString("#ifdef[X]{a[1]}"));
}

void TestORVAODLParser::variables()
{
    const QString text = "a = $(FOO) b = $(*FOO*) c = $(LOCAL)/x d = \"$(OS)$(NIX) $(open\" e = $(DATE)";
    const QString file = write("a.def", text.toLatin1());
    ORVAODLParser parser;
    QVERIFY(parser.parseORVAODL(file));
    const ORVATree* const tree = parser.getTree();
    QCOMPARE(tree->findLocal("a")->getValue(), QString("$(FOO)"));
    QCOMPARE(tree->findLocal("b")->getValue(), QString("$(FOO)"));
    QCOMPARE(tree->findLocal("c")->getValue(), _directory->path() + "/x");
    QCOMPARE(tree->findLocal("d")->getValue(), QString("Linux$(NIX) $(open"));
    QVERIFY(QDateTime::fromString(tree->findLocal("e")->getValue(), "yyyy:MM:dd:hh:mm:ss").isValid());

    ORVAODLParser dataParser(ORVAODLParser::KeepVariables);
    QVERIFY(dataParser.parseORVAODL(file));
    QCOMPARE(dataParser.getTree()->findLocal("b")->getValue(), QString("$(*FOO*)"));
}

void TestORVAODLParser::unresolvedValuesAreKept()
{
    ORVAODLParser parser;
    parser.setKeepUnresolved(true);
    QVERIFY(parser.parseORVAODLString("a = $(OS)/x b = 1"));
    ORVATree* const node = parser.getTree()->getChild(0);
    QCOMPARE(node->getValue(), QString("Linux/x"));
    QCOMPARE(node->getUnresolvedValue(), QString("$(OS)/x"));
    node->setValue("new");
    QCOMPARE(node->getUnresolvedValue(), QString("new"));
}

void TestORVAODLParser::encodings_data()
{
    QTest::addColumn<QByteArray>("bytes");
    QTest::addColumn<QString>("value");
    QTest::addColumn<QString>("message");
    const QString umlaut = QString::fromUtf8("ü");
    const auto row = [](const char* name, const QByteArray& bytes, const QString& value, const char* message = "") {
        QTest::newRow(name) << bytes << value << QString(message);
    };
    row("Latin-1", "a = \xFC", umlaut);
    row("Latin-1 with header", "// ODL v1 latin1\na = \xFC", umlaut);
    row("the byte that ends readers is a letter", "a = \xFFx", QString::fromUtf8("ÿx"));
    row("UTF-8", "// ODL v1 utf8\na = \"\xC3\xBC\"", umlaut);
    row("UTF-8 with line ends of another system", "// ODL v1 utf8\r\na = \xC3\xBC", umlaut);
    row("UTF-8 with a mark",
        "\xEF\xBB\xBF"
        "a = \xC3\xBC",
        umlaut);
    row("unknown encoding", "// ODL v1 utf16\na = \xFC", umlaut, "unkown encoding utf16, using latin1");
    row("unknown version", "// ODL v2 utf8\na = \xFC", umlaut, "unkown odl version v2, using v1");
    row("other comment", "// about utf8\na = \xFC", umlaut);
    row("UTF-8 without header", "a = \xC3\xBC", umlaut);
    row("the header decides", "// ODL v1 latin1\na = \xC3\xBC", QString::fromUtf8("Ã¼"));
}

void TestORVAODLParser::encodings()
{
    QFETCH(QByteArray, bytes);
    QFETCH(QString, value);
    QFETCH(QString, message);
    MessageLog log;
    ORVAODLParser parser;
    QVERIFY(parser.parseORVAODL(write("a.def", bytes)));
    QCOMPARE(parser.getTree()->getChild(0)->getValue(), value);
    QVERIFY(log.take().join("\n").contains(message));

    // The same file as a text with one character for each byte, which only a header can tell from a text proper.
    if (QTest::currentDataTag() == QByteArray("UTF-8 without header")) {
        return;
    }
    parser.clear();
    QVERIFY(parser.parseORVAODLString(QString::fromLatin1(bytes)));
    QCOMPARE(parser.getTree()->getChild(0)->getValue(), value);
}

void TestORVAODLParser::textsBeyondLatin1()
{
    for (const char* text : {"a = \"Ωü\"", "// ODL v1 latin1\na = \"Ωü\"", "// ODL v1 utf8\na = \"Ωü\""}) {
        ORVAODLParser parser;
        QVERIFY(parser.parseORVAODLString(QString::fromUtf8(text)));
        QCOMPARE(parser.getTree()->getChild(0)->getValue(), QString::fromUtf8("Ωü"));
    }
}

void TestORVAODLParser::includedFilesBelongToTheirScope()
{
    QDir(_directory->path()).mkdir("sub");
    const QString inner = write("sub/inner.def", "// ODL v1 utf8\nx = $(LOCAL) y = \xC3\xBC z = $(OS)\n{ v = 1 }");
    const QString outer = write("outer.def", "a {\n#include $(LOCAL)/sub/inner.def\nb = \xFC } c = $(LOCAL)");
    ORVAODLParser parser;
    QVERIFY(parser.parseORVAODL(outer));
    const ORVATree* const a = parser.getTree()->getChild(0);
    QCOMPARE(
        outline(parser.getTree()),
        QString::fromUtf8("a[]{x[%1/sub] y[ü] z[Linux]{v[1]} b[ü]} c[%1]").arg(_directory->path()));
    QCOMPARE(a->getChild(0)->getFile(), inner);
    QCOMPARE(a->getChild(0)->getLine(), 2);
    QCOMPARE(a->getChild(3)->getFile(), outer);
}

void TestORVAODLParser::includeErrors()
{
    MessageLog log;
    write("bad.def", "x {");
    write("self.def", "b = 1\n#include $(LOCAL)/other.def");
    write("other.def", "#include $(LOCAL)/self.def\nc = 2");
    const QString outer = write(
        "outer.def", "#include $(LOCAL)/missing.def\n#include $(LOCAL)/bad.def\n"
                     "#include $(LOCAL)/self.def\na = 1");
    ORVAODLParser parser;
    QVERIFY(!parser.parseORVAODL(outer));
    QCOMPARE(outline(parser.getTree()), QString("x[] b[1] c[2] a[1]"));
    const QString directory = _directory->path();
    const QStringList expected{
        "outer.def(1) include file not found: " + directory + "/missing.def",
        "bad.def(1) Missing 1 close-brace(s) at end of file",
        "outer.def(2) error in included file",
        "other.def(1) error in included file",
        "other.def(1) file includes itself: " + directory + "/self.def",
        "self.def(2) error in included file",
        "outer.def(3) error in included file"};
    const QStringList messages = log.take();
    QCOMPARE(messages.size(), expected.size());
    for (int i = 0; i < expected.size(); ++i) {
        QVERIFY2(messages[i].endsWith(expected[i]), qPrintable(messages[i]));
    }
}

void TestORVAODLParser::damagedNesting()
{
    ORVAODLParser parser;
    QVERIFY(!parser.parseORVAODL(write("deep.def", QByteArray("a\n{ ").repeated(1000000))));
    QCOMPARE(parser.getErrorFile(), _directory->filePath("deep.def"));
    QCOMPARE(parser.getErrorLine(), ORVATree::maximumDepth + 2);
    // What the limit allows can be copied, compared and deleted.
    const ORVATreePtr copy = parser.getTree()->treeCopy();
    QVERIFY(copy->compareTree(parser.getTree()));

    parser.clear();
    QVERIFY(!parser.parseORVAODLString(QString("{").repeated(1000000)));
    QVERIFY(parser.parseORVAODLString("x") == false);
}

void TestORVAODLParser::tooManyErrors()
{
    MessageLog log;
    ORVAODLParser parser;
    QVERIFY(!parser.parseORVAODLString(QString("}\n").repeated(60)));
    QCOMPARE(parser.getNumErrors(), 52);
    QCOMPARE(parser.getErrorMsg(), QString("too many errors, stopped parsing"));
    QCOMPARE(parser.getErrorLine(), 51);
    QCOMPARE(parser.getError(), QString("<unknown file>(51):too many errors, stopped parsing"));
    QCOMPARE(log.take().size(), 52);

    parser.clear();
    parser.setMaxErrors(1);
    parser.parseORVAODLString("} } } }");
    QCOMPARE(parser.getNumErrors(), 3);
}

void TestORVAODLParser::errorsCountUntilCleared()
{
    ORVAODLParser parser;
    QVERIFY(!parser.parseORVAODLString("a = 1 }"));
    QVERIFY(!parser.parseORVAODLString("b = 2"));
    QCOMPARE(outline(parser.getTree()), QString("a[1] b[2]"));
    parser.clear();
    QVERIFY(parser.getError().isEmpty());
    QVERIFY(parser.parseORVAODLString("c = 3"));
    QCOMPARE(outline(parser.getTree()), QString("c[3]"));

    // Without reset the scope stays open.
    parser.clear();
    parser.parseORVAODLString("a {");
    parser.parseORVAODLString("b = 1 }", false);
    QCOMPARE(outline(parser.getTree()), QString("a[]{b[1]}"));
}

void TestORVAODLParser::unreadableFileIsAnError()
{
    ORVAODLParser parser;
    QVERIFY(parser.parseORVAODL(_directory->filePath("missing.def")));
    QVERIFY(!parser.parseORVAODL(_directory->path()));
    QCOMPARE(parser.getErrorFile(), _directory->path());
}

void TestORVAODLParser::pathHelpers()
{
    QCOMPARE(ORVAODLParser::basename("c/d/file.def", ".def"), QString("file"));
    QCOMPARE(ORVAODLParser::basename("file.def"), QString());
    QCOMPARE(ORVAODLParser::dirname("c/d/file.def"), QString("c/d/"));
    QCOMPARE(ORVAODLParser::dirname("file.def"), QString());
    QCOMPARE(ORVAODLParser::getPathDiff("/a/b", "/a/c/d"), QString("../c/d/"));
    QCOMPARE(ORVAODLParser::getPathDiff("/a/b", "/a/b"), QString());
}

QTEST_MAIN(TestORVAODLParser)
#include "TestORVAODLParser.moc"
