#pragma once

#include "SoSFKXImage.h"

#include <Inventor/fields/SoSFBool.h>
#include <Inventor/nodes/SoMatrixTransform.h>
#include <Inventor/sensors/SoFieldSensor.h>

/// Places what follows in the world coordinates of an image, or with `inverse` in its voxel coordinates.
class SCENEBRIDGE_EXPORT SoKXTransform : public SoMatrixTransform
{
    using inherited = SoMatrixTransform;
    SO_NODE_HEADER(SoKXTransform);

public:
    static void initClass();
    SoKXTransform();

    SoSFKXImage image;
    SoSFBool inverse;
    SoSFBool shift; ///< Voxel coordinates count from the voxels' centres, not from their corners.

protected:
    ~SoKXTransform() override;

private:
    void imageChanged();
    void matChanged();
    static void imageChangedCB(void* node, SoSensor*);
    static void matChangedCB(void* node, SoSensor*);

    SoFieldSensor _imageSensor;
    SoFieldSensor _inverseSensor;
    SoFieldSensor _shiftSensor;
    SoFieldSensor _matrixSensor;
};
