/*
 * Declares a node that keeps a rendered colour table and finds the data range it has to cover from
 * a volume, an image or typed numbers.
 */
#pragma once

#include "brixColorTable.h"
#include "brixImageLoaderWrapper.h"
#include "SoBrixExtension.h"
#include "SoSFKXBase.h"
#include "SoSFKXImage.h"

#include <Inventor/fields/SoSFBool.h>
#include <Inventor/fields/SoSFFloat.h>
#include <Inventor/fields/SoSFInt32.h>
#include <Inventor/fields/SoSFString.h>
#include <optional>

/// Offers a lookup table under a name, for secondary and transformed volumes.
class SoBrixSecondaryLUT : public SoBrixExtension
{
    using inherited = SoBrixExtension;
    SO_NODE_HEADER(SoBrixSecondaryLUT);

public:
    static void initClass();
    SoBrixSecondaryLUT();

    SoSFBool enabled;
    SoSFKXBase inLUT;
    SoSFKXImage image;
    SoSFKXBase inVolume;
    SoSFString lutName;
    SoSFBool filterLut;
    SoSFBool manualScaledDataMinMax;
    // Limits of the values as stored; originalDataMin and originalDataMax bound the same data
    // before scaling.
    SoSFInt32 scaledDataMin;
    SoSFInt32 scaledDataMax;
    SoSFBool manualOriginalDataMinMax;
    SoSFFloat originalDataMin;
    SoSFFloat originalDataMax;
    SoSFBool useAlphaCorrection;

    void collectColorTables(std::vector<bxColorTableProviderPointer>& tables) override;

protected:
    ~SoBrixSecondaryLUT() override;

private:
    /// Nothing while there is nothing to colour.
    std::optional<brixColorTable::Range> getRange() const;

    // Asked only for the kind of source and its data type; this node loads no voxels through it.
    brixImageLoaderWrapper _loader{&image, &inVolume, bxVolumeRenderer::Secondary};
    // Lives as long as the node, so each frame offers the same provider.
    brixColorTable _table;
    std::string _lastFault;
};
