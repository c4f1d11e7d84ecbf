/*
 * Adds fields for appearance, cache files and picking to the base node, and overrides its hooks to
 * pass them on. There is no traversal here: the base calls the protected methods while it loads,
 * sets up a frame or picks, so they must cope with being called often.
 */
#pragma once

#include "brixIlluminationFields.h"
#include "SoBrixVolRenBase.h"

#include <Inventor/fields/SoSFBool.h>
#include <Inventor/fields/SoSFColor.h>
#include <Inventor/fields/SoSFEnum.h>
#include <Inventor/fields/SoSFFloat.h>
#include <Inventor/fields/SoSFString.h>
#include <Inventor/fields/SoSFVec3f.h>

/// The volume node of networks: with a table of its own for scenes without one, light, cache files and picking.
class SoBrixVolRen : public SoBrixVolRenBase, public brixIlluminationFields
{
    using inherited = SoBrixVolRenBase;
    SO_NODE_HEADER(SoBrixVolRen);

public:
    static void initClass();
    SoBrixVolRen();

    SoSFEnum renderMode;
    SoSFBool useImageCacheFile;
    SoSFString imageCacheFilename;
    // An output, written together with localLutOn by updateLocalLUTInfo.
    SoSFString lutInfo;
    SoSFFloat greyCenter;
    SoSFFloat greyWidth;
    SoSFBool greyInvert;
    SoSFFloat alphaCenter;
    SoSFFloat alphaWidth;
    SoSFBool alphaInvert;
    SoSFBool localLutOn;
    SoSFColor colorFactor;
    SoSFFloat alphaFactor;
    SoSFEnum gradientQuality;
    SoSFFloat selectionAlphaThreshold;
    // In voxels, while selectedWorldPoint1 holds the same hit in world coordinates. Both change
    // only when doRayPicking finds something.
    SoSFVec3f selectedPoint1;
    SoSFVec3f selectedWorldPoint1;
    SoSFBool selectionActive;
    SoSFBool useWorldCoords;

    // When false, the transform child contributes the identity, and one voxel is one unit of the
    // surrounding scene.
    bool useWorldCoordinates() const override { return useWorldCoords.getValue(); }

protected:
    ~SoBrixVolRen() override;

    bool rayPickingNeeded() const override { return selectionActive.getValue(); }
    void doRayPicking(SoRayPickAction* action) override;
    void setupRenderSettingsIlluminated(RenderSettings& settings) const override;
    void updateLocalLUT(kx::LUTFRampPair& lut) const override;
    void updateLocalLUTInfo(bool isLocal) override;
    const char* getCacheFileUsage() const override;
    bool needsVolumeUpdateBecauseOfField(const SoField* field) const override;
};
