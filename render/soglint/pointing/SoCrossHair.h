#pragma once

#include "SoGlintCompound.h"

#include <Inventor/fields/SoSFBool.h>
#include <Inventor/fields/SoSFVec3f.h>

class SoCoordinate3;
class SoDragPointDragger;
class SoLineSet;
class SoScale;
class SoSwitch;

/// Lines through a point, which is `position` or, with `useDragger`, where the user drags it.
class SOGLINT_EXPORT SoCrossHair : public SoGlintCompound
{
    using inherited = SoSeparator;
    SO_NODE_HEADER(SoCrossHair);

public:
    enum CrossHairTypes {
        CROSS_HAIR_0, ///< along the axes
        CROSS_HAIR_1, ///< the diagonals of a cube
        CROSS_HAIR_2  ///< those of the three planes
    };

    static void initClass();
    SoCrossHair();

    SoSFEnum crossHairType;
    SoSFVec3f position;
    SoSFVec3f scale;
    SoSFBool useDragger;
    SoSFVec3f positionOut;

protected:
    ~SoCrossHair() override;

private:
    void _updateShape();
    void _updateDragger();
    SbVec3f _getPlace() const;
    void _setPlace(const SbVec3f& place);
    void _resizeDragger();

    SoSwitch* _draggerSwitch;
    SoScale* _draggerScale;
    SoDragPointDragger* _dragger;
    SoCoordinate3* _points;
    SoLineSet* _lines;
    SoGlintFieldWatcher _watcher;
};
