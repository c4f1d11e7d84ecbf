// How fast test images are made and summed up, on one thread.

#include "BestTime.h"
#include "kxCAPI.h"
#include "kxChecksum.h"
#include "kxHost.h"
#include "kxTestInput.h"

#include <numeric>

using namespace kx;

namespace {

const ImageVector volumeExtent(512, 512, 300, 1, 1, 1);
const ImageVector sliceExtent(512, 512, 1, 1, 1, 1);
const int int16 = 2;

TestImgState volume(int pattern)
{
    return TestImgState(TestParams(volumeExtent, sliceExtent, int16, TestParams::FillPattern(pattern)));
}

std::vector<short> voxelsOf(TestInput& input)
{
    std::vector<short> voxels(size_t(volumeExtent.componentProduct()));
    void* buffer = voxels.data();
    BaseOp::getTile(&input, 0, {ImageVector(), volumeExtent + -1}, int16, &buffer);
    return voxels;
}

bool compareChecksum()
{
    TestInput input(volume(TestParams::FILL_X_RAMP));
    const std::vector<short> voxels = voxelsOf(input);
    Checksum checksum;
    checksum.getInputField(0)->attachField(*input.getOutputField(0));
    volatile double sum = 0;
    compareTimes(
        "Checksum, cached int16, 512 x 512 x 300", "accumulate", [&] { checksum.getCalculateChecksumFld().touch(); },
        [&] { sum = std::accumulate(voxels.begin(), voxels.end(), 0.0); });
    return sum == checksum.getVoxelSumFld().getDoubleValue();
}

void comparePattern(const char* what, int pattern)
{
    TestInput input(volume(pattern));
    const std::vector<short> voxels = voxelsOf(input);
    std::vector<short> copy(voxels.size());
    const auto generate = [&] {
        input.getNotifyOutputFld().touch();
        input.processAllPages(0);
    };
    compareTimes(what, "memcpy", generate, [&] {
        std::memcpy(copy.data(), voxels.data(), voxels.size() * sizeof(short));
        asm volatile("" : : "r"(copy.data()) : "memory");
    });
}

} // namespace

int main()
{
    KXInit(1, 8, 23);
    KXLoadLibrary("KXDiagnosis");
    Host::getDefaultHost().setMaxNumThreads(1);
    Host::getDefaultHost().getCache().setMaxCacheSizeKB(512 * 1024);
    comparePattern("TestInput, maximum, 300 slices of int16", TestParams::FILL_MAX_VALUE);
    comparePattern("TestInput, stripes", TestParams::FILL_STRIPES);
    comparePattern("TestInput, checkerboard", TestParams::FILL_CHECKERBOARD);
    comparePattern("TestInput, ramp", TestParams::FILL_X_RAMP);
    return compareChecksum() ? 0 : 1;
}
