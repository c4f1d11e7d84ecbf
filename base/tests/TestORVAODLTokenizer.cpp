#include "ORVAODLTokenizer.h"

#include <QtTest>

class TestORVAODLTokenizer : public QObject
{
    Q_OBJECT

private slots:
    void tokens_data();
    void tokens();
    void openConstructsGoOnInTheNextBlock();
    void putBackAndReset();
    void positionIsRestored();
};

namespace {

/// "kind:text[start,end)" for each token; strings with their type.
QString tokensOf(ORVAODLTokenizer& tokenizer)
{
    QStringList result;
    while (tokenizer.nextToken() != ORVAODLTokenizer::EndOfInput) {
        const bool isString = tokenizer.token() == ORVAODLTokenizer::String;
        result += QString("%1%2:%3[%4,%5)")
                      .arg(tokenizer.token())
                      .arg(isString ? "." + QString::number(tokenizer.tokenStringType()) : QString())
                      .arg(QString::fromLatin1(tokenizer.tokenString()))
                      .arg(tokenizer.getTokenStartPos())
                      .arg(tokenizer.getTokenEndPos());
    }
    return result.join(" ");
}

} // namespace

void TestORVAODLTokenizer::tokens_data()
{
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("skipping");
    QTest::addColumn<QString>("all");
    const auto row = [](const char* text, const char* skipping, const char* all = nullptr) {
        QTest::addRow("%s", text) << QString(text) << QString(skipping) << QString(all ? all : skipping);
    };
    row("a = 1", "3.0:a[0,1) 2:[2,3) 3.0:1[4,5)");
    row("a{}", "3.0:a[0,1) 0:[1,2) 1:[2,3)");
    row("\"x \\\"y\" \"*z\"**\" @@u v@@ @w", "3.1:x \"y[0,7) 3.2:z\"*[8,15) 3.3:u v[16,23) 3.0:w[24,26)");
    row("//x\na //", "3.0:a[4,5)", "4://x[0,4) 3.0:a[4,5) 4://[6,8)");
    row("/*x*/ b /**/c", "3.0:b[6,7) 3.0:c[12,13)", "5:/*x*/[0,5) 3.0:b[6,7) 5:/**/[8,12) 3.0:c[12,13)");
    row("/ /a c/*", "3.0:/[0,1) 3.0:/a[2,4) 3.0:c/*[5,8)");
    row("\"a\\", "3.1:a[0,3)");
    row("/*a", "", "5:/*a[0,3)");
    row("\xC3\xBF", "3.0:\xC3\xBF[0,1)");
}

void TestORVAODLTokenizer::tokens()
{
    QFETCH(QString, text);
    QFETCH(QString, skipping);
    QFETCH(QString, all);
    ORVAODLInputStream stream;
    stream.setString(text);
    ORVAODLTokenizer tokenizer(&stream);
    QCOMPARE(tokensOf(tokenizer), skipping);
    stream.setString(text);
    tokenizer.setInput(&stream);
    tokenizer.setSkipComments(false);
    QCOMPARE(tokensOf(tokenizer), all);
}

void TestORVAODLTokenizer::openConstructsGoOnInTheNextBlock()
{
    const QStringList blocks{"a = \"one", "two\" b = \"*x", "y\"*\" c = @@", "z@@ /* d", "} e */ f"};
    const QStringList expected{
        "3.0:a[0,1) 2:[2,3) 3.1:one[4,8)", "3.1:two[0,4) 3.0:b[5,6) 2:[7,8) 3.2:x[9,12)",
        "3.2:y\"[0,4) 3.0:c[5,6) 2:[7,8) 3.3:[9,11)", "3.3:z[0,3) 5:/* d[4,8)", "5:} e */[0,6) 3.0:f[7,8)"};
    int state = ORVAODLTokenizer::Normal;
    for (int i = 0; i < blocks.size(); ++i) {
        ORVAODLInputStream stream;
        stream.setString(blocks[i]);
        ORVAODLTokenizer tokenizer(&stream);
        tokenizer.setSkipComments(false);
        tokenizer.setStateFromInt(state);
        QCOMPARE(tokensOf(tokenizer), expected[i]);
        state = tokenizer.getStateAsInt();
    }
    QCOMPARE(state, int(ORVAODLTokenizer::Normal));
}

void TestORVAODLTokenizer::putBackAndReset()
{
    ORVAODLInputStream stream;
    stream.setString("//x\n a = 1");
    ORVAODLTokenizer tokenizer(&stream);
    QCOMPARE(tokenizer.nextToken(), int(ORVAODLTokenizer::String));
    tokenizer.putBack();
    QCOMPARE(tokenizer.nextToken(), int(ORVAODLTokenizer::String));
    QCOMPARE(tokenizer.tokenString(), QByteArray("a"));
    QCOMPARE(tokenizer.getTokenLine(), 1);
    QCOMPARE(tokenizer.getTokenLinePos(), 4);
    QCOMPARE(tokenizer.nextToken(), int(ORVAODLTokenizer::Equal));

    tokenizer.setSkipComments(false);
    stream.setString("//y");
    tokenizer.setInput(&stream);
    QCOMPARE(tokenizer.nextToken(), int(ORVAODLTokenizer::EndOfInput));
}

void TestORVAODLTokenizer::positionIsRestored()
{
    ORVAODLInputStream stream;
    stream.setString("a\nb c\nd");
    ORVAODLTokenizer tokenizer(&stream);
    tokenizer.gotoPosition({4, 1, 2});
    tokenizer.nextToken();
    QCOMPARE(tokenizer.tokenString(), QByteArray("c"));
    QCOMPARE(tokenizer.getTokenLine(), 1);
    tokenizer.nextToken();
    QCOMPARE(tokenizer.getTokenLine(), 2);
    QCOMPARE(tokenizer.getTokenLinePos(), 6);
    tokenizer.gotoPosition({-1, -1, -1});
    QCOMPARE(tokenizer.nextToken(), int(ORVAODLTokenizer::EndOfInput));
}

QTEST_MAIN(TestORVAODLTokenizer)
#include "TestORVAODLTokenizer.moc"
