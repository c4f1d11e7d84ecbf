#pragma once

#include "ORVABaseExport.h"

#include <QString>

/// Protects short texts with a passphrase, and makes MD5 digests.
///
/// Where no passphrase is given, the environment variable ORVANE_PASSPHRASE holds it (a preference file can set it
/// below "SetEnv"): every installation that is to read the other's texts needs the same. Without one nothing is
/// encrypted.
class ORVABASE_EXPORT ORVACrypto
{
public:
    /// Base64 in lines of 72 characters; null, with an error printed, when there is no passphrase.
    static QString cryptString(const QString& text, const QString& passphrase);
    /// Throws a std::exception when the passphrase is wrong or missing or the text was changed.
    static QString decryptString(const QString& text, const QString& passphrase);

    /// 32 lower-case hex digits.
    static QString hashStringMD5(const QString& text);
    static QString hashStringMD5Latin1(const QString& text);
};
