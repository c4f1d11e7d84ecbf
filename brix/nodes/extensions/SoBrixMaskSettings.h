/*
 * Declares the fields that describe a mask's effect and position. SoBrixMaskVolume derives from
 * this node and adds the voxels.
 */
#pragma once

#include "SoBrixExtension.h"
#include "SoSFKXImage.h"

#include <Inventor/fields/SoSFBool.h>
#include <Inventor/fields/SoSFColor.h>
#include <Inventor/fields/SoSFEnum.h>
#include <Inventor/fields/SoSFFloat.h>
#include <Inventor/fields/SoSFInt32.h>
#include <Inventor/fields/SoSFRotation.h>
#include <Inventor/fields/SoSFVec3f.h>

/// How the mask of an SoBrixMaskVolume before it acts, and where it lies.
class SoBrixMaskSettings : public SoBrixExtension
{
    using inherited = SoBrixExtension;
    SO_NODE_HEADER(SoBrixMaskSettings);

public:
    static void initClass();
    SoBrixMaskSettings();

    SoSFBool enabled;
    // Differs from enabled: with enabled off the earlier settings stay, while mask off is written
    // into them.
    SoSFBool mask;
    // Here it serves only the placement; SoBrixMaskVolume also loads its voxels.
    SoSFKXImage image;
    SoSFBool binary;
    SoSFFloat binaryThreshold;
    SoSFBool interpolate;
    SoSFBool modifyRGBA;
    SoSFFloat insideAlpha;
    SoSFFloat outsideAlpha;
    SoSFColor insideColor;
    SoSFColor outsideColor;
    SoSFInt32 insideTagValue;
    SoSFInt32 outsideTagValue;
    SoSFEnum transformMode;
    SoSFEnum tagMode;
    SoSFBool modifyWorldCoordinates;
    SoSFVec3f worldCenter;
    SoSFVec3f worldScale;
    SoSFRotation worldRotation;
    SoSFBool overwriteSettings;
    // Works without overwriteSettings, so a node can move a mask and leave its look alone.
    SoSFBool overwriteTransformSettings;

    void setupRenderSettings(RenderSettings& settings, SoBrixVolRenBase& volume) override;

protected:
    ~SoBrixMaskSettings() override;
};
