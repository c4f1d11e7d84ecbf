#include "MessageLog.h"
#include "ORVAODLParser.h"
#include "ORVATree.h"

#include <QtTest>

#include <sstream>

class TestORVATree : public QObject
{
    Q_OBJECT

private slots:
    void sharedNodesDieWithTheirLastReference();
    void misusedReferencesAreReported();
    void childrenAreInsertedReplacedAndRemoved();
    void searches();
    void typedValues_data();
    void typedValues();
    void modulesAreSortedBehindOtherTags();
    void treesAreMerged();
    void differencesAreReported();
    void annotatedPrint();
    void genresHoldTheirModules();
    void sceneNodesAreGroupedByLetter();
    void withoutGenresThereIsNoHierarchy();
};

namespace {

ORVATreePtr parse(const QString& text)
{
    ORVAODLParser parser;
    const bool ok = parser.parseORVAODLString(text);
    return ok ? parser.getTree() : nullptr;
}

QString text(const ORVATree* tree)
{
    return tree->writeToString().simplified();
}

/// Counts its living objects.
class CountedTree : public ORVATree
{
public:
    explicit CountedTree(const QString& name) : ORVATree(name) { ++living; }
    ~CountedTree() override { --living; }
    static int living;
};
int CountedTree::living = 0;

} // namespace

void TestORVATree::sharedNodesDieWithTheirLastReference()
{
    auto* node = new CountedTree("node");
    ORVATreePtr first = new CountedTree("first");
    ORVATreePtr second = new CountedTree("second");
    first->insert(node);
    second->insert(node);
    second->insert(node);
    first = nullptr;
    QCOMPARE(CountedTree::living, 2);
    QVERIFY(second->remove(node));
    QCOMPARE(CountedTree::living, 2);
    // The holder moves to a node that only the old one keeps alive.
    second = second->getChild(0);
    QCOMPARE(CountedTree::living, 1);
    second = nullptr;
    QCOMPARE(CountedTree::living, 0);
}

void TestORVATree::misusedReferencesAreReported()
{
    MessageLog log;
    ORVATree::setKeepZombies(true);
    auto* node = new ORVATree("node");
    node->ref();
    node->unref();
    node->ref();
    ORVATree::setKeepZombies(false);
    const QStringList messages = log.take();
    QCOMPARE(messages.size(), 2);
    QVERIFY(messages[0].contains("deleted ORVATree unrefed!"));
    QVERIFY(messages[1].contains("zombie ORVATree refed!"));
    delete node;
}

void TestORVATree::childrenAreInsertedReplacedAndRemoved()
{
    const ORVATreePtr tree = new ORVATree("tree");
    QVERIFY(!tree->getChildren());
    QVERIFY(!tree->getChild(0));
    ORVATree* const a = tree->addTree("a");
    ORVATree* const b = tree->addTree("b");
    tree->insert(a);
    const ORVATreePtr stranger = new ORVATree("x");
    tree->insert(new ORVATree("beforeLastA"), a);
    tree->insert(new ORVATree("end"), stranger);
    QCOMPARE(text(tree), QString("a = \"\" b = \"\" beforeLastA = \"\" a = \"\" end = \"\""));

    QVERIFY(tree->replace(a, stranger));
    QVERIFY(tree->remove(b));
    QVERIFY(!tree->remove(b));
    QVERIFY(!tree->replace(b, a));
    QCOMPARE(text(tree), QString("x = \"\" beforeLastA = \"\" a = \"\" end = \"\""));
    QCOMPARE(tree->findParentOfTree(stranger), tree.get());
    tree->clearChildren();
    QVERIFY(!tree->getChildren());
}

void TestORVATree::searches()
{
    const ORVATreePtr tree = parse("a 1 { c = 1 b = deep } WINDOW = w b = 2 B = 2 b = 3 c { c = 9 }");
    QCOMPARE(tree->findLocal("b")->getValue(), QString("2"));
    QVERIFY(!tree->findLocal("Window"));
    QVERIFY(!tree->findLocal("NeverInterned"));
    QVERIFY(tree->findLocalNoCase("Window"));
    QVERIFY(tree->findLocal("Window", QString(), ORVATree::MatchName, true, false));
    QCOMPARE(tree->findLocal("x", "3", ORVATree::MatchValue), tree->getChild(4));
    QCOMPARE(tree->findLocal("b", "3", ORVATree::MatchNameAndValue), tree->getChild(4));
    QVERIFY(!tree->findLocal("B", "3", ORVATree::MatchNameAndValue));
    QCOMPARE(tree->constFindLocal(ORVATree::constString("c")), tree->getChild(5));

    // All children come before any grandchild.
    QCOMPARE(tree->findDown("c"), tree->getChild(5));
    QCOMPARE(tree->findDown("b", "deep", ORVATree::MatchNameAndValue)->getLine(), 1);

    ORVATreeVector found;
    tree->findAllLocal(found, "b", "2", ORVATree::MatchNameAndValue);
    QCOMPARE(int(found.size()), 2);
    found.clear();
    tree->findAllLocal(found, "b", "2", ORVATree::MatchValue);
    QCOMPARE(int(found.size()), 3);
    found.clear();
    tree->findAllDown(found, "C");
    QCOMPARE(int(found.size()), 3);
    QCOMPARE(found.front(), tree->getChild(5));
    QVERIFY(ORVATree::allTagNames().contains("WINDOW"));
    QVERIFY(!ORVATree::allTagNames().contains(""));
}

void TestORVATree::typedValues_data()
{
    QTest::addColumn<QString>("value");
    QTest::addColumn<QVariant>("expected");
    QTest::addColumn<double>("scale");
    const auto row = [](const char* value, const QVariant& expected, double scale = 0) {
        QTest::addRow("%s %s", expected.typeName(), value) << value << expected << scale;
    };
    for (const char* word : {"TRUE", "Yes", "ON", "1"}) {
        row(word, true);
    }
    for (const char* word : {"true ", "2", "", "no"}) {
        row(word, false);
    }
    row("-12", -12);
    row("12x", 0);
    row("3", 1, 0.1);
    row("0", 0, 0.1);
    row("-3", 1, 0.1);
    row("10", 15, 1.5);
    row("0.5", 0.5);
    row("10 20 30", QRect(10, 20, 30, 0));
    row("7", QSize(7, 0));
    row("Ctrl+S", QVariant::fromValue(QKeySequence(Qt::CTRL + Qt::Key_S)));
    row("a\\nb\\tc", QString("a\nb\tc"));
}

void TestORVATree::typedValues()
{
    QFETCH(QString, value);
    QFETCH(QVariant, expected);
    QFETCH(double, scale);
    const ORVATreePtr node = new ORVATree("node", value);
    bool ok = false;
    switch (expected.userType()) {
    case QMetaType::Bool:
        QCOMPARE(node->boolValue(), expected.toBool());
        break;
    case QMetaType::Int:
        QCOMPARE(scale == 0 ? node->intValue(&ok) : node->scaledIntValue(float(scale), &ok), expected.toInt());
        QCOMPARE(ok, value != "12x");
        break;
    case QMetaType::Double:
        QCOMPARE(node->floatValue(), expected.toFloat());
        QCOMPARE(node->doubleValue(&ok), expected.toDouble());
        break;
    case QMetaType::QRect:
        QCOMPARE(node->rectValue(), expected.toRect());
        break;
    case QMetaType::QSize:
        QCOMPARE(node->sizeValue(), expected.toSize());
        break;
    case QMetaType::QKeySequence:
        QCOMPARE(node->getKeySequence(), expected.value<QKeySequence>());
        break;
    default:
        QCOMPARE(node->getValueResolveEscapes(), expected.toString());
    }
}

void TestORVATree::modulesAreSortedBehindOtherTags()
{
    const ORVATreePtr tree = parse("Description = z KXModule = B Window = y MacroModule = A");
    tree->sortChildren(true);
    QCOMPARE(text(tree), QString("Description = z Window = y MacroModule = A KXModule = B"));
    ORVATreeVector sorted;
    QVERIFY(tree->getSortedChildren(sorted, false));
    QCOMPARE(sorted.front()->getValue(), QString("A"));
    QCOMPARE(sorted.back()->getValue(), QString("z"));
}

void TestORVATree::treesAreMerged()
{
    const ORVATreePtr tree = parse("a 1 { x = 1 }");
    tree->mergeTree(parse("a 1 { x = 1 y = 2 } a 2 { z = 3 }"));
    QCOMPARE(text(tree), QString("a 1 { x = 1 y = 2 } a 2 { z = 3 }"));
    tree->mergeTreeWithTagName(parse("a 2 { z = 3 } b = 1"), "a");
    QCOMPARE(text(tree), QString("a 1 { x = 1 y = 2 } a 2 { z = 3 z = 3 } b = 1"));
}

void TestORVATree::differencesAreReported()
{
    MessageLog log;
    const ORVATreePtr tree = parse("a = 1\nb 2 {\n c = 3\n}");
    const ORVATreePtr copy = tree->treeCopy();
    QVERIFY(tree->compareTree(copy, true));
    QVERIFY(log.take().isEmpty());
    copy->getChild(1)->addTree("d");
    QVERIFY(!tree->compareTree(copy, true));
    const QStringList messages = log.take();
    QCOMPARE(messages.size(), 1);
    QVERIFY2(messages[0].contains("(2) b 2 :different number of children"), qPrintable(messages[0]));
}

void TestORVATree::annotatedPrint()
{
    const ORVATreePtr tree = parse("a v { b { c = 1 c = 2 c = 3 c = 4 } d = \"x y\" e = \"\" f = 1 }");
    std::ostringstream stream;
    QVERIFY(tree->printToStream(stream, 0, false, false));
    QCOMPARE(
        stream.str().c_str(), "a v {\n  b  {\n    c = 1\n    c = 2\n    c = 3\n    c = 4\n  }\n\n"
                              "  d = \"x y\"\n  e = \"\"\n  f = 1\n}   //<odl> a v\n\n");
}

void TestORVATree::genresHoldTheirModules()
{
    MessageLog log;
    const ORVATreePtr global = parse("GlobalGenres { Genre Filters { title = F } Genre = Views }"
                                     "UserGenres { Genre +Filters { Genre = Edges } Genre = Mine Genre = +Nowhere }");
    const ORVATreePtr definitions = parse("MacroModule A { genre = \"Edges, Wrong\" DLL = z }"
                                          "MacroModule B { DLL = b } MacroModule C { genre = Mine }");
    ORVATreeMap modules;
    for (ORVATree* module : definitions->children()) {
        modules.insert(module->getValue(), module);
    }
    const ORVATreePtr genres = global->createGenreHierarchy(modules);
    const auto modulesOf = [&](const char* genre) {
        QStringList names;
        for (const ORVATree* child : genres->findDown("Genre", genre, ORVATree::MatchNameAndValue)->children()) {
            names += child->getValue();
        }
        return names;
    };
    QCOMPARE(modulesOf("Filters"), (QStringList{"F", "Edges"}));
    QCOMPARE(modulesOf("Edges"), QStringList{"A"});
    QCOMPARE(modulesOf("Mine"), QStringList{"C"});
    QCOMPARE(modulesOf("Other"), QStringList{"B"});
    QCOMPARE(modulesOf("Dlls"), (QStringList{"b", "z"}));
    QCOMPARE(modulesOf("z"), QStringList{"A"});
    // The global tree is as it was.
    QCOMPARE(global->findLocal("GlobalGenres")->count(), 2);

    const QStringList messages = log.take();
    QCOMPARE(messages.size(), 3);
    QVERIFY(messages[0].contains("can't find global genre: Nowhere"));
    QVERIFY(messages[1].contains("You used an invalid genre Wrong"));
}

void TestORVATree::sceneNodesAreGroupedByLetter()
{
    const ORVATreePtr global = parse("GlobalGenres { Genre InventorNodesAutomatic { title = Nodes } }");
    const ORVATreePtr definitions = new ORVATree("definitions");
    ORVATreeMap modules;
    for (int i = 0; i < 45; ++i) {
        const QString name = QString("So%1%2").arg(QChar('A' + i / 9)).arg(i % 9);
        ORVATree* const module = definitions->addTree("InventorModule", name);
        module->addTree("genre", "InventorNodesAutomatic");
        modules.insert(name, module);
    }
    const ORVATreePtr genres = global->createGenreHierarchy(modules);
    QStringList groups;
    for (const ORVATree* group : genres->getChild(0)->children()) {
        groups += QString("%1 %2").arg(group->getValue()).arg(group->count());
    }
    QCOMPARE(groups, (QStringList{"Nodes 0", "A-C 27", "D-E 18"}));
}

void TestORVATree::withoutGenresThereIsNoHierarchy()
{
    MessageLog log;
    const ORVATreePtr global = new ORVATree("global");
    const ORVATreePtr genres = global->createGenreHierarchy({});
    QCOMPARE(genres->getName(), QString("Empty"));
    QCOMPARE(log.take().size(), 1);
}

QTEST_MAIN(TestORVATree)
#include "TestORVATree.moc"
