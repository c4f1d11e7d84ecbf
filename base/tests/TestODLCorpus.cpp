#include "ORVAodlFileRead.h"
#include "ORVAODLParser.h"
#include "ORVAODLTokenizer.h"

#include <QDataStream>
#include <QFile>
#include <QtTest>

// The readers of the definition language are given inputs that a fuzzer found worth keeping; they must neither crash
// nor hang, and what they read must survive being written.
//
// With clang the same file is the fuzzer: see fuzz-odl.

namespace {

void readText(const QByteArray& bytes, int mode)
{
    ORVAodlFileRead reader;
    reader.setByteArray(bytes);
    ORVAODLParser parser(mode);
    parser.setKeepUnresolved(mode == ORVAODLParser::ExpandVariables);
    parser.parseORVAODL(reader);

    QByteArray packed;
    QDataStream output(&packed, QIODevice::WriteOnly);
    const ORVATreePtr tree = parser.getTree();
    const ORVATreePtr copy = new ORVATree(QString());
    if (!tree->writeToDataStream(output, QStringLiteral("/base"))) {
        qFatal("A tree cannot be written");
    }
    QDataStream input(packed);
    if (!copy->readFromDataStream(input, QStringLiteral("/base")) || !copy->compareTree(tree)) {
        qFatal("A tree does not survive its binary form");
    }
    parser.clear();
    parser.parseORVAODLString(tree->writeToString());
}

void readTokens(const QByteArray& bytes)
{
    // As the editor does: block for block, the state carried over.
    int state = ORVAODLTokenizer::Normal;
    for (const QByteArray& block : bytes.split('\n')) {
        ORVAODLInputStream stream;
        stream.setByteArray(block);
        ORVAODLTokenizer tokenizer(&stream);
        tokenizer.setSkipComments(block.size() % 2 == 0);
        tokenizer.setStateFromInt(state);
        int end = 0;
        while (tokenizer.nextToken() != ORVAODLTokenizer::EndOfInput) {
            if (tokenizer.getTokenStartPos() < end || tokenizer.getTokenEndPos() > block.size()) {
                qFatal("Tokens overlap or leave their block");
            }
            end = tokenizer.getTokenEndPos();
        }
        state = tokenizer.getStateAsInt();
    }
}

void readPacked(const QByteArray& bytes)
{
    QDataStream stream(bytes);
    const ORVATreePtr tree = new ORVATree(QString());
    if (tree->readFromDataStream(stream, QStringLiteral("/base"))) {
        tree->writeToString();
    }
}

void readAsEverything(const QByteArray& bytes)
{
    readText(bytes, ORVAODLParser::ExpandVariables);
    readText(bytes, ORVAODLParser::KeepVariables);
    readTokens(bytes);
    readPacked(bytes);
}

} // namespace

#ifdef FUZZER

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size)
{
    readAsEverything(QByteArray(reinterpret_cast<const char*>(bytes), static_cast<int>(size)));
    return 0;
}

#else

#include "TestFolders.h"

class TestODLCorpus : public QObject
{
    Q_OBJECT

private slots:
    void everyInputIsReadSafely()
    {
        QFile corpus(sourceFolder() + QStringLiteral("/base/tests/ODLCorpus.base64"));
        QVERIFY(corpus.open(QIODevice::ReadOnly));
        while (!corpus.atEnd()) {
            readAsEverything(QByteArray::fromBase64(corpus.readLine()));
        }
    }
};

QTEST_MAIN(TestODLCorpus)
#include "TestODLCorpus.moc"

#endif
