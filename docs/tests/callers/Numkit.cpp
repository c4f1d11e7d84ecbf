// Which way a needle lies.

#include "expect.h"

#include <cmath>
#include <MainAxisPCA.h>
#include <memory>

int main()
{
    std::vector<kx::Tvec3> needle;
    for (int i = 0; i <= 100; ++i) {
        needle.emplace_back(0.6 * i, 5, 0.8 * i);
    }
    Numkit::MainAxisPCA axes;
    axes.computeMainAxis(needle);
    EXPECT(std::abs(axes.getLargestExtension() - 100) < 0.01);
    const std::unique_ptr<float[]> direction(axes.getLargestMainAxis());
    EXPECT(std::abs(std::abs(direction[0]) - 0.6) < 0.001 && std::abs(direction[1]) < 0.001);
}
