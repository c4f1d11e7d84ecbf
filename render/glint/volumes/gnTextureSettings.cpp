#include "gnTextureSettings.h"

#include <algorithm>

void gnTextureSettings::setLut(const std::uint32_t packed[256])
{
    gnByteTable colors;
    std::copy_n(packed, colors.size(), colors.begin());
    setLut(gnSliceTable(colors));
}

void gnTextureSettings::setLut(const gnSliceTable& table)
{
    if (table != _table) {
        _table = table;
        _params.markDirty(1);
        _params.markUpdateTextureLut(1);
    }
}

void gnTextureSettings::saveMemory(short on)
{
    if (on != _saveMemory) {
        _saveMemory = on;
        _params.markDirty(1);
    }
}

void gnTextureSettings::setDownScaleFactors(unsigned x, unsigned y, unsigned z)
{
    if (Triple{x, y, z} != _downScale) {
        _downScale = {x, y, z};
        _params.markDirty(1);
        _params.markReloadTextures(1);
    }
}

void gnTextureSettings::getDownScaleFactors(unsigned factors[3]) const
{
    std::copy(_downScale.begin(), _downScale.end(), factors);
}

void gnTextureSettings::setTextureSettings(const gnTextureSettings& source)
{
    setLut(source._table);
    saveMemory(source._saveMemory);
    setDownScaleFactors(source._downScale.data());
}
