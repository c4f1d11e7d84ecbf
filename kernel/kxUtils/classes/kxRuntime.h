#pragma once

#include "kxRuntimeType.h"

#include <vector>

namespace kx {

/// The registry of all classes that can be named, counted or created at run time.
///
/// A library registers its classes when it is loaded: setRecentlyLoadedDllName with its name,
/// KXCheckCPPAPILinkCompatibility, then initClass(nullptr, nullptr) of each class, parents first. When the kernel
/// unloads it, it calls destroyRuntimeTypesOfDll. Objects are created with fromName(name)->createInstance().
///
/// Not locked: libraries are loaded and unloaded on one thread. Classes declare their part with KX_CLASS.
class KXUTILS_EXPORT Runtime
{
public:
    static void init();
    /// Removes every type. With check bit 0 set, types that still have objects are reported.
    static void destroy();

    /// Registers a class and returns its type, which is the bad type when the name is taken. An unknown parent name
    /// makes a root type. Used by initClass.
    static const RuntimeType* initType(
        const RuntimeType* currentType, const char* parentName, const char* prefix, const char* className,
        KXCreateCB createCB);
    static void destroyType(const char* className);

    /// Null for a name that is not registered.
    static const RuntimeType* fromName(const char* className);
    static const RuntimeType* badType();

    /// One walk over all types at a time; null at its end. The listing functions below do not disturb it.
    static const RuntimeType* getFirstEntry();
    static const RuntimeType* getNextEntry();
    /// The type itself included. The flag has no effect.
    static std::vector<const RuntimeType*> getAllDerivedFrom(const RuntimeType* type, bool flag = false);

    /// Types registered from now on belong to this library.
    static void setRecentlyLoadedDllName(const char* dllName);
    static const char* getRecentlyLoadedDllName();
    static void destroyRuntimeTypesOfDll(const char* dllName);
    /// -1 without a name.
    static KXint64 getNumInstancesDependentOnDll(const char* dllName);

protected:
    static const RuntimeType* createType(const char* parentName, const char* className, KXCreateCB createCB);
};
} // namespace kx
