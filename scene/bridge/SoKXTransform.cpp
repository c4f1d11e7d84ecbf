#include "SoKXTransform.h"

#include "SoGlobalTraceBuffer.h"

SO_NODE_SOURCE(SoKXTransform);

void SoKXTransform::initClass()
{
    SO_TRACE("SoKXTransform.cpp:SoKXTransform::initClass");
    if (classTypeId == SoType::badType()) {
        SO_NODE_INIT_CLASS(SoKXTransform, SoMatrixTransform, "MatrixTransform");
    }
}

SoKXTransform::SoKXTransform()
    : _imageSensor(imageChangedCB, this), _inverseSensor(imageChangedCB, this), _shiftSensor(imageChangedCB, this),
      _matrixSensor(matChangedCB, this)
{
    SO_TRACE("SoKXTransform.cpp:SoKXTransform::SoKXTransform");
    SO_NODE_CONSTRUCTOR(SoKXTransform);
    SO_NODE_ADD_FIELD(image, ());
    SO_NODE_ADD_FIELD(inverse, (FALSE));
    SO_NODE_ADD_FIELD(shift, (FALSE));

    // A viewer that is opened now must not fit its camera to the former matrix.
    for (SoFieldSensor* sensor : {&_imageSensor, &_inverseSensor, &_shiftSensor}) {
        sensor->setPriority(0);
    }
    _imageSensor.attach(&image);
    _inverseSensor.attach(&inverse);
    _shiftSensor.attach(&shift);
    _matrixSensor.attach(&matrix);
}

SoKXTransform::~SoKXTransform()
{
    SO_TRACE("SoKXTransform.cpp:SoKXTransform::~SoKXTransform");
}

void SoKXTransform::imageChanged()
{
    SO_TRACE("SoKXTransform.cpp:SoKXTransform::imageChanged");
    const bool isInverse = inverse.getValue();
    SbMatrix result;
    if (isInverse) {
        image.getWorldToVoxelMatrix(result);
    } else {
        image.getVoxelToWorldMatrix(result);
    }
    if (result.det4() == 0) {
        result.makeIdentity();
    }
    if (shift.getValue()) {
        SbMatrix halfVoxel;
        halfVoxel.setTranslate(isInverse ? SbVec3f(-0.5f, -0.5f, -0.5f) : SbVec3f(0.5f, 0.5f, 0.5f));
        if (isInverse) {
            result.multRight(halfVoxel);
        } else {
            result.multLeft(halfVoxel);
        }
    }
    matrix = result;
}

void SoKXTransform::matChanged()
{
    SO_TRACE("SoKXTransform.cpp:SoKXTransform::matChanged");
    if (matrix.getValue().det4() == 0) {
        matrix = SbMatrix::identity();
    }
}

void SoKXTransform::imageChangedCB(void* node, SoSensor*)
{
    SO_TRACE("SoKXTransform.cpp:SoKXTransform::imageChangedCB");
    static_cast<SoKXTransform*>(node)->imageChanged();
}

void SoKXTransform::matChangedCB(void* node, SoSensor*)
{
    SO_TRACE("SoKXTransform.cpp:SoKXTransform::matChangedCB");
    static_cast<SoKXTransform*>(node)->matChanged();
}
