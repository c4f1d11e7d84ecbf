#include "SoCrossHair.h"

#include <Inventor/draggers/SoDragPointDragger.h>
#include <Inventor/nodes/SoCoordinate3.h>
#include <Inventor/nodes/SoLineSet.h>
#include <Inventor/nodes/SoScale.h>
#include <Inventor/nodes/SoSeparator.h>
#include <Inventor/nodes/SoSwitch.h>
#include <Inventor/nodes/SoTranslation.h>

#include <cmath>

namespace {

/// Each line runs from one of these to its opposite.
std::vector<SbVec3f> crossHairStarts(int type)
{
    switch (type) {
    case SoCrossHair::CROSS_HAIR_1:
        return {{-1, -1, -1}, {1, -1, -1}, {-1, 1, -1}, {1, 1, -1}};
    case SoCrossHair::CROSS_HAIR_2:
        return {{-1, -1, 0}, {1, -1, 0}, {-1, 0, -1}, {1, 0, -1}, {0, -1, -1}, {0, 1, -1}};
    default:
        return {{-1, 0, 0}, {0, -1, 0}, {0, 0, -1}};
    }
}

} // namespace

SO_NODE_SOURCE(SoCrossHair)

void SoCrossHair::initClass()
{
    SO_NODE_INIT_CLASS(SoCrossHair, SoSeparator, "Separator");
}

SoCrossHair::SoCrossHair()
    : _draggerSwitch(new SoSwitch), _draggerScale(new SoScale), _dragger(new SoDragPointDragger),
      _points(new SoCoordinate3), _lines(new SoLineSet)
{
    SOGLINT_TRACE(SoCrossHair::SoCrossHair);
    SO_NODE_CONSTRUCTOR(SoCrossHair);
    SO_NODE_ADD_FIELD(crossHairType, (CROSS_HAIR_0));
    SO_NODE_ADD_FIELD(position, (0, 0, 0));
    SO_NODE_ADD_FIELD(scale, (2, 2, 2));
    SO_NODE_ADD_FIELD(useDragger, (FALSE));
    SO_NODE_ADD_FIELD(positionOut, (0, 0, 0));

    SO_NODE_DEFINE_ENUM_VALUE(CrossHairTypes, CROSS_HAIR_0);
    SO_NODE_DEFINE_ENUM_VALUE(CrossHairTypes, CROSS_HAIR_1);
    SO_NODE_DEFINE_ENUM_VALUE(CrossHairTypes, CROSS_HAIR_2);
    SO_NODE_SET_SF_ENUM_TYPE(crossHairType, CrossHairTypes);

    auto* const translation = new SoTranslation;
    auto* const scaling = new SoScale;
    scaling->scaleFactor = scale.getValue();
    auto* const draggerGroup = new SoSeparator;
    draggerGroup->addChild(_draggerScale);
    draggerGroup->addChild(_dragger);
    _draggerSwitch->addChild(draggerGroup);
    for (SoNode* child : std::initializer_list<SoNode*>{_draggerSwitch, translation, scaling, _points, _lines}) {
        addChild(child);
    }
    _updateShape();

    // So that the place is saved, and stays when the dragger goes.
    _dragger->addFinishCallback(
        [](void* self, SoDragger*) {
            auto* const cross = static_cast<SoCrossHair*>(self);
            cross->position = cross->_getPlace();
        },
        this);

    // Field connections would take the children along into files and copies.
    _watcher.watch({&crossHairType}, [this] { _updateShape(); });
    _watcher.watch({&position, &useDragger}, [this] { _updateDragger(); });
    _watcher.watch({&scale}, [this, scaling] {
        scaling->scaleFactor = scale.getValue();
        _resizeDragger();
    });
    _watcher.watch({&_dragger->translation}, [this, translation] {
        translation->translation = _getPlace();
        setIfChanged(positionOut, _getPlace());
    });
}

SoCrossHair::~SoCrossHair() = default;

void SoCrossHair::_updateShape()
{
    _lines->numVertices.setNum(0);
    _points->point.setNum(0);
    for (const SbVec3f& start : crossHairStarts(crossHairType.getValue())) {
        _points->point.set1Value(_points->point.getNum(), start);
        _points->point.set1Value(_points->point.getNum(), -start);
        _lines->numVertices.set1Value(_lines->numVertices.getNum(), 2);
    }
}

void SoCrossHair::_updateDragger()
{
    // A dragger that is being switched on starts from the position too, if both have just been read from a file.
    if (!useDragger.getValue() || _draggerSwitch->whichChild.getValue() == SO_SWITCH_NONE) {
        _setPlace(position.getValue());
    }
    setIfChanged(_draggerSwitch->whichChild, useDragger.getValue() ? 0 : SO_SWITCH_NONE);
}

SbVec3f SoCrossHair::_getPlace() const
{
    SbVec3f place = _dragger->translation.getValue();
    for (int axis = 0; axis < 3; ++axis) {
        place[axis] *= _draggerScale->scaleFactor.getValue()[axis];
    }
    return place;
}

void SoCrossHair::_setPlace(const SbVec3f& place)
{
    SbVec3f translation = place;
    for (int axis = 0; axis < 3; ++axis) {
        translation[axis] /= _draggerScale->scaleFactor.getValue()[axis];
    }
    setIfChanged(_dragger->translation, translation);
}

/// By powers of two, so that no place is rounded.
void SoCrossHair::_resizeDragger()
{
    SbVec3f factor(1, 1, 1);
    for (int axis = 0; axis < 3; ++axis) {
        if (const float half = std::abs(scale.getValue()[axis]) / 2; std::isnormal(half)) {
            factor[axis] = std::exp2(std::floor(std::log2(half)));
        }
    }
    const SbVec3f place = _getPlace();
    _draggerScale->scaleFactor = factor;
    _setPlace(place);
}
