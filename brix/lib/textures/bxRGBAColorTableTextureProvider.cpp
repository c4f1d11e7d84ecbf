#include "bxRGBAColorTableTextureProvider.h"

#include "bxSystemInfo.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <iostream>

namespace {

std::atomic<int> numColorTableProviders{0};

unsigned generateUniqueId()
{
    static std::atomic<unsigned> last{0};
    const unsigned id = ++last;
    return id ? id : ++last;
}

bxColorTablePointer correctTableAlpha(const bxRGBAColorTable& table, float distance)
{
    bxColorTablePointer corrected =
        new bxRGBAColorTable(table.getWidth(), table.getHeight(), table.getDepth(), table.getDataPtr());
    float* entries = corrected->getDataPtr();
    for (size_t i = 3, end = 4 * table.getNumEntries(); i < end; i += 4) {
        entries[i] = entries[i] > 0 ? 1 - std::pow(1 - std::min(entries[i], 1.f), distance) : 0;
    }
    return corrected;
}

} // namespace

int bxRGBAColorTableTextureProvider::getNumInstances()
{
    return numColorTableProviders;
}

bxRGBAColorTableTextureProvider::bxRGBAColorTableTextureProvider()
{
    ++numColorTableProviders;
}

bxRGBAColorTableTextureProvider::~bxRGBAColorTableTextureProvider()
{
    --numColorTableProviders;
}

void bxRGBAColorTableTextureProvider::setRGBALut(int width, int height, int depth, const float* entries)
{
    if (height > 256) {
        std::cerr << "maximum lut height is 256: " << height << std::endl;
        return;
    }
    if (depth > 256) {
        std::cerr << "maximum lut depth is 256: " << depth << std::endl;
        return;
    }
    if (!entries || std::min({width, height, depth}) < 1) {
        std::cerr << "BRIX: a lut without entries is ignored" << std::endl;
        return;
    }
    if (_table && _table->getSize() == bxInt3(width, height, depth) && _table->getNumRows() == height &&
        std::memcmp(_table->getDataPtr(), entries, _table->getNumBytes()) == 0) {
        return;
    }
    bxColorTablePointer table = new bxRGBAColorTable(width, height, depth, entries);
    const bxSystemInfo& system = bxSystemInfo::instance();
    if (system.canEmulateColorTable() && table->getWidth() > system.getMaxTextureSize()) {
        table = table->resizeToWidth(system.getMaxTextureSize());
    }
    setColorTable(table);
}

void bxRGBAColorTableTextureProvider::setColorTable(const bxColorTablePointer& table)
{
    _table = table;
    _colorTableId = generateUniqueId();
    _uncorrected.isTextureOutdated = true;
    invalidateHeights();
}

void bxRGBAColorTableTextureProvider::setUseAlphaCorrection(bool on)
{
    _usesAlphaCorrection = on;
}

void bxRGBAColorTableTextureProvider::setSliceDistance(float distance)
{
    if (distance != _sliceDistance) {
        _sliceDistance = distance;
        invalidateHeights();
    }
}

void bxRGBAColorTableTextureProvider::setMaxDepth(int depth)
{
    _maxDepth = std::clamp(depth, 0, numHeights - 1);
}

void bxRGBAColorTableTextureProvider::invalidateHeights()
{
    for (Version& version : _heights) {
        version.table = {};
        version.isTextureOutdated = true;
    }
}

bxRGBAColorTable* bxRGBAColorTableTextureProvider::colorTableForNodeHeight(int height)
{
    if (!_table || !_usesAlphaCorrection) {
        return _table.get();
    }
    height = std::clamp(height, 0, _maxDepth);
    bxColorTablePointer& table = _heights[height].table;
    if (!table) {
        const float distance = std::ldexp(_sliceDistance, height);
        table = distance == 1 ? _table : correctTableAlpha(*_table, distance);
    }
    return table.get();
}

bxBaseTexture* bxRGBAColorTableTextureProvider::textureForNodeHeight(int height)
{
    if (!_usesAlphaCorrection) {
        return texture();
    }
    return updateTexture(_heights[std::clamp(height, 0, _maxDepth)], colorTableForNodeHeight(height));
}

bxBaseTexture* bxRGBAColorTableTextureProvider::updateTexture(Version& version, const bxColorTablePointer& table) const
{
    if (!table) {
        return nullptr;
    }
    if (!version.texture) {
        version.texture = bxBaseTexture::alloc();
        version.texture->setKeepImage(true);
    }
    version.texture->setInternalFormat(_isFine ? GL_RGBA16 : GL_RGBA8);
    if (std::exchange(version.isTextureOutdated, false)) {
        version.texture->setImage(table, bxBaseTexture::LUT_IMAGE);
    }
    version.texture->setFilterTexture(_isLinear);
    return version.texture.get();
}
