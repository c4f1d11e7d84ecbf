#pragma once

#include "kxUtilsExport.h"

namespace kx {

/// Settings of the application that hosts the kernel, for libraries that cannot link it.
///
/// The host answers through KXSetApplicationPropertiesHook. Without a host, and for a property it does not know, the
/// default is returned.
class KXUTILS_EXPORT ApplicationProperties
{
public:
    /// The text stays the host's.
    static const char* getString(const char* name, const char* defaultValue);
    static int getInt(const char* name, int defaultValue);
    static double getDouble(const char* name, double defaultValue);
    static bool getBool(const char* name, bool defaultValue);
    static bool hasProperty(const char* name);
};
} // namespace kx
