#include "SoGlintAxis.h"

#include "gnBox.h"
#include "gnColor4f.h"

#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/elements/SoCacheElement.h>

namespace {

uint32_t packAxisColor(const SoSFColor& color, const SoSFFloat& opacity)
{
    const SbColor& rgb = color.getValue();
    return gnColor4f(rgb[0], rgb[1], rgb[2], opacity.getValue()).getPacked();
}

} // namespace

SO_NODE_SOURCE(SoGlintAxis)

void SoGlintAxis::initClass()
{
    SO_NODE_INIT_CLASS(SoGlintAxis, SoShape, "Shape");
}

SoGlintAxis::SoGlintAxis()
{
    SOGLINT_TRACE(SoGlintAxis::SoGlintAxis);
    SO_NODE_CONSTRUCTOR(SoGlintAxis);
    SO_NODE_ADD_FIELD(adjustSettings, ());
    SO_NODE_ADD_FIELD(autoAdjustSettings, (TRUE));
    SO_NODE_ADD_FIELD(axisVolumeSize, (1, 1, 1));
    SO_NODE_ADD_FIELD(axisOn, (TRUE));
    SO_NODE_ADD_FIELD(axisFontNum, (0));
    SO_NODE_ADD_FIELD(axis1Visibility, (TRUE));
    SO_NODE_ADD_FIELD(axis2Visibility, (TRUE));
    SO_NODE_ADD_FIELD(axis3Visibility, (TRUE));
    SO_NODE_ADD_FIELD(axisNumberingOn, (TRUE));
    SO_NODE_ADD_FIELD(axisSubTickingOn, (TRUE));
    SO_NODE_ADD_FIELD(multiAxisXY, (FALSE));
    SO_NODE_ADD_FIELD(multiAxisXZ, (FALSE));
    SO_NODE_ADD_FIELD(multiAxisYX, (FALSE));
    SO_NODE_ADD_FIELD(multiAxisYZ, (FALSE));
    SO_NODE_ADD_FIELD(multiAxisZX, (FALSE));
    SO_NODE_ADD_FIELD(multiAxisZY, (FALSE));
    SO_NODE_ADD_FIELD(axis1Text, ("X"));
    SO_NODE_ADD_FIELD(axis2Text, ("Y"));
    SO_NODE_ADD_FIELD(axis3Text, ("Z"));
    SO_NODE_ADD_FIELD(axisNumBias, (0, 0, 0));
    SO_NODE_ADD_FIELD(axisNumScale, (1, 1, 1));
    SO_NODE_ADD_FIELD(axisStepSizes, (1, 1, 1));
    SO_NODE_ADD_FIELD(axisOrigin, (0, 0, 0));
    SO_NODE_ADD_FIELD(axisMinEnds, (-1, -1, -1));
    SO_NODE_ADD_FIELD(axisMaxEnds, (1, 1, 1));
    SO_NODE_ADD_FIELD(axisMarkerLength, (0, 0, 0));
    SO_NODE_ADD_FIELD(axisTicksMin, (0, 0, 0));
    SO_NODE_ADD_FIELD(axisTicksMax, (1, 1, 1));
    SO_NODE_ADD_FIELD(axis1Color, (1, 1, 1));
    SO_NODE_ADD_FIELD(axis1Transparency, (1));
    SO_NODE_ADD_FIELD(axis2Color, (1, 1, 1));
    SO_NODE_ADD_FIELD(axis2Transparency, (1));
    SO_NODE_ADD_FIELD(axis3Color, (1, 1, 1));
    SO_NODE_ADD_FIELD(axis3Transparency, (1));
    SO_NODE_ADD_FIELD(axisWingLength, (0.5f, 0.5f, 0.5f));
    SO_NODE_ADD_FIELD(axisOverScale, (1.1f, 1.1f, 1.1f));
    SO_NODE_ADD_FIELD(axisSubTickSteps, (0.5f, 0.5f, 0.5f));
    SO_NODE_ADD_FIELD(axisSubTickScales, (0.25f, 0.25f, 0.25f));
    SO_NODE_ADD_FIELD(boxOn, (FALSE));
    SO_NODE_ADD_FIELD(boxColor, (1, 1, 1));
    SO_NODE_ADD_FIELD(boxTransparency, (1));
    SO_NODE_ADD_FIELD(inputImage, ());
    SoGlintAxis::_adjustSettings();

    _watcher.watch({&adjustSettings}, [this] { _adjustSettings(); });
    _watcher.watch({&inputImage}, [this] { _followImage(); });
    _watcher.watch({&axisVolumeSize, &autoAdjustSettings}, [this] {
        if (autoAdjustSettings.getValue()) {
            _adjustSettings();
        }
    });
}

SoGlintAxis::~SoGlintAxis() = default;

void SoGlintAxis::_followImage()
{
    if (inputImage.isValid()) {
        int x, y, z;
        inputImage.getSize(x, y, z);
        // The settings of a saved network outlast the connection of its image.
        setIfChanged(axisVolumeSize, SbVec3f(float(x), float(y), float(z)));
    }
}

void SoGlintAxis::_adjustSettings()
{
    SOGLINT_TRACE(SoGlintAxis::_adjustSettings);
    const SoGlintQuiet quiet(this);
    const SbVec3f size = axisVolumeSize.getValue();
    axisMinEnds.setValue(0, 0, 0);
    axisMaxEnds = size;
    axisTicksMin.setValue(0, 0, 0);
    axisTicksMax = size;
    axisStepSizes.setValue(size[0] / 10, size[1] / 10, size[2] / 10);
    axisMarkerLength = size / 20;
    axisWingLength = size / 30;
    axisSubTickSteps.setValue(0.2f, 0.2f, 0.2f);
    axisSubTickScales.setValue(0.25f, 0.25f, 0.25f);
}

void SoGlintAxis::_setAxis(gnAxis& axis) const
{
    const auto set = [&](void (gnAxis::*setter)(float, float, float), const SoSFVec3f& field) {
        (axis.*setter)(field.getValue()[0], field.getValue()[1], field.getValue()[2]);
    };
    const auto setRange = [&](auto setter, const SbVec3f& low, const SbVec3f& high) {
        (axis.*setter)(low[0], high[0], low[1], high[1], low[2], high[2]);
    };
    const auto on = [](const SoSFBool& field) { return short(field.getValue()); };
    const uint32_t colors[] = {
        packAxisColor(axis1Color, axis1Transparency), packAxisColor(axis2Color, axis2Transparency),
        packAxisColor(axis3Color, axis3Transparency)};

    axis.setFontNum(int(std::min(axisFontNum.getValue(), 3u)));
    axis.setAxisColors(colors);
    axis.setAxisVisibility(on(axis1Visibility), on(axis2Visibility), on(axis3Visibility));
    axis.axisNumberingOn(on(axisNumberingOn));
    axis.subTickingOn(on(axisSubTickingOn), on(axisSubTickingOn), on(axisSubTickingOn));
    axis.setMultiAxis(
        on(multiAxisXY), on(multiAxisXZ), on(multiAxisYX), on(multiAxisYZ), on(multiAxisZX), on(multiAxisZY));
    axis.setAxisTexts(
        axis1Text.getValue().getString(), axis2Text.getValue().getString(), axis3Text.getValue().getString());
    setRange(&gnAxis::setAxisEnds, axisMinEnds.getValue(), axisMaxEnds.getValue());
    setRange(&gnAxis::setAxisTicks, axisTicksMin.getValue(), axisTicksMax.getValue());
    set(&gnAxis::setAxisNumBias, axisNumBias);
    set(&gnAxis::setAxisNumScale, axisNumScale);
    set(&gnAxis::setAxisStepSizes, axisStepSizes);
    set(&gnAxis::setAxisOrigin, axisOrigin);
    set(&gnAxis::setAxisMarkerLength, axisMarkerLength);
    set(&gnAxis::setAxisWingLength, axisWingLength);
    set(&gnAxis::setAxisOverScale, axisOverScale);
    set(&gnAxis::setSubTickSteps, axisSubTickSteps);
    set(&gnAxis::setSubTickScale, axisSubTickScales);
}

void SoGlintAxis::GLRender(SoGLRenderAction* action)
{
    SOGLINT_TRACE(SoGlintAxis::GLRender);
    SoCacheElement::invalidate(action->getState());
    const gnAttribGuard attributes(GL_ALL_ATTRIB_BITS);
    const gnMatrixGuard modelView;
    switchOffSceneEffects();
    glDisable(GL_LIGHTING);
    glLineWidth(1);
    glEnable(GL_BLEND);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    if (boxOn.getValue()) {
        const SbVec3f low = axisMinEnds.getValue(), high = axisMaxEnds.getValue();
        gnBox(low[0], high[0], low[1], high[1], low[2], high[2]).draw(packAxisColor(boxColor, boxTransparency));
    }
    if (axisOn.getValue()) {
        gnAxis axis;
        _setAxis(axis);
        axis.drawAxis();
    }
}

void SoGlintAxis::computeBBox(SoAction*, SbBox3f& box, SbVec3f& center)
{
    const SbVec3f margin = axisMaxEnds.getValue() / 10;
    box.setBounds(axisMinEnds.getValue() - margin, axisMaxEnds.getValue() + margin);
    center = axisOrigin.getValue();
}
