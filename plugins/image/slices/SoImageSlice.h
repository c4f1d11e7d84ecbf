#pragma once

#include "SoSFKXImage.h"

#include <Inventor/fields/SoSFInt32.h>
#include <Inventor/nodes/SoSeparator.h>
#include <Inventor/nodes/SoTexture2.h>
#include <Inventor/sensors/SoFieldSensor.h>
#include <Inventor/sensors/SoOneShotSensor.h>

class SoCoordinate3;
class SoFaceSet;

/// One slice of an image, upright in the plane z = 0 around the origin, its longer side 2 units long.
///
/// Shades go from the image's minimum in black to its maximum in white, or the other way where its DICOM tags say so;
/// three channels are red, green and blue. A very large image is shown with fewer pixels.
class SoImageSlice : public SoSeparator
{
    using inherited = SoSeparator;
    SO_NODE_HEADER(SoImageSlice);

public:
    static void initClass();
    SoImageSlice();

    SoSFKXImage image;
    SoSFInt32 slice; ///< the nearest one when there is none of that number
    SoSFInt32 timePoint;

protected:
    ~SoImageSlice() override;

private:
    static void scheduleCB(void* self, SoSensor*);
    static void showCB(void* self, SoSensor*);
    void show();

    SoTexture2* _texture;
    SoCoordinate3* _corners;
    SoFaceSet* _face;
    SoFieldSensor _imageSensor, _sliceSensor, _timeSensor;
    /// Many changes before the next picture are one.
    SoOneShotSensor _show;
};
