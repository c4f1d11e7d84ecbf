#pragma once

#include "SoGlintSupport.h"

#include <Inventor/fields/SoSFBool.h>
#include <Inventor/fields/SoSFVec3f.h>
#include <Inventor/fields/SoSFVec4f.h>
#include <Inventor/nodes/SoSelection.h>

/// A selection that publishes the last point picked below it. "Voxel" is the picked shape's own space.
class SOGLINT_EXPORT SoSelection2 : public SoSelection
{
    using inherited = SoSelection;
    SO_NODE_HEADER(SoSelection2);

public:
    static void initClass();
    SoSelection2();

    SoSFVec3f objectVoxel;
    SoSFVec3f objectWorld;
    SoSFVec3f normalVoxel;
    SoSFVec3f normalWorld;
    SoSFVec3f textureVoxel3;
    SoSFVec3f textureWorld3;
    SoSFVec4f textureVoxel4;
    SoSFVec4f textureWorld4;
    SoSFBool pickMatching;

protected:
    ~SoSelection2() override;

private:
    SoPath* _pickFilterCB(const SoPickedPoint* point);
};
