#include "ORVAODLParser.h"
#include "ORVATree.h"

#include <QBuffer>
#include <QDataStream>
#include <QRandomGenerator>
#include <QTemporaryDir>
#include <QTextStream>
#include <QtTest>

/// Trees written and read back, as text and in binary form.
class TestORVATreeStorage : public QObject
{
    Q_OBJECT

private slots:
    void textLayout();
    void generatedTreesSurvive_data();
    void generatedTreesSurvive();
    void charactersBeyondLatin1TurnTheEncoding();
    void pathsMoveWithTheirDirectory();
    void binaryLayout();
    void damagedStreamsAreRefused_data();
    void damagedStreamsAreRefused();
    void readingGoesOnBehindTheTree();
    void failedWritingKeepsTheOldFile();
};

namespace {

const char* const specialTexts = " \t\r\n\f\"*@\\{}=/#$(),.<>";

class TreeGenerator
{
public:
    TreeGenerator(uint seed, ushort lastCharacter) : _random(seed), _lastCharacter(lastCharacter) {}

    ORVATree* node(const QString& file, int depth)
    {
        auto* result = new ORVATree("n" + text(), text(), chance(4) ? "/base/" + text() : file, number(1000));
        for (int count = depth > 0 && chance(2) ? number(12) : 0; count > 0; --count) {
            result->insert(node(result->getFile(), depth - 1));
        }
        return result;
    }

private:
    int number(int end) { return _random.bounded(end); }
    bool chance(int of) { return number(of) == 0; }

    QString text()
    {
        QString result;
        for (int size = chance(50) ? 3000 : number(8); size > 0; --size) {
            if (chance(2)) {
                result += QLatin1Char(specialTexts[number(int(strlen(specialTexts)))]);
            } else {
                result += character();
            }
        }
        // "Name<anything>" is read as a Name.
        return result.endsWith('>') ? result + 'x' : result;
    }

    QString character()
    {
        const QChar result(1 + number(_lastCharacter));
        return result.isSurrogate() ? QString::fromUtf8("😀") : QString(result);
    }

    QRandomGenerator _random;
    ushort _lastCharacter;
};

ORVATreePtr generated(uint seed, ushort lastCharacter)
{
    const ORVATreePtr root = new ORVATree("root");
    TreeGenerator generator(seed, lastCharacter);
    for (int i = 0; i < 5; ++i) {
        root->insert(generator.node(QString(), 4));
    }
    return root;
}

QByteArray packed(const ORVATree* tree, const QString& baseDirectory)
{
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    tree->writeToDataStream(stream, baseDirectory);
    return bytes;
}

ORVATreePtr unpacked(const QByteArray& bytes, const QString& baseDirectory)
{
    QDataStream stream(bytes);
    const ORVATreePtr tree = new ORVATree("untouched");
    return tree->readFromDataStream(stream, baseDirectory) ? tree : nullptr;
}

bool haveSamePlaces(const ORVATree* a, const ORVATree* b)
{
    return a->getFile() == b->getFile() && a->getLine() == b->getLine() &&
           std::equal(a->children().begin(), a->children().end(), b->children().begin(), haveSamePlaces);
}

} // namespace

void TestORVATreeStorage::textLayout()
{
    ORVAODLParser parser;
    parser.parseORVAODLString("a = 1 b = \"\" c { d = \"x y\" } e \"*\"*\" { f = c:\\x g = // \n \"//\" }");
    QString text;
    QTextStream stream(&text);
    parser.getTree()->writeToTextStream(ORVATree::Utf8, stream, true);
    stream.flush();
    QCOMPARE(
        text, QString("// ODL v1 utf8\na = 1\nb = \"\"\nc  {\n  d = \"x y\"\n}\n"
                      "e \"*\"*\" {\n  f = \"c:\\\\x\"\n  g = \"//\"\n}\n"));
}

void TestORVATreeStorage::generatedTreesSurvive_data()
{
    QTest::addColumn<int>("encoding");
    QTest::addColumn<int>("lastCharacter");
    QTest::newRow("ASCII") << int(ORVATree::Latin1) << 0x7F;
    QTest::newRow("Latin-1") << int(ORVATree::Latin1) << 0xFF;
    QTest::newRow("Latin-1 as UTF-8") << int(ORVATree::Utf8) << 0xFF;
    QTest::newRow("Unicode") << int(ORVATree::Utf8) << 0xFFFF;
    QTest::newRow("Unicode, Latin-1 wanted") << int(ORVATree::Latin1) << 0xFFFF;
}

void TestORVATreeStorage::generatedTreesSurvive()
{
    QFETCH(int, encoding);
    QFETCH(int, lastCharacter);
    QTemporaryDir directory;
    for (uint seed = 0; seed < 20; ++seed) {
        const ORVATreePtr tree = generated(seed, ushort(lastCharacter));
        QVERIFY(tree->deepCount() > 5);

        QFile file(directory.filePath("tree.odl"));
        QVERIFY(file.open(QIODevice::WriteOnly));
        QTextStream stream(&file);
        tree->writeToTextStream(encoding, stream, encoding == ORVATree::Utf8);
        stream.flush();
        file.close();
        ORVAODLParser parser(ORVAODLParser::KeepVariables);
        QVERIFY2(parser.parseORVAODL(file.fileName()), qPrintable(parser.getError()));
        QVERIFY(tree->compareTree(parser.getTree()));

        parser.clear();
        QVERIFY(parser.parseORVAODLString(tree->writeToString()));
        QVERIFY(tree->compareTree(parser.getTree()));

        const QString binaryFile = directory.filePath("tree.bin");
        QVERIFY(tree->writeToBinaryFile(binaryFile, "/base"));
        QFile binary(binaryFile);
        QVERIFY(binary.open(QIODevice::ReadOnly));
        QDataStream binaryStream(&binary);
        const ORVATreePtr copy = new ORVATree("copy");
        QVERIFY(copy->readFromDataStream(binaryStream, "/base"));
        QVERIFY(tree->compareTree(copy));
        QVERIFY(haveSamePlaces(tree, copy));
    }
}

void TestORVATreeStorage::charactersBeyondLatin1TurnTheEncoding()
{
    const ORVATreePtr tree = new ORVATree("root");
    tree->addTree("a", QString::fromUtf8("Ω"));
    QByteArray bytes;
    QTextStream stream(&bytes);
    tree->writeToTextStream(ORVATree::Latin1, stream, false);
    stream.flush();
    QCOMPARE(bytes, QByteArray("// ODL v1 utf8\na = Ω\n"));
}

void TestORVATreeStorage::pathsMoveWithTheirDirectory()
{
    const ORVATreePtr tree = new ORVATree("root", "/old/data/x.png", "/old/data/a.def", 3);
    tree->insert(new ORVATree("other", "see /old/data/x.png", "/elsewhere/b.def", 4));
    tree->insert(new ORVATree("neighbour", "/old/data2/x.png", "/old/data/c.def", 5));
    const ORVATreePtr moved = unpacked(packed(tree, "/old\\data"), "/new");
    QVERIFY(moved);
    QCOMPARE(moved->getValue(), QString("/new/x.png"));
    QCOMPARE(moved->getFile(), QString("/new/a.def"));
    QCOMPARE(moved->getChild(0)->getValue(), QString("see /old/data/x.png"));
    QCOMPARE(moved->getChild(0)->getFile(), QString("/elsewhere/b.def"));
    QCOMPARE(moved->getChild(1)->getValue(), QString("/old/data2/x.png"));
    QCOMPARE(moved->getChild(1)->getFile(), QString("/new/c.def"));
}

void TestORVATreeStorage::binaryLayout()
{
    const ORVATreePtr tree = new ORVATree("r", "/b/v", "/b/f", 258);
    tree->insert(new ORVATree("c", QString(), "/b/f", 1));
    QCOMPARE(
        packed(tree, "/b").toHex(' '),
        QByteArray("4f 52 56 41 00 00 00 01 "
                   "03 00 00 00 02 00 72 00 00 00 02 00 76 00 00 01 02 00 00 00 02 00 66 00 00 00 01 "
                   "00 00 00 00 02 00 63 ff ff ff ff 00 00 00 01 ff ff ff ff"));
}

void TestORVATreeStorage::damagedStreamsAreRefused_data()
{
    QTest::addColumn<QByteArray>("bytes");
    const ORVATreePtr tree = new ORVATree("root", "value");
    tree->addTree("child", "value")->addTree("grandchild");
    const QByteArray whole = packed(tree, "/base");
    const auto changed = [&](int at, char byte) {
        QByteArray bytes = whole;
        bytes[at] = byte;
        return bytes;
    };
    QTest::newRow("writing was not finished") << changed(0, 0);
    QTest::newRow("other version") << changed(7, 2);
    QTest::newRow("name longer than the file") << changed(9, 0x7F);
    QTest::newRow("negative name size") << changed(9, char(0x80));
    QTest::newRow("half a character") << changed(12, 7);
    const int childCount = 8 + 1 + 4 + 8 + 4 + 10 + 4 + 4;
    QTest::newRow("more children than bytes") << changed(childCount + 1, 1);
    QTest::newRow("negative number of children") << changed(childCount, char(0x80));
    for (int size = 0; size < whole.size(); ++size) {
        QTest::addRow("cut at %d", size) << whole.left(size);
    }
    QByteArray deep = whole.left(8);
    for (int i = 0; i < 1000000; ++i) {
        deep += QByteArray("\2\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\1", 21);
    }
    QTest::newRow("endless nesting") << deep;
}

void TestORVATreeStorage::damagedStreamsAreRefused()
{
    QFETCH(QByteArray, bytes);
    QDataStream stream(bytes);
    const ORVATreePtr tree = new ORVATree("untouched");
    QVERIFY(!tree->readFromDataStream(stream, "/base"));
    QCOMPARE(tree->getName(), QString("untouched"));
    QCOMPARE(tree->count(), 0);
}

void TestORVATreeStorage::readingGoesOnBehindTheTree()
{
    const ORVATreePtr tree = new ORVATree("root", "value");
    QByteArray bytes;
    QDataStream output(&bytes, QIODevice::WriteOnly);
    tree->writeToDataStream(output, "/base");
    output << QString("behind");
    QDataStream input(bytes);
    QVERIFY(tree->readFromDataStream(input, "/base"));
    QString behind;
    input >> behind;
    QCOMPARE(behind, QString("behind"));
}

void TestORVATreeStorage::failedWritingKeepsTheOldFile()
{
    const ORVATreePtr tree = new ORVATree("root", QString(100000, 'x'));
    QVERIFY(!tree->writeToBinaryFile("/nowhere/tree.bin", "/base"));
    QFile full("/dev/full");
    QVERIFY(full.open(QIODevice::WriteOnly | QIODevice::Unbuffered));
    QDataStream stream(&full);
    QVERIFY(!tree->writeToDataStream(stream, "/base"));
}

QTEST_MAIN(TestORVATreeStorage)
#include "TestORVATreeStorage.moc"
