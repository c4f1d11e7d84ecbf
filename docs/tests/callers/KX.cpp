// How much bone a scan shows.

#include "Scan.h"

#include <cmath>

int main(int, char** arguments)
{
    const Scan head(arguments[1] + std::string("/HeadCT"));
    EXPECT(head.width == 256 && head.height == 256 && head.depth == 14);
    const auto bone = std::count_if(head.voxels.begin(), head.voxels.end(), [](short value) { return value > 300; });
    const double millilitres = double(bone) * std::abs(head.toWorld[0] * head.toWorld[5] * head.toWorld[10]) / 1000;
    EXPECT(millilitres > 200 && millilitres < 1000);
}
