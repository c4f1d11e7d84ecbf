#include "bxPickResult.h"

#include "bxTextStream.h"

#include <algorithm>
#include <cmath>

namespace {

bool hasLowerValue(const bxPickVoxel& a, const bxPickVoxel& b)
{
    return a.value < b.value;
}

} // namespace

std::ostream& operator<<(std::ostream& stream, const bxPickVoxel& voxel)
{
    bxTextStream text;
    text << '(' << voxel.position.x << ',' << voxel.position.y << ',' << voxel.position.z << ") intensity "
         << voxel.value << " tag " << int(voxel.tag) << std::hex << " gradient " << voxel.gradient << " color "
         << voxel.color;
    return stream << text.str();
}

int bxPickResult::findMaxValue() const
{
    return int(std::max_element(voxels.begin(), voxels.end(), hasLowerValue) - voxels.begin());
}

int bxPickResult::findMinValue() const
{
    return int(std::min_element(voxels.begin(), voxels.end(), hasLowerValue) - voxels.begin());
}

int bxPickResult::findFirstAboveAlpha(float threshold) const
{
    const float limit = std::floor(std::clamp(threshold, 0.f, 1.f) * 255);
    const auto found = std::find_if(
        voxels.begin(), voxels.end(), [=](const bxPickVoxel& voxel) { return (voxel.color >> 24) > limit; });
    return found == voxels.end() ? -1 : int(found - voxels.begin());
}
