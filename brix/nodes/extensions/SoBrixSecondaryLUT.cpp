/*
 * Builds a colour table from a lookup function and offers it to the renderer by name.
 * collectColorTables first needs an enabled node, a kx::LUTFunction and a range from getRange;
 * without one of them it adds nothing. It then sets up the provider, renders the table and appends
 * the provider only if that worked. The last fault is kept between calls so that a lasting one is
 * reported once.
 */
#include "SoBrixSecondaryLUT.h"

#include "brixMessages.h"
#include "kxBrixVolume.h"

#include <utility>

SO_NODE_SOURCE(SoBrixSecondaryLUT)

void SoBrixSecondaryLUT::initClass()
{
    SO_NODE_INIT_CLASS(SoBrixSecondaryLUT, SoBrixExtension, "SoBrixExtension");
}

SoBrixSecondaryLUT::SoBrixSecondaryLUT()
{
    SO_NODE_CONSTRUCTOR(SoBrixSecondaryLUT);
    SO_NODE_ADD_FIELD(enabled, (TRUE));
    SO_NODE_ADD_FIELD(inLUT, (nullptr));
    SO_NODE_ADD_FIELD(image, ());
    SO_NODE_ADD_FIELD(inVolume, (nullptr));
    SO_NODE_ADD_FIELD(lutName, ("secondaryLut"));
    SO_NODE_ADD_FIELD(filterLut, (TRUE));
    SO_NODE_ADD_FIELD(manualScaledDataMinMax, (FALSE));
    SO_NODE_ADD_FIELD(scaledDataMin, (0));
    SO_NODE_ADD_FIELD(scaledDataMax, (255));
    SO_NODE_ADD_FIELD(manualOriginalDataMinMax, (FALSE));
    SO_NODE_ADD_FIELD(originalDataMin, (0));
    SO_NODE_ADD_FIELD(originalDataMax, (4095));
    SO_NODE_ADD_FIELD(useAlphaCorrection, (TRUE));
}

SoBrixSecondaryLUT::~SoBrixSecondaryLUT() = default;

std::optional<brixColorTable::Range> SoBrixSecondaryLUT::getRange() const
{
    brixColorTable::Range range;
    const brixSource::Kind kind = _loader.getSource().kind;
    if (kind == brixSource::KernelVolume) {
        const bxVolumeDataInterface& volume = *_loader.getBrixVolume()->getVolume();
        volume.getMinMaxValue(range.storedMin, range.storedMax);
        volume.getOriginalMinMaxValue(range.originalMin, range.originalMax);
    } else if (kind == brixSource::Image) {
        double maximum = 0;
        int dataType = 0;
        _loader.calculateTargetDataTypeAndMaxValue(false, maximum, dataType);
        // Stored values run from 0 to the largest of the target type, original ones over the
        // image's own span: a maximum of 255 gives a stored range of 0 to 255.
        range = {0, int(maximum), image.getMinValue(), image.getMaxValue()};
    } else if (!manualOriginalDataMinMax.getValue()) {
        // With neither volume nor image, only a manual original range can give the table a
        // meaning.
        return {};
    }
    // The manual ranges come after the source's and replace them independently, so one can be
    // typed in while the other is still measured.
    if (manualScaledDataMinMax.getValue()) {
        range.storedMin = scaledDataMin.getValue();
        range.storedMax = scaledDataMax.getValue();
    }
    if (manualOriginalDataMinMax.getValue()) {
        range.originalMin = originalDataMin.getValue();
        range.originalMax = originalDataMax.getValue();
    }
    return range;
}

void SoBrixSecondaryLUT::collectColorTables(std::vector<bxColorTableProviderPointer>& tables)
{
    // An empty inLUT or an object of another class gives null here and ends the call below.
    auto* const function = dynamic_cast<kx::LUTFunction*>(static_cast<kx::Base*>(inLUT.getValue()));
    const std::optional<brixColorTable::Range> range = enabled.getValue() && function ? getRange() : std::nullopt;
    if (!range) {
        return;
    }
    _table.provider->setName(lutName.getValue().getString());
    _table.provider->setFilterTexture(filterLut.getValue());
    if (_table.provider->usesAlphaCorrection() != bool(useAlphaCorrection.getValue())) {
        _table.provider->setUseAlphaCorrection(useAlphaCorrection.getValue());
    }
    // Must exist before update runs, to collect what is reported during it.
    brixErrorListener errors;
    const bool isRendered = _table.update(*function, *range);
    const std::string refusal = errors.finish();
    const std::string fault = isRendered ? refusal : "SoBrixSecondaryLUT renderRescaled failed!";
    // The exchange stores the new fault and returns the old one. Failing twice, working once and
    // failing again reports the first and the last failure, since the success in between stores an
    // empty text.
    if (std::exchange(_lastFault, fault) != fault && !fault.empty()) {
        brixReportError(fault);
    }
    if (isRendered) {
        tables.push_back(_table.provider);
    }
}
