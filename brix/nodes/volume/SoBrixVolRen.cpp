/*
 * Supplies the base node with what its hooks ask for: illumination settings, the ramps of the
 * local table, the cache file and the handling of a pick. The base decides when each hook runs;
 * updateLut, for one, calls updateLocalLUT only if the scene has no usable table, and
 * updateLocalLUTInfo afterwards in either case. Values flow from the fields to the renderer,
 * except for the picked points and the table status, which are written back.
 */
#include "SoBrixVolRen.h"

#include "brixEnums.h"
#include "brixQuiet.h"

#include <Inventor/actions/SoRayPickAction.h>
#include <Inventor/SbLine.h>

SO_NODE_SOURCE(SoBrixVolRen)

void SoBrixVolRen::initClass()
{
    SO_NODE_INIT_CLASS(SoBrixVolRen, SoBrixVolRenBase, "SoBrixVolRenBase");
}

SoBrixVolRen::SoBrixVolRen()
{
    SO_NODE_CONSTRUCTOR(SoBrixVolRen);
    SO_NODE_ADD_FIELD(renderMode, (RenderSettings::Direct));
    SO_NODE_ADD_FIELD(useImageCacheFile, (FALSE));
    SO_NODE_ADD_FIELD(imageCacheFilename, (""));
    SO_NODE_ADD_FIELD(lutInfo, (""));
    SO_NODE_ADD_FIELD(greyCenter, (0.5f));
    SO_NODE_ADD_FIELD(greyWidth, (0.5f));
    SO_NODE_ADD_FIELD(greyInvert, (FALSE));
    SO_NODE_ADD_FIELD(alphaCenter, (0.5f));
    SO_NODE_ADD_FIELD(alphaWidth, (0.5f));
    SO_NODE_ADD_FIELD(alphaInvert, (FALSE));
    SO_NODE_ADD_FIELD(localLutOn, (TRUE));
    SO_NODE_ADD_FIELD(colorFactor, (1, 1, 1));
    SO_NODE_ADD_FIELD(alphaFactor, (1));
    addIlluminationFields(*this, *fieldData);
    SO_NODE_ADD_FIELD(gradientQuality, (GradientQualityAutomatic));
    SO_NODE_ADD_FIELD(selectionAlphaThreshold, (0.2f));
    SO_NODE_ADD_FIELD(selectedPoint1, (-1, -1, -1));
    SO_NODE_ADD_FIELD(selectedWorldPoint1, (-1, -1, -1));
    SO_NODE_ADD_FIELD(selectionActive, (FALSE));
    SO_NODE_ADD_FIELD(useWorldCoords, (TRUE));
    brixDefineEnum(*fieldData, renderMode, brixEnums::renderMode);
    brixDefineEnum(*fieldData, gradientQuality, brixEnums::gradientQuality);
}

SoBrixVolRen::~SoBrixVolRen() = default;

void SoBrixVolRen::doRayPicking(SoRayPickAction* action)
{
    const SbVec3f from = action->getLine().getPosition(), along = action->getLine().getDirection();
    bxPickVoxel voxel;
    bxPickResult ray;
    if (!getRenderer().pickVolume(
            from[0], from[1], from[2], along[0], along[1], along[2], selectionAlphaThreshold.getValue(), voxel, ray)) {
        // A miss leaves both point fields with the values of the last hit.
        return;
    }
    const SbVec3f point(voxel.position.x, voxel.position.y, voxel.position.z);
    SbVec3f world;
    // The matrix is applied even when useWorldCoords is off and the volume itself is not placed by
    // it.
    getVoxelToWorldMatrix().multVecMatrix(point, world);
    selectedPoint1 = point;
    selectedWorldPoint1 = world;
    // The action expects a point in the current object space, which is voxel space here, so it
    // gets the untransformed point.
    action->addIntersection(point);
}

void SoBrixVolRen::setupRenderSettingsIlluminated(RenderSettings& settings) const
{
    // The field values are cast unchanged, so the enum tables must use the renderer's own numbers.
    settings.renderMode = RenderSettings::RenderMode(renderMode.getValue());
    settings.gradientQuality = bxGradientQuality(gradientQuality.getValue());
    settings.illuminationSettings = getIllumination();
}

void SoBrixVolRen::updateLocalLUT(kx::LUTFRampPair& lut) const
{
    // Each setter gives the function a new stamp, which would have it rendered again.
    const auto update = [&](auto getter, auto setter, const auto& value) {
        if (!((lut.*getter)() == value)) {
            (lut.*setter)(value);
        }
    };
    using Lut = kx::LUTFRampPair;
    const SbColor& color = colorFactor.getValue();
    const kx::Tvec3 bright(color[0], color[1], color[2]), black(0, 0, 0);
    const double opaque = alphaFactor.getValue();
    update(&Lut::getAlphaCenter, &Lut::setAlphaCenter, alphaCenter.getValue());
    update(&Lut::getAlphaWidth, &Lut::setAlphaWidth, alphaWidth.getValue());
    update(&Lut::getRGBCenter, &Lut::setRGBCenter, greyCenter.getValue());
    update(&Lut::getRGBWidth, &Lut::setRGBWidth, greyWidth.getValue());
    // With an alphaFactor of 0.8 the opacity climbs from 0 to 0.8, and with alphaInvert it falls
    // from 0.8 to 0. Centre and width stay the same either way.
    update(&Lut::getAlphaStart, &Lut::setAlphaStart, alphaInvert.getValue() ? opaque : 0);
    update(&Lut::getAlphaEnd, &Lut::setAlphaEnd, alphaInvert.getValue() ? 0 : opaque);
    update(&Lut::getRGBStart, &Lut::setRGBStart, greyInvert.getValue() ? bright : black);
    update(&Lut::getRGBEnd, &Lut::setRGBEnd, greyInvert.getValue() ? black : bright);
}

void SoBrixVolRen::updateLocalLUTInfo(bool isLocal)
{
    // Both fields report what updateLut has found, so a value that a network gives localLutOn does
    // not choose the table.
    brixSetIfOther(lutInfo, isLocal ? "LUT is active." : "Using LUT of scene.");
    brixSetIfOther(localLutOn, SbBool(isLocal));
}

const char* SoBrixVolRen::getCacheFileUsage() const
{
    // The pointer belongs to the field's string and must not be kept beyond the next change of
    // imageCacheFilename.
    return useImageCacheFile.getValue() ? imageCacheFilename.getValue().getString() : nullptr;
}

bool SoBrixVolRen::needsVolumeUpdateBecauseOfField(const SoField* field) const
{
    // Either field can change the result of getCacheFileUsage, and with it the source that the
    // main loader names.
    return field == &useImageCacheFile || field == &imageCacheFilename;
}
