/*
 * Declares the settings of a secondary volume and the virtual search that decides which volume
 * they go to.
 */
#pragma once

#include "SoBrixExtension.h"

#include <Inventor/fields/SoSFBool.h>
#include <Inventor/fields/SoSFEnum.h>
#include <Inventor/fields/SoSFString.h>

/// Replaces the settings of the secondary volume of that name before it.
class SoBrixSecondaryVolumeSettings : public SoBrixExtension
{
    using inherited = SoBrixExtension;
    SO_NODE_HEADER(SoBrixSecondaryVolumeSettings);

public:
    static void initClass();
    SoBrixSecondaryVolumeSettings();

    SoSFBool enabled;
    SoSFBool enableRendering;
    // The search key in this class; SoBrixSecondaryVolume overrides the search and does not need
    // it to find its slot.
    SoSFString volumeName;
    // Names the colour table to use, as given in lutName of an SoBrixSecondaryLUT.
    SoSFString associatedLutName;
    SoSFBool filterData;
    SoSFEnum visibility;
    SoSFEnum combineMode;

    void setupRenderSettings(RenderSettings& settings, SoBrixVolRenBase& volume) override;

protected:
    ~SoBrixSecondaryVolumeSettings() override;

    /// Null when there is none.
    virtual bxSecondaryVolumeSettings*
    findSecondaryVolumeSettings(RenderSettings& settings, const SoBrixVolRenBase& volume) const;
};
