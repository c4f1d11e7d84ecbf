#include "ORVACrypto.h"

#include "ORVAEncodings.h"
#include "ORVAMessage.h"

#include <QCryptographicHash>
#include <stdexcept>
#include <string>

#include <cryptopp/base64.h>
#include <cryptopp/default.h>
#include <cryptopp/filters.h>

namespace {

/// Begins texts whose characters, or whose passphrase's, go beyond Latin-1: both are UTF-8 inside then. Base64 has no
/// colon, so texts encrypted without the mark are told apart.
const QLatin1String utf8Mark("utf8:");

QString orDefaultPassphrase(const QString& passphrase)
{
    return passphrase.isEmpty() ? QString::fromUtf8(qgetenv("ORVANE_PASSPHRASE")) : passphrase;
}

const CryptoPP::byte* cryptoBytes(const QByteArray& bytes)
{
    return reinterpret_cast<const CryptoPP::byte*>(bytes.constData());
}

QString hexMD5(const QByteArray& bytes)
{
    // A text ends at its first zero character.
    const QByteArray text(bytes.constData());
    return QString::fromLatin1(QCryptographicHash::hash(text, QCryptographicHash::Md5).toHex());
}

} // namespace

QString ORVACrypto::cryptString(const QString& text, const QString& passphrase)
{
    const QString key = orDefaultPassphrase(passphrase);
    if (key.isEmpty()) {
        orvaError("ORVACrypto") << "Text not encrypted: no passphrase given, and ORVANE_PASSPHRASE is not set";
        return QString();
    }
    const bool latin1 = orvaFitsLatin1(text) && orvaFitsLatin1(key);
    const QByteArray keyBytes = latin1 ? key.toLatin1() : key.toUtf8();
    const QByteArray textBytes = latin1 ? text.toLatin1() : text.toUtf8();

    std::string result;
    // Each filter owns the one it is attached to.
    CryptoPP::LegacyEncryptorWithMAC encryptor(
        cryptoBytes(keyBytes), keyBytes.size(),
        new CryptoPP::Base64Encoder(new CryptoPP::StringSink(result), true, 72));
    encryptor.Put(cryptoBytes(textBytes), textBytes.size());
    encryptor.MessageEnd();
    return (latin1 ? QLatin1String() : utf8Mark) + QString::fromStdString(result);
}

QString ORVACrypto::decryptString(const QString& text, const QString& passphrase)
{
    const QString key = orDefaultPassphrase(passphrase);
    if (key.isEmpty()) {
        throw std::runtime_error("no passphrase given, and ORVANE_PASSPHRASE is not set");
    }
    const bool latin1 = !text.startsWith(utf8Mark);
    const QByteArray keyBytes = latin1 ? key.toLatin1() : key.toUtf8();
    const QByteArray textBytes = (latin1 ? text : text.mid(utf8Mark.size())).toLatin1();

    std::string result;
    CryptoPP::Base64Decoder decoder(
        new CryptoPP::LegacyDecryptorWithMAC(cryptoBytes(keyBytes), keyBytes.size(), new CryptoPP::StringSink(result)));
    decoder.Put(cryptoBytes(textBytes), textBytes.size());
    decoder.MessageEnd();
    const int length = int(result.size());
    return latin1 ? QString::fromLatin1(result.data(), length) : QString::fromUtf8(result.data(), length);
}

QString ORVACrypto::hashStringMD5(const QString& text)
{
    return hexMD5(text.toUtf8());
}

QString ORVACrypto::hashStringMD5Latin1(const QString& text)
{
    return hexMD5(text.toLatin1());
}
