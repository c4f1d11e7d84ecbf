#pragma once

#include "SoBrixExtension.h"
#include "SoSFKXImage.h"

#include <Inventor/fields/SoSFBool.h>
#include <Inventor/fields/SoSFEnum.h>
#include <Inventor/fields/SoSFRotation.h>
#include <Inventor/fields/SoSFString.h>
#include <Inventor/fields/SoSFVec3f.h>

/// Replaces the settings and the place of the transformed volume of that name before it.
class SoBrixTransformedVolumeSettings : public SoBrixExtension
{
    using inherited = SoBrixExtension;
    SO_NODE_HEADER(SoBrixTransformedVolumeSettings);

public:
    static void initClass();
    SoBrixTransformedVolumeSettings();

    SoSFBool enabled;
    SoSFKXImage image;
    SoSFEnum transformMode;
    SoSFBool modifyWorldCoordinates;
    SoSFVec3f worldCenter;
    SoSFVec3f worldScale;
    SoSFRotation worldRotation;
    SoSFBool enableRendering;
    SoSFString volumeName;
    SoSFString associatedLutName;
    SoSFBool filterData;
    SoSFEnum visibility;
    SoSFEnum combineMode;

    void collectTransformedVolumes(std::vector<bxTransformedVolumePointer>& volumes) override;

protected:
    ~SoBrixTransformedVolumeSettings() override;

    void applySettings(bxTransformedVolume& volume) const;
};
