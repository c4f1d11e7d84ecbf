/*
 * Writes how a mask acts and where it lies into the render settings. Two switches split the work,
 * so a node can replace the one and keep what was set before for the other. Placement comes last
 * because its failure must be able to turn the mask off again.
 */
#include "SoBrixMaskSettings.h"

#include "brixEnums.h"
#include "brixSharedSettings.h"

SO_NODE_SOURCE(SoBrixMaskSettings)

void SoBrixMaskSettings::initClass()
{
    SO_NODE_INIT_CLASS(SoBrixMaskSettings, SoBrixExtension, "SoBrixExtension");
}

SoBrixMaskSettings::SoBrixMaskSettings()
{
    SO_NODE_CONSTRUCTOR(SoBrixMaskSettings);
    SO_NODE_ADD_FIELD(enabled, (TRUE));
    SO_NODE_ADD_FIELD(mask, (TRUE));
    SO_NODE_ADD_FIELD(image, ());
    SO_NODE_ADD_FIELD(binary, (TRUE));
    SO_NODE_ADD_FIELD(binaryThreshold, (0.001f));
    SO_NODE_ADD_FIELD(interpolate, (FALSE));
    SO_NODE_ADD_FIELD(modifyRGBA, (TRUE));
    SO_NODE_ADD_FIELD(insideAlpha, (1));
    SO_NODE_ADD_FIELD(outsideAlpha, (0));
    SO_NODE_ADD_FIELD(insideColor, (1, 1, 1));
    SO_NODE_ADD_FIELD(outsideColor, (1, 1, 1));
    SO_NODE_ADD_FIELD(insideTagValue, (1));
    SO_NODE_ADD_FIELD(outsideTagValue, (0));
    SO_NODE_ADD_FIELD(transformMode, (bxMaskVolumeProperties::UseWorldCoordinates));
    SO_NODE_ADD_FIELD(tagMode, (bxInsideOutsideProperties::Off));
    SO_NODE_ADD_FIELD(modifyWorldCoordinates, (FALSE));
    SO_NODE_ADD_FIELD(worldCenter, (0, 0, 0));
    SO_NODE_ADD_FIELD(worldScale, (1, 1, 1));
    SO_NODE_ADD_FIELD(worldRotation, (0, 0, 1, 0));
    SO_NODE_ADD_FIELD(overwriteSettings, (TRUE));
    SO_NODE_ADD_FIELD(overwriteTransformSettings, (TRUE));
    brixDefineEnum(*fieldData, transformMode, brixEnums::maskTransform);
    brixDefineEnum(*fieldData, tagMode, brixEnums::maskTagMode);
}

SoBrixMaskSettings::~SoBrixMaskSettings() = default;

void SoBrixMaskSettings::setupRenderSettings(RenderSettings& settings, SoBrixVolRenBase&)
{
    if (!enabled.getValue()) {
        return;
    }
    // A reference, so the writes below land in the caller's settings.
    bxMaskVolumeProperties& properties = settings.maskVolumeProperties;
    if (overwriteSettings.getValue()) {
        brixCopySides(*this, properties);
        properties.mask = mask.getValue();
        properties.binary = binary.getValue();
        properties.binaryThreshold = binaryThreshold.getValue();
        properties.interpolate = interpolate.getValue();
    }
    // The tests run from left to right: without a valid image no placement is tried and the mask
    // flag stays as it was. If the placement fails, mask TRUE copied above still ends as false.
    if (overwriteTransformSettings.getValue() && image.isValid() && !brixCopyPlacement(*this, properties)) {
        properties.mask = false;
    }
}
