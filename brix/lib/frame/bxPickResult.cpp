#include "bxPickResult.h"

#include "bxTextStream.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace {

/// The first one to which no other is preferred.
template <class IsPreferred> int findVoxel(const std::vector<bxPickVoxel>& voxels, IsPreferred isPreferred)
{
    int best = -1;
    for (int i = 0; i < int(voxels.size()); ++i) {
        if (!voxels[i].isHidden && (best < 0 || isPreferred(voxels[i].value, voxels[best].value))) {
            best = i;
        }
    }
    return best;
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
    return findVoxel(voxels, std::greater<>());
}

int bxPickResult::findMinValue() const
{
    return findVoxel(voxels, std::less<>());
}

int bxPickResult::findFirstAboveAlpha(float threshold) const
{
    const float limit = std::floor(std::clamp(threshold, 0.f, 1.f) * 255);
    const auto found = std::find_if(
        voxels.begin(), voxels.end(), [=](const bxPickVoxel& voxel) { return (voxel.color >> 24) > limit; });
    return found == voxels.end() ? -1 : int(found - voxels.begin());
}
