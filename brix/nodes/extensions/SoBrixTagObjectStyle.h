#pragma once

#include "SoBrixExtension.h"

#include <array>
#include <Inventor/fields/SoMFVec4f.h>
#include <Inventor/fields/SoSFBool.h>
#include <Inventor/fields/SoSFEnum.h>
#include <Inventor/fields/SoSFFloat.h>
#include <Inventor/fields/SoSFInt32.h>
#include <Inventor/sensors/SoFieldSensor.h>

/// Weighs the lighting effects for each tag, and lets the first clip plane change tags instead of cutting.
///
/// parameter1 to parameter4 show and edit one entry of the list.
class SoBrixTagObjectStyle : public SoBrixExtension
{
    using inherited = SoBrixExtension;
    SO_NODE_HEADER(SoBrixTagObjectStyle);

public:
    static void initClass();
    SoBrixTagObjectStyle();

    SoSFBool enabled;
    SoSFBool interpolateParameters;
    SoMFVec4f perObjectParameters;
    SoSFInt32 numObjects;
    SoSFInt32 currentObject;
    SoSFInt32 currentObjectMax;
    SoSFFloat parameter1;
    SoSFFloat parameter2;
    SoSFFloat parameter3;
    SoSFFloat parameter4;
    SoSFInt32 clipPlaneEffectValue;
    SoSFEnum clipPlaneEffect;

    void setupRenderSettings(RenderSettings& settings, SoBrixVolRenBase& volume) override;

protected:
    ~SoBrixTagObjectStyle() override;

private:
    static void changedCB(void* self, SoSensor* sensor);
    void resizeList();
    void showCurrentObject();
    void storeParameter(size_t index);
    bool isCurrentObjectListed() const;

    const std::array<SoSFFloat*, 4> _parameters = {&parameter1, &parameter2, &parameter3, &parameter4};
    /// On the four parameters, then on numObjects, currentObject and the list.
    std::array<SoFieldSensor, 7> _sensors;
};
