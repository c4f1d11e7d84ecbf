#include "bxNodeVisibility.h"

#include "bxRenderMode.h"
#include "bxVastcubeRenderer.h"

#include <cmath>

namespace {

/// What a table shows of a volume.
struct VisibleValues
{
    VisibleValues() = default;
    VisibleValues(const bxRGBAColorTable& table, const bxVolumeData& volume, bool byBrightness, float faintest);

    bool meets(const bxValueSet& values, bool interpolates) const;

    bxValueSet bins;
    bxValueSet rows;
    int firstValue = INT_MAX;
};

VisibleValues::VisibleValues(
    const bxRGBAColorTable& table, const bxVolumeData& volume, bool byBrightness, float faintest)
{
    const int width = table.getWidth();
    std::vector<bool> isEntryVisible(width);
    const float* entry = table.getDataPtr();
    for (int row = 0; row < table.getHeight() * table.getDepth(); ++row) {
        for (int x = 0; x < width; ++x, entry += 4) {
            if ((byBrightness ? std::max({entry[0], entry[1], entry[2]}) : entry[3]) > faintest) {
                isEntryVisible[x] = true;
                rows.set(std::min(row % table.getHeight(), 255));
            }
        }
    }

    const int bits = volume.getNumBytesPerChannel() == 1 ? 8 : bxBaseTexture::getValueBits(volume.getValueMask());
    const int lastValue = (1 << bits) - 1;
    const double valuesPerEntry = double(1 << bits) / width;
    const auto show = [&](int first, int last) {
        first = std::max(first, 0);
        firstValue = std::min(firstValue, first);
        for (int bin = first >> (bits - 8); bin <= std::min(last, lastValue) >> (bits - 8); ++bin) {
            bins.set(bin);
        }
    };
    for (int x = 0; x < width; ++x) {
        if (!isEntryVisible[x]) {
            continue;
        }
        // Filtering carries an entry up to the middles of its neighbours.
        const int first = int(std::floor((x - 0.5) * valuesPerEntry + 0.5));
        const int last = int(std::ceil((x + 1.5) * valuesPerEntry - 1.5));
        show(std::min(first, last), std::max(first, last));
        // The card stretches the values over a table that is too wide; without shaders they index it as they are.
        if (valuesPerEntry < 1 && x <= lastValue) {
            show(x, x);
        }
    }
}

bool VisibleValues::meets(const bxValueSet& values, bool interpolates) const
{
    if (bins.intersects(values) || !interpolates) {
        return bins.intersects(values);
    }
    bool hasLowerValue = false, hasBinBetween = false;
    for (int bin = 0; bin < 256; ++bin) {
        if (hasBinBetween && values.contains(bin)) {
            return true;
        }
        hasLowerValue |= values.contains(bin);
        hasBinBetween |= hasLowerValue && bins.contains(bin);
    }
    return false;
}

} // namespace

bxNodeVisibility::Criteria
bxNodeVisibility::getCriteria(const bxVastcubeRenderer& renderer, const bxTextureUnits& units)
{
    const bxVolumeRenderSettings& settings = renderer.getRenderSettings();
    const bxVolumeData& volume = *renderer.getVolumeData();
    Criteria criteria;
    const bool hasOthers =
        !renderer.getTransformedVolumes().empty() ||
        std::any_of(std::begin(units.secondary), std::end(units.secondary), [](int unit) { return unit >= 0; });
    const bool showsBrightness = settings.blendMode == settings.MIP && volume.getNumChannels() == 1 && !hasOthers;
    criteria.isOn = bxDecide(
        settings.optimizationSettings.useLUTHistogramForNodeVisibilityCheck,
        settings.blendMode == settings.Blend || showsBrightness);
    criteria.interpolates = renderer.getRenderMode().getFilterIntensityTextures();
    criteria.scalesTags = settings.scaleTagDataToLutHeight;
    criteria.tableId = renderer.findColorTableProvider()->getColorTableId();
    // What can't be seen even along the longest way through the volume.
    const bxFloat3 side = volume.getVoxelSize(), extent = bxFloat3(volume.getSize()) * side;
    const float longestWay = (extent.x + extent.y + extent.z) / side.smallest();
    criteria.isBrightnessShown = showsBrightness;
    criteria.faintest = showsBrightness ? 0.49f / 255 : longestWay > 0 ? 0.49f / 255 / longestWay : 0;

    for (int i = 0; i < bxRenderVolumes::numSecondaryVolumes; ++i) {
        const bxSecondaryVolumeSettings& secondary = settings.secondaryVolumeSettings[i];
        if (units.secondary[i] < 0 || secondary.visibility == VolumeSameVisibilityAsMainVolume) {
            continue;
        }
        const bxCompanionVolume& companion = renderer.getVolumes().secondary[i];
        if (secondary.visibility == VolumeVisibleWithSecondaryLUT && companion.place.isAligned() &&
            !secondary.associatedLutName.empty()) {
            criteria.secondaryTableIds[i] =
                renderer.findColorTableProvider(secondary.associatedLutName)->getColorTableId();
        } else {
            criteria.alwaysVisibleRegions.push_back(companion.place.getRegionIn(volume, companion.data->getSize()));
        }
    }
    for (const bxTransformedVolumePointer& image : renderer.getTransformedVolumes()) {
        if (settings.renderMode == settings.Illuminated && image->textureUnit() >= 0) {
            const bxVolumePlace place(image->getVoxelTransform(volume, image->settings().getOwnMatrix()));
            criteria.alwaysVisibleRegions.push_back(place.getRegionIn(volume, image->image()->getSize()));
        }
    }
    return criteria;
}

void bxNodeVisibility::update(const bxVastcubeRenderer& renderer, const bxTextureUnits& units)
{
    Criteria criteria = getCriteria(renderer, units);
    if (std::exchange(_isOutdated, false) || criteria.tie() != _criteria.tie()) {
        _criteria = std::move(criteria);
        updateNodeVisibility(renderer);
    }
}

void bxNodeVisibility::updateNodeVisibility(const bxVastcubeRenderer& renderer)
{
    bxVolumeData& volume = *renderer.getVolumeData();
    _visibleTags.words.fill(~0u);
    if (!_criteria.isOn) {
        volume.clearNodeFlags(bxNodeFlag::transparent);
        return;
    }

    const bxRGBAColorTable& table = *renderer.findColorTableProvider()->colorTable();
    const VisibleValues main(table, volume, _criteria.isBrightnessShown, _criteria.faintest);
    if (table.is2D() && !_criteria.scalesTags) {
        _visibleTags = main.rows;
        for (int tag = table.getHeight(); tag < 256 && main.rows.contains(table.getHeight() - 1); ++tag) {
            _visibleTags.set(tag);
        }
    }
    std::array<VisibleValues, bxRenderVolumes::numSecondaryVolumes> secondary;
    for (size_t i = 0; i < secondary.size(); ++i) {
        if (_criteria.secondaryTableIds[i]) {
            const std::string& name = renderer.getRenderSettings().secondaryVolumeSettings[i].associatedLutName;
            secondary[i] = {
                *renderer.findColorTableProvider(name)->colorTable(), *renderer.getVolumes().secondary[i].data,
                _criteria.isBrightnessShown, _criteria.faintest};
        }
    }

    const auto isVisible = [&](const bxRenderDataOctreeNode& node) {
        const bxRenderData& data = node.getData();
        for (int child = 0; node.hasChildren() && child < node.numChildren; ++child) {
            if (!node.getChild(child)->hasFlag(bxNodeFlag::transparent)) {
                return true;
            }
        }
        for (int i = 0; i < int(secondary.size()); ++i) {
            if (_criteria.secondaryTableIds[i] && secondary[i].meets(data.getSecondaryHistogram(i), true)) {
                return true;
            }
        }
        // Filtering carries a companion to the node's next voxel.
        const bxIntBox sampled(
            node.getBox().min - node.getStep(), node.getBox().max + volume.getPadSize() * node.getStep());
        const auto isMet = [&](const bxIntBox& region) { return !region.intersection(sampled).isEmpty(); };
        return std::any_of(_criteria.alwaysVisibleRegions.begin(), _criteria.alwaysVisibleRegions.end(), isMet) ||
               (data.getMaxValue() >= main.firstValue && main.meets(data.getImageHistogram(), _criteria.interpolates));
    };
    bxForEachOctree(volume, [&](bxRenderDataOctreeNode& node) {
        node.setFlags(bxNodeFlag::transparent, !node.isInValidRgn() || !isVisible(node));
    });
}
