#include "kxErrorOutput.h"
#include "kxNotify.h"
#include "kxRuntime.h"
#include "kxTraceBuffer.h"
#include "kxUtilsAPI.h"

#include <iostream> // makes the standard streams before the error output takes their buffers

// The library's only objects with constructors stand here in the order in which they need each other.

namespace kx {
TraceBuffer<uint16_t> KXGlobalTraceBuffer;
ErrorOutput& KXErrorOutput = *new ErrorOutput;
Notify& KXNotify = *new Notify;
} // namespace kx

namespace {
struct LoadHook
{
    LoadHook()
    {
        kx::Runtime::setRecentlyLoadedDllName("kxUtils");
        KXCheckCPPAPILinkCompatibility(1, 8, 68, 23, "1.8.68.23.87", "KXUtilsInit");
        KXInitializeUtils();
    }
    ~LoadHook() { KXUtilsDestroy(); }
} loadHook;
} // namespace
