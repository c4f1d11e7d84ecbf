// Another thread reports, and the program hears of it.

#include "expect.h"

#include <atomic>
#include <kxErrorOutput.h>
#include <kxThread.h>
#include <thread>

// Atomic, since the report comes from another thread than the one that waits in main().
std::atomic<bool> isHeard{false};

void hear(void*, const char* /*text*/, const kx::ErrorOutputInfos& report)
{
    isHeard = report.messageType == KX_WARNING && report.message == "The disk is nearly full.";
}

void report(void*)
{
    kx::KXErrorOutput.printAndNotify(
        KX_WARNING, "Caller", "Function=", "report()", "The disk is nearly full.", "", __FILE__, __LINE__);
}

int main()
{
    // Registered before the thread starts, or its only report could be missed.
    kx::KXErrorOutput.addErrorOutputCB(nullptr, hear);
    EXPECT(kx::StartThread(report, 0, nullptr).isStarted());
    // Gives up after 1000 waits of 10 ms, about ten seconds.
    for (int i = 0; i < 1000 && !isHeard; ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    EXPECT(isHeard);
}
