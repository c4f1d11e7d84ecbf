#pragma once

#include "bxBaseTexture.h"
#include "bxRGBAColorTable.h"

#include <string>

/// A named colour table with its textures. Whoever draws makes it and hands it to bxVolumeRenderer::setColorTables.
///
/// A table's alpha is that of one voxel step. Coarser levels have fewer slices, so each height above the leaves gets a
/// table of its own, whose alpha is that of its slice distance. These are made when they are first asked for.
class BRIXLIB_EXPORT bxRGBAColorTableTextureProvider : public bxReferenceCounted
{
public:
    static bxRGBAColorTableTextureProvider* alloc() { return new bxRGBAColorTableTextureProvider; }
    static int getNumInstances();

    bxRGBAColorTableTextureProvider();

    /// The name of its sampler in the shader. The intensity volume's table is "lutTexture".
    void setName(const std::string& name) { _name = name; }
    const std::string& name() const { return _name; }

    /// Copies the entries, four floats each. More than 256 rows or layers are refused on the error stream.
    void setRGBALut(int width, int height, int depth, const float* entries);
    void setColorTable(const bxColorTablePointer& table);
    /// Null before one is set.
    bxRGBAColorTable* colorTable() const { return _table.get(); }
    /// Changes with every new content; no two in the process are the same. 0 before the first.
    unsigned getColorTableId() const { return _colorTableId; }

    void setFilterTexture(bool linear) { _isLinear = linear; }
    bool filtersTexture() const { return _isLinear; }
    void setUseAlphaCorrection(bool on);
    bool usesAlphaCorrection() const { return _usesAlphaCorrection; }

    // For the renderer, which sets these in every frame

    /// Among the leaves, in steps.
    void setSliceDistance(float distance);
    float sliceDistance() const { return _sliceDistance; }
    /// Greater heights get the table of this one.
    void setMaxDepth(int depth);
    int maxDepth() const { return _maxDepth; }
    /// The textures have 16 bits for a channel instead of 8.
    void setFine(bool on) { _isFine = on; }
    /// -1 for none.
    void setTextureUnit(int unit) { _textureUnit = unit; }
    int textureUnit() const { return _textureUnit; }

    /// All three are null without a table.
    bxRGBAColorTable* colorTableForNodeHeight(int height);
    bxBaseTexture* textureForNodeHeight(int height);
    /// Of the table as it was set.
    bxBaseTexture* texture() { return updateTexture(_uncorrected, _table); }

protected:
    ~bxRGBAColorTableTextureProvider() override;

private:
    static constexpr int numHeights = 10;

    struct Version
    {
        bxColorTablePointer table;
        bxTexturePointer texture;
        bool isTextureOutdated = true;
    };

    void invalidateHeights();
    bxBaseTexture* updateTexture(Version& version, const bxColorTablePointer& table) const;

    std::string _name;
    bxColorTablePointer _table;
    unsigned _colorTableId = 0;
    bool _isLinear = true;
    bool _isFine = false;
    bool _usesAlphaCorrection = true;
    float _sliceDistance = 1;
    int _maxDepth = 0;
    int _textureUnit = -1;
    Version _uncorrected;
    Version _heights[numHeights];
};

using bxColorTableProviderPointer = bxPointer<bxRGBAColorTableTextureProvider>;
