// Which part of a body a scan shows.

#include "Scan.h"

#include <BodyRegionClassification.h>

BodyRegionResult regionOf(const std::string& folder)
{
    Scan scan(folder);
    auto** const slices = static_cast<short**>(std::malloc(scan.depth * sizeof(short*)));
    for (int z = 0; z < scan.depth; ++z) {
        // The voxels lie slice after slice, so with 256 x 256 slices the third begins at 2 * 256 *
        // 256 = 131072. size_t comes first so that the whole product is computed in it and a large
        // scan doesn't overflow int.
        slices[z] = &scan.voxels[size_t(z) * scan.width * scan.height];
    }
    BodyRegionResult region = BODY_REGION_NONE;
    BodyRegionClassification::classifyVolume(slices, scan.width, scan.height, scan.depth, scan.toWorld, region);
    return region;
}

int main(int, char** arguments)
{
    BodyRegionClassification::initKX();
    EXPECT(regionOf(arguments[1] + std::string("/HeadCT")) == BODY_REGION_HEAD);
    EXPECT(regionOf(arguments[1] + std::string("/AbdomenCT")) == BODY_REGION_OTHER);
}
