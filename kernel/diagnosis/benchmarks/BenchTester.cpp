// What the Tester's child process and allocation layer cost.

#include "BestTime.h"
#include "kxCAPI.h"
#include "kxHost.h"
#include "kxTester.h"
#include "kxTestInput.h"

#include <memory>
#include <spawn.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

using namespace kx;

namespace {

void startBareProgram()
{
    char name[] = "true";
    char* const arguments[] = {name, nullptr};
    pid_t child = 0;
    if (posix_spawnp(&child, name, nullptr, nullptr, arguments, environ) == 0) {
        waitpid(child, nullptr, 0);
    }
}

void requestAllCorners(BaseOp& filter)
{
    TestInput images;
    BaseTester requests;
    for (KXint64 i = 0; i < images.getNumTestsFld().getIntValue(); ++i) {
        images.getTestIdxFld().setIntValue(i);
        BaseTester::connect(images, filter, 0, true);
        requests.requestOutputData(filter, "");
        BaseTester::disconnect(filter, -1);
    }
}

} // namespace

int main()
{
    KXInit(1, 8, 23);
    Host::getDefaultHost().setMaxNumThreads(1);
    KXLoadLibrary("KXImageFilters");
    const std::unique_ptr<BaseOp> filter(static_cast<BaseOp*>(KXCreateModuleFromName("ImageThreshold")));
    Tester tester;
    tester.getConnectFld().attachField(*filter->getFieldContainer().getField("instanceName"));
    tester.getGetConnectedModulesFld().touch();
    tester.getDisableAllTestsFld().touch();
    const auto run = [&tester] { tester.getTestFld().touch(); };
    compareTimes("A child without tests, from start to end", "true", run, startBareProgram);

    tester.getTestMultiInImagesFld().setBoolValue(true);
    tester.getRunMultiInImagesDataRequestsFld().setBoolValue(true);
    tester.getImgSizeLimitFld().setIntValue(0);
    tester.getMsecsPerModuleFld().setIntValue(1000000);
    tester.getMsecsPerTestFld().setIntValue(1000000);
    compareTimes("All images through ImageThreshold", "no Tester", run, [&filter] { requestAllCorners(*filter); }, 1);
    rusage use;
    getrusage(RUSAGE_CHILDREN, &use);
    std::printf(
        "The child took %ld MB at most.\n%s", use.ru_maxrss / 1024, tester.getReportViewFld().getStringValue().c_str());
}
