#include "ORVAKXInterface.h"

#include "kxErrorOutput.h"
#include "kxUtilsAPI.h"
#include "ORVABasics.h"

#include <mutex>
#include <optional>

namespace {

/// Sets the kernel's filter and full debugging for one print and puts them back, without the kernel's notifications.
/// While prints of several threads overlap, what the first one found is put back by the last.
class KernelPrintState
{
public:
    KernelPrintState(unsigned filter, bool fullDebugging)
    {
        const std::lock_guard lock(_mutex);
        if (_users++ == 0) {
            _previousNotify = KXSetNotifyEnabled(0);
            _previousFilter = KXGetMessageFilter();
            _previousFullDebugging = KXIsFullDebuggingEnabled();
        }
        KXEnableFullDebugging(fullDebugging);
        KXSetMessageFilter(filter);
    }
    KernelPrintState(const KernelPrintState&) = delete;
    KernelPrintState& operator=(const KernelPrintState&) = delete;
    ~KernelPrintState()
    {
        const std::lock_guard lock(_mutex);
        if (--_users == 0) {
            KXEnableFullDebugging(_previousFullDebugging);
            KXSetMessageFilter(_previousFilter);
            KXSetNotifyEnabled(_previousNotify);
        }
    }

private:
    inline static std::mutex _mutex;
    inline static int _users = 0;
    inline static int _previousNotify = 1;
    inline static unsigned _previousFilter = 0;
    inline static int _previousFullDebugging = 0;
};

/// Many kinds of messages share the type of a warning.
KXMessageType typeNamedBy(std::string_view prefix, KXMessageType type)
{
    static const std::pair<std::string_view, KXMessageType> names[] = {
        {"Info", KX_INFORMATION}, {"FatalError", KX_FATAL}, {"Error", KX_ERROR}};
    for (const auto& [name, named] : names) {
        if (type == KX_WARNING && prefix.find(name) != prefix.npos) {
            return named;
        }
    }
    return type;
}

} // namespace

void ORVAKXInterface::orvaDebugConstPrint(
    int type, const char* prefix, const char* name, const char* message, const char* handling, const char* file,
    long line)
{
    // Most messages pass the filter, or are held back by it, as the kernel stands.
    const unsigned filter = KXGetMessageFilter();
    const KXMessageType kernelType = typeNamedBy(prefix, KXMessageType(type));
    std::optional<KernelPrintState> state;
    if (KXIsFullDebuggingEnabled() || (unsigned(type) & KX_DEBUG & ~filter)) {
        state.emplace(filter | KX_DEBUG, false);
    }
    if (int(kernelType) == type) {
        KXPrintAndNotify(type, "ORVA", prefix, name, message, handling, file, int(line), 0);
    } else {
        // A slip in a script must not end the program where errors of the kernel do.
        kx::KXErrorOutput.printAndGoOn(
            kernelType, "ORVA", prefix, name, message, handling, file, int(line), nullptr, nullptr, 0);
    }
}

void ORVAKXInterface::orvaHandleDebugPrint(const char* debugSymbol, const char* message, const char* file, long line)
{
    const unsigned debugBit = _orvaDebugState & 1 ? unsigned(KX_DEBUG) : 0;
    const KernelPrintState state(KXGetMessageFilter() | debugBit, _orvaDebugState & 2);
    KXHandleDebugPrint(debugSymbol, "ORVA", message, file, int(line));
}
