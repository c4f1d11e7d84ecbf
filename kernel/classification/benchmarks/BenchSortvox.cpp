// Classifies 512 x 512 x 300 voxels, against one sum over them, and shows the memory that it takes.

#include "BestTime.h"
#include "Phantoms.h"

#include <numeric>

#include <sys/resource.h>

namespace {

double peakMegabytes()
{
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    return double(usage.ru_maxrss) / 1024;
}

} // namespace

int main()
{
    using namespace phantom;
    BodyRegionClassification::initKX();
    CTVolume volume = draw({{100, belly.ellipses}, {100, chest.ellipses}, {100, head.ellipses}}, 1, 512);
    const double before = peakMegabytes();
    bool isRight = true;
    volatile double sum = 0;
    // Every third slice is looked at, or with thick slices every one.
    for (const auto& [what, distance] :
         {std::pair{"classify, slices 1 mm apart", 1}, {"classify, slices 5 mm apart", 5}}) {
        volume.toWorld[2][2] = distance;
        compareTimes(
            what, "accumulate", [&] { isRight &= volume.classify() == BODY_REGION_HEAD; },
            [&] {
                for (const std::vector<short>& slice : volume.slices) {
                    sum = std::accumulate(slice.begin(), slice.end(), double(sum));
                }
            });
    }
    std::printf("%.1f MB beside the volume's 150\n", peakMegabytes() - before);
    return isRight ? 0 : 1;
}
