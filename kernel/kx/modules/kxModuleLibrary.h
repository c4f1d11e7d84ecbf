#pragma once

#include "kxCAPI.h"
#include "kxRuntime.h"
#include "kxUtilsAPI.h"

/// What a library with kernel modules does when it is loaded, once in one of its source files:
///
///     KX_MODULE_LIBRARY(MyModules)
///     {
///         MyFilter::initClass();    // parents first
///     }
#define KX_MODULE_LIBRARY(Name)                                                                                        \
    static void registerTypesOf##Name();                                                                               \
    __attribute__((constructor)) static void load##Name()                                                              \
    {                                                                                                                  \
        ::kx::Runtime::setRecentlyLoadedDllName(#Name);                                                                \
        KXCheckCPPAPILinkCompatibility(1, 8, 68, 23, "1.8.68.23.87", #Name);                                           \
        registerTypesOf##Name();                                                                                       \
    }                                                                                                                  \
    __attribute__((destructor)) static void unload##Name()                                                             \
    {                                                                                                                  \
        if (KXIsCurrentlyUnloadingLibrary())                                                                           \
            ::kx::Runtime::destroyRuntimeTypesOfDll(#Name);                                                            \
    }                                                                                                                  \
    static void registerTypesOf##Name()
