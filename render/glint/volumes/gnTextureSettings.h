#pragma once

#include "gnRenderParams.h"
#include "gnSliceTable.h"

/// What a texture volume and each of its bricks are told alike. A change marks what follows from it in the parameters.
class GLINT_EXPORT gnTextureSettings
{
public:
    void setLut(const std::uint32_t packed[256]);
    void setLut(const gnSliceTable& table);
    const std::uint32_t* getLut() const { return _table.colors.data(); }
    /// Whether the copies of the voxels for the axes that are not drawn are freed once all three stacks stand.
    void saveMemory(short on);
    short saveMemory() const { return _saveMemory; }
    /// By how much the volume is coarser than the mask.
    void setDownScaleFactors(unsigned x, unsigned y, unsigned z);
    void setDownScaleFactors(const unsigned factors[3]) { setDownScaleFactors(factors[0], factors[1], factors[2]); }
    void getDownScaleFactors(unsigned factors[3]) const;
    unsigned getDownScaleFactorX() const { return _downScale[0]; }
    unsigned getDownScaleFactorY() const { return _downScale[1]; }
    unsigned getDownScaleFactorZ() const { return _downScale[2]; }
    /// All of the above.
    void setTextureSettings(const gnTextureSettings& source);
    gnRenderParams* getRenderParams() { return &_params; }

protected:
    using Triple = std::array<unsigned, 3>;

    gnRenderParams _params;
    Triple _downScale{1, 1, 1};
    gnSliceTable _table;
    short _saveMemory = 1;
};
