#pragma once

#include "gnAxis.h"
#include "SoGlintSupport.h"
#include "SoSFKXImage.h"

#include <Inventor/fields/SoSFBool.h>
#include <Inventor/fields/SoSFColor.h>
#include <Inventor/fields/SoSFFloat.h>
#include <Inventor/fields/SoSFString.h>
#include <Inventor/fields/SoSFTrigger.h>
#include <Inventor/fields/SoSFUInt32.h>
#include <Inventor/fields/SoSFVec3f.h>
#include <Inventor/nodes/SoShape.h>

/// Three numbered axes and a wire box, fitted to a size or to the voxels of an image. It is never picked.
///
/// The "transparencies" are opacities. modules/std/render/glint.def describes the fields.
class SOGLINT_EXPORT SoGlintAxis : public SoShape
{
    using inherited = SoShape;
    SO_NODE_HEADER(SoGlintAxis);

public:
    static void initClass();
    SoGlintAxis();

    SoSFTrigger adjustSettings;
    SoSFBool autoAdjustSettings;
    SoSFVec3f axisVolumeSize;
    SoSFBool axisOn;
    SoSFUInt32 axisFontNum;
    SoSFBool axis1Visibility;
    SoSFBool axis2Visibility;
    SoSFBool axis3Visibility;
    SoSFBool axisNumberingOn;
    SoSFBool axisSubTickingOn;
    SoSFBool multiAxisXY;
    SoSFBool multiAxisXZ;
    SoSFBool multiAxisYX;
    SoSFBool multiAxisYZ;
    SoSFBool multiAxisZX;
    SoSFBool multiAxisZY;
    SoSFString axis1Text;
    SoSFString axis2Text;
    SoSFString axis3Text;
    SoSFVec3f axisNumBias;
    SoSFVec3f axisNumScale;
    SoSFVec3f axisStepSizes;
    SoSFVec3f axisOrigin;
    SoSFVec3f axisMinEnds;
    SoSFVec3f axisMaxEnds;
    SoSFVec3f axisMarkerLength;
    SoSFVec3f axisTicksMin;
    SoSFVec3f axisTicksMax;
    SoSFColor axis1Color;
    SoSFFloat axis1Transparency;
    SoSFColor axis2Color;
    SoSFFloat axis2Transparency;
    SoSFColor axis3Color;
    SoSFFloat axis3Transparency;
    SoSFVec3f axisWingLength;
    SoSFVec3f axisOverScale;
    SoSFVec3f axisSubTickSteps;
    SoSFVec3f axisSubTickScales;
    SoSFBool boxOn;
    SoSFColor boxColor;
    SoSFFloat boxTransparency;
    SoSFKXImage inputImage;

    void GLRender(SoGLRenderAction* action) override;

protected:
    ~SoGlintAxis() override;

    void computeBBox(SoAction* action, SbBox3f& box, SbVec3f& center) override;
    void generatePrimitives(SoAction*) override {}
    /// Derives ends, ticks and lengths from `axisVolumeSize`.
    virtual void _adjustSettings();

private:
    void _followImage();
    void _setAxis(gnAxis& axis) const;

    SoGlintFieldWatcher _watcher;
};
