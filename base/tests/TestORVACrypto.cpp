#include "ORVACrypto.h"

#include <QtTest>

#include <cryptopp/base64.h>
#include <cryptopp/default.h>
#include <cryptopp/files.h>

namespace {

// The library used the plain way, with bytes.

std::string encrypt(const std::string& text, const std::string& passphrase)
{
    std::string result;
    CryptoPP::StringSource(
        text, true,
        new CryptoPP::LegacyEncryptorWithMAC(
            passphrase.c_str(), new CryptoPP::Base64Encoder(new CryptoPP::StringSink(result))));
    return result;
}

std::string decrypt(const std::string& text, const std::string& passphrase)
{
    std::string result;
    CryptoPP::StringSource(
        text, true,
        new CryptoPP::Base64Decoder(
            new CryptoPP::LegacyDecryptorWithMAC(passphrase.c_str(), new CryptoPP::StringSink(result))));
    return result;
}

} // namespace

class TestORVACrypto : public QObject
{
    Q_OBJECT

private slots:
    void agreesWithPlainUseOfLibrary();
    void everyTextComesBack_data();
    void everyTextComesBack();
    void wrongPassphraseThrows();
    void nothingIsEncryptedWithoutPassphrase();
    void digests();
};

void TestORVACrypto::agreesWithPlainUseOfLibrary()
{
    const QString text = QString::fromLatin1("p\xe4ssword ").repeated(30);
    const QString encrypted = ORVACrypto::cryptString(text, QString::fromLatin1("Schl\xfcssel"));
    QCOMPARE(decrypt(encrypted.toStdString(), "Schl\xfcssel"), text.toLatin1().toStdString());
    const QStringList lines = encrypted.trimmed().split('\n');
    QVERIFY(lines.size() > 3);
    QCOMPARE(lines[0].length(), 72);

    const std::string theirs = encrypt(text.toLatin1().toStdString(), "Schl\xfcssel");
    QCOMPARE(ORVACrypto::decryptString(QString::fromStdString(theirs), QString::fromLatin1("Schl\xfcssel")), text);
}

void TestORVACrypto::everyTextComesBack_data()
{
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("passphrase");
    const QString russian = QString::fromUtf8("\u043f\u0430\u0440\u043e\u043b\u044c");
    QTest::newRow("empty") << ""
                           << "key";
    QTest::newRow("zero character") << QString::fromLatin1("a\0b", 3) << "key";
    QTest::newRow("text beyond Latin-1") << russian << "key";
    QTest::newRow("passphrase beyond Latin-1") << "text" << russian;
}

void TestORVACrypto::everyTextComesBack()
{
    QFETCH(QString, text);
    QFETCH(QString, passphrase);
    const QString encrypted = ORVACrypto::cryptString(text, passphrase);
    QCOMPARE(ORVACrypto::decryptString(encrypted, passphrase), text);
    // As long as the right one: such passphrases must not be taken for each other.
    const QString other = QString::fromUtf8("\u6f22").repeated(passphrase.length());
    QVERIFY_EXCEPTION_THROWN(ORVACrypto::decryptString(encrypted, other), std::exception);
}

void TestORVACrypto::wrongPassphraseThrows()
{
    QString encrypted = ORVACrypto::cryptString("text", "key");
    QVERIFY_EXCEPTION_THROWN(ORVACrypto::decryptString(encrypted, "kex"), std::exception);
    encrypted[20] = encrypted[20] == 'A' ? 'B' : 'A';
    QVERIFY_EXCEPTION_THROWN(ORVACrypto::decryptString(encrypted, "key"), std::exception);
}

void TestORVACrypto::nothingIsEncryptedWithoutPassphrase()
{
    qunsetenv("ORVANE_PASSPHRASE");
    QVERIFY(ORVACrypto::cryptString("text", "").isNull());
    QVERIFY_EXCEPTION_THROWN(ORVACrypto::decryptString("text", ""), std::exception);
    qputenv("ORVANE_PASSPHRASE", "of this site");
    QCOMPARE(ORVACrypto::decryptString(ORVACrypto::cryptString("text", ""), "of this site"), QString("text"));
}

void TestORVACrypto::digests()
{
    QCOMPARE(ORVACrypto::hashStringMD5(""), QString("d41d8cd98f00b204e9800998ecf8427e"));
    QCOMPARE(ORVACrypto::hashStringMD5("abc"), QString("900150983cd24fb0d6963f7d28e17f72"));
    QCOMPARE(ORVACrypto::hashStringMD5Latin1("abc"), QString("900150983cd24fb0d6963f7d28e17f72"));
    const QString umlaut = QString::fromLatin1("\xe4");
    QVERIFY(ORVACrypto::hashStringMD5(umlaut) != ORVACrypto::hashStringMD5Latin1(umlaut));
}

QTEST_APPLESS_MAIN(TestORVACrypto)
#include "TestORVACrypto.moc"
