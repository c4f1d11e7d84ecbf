#pragma once

#include "bxTextureUnits.h"
#include "bxValueSet.h"
#include "TBox3D.h"

#include <array>
#include <tuple>
#include <vector>

class bxVastcubeRenderer;

/// Marks the nodes as transparent in which the colour tables show nothing, from their value sets alone.
/// It errs on the side of drawing: the picture is the same with and without it.
class bxNodeVisibility
{
public:
    /// Does its work only when something has changed that bears on it.
    void update(const bxVastcubeRenderer& renderer, const bxTextureUnits& units);
    /// The nodes have changed.
    void setOutdated() { _isOutdated = true; }

    /// Whether the main table shows anything in the row of this tag.
    bool isTagVisible(int tag) const { return _visibleTags.contains(tag); }

private:
    struct Criteria
    {
        auto tie() const
        {
            return std::tie(
                isOn, interpolates, scalesTags, isBrightnessShown, faintest, tableId, secondaryTableIds,
                alwaysVisibleRegions);
        }

        bool isOn = false;
        /// Samples also take the values between those of the voxels.
        bool interpolates = false;
        bool scalesTags = false;
        /// A maximum shows the colours as they are, everything else is shown by its opacity.
        bool isBrightnessShown = false;
        /// Opacity or brightness must be greater than this.
        float faintest = 0;
        unsigned tableId = 0;
        /// 0 for the volumes that are not judged by their table.
        std::array<unsigned, 4> secondaryTableIds = {};
        std::vector<bxIntBox> alwaysVisibleRegions;
    };

    static Criteria getCriteria(const bxVastcubeRenderer& renderer, const bxTextureUnits& units);
    void updateNodeVisibility(const bxVastcubeRenderer& renderer);

    bool _isOutdated = true;
    Criteria _criteria;
    bxValueSet _visibleTags;
};
