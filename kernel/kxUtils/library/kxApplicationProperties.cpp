#include "kxApplicationProperties.h"
#include "kxTraceBuffer.h"
#include "kxUtilsAPI.h"

static KXApplicationPropertiesHook propertiesHook;

template <class Value, class Getter> static Value askHost(Getter getter, const char* name, Value defaultValue)
{
    if (!getter) {
        return defaultValue;
    }
    try {
        short found = 0;
        const Value value = Value(getter(propertiesHook.userData, name, &found));
        return found ? value : defaultValue;
    } catch (...) {
        return defaultValue;
    }
}

namespace kx {

const char* ApplicationProperties::getString(const char* name, const char* defaultValue)
{
    KX_TRACE("ApplicationProperties::getString( )");
    return askHost(propertiesHook.getString, name, defaultValue);
}

int ApplicationProperties::getInt(const char* name, int defaultValue)
{
    KX_TRACE("ApplicationProperties::getInt( )");
    return askHost(propertiesHook.getInt, name, defaultValue);
}

double ApplicationProperties::getDouble(const char* name, double defaultValue)
{
    KX_TRACE("ApplicationProperties::getDouble( )");
    return askHost(propertiesHook.getDouble, name, defaultValue);
}

bool ApplicationProperties::getBool(const char* name, bool defaultValue)
{
    KX_TRACE("ApplicationProperties::getBool( )");
    return askHost(propertiesHook.getBool, name, defaultValue);
}

bool ApplicationProperties::hasProperty(const char* name)
{
    KX_TRACE("ApplicationProperties::hasProperty( )");
    if (!name || !propertiesHook.getInt) {
        return false;
    }
    try {
        short found = 0;
        propertiesHook.getInt(propertiesHook.userData, name, &found);
        return found;
    } catch (...) {
        return false;
    }
}
} // namespace kx

void KXSetApplicationPropertiesHook(const KXApplicationPropertiesHook* hook)
{
    propertiesHook = hook ? *hook : KXApplicationPropertiesHook();
}

KXApplicationPropertiesHook* KXGetApplicationPropertiesHook()
{
    return &propertiesHook;
}
