#include "kxRuntimeClass.h"
#include "kxErrorOutput.h"

#include <cstring>
#include <string>

namespace kx {

int& instanceCounterOf(const RuntimeType* type, const char* className, const char* fileName, int line)
{
    if (type) {
        return type->getInstanceCounter();
    }
    KXErrorOutput.printAndNotify(
        KX_FATAL, "KX", "Function=", className, KX_REQUIRED_TYPE_NOT_REGISTERED, "Cannot determine counter reference.",
        fileName, line);
    KXPrintAndNotifyFatal(fileName, line, KX_BAD_POINTER_OR_0);
    static int unregistered = 0;
    return unregistered;
}

const char* typeNameOf(const RuntimeType* type, const char* className, const char* fileName, int line)
{
    if (type) {
        return type->getName();
    }
    KXErrorOutput.printAndNotify(
        KX_ERROR, "KX", "Function=", className, KX_REQUIRED_TYPE_NOT_REGISTERED,
        std::string("Returning '<Name of Uninitialized Type>'instead of real type name since type is not initialized. "
                    "Did you forget to call '") +
            className + "::initClass' during library initialization?",
        fileName, line);
    return "<Name of Uninitialized Type>";
}

const char* unqualifiedName(const char* name)
{
    const char* colon = std::strrchr(name, ':');
    return colon ? colon + 1 : name;
}
} // namespace kx
