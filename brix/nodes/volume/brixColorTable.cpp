#include "brixColorTable.h"

#include "bxBits.h"
#include "bxVolumeRenderer.h"

#include <algorithm>
#include <utility>

namespace {

int countEntries(const brixColorTable::Range& range)
{
    int count = int(std::clamp<int64_t>(int64_t(range.storedMax) - range.storedMin + 1, 1, 1 << 17));
    if (range.storedMax < 256 && count <= 256) {
        return count;
    }
    // Textures of two bytes end at the value mask, which is one below a maximum that is a power of two.
    if (range.storedMax > 0 && (range.storedMax & (range.storedMax - 1)) == 0) {
        --count;
    }
    return count >> std::max(0, bxCeilLog2(count) - bxVolumeRenderer::getMaximumSupportedLutBits());
}

} // namespace

bool brixColorTable::update(kx::LUTFunction& function, const Range& range)
{
    const int count = countEntries(range);
    const auto wanted = std::make_tuple(function.getId(), count, range.originalMin, range.originalMax);
    if (std::exchange(_rendered, wanted) == wanted) {
        return _isValid;
    }
    const int floatType = 6, height = function.getHeight(), depth = function.getDepth();
    kx::LUTData<float> data(floatType);
    _isValid = data.init(data.RGBA, 0, count - 1, 0, height - 1, 0, depth - 1, 1.0) == 0 &&
               function.renderRescaled(data, range.originalMin, range.originalMax);
    if (_isValid) {
        provider->setRGBALut(count, height, depth, data.getData());
    }
    return _isValid;
}
