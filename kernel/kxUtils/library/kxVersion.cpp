#include "kxErrorOutput.h"
#include "kxTraceBuffer.h"
#include "kxUtilsAPI.h"

#include <string>

namespace {
const int majorVersion = 1;
const int minorVersion = 8;
const int classInterfaceVersion = 68;
const int flatInterfaceVersion = 23;
const int buildNumber = 87;
const char* const versionText = "1.8.68.23.87";
} // namespace

void KXGetVersion(int* major, int* minor, int* classInterface, int* flatInterface, int* build, const char** text)
{
    const auto write = [](auto* target, auto value) {
        if (target) {
            *target = value;
        }
    };
    write(major, majorVersion);
    write(minor, minorVersion);
    write(classInterface, classInterfaceVersion);
    write(flatInterface, flatInterfaceVersion);
    write(build, buildNumber);
    write(text, versionText);
}

int KXIsCAPILinkCompatible(int major, int minor, int flatInterface)
{
    return major == majorVersion && minor == minorVersion && flatInterface <= flatInterfaceVersion;
}

int KXIsCPPAPILinkCompatible(int major, int minor, int classInterface, int flatInterface)
{
    return classInterface == classInterfaceVersion && KXIsCAPILinkCompatible(major, minor, flatInterface);
}

int KXCheckCPPAPILinkCompatibility(
    int major, int minor, int classInterface, int flatInterface, const char* libraryVersionText,
    const char* initFunctionName)
{
    KX_TRACE("KXCheckCPPAPILinkCompatibility( )");
    if (KXIsCPPAPILinkCompatible(major, minor, classInterface, flatInterface)) {
        return 1;
    }
    try {
        const std::string handling =
            std::string("The library file with the init function ' ") +
            (initFunctionName ? initFunctionName : "<unknown init function>") +
            " ' has an invalid version number. The library file version is  " +
            (libraryVersionText ? libraryVersionText : "<unknown version string>") + "  and the linked KX version is " +
            versionText +
            ". Some functionality might not be safe or available. Reasons are normally invalid library or module load "
            "pathes,multiple/mixed/invalid/incomplete installations or compilations of dlls with outdated or too new "
            "source code.";
        kx::KXErrorOutput.printAndNotify(
            KX_ERROR, "KX", "Function=", "KX_INIT_LIBRARY", KX_LIBRARY_INIT_FAILED, handling, __FILE__, __LINE__);
    } catch (...) {
        // The result says it all.
    }
    return 0;
}
