/*
 * Keeps a list of four parameters for each tagged object and lets them be edited one object at a
 * time. Field sensors tie the two views together: a changed parameter is stored in the current
 * object's entry, and a changed object or list is shown in the parameter fields.
 * setupRenderSettings turns the list into bytes for the renderer.
 */
#include "SoBrixTagObjectStyle.h"

#include "brixEnums.h"
#include "brixQuiet.h"

#include <algorithm>

SO_NODE_SOURCE(SoBrixTagObjectStyle)

void SoBrixTagObjectStyle::initClass()
{
    SO_NODE_INIT_CLASS(SoBrixTagObjectStyle, SoBrixExtension, "SoBrixExtension");
}

SoBrixTagObjectStyle::SoBrixTagObjectStyle()
{
    SO_NODE_CONSTRUCTOR(SoBrixTagObjectStyle);
    SO_NODE_ADD_FIELD(enabled, (TRUE));
    SO_NODE_ADD_FIELD(interpolateParameters, (FALSE));
    SO_NODE_ADD_FIELD(perObjectParameters, (SbVec4f(0, 0, 0, 0)));
    SO_NODE_ADD_FIELD(numObjects, (32));
    SO_NODE_ADD_FIELD(currentObject, (0));
    SO_NODE_ADD_FIELD(currentObjectMax, (31));
    SO_NODE_ADD_FIELD(parameter1, (0));
    SO_NODE_ADD_FIELD(parameter2, (0));
    SO_NODE_ADD_FIELD(parameter3, (0));
    SO_NODE_ADD_FIELD(parameter4, (0));
    SO_NODE_ADD_FIELD(clipPlaneEffectValue, (0));
    SO_NODE_ADD_FIELD(clipPlaneEffect, (bxTaggedObjectsProperties::CLIP_EFFECT_OFF));
    brixDefineEnum(*fieldData, clipPlaneEffect, brixEnums::clipPlaneEffect);
    // Fills the list before any sensor is attached, so this sets off no callback.
    resizeList();

    // The order matters: changedCB takes the position as its meaning, with the parameters first
    // and numObjects right after them.
    SoField* const watched[] = {&parameter1, &parameter2,    &parameter3,         &parameter4,
                                &numObjects, &currentObject, &perObjectParameters};
    for (size_t i = 0; i < _sensors.size(); ++i) {
        _sensors[i].setFunction(changedCB);
        _sensors[i].setData(this);
        // A script goes from object to object without waiting for the delay queue.
        if (watched[i] != &numObjects && watched[i] != &perObjectParameters) {
            _sensors[i].setPriority(0);
        }
        _sensors[i].attach(watched[i]);
    }
}

SoBrixTagObjectStyle::~SoBrixTagObjectStyle() = default;

void SoBrixTagObjectStyle::setupRenderSettings(RenderSettings& settings, SoBrixVolRenBase&)
{
    bxTaggedObjectsProperties& objects = settings.taggedObjectsProperties;
    objects.numObjects = std::min(perObjectParameters.getNum(), 256);
    for (int tag = 0; tag < objects.numObjects; ++tag) {
        for (int i = 0; i < 4; ++i) {
            // Scales 0 to 1 onto 0 to 255 and drops the fraction: 0.5 gives 127.5, stored as 127.
            objects.parameters[tag][i] = uint8_t(int64_t(perObjectParameters[tag][i] * 255.0));
        }
    }
    // The switch is passed on instead of ending the call early, so the table is filled for a
    // disabled node too.
    objects.enabled = enabled.getValue();
    objects.interpolateParameters = interpolateParameters.getValue();
    objects.clipPlaneEffectValue = clipPlaneEffectValue.getValue();
    objects.clipPlaneEffect = bxTaggedObjectsProperties::ClipPlaneEffect(clipPlaneEffect.getValue());
}

void SoBrixTagObjectStyle::changedCB(void* self, SoSensor* sensor)
{
    auto& node = *static_cast<SoBrixTagObjectStyle*>(self);
    // The sensors lie side by side in _sensors, so the distance from the first is the index of the
    // changed field.
    const auto index = size_t(static_cast<SoFieldSensor*>(sensor) - node._sensors.data());
    // True for the parameters and numObjects. The list gets its size before a parameter is stored,
    // because numObjects waits in the delay queue and may have changed unseen.
    if (index <= node._parameters.size()) {
        node.resizeList();
    }
    if (index < node._parameters.size()) {
        node.storeParameter(index);
    } else {
        node.showCurrentObject();
    }
}

bool SoBrixTagObjectStyle::isCurrentObjectListed() const
{
    return currentObject.getValue() >= 0 && currentObject.getValue() < perObjectParameters.getNum();
}

void SoBrixTagObjectStyle::resizeList()
{
    // 0 objects count as 1 and 300 as 256, which makes currentObjectMax 255. Entries beyond the
    // count are lost, new ones start at zero.
    const int count = std::clamp(numObjects.getValue(), 1, 256);
    brixSetIfOther(currentObjectMax, count - 1);
    if (perObjectParameters.getNum() > count) {
        perObjectParameters.setNum(count);
    }
    while (perObjectParameters.getNum() < count) {
        perObjectParameters.set1Value(perObjectParameters.getNum(), 0, 0, 0, 0);
    }
}

void SoBrixTagObjectStyle::showCurrentObject()
{
    for (size_t i = 0; i < _parameters.size() && isCurrentObjectListed(); ++i) {
        // Detached while the field is written, or showing a value would call changedCB and store
        // it again.
        _sensors[i].detach();
        brixSetIfOther(*_parameters[i], perObjectParameters[currentObject.getValue()][int(i)]);
        _sensors[i].attach(_parameters[i]);
    }
}

void SoBrixTagObjectStyle::storeParameter(size_t index)
{
    if (!isCurrentObjectListed()) {
        return;
    }
    SbVec4f entry = perObjectParameters[currentObject.getValue()];
    // Storing only a real change keeps the list's own sensor from being triggered for nothing.
    if (entry[int(index)] != _parameters[index]->getValue()) {
        entry[int(index)] = _parameters[index]->getValue();
        perObjectParameters.set1Value(currentObject.getValue(), entry);
    }
}
