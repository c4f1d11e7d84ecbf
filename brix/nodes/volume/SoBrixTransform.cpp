/*
 * Multiplies the voxel-to-world matrix of its volume node onto the model matrix, so that the
 * siblings after it work in voxels. Rendering, callback, bounding box and pick actions share
 * doAction, which changes the matrix in the traversal state. The matrix action keeps a matrix and
 * an inverse of its own, so getMatrix updates both itself.
 */
#include "SoBrixTransform.h"

#include "SoBrixVolRenBase.h"

#include <Inventor/actions/SoCallbackAction.h>
#include <Inventor/actions/SoGetBoundingBoxAction.h>
#include <Inventor/actions/SoGetMatrixAction.h>
#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/actions/SoPickAction.h>
#include <Inventor/elements/SoModelMatrixElement.h>

SO_NODE_SOURCE(SoBrixTransform)

void SoBrixTransform::initClass()
{
    SO_NODE_INIT_CLASS(SoBrixTransform, SoTransformation, "Transformation");
}

SoBrixTransform::SoBrixTransform()
{
    SO_NODE_CONSTRUCTOR(SoBrixTransform);
}

SoBrixTransform::~SoBrixTransform() = default;

SbMatrix SoBrixTransform::getPlacement() const
{
    if (!_volume) {
        return SbMatrix::identity();
    }
    // A node that was read from a file has not heard of its fields.
    _volume->followSource();
    return _volume->useWorldCoordinates() ? _volume->getVoxelToWorldMatrix() : SbMatrix::identity();
}

void SoBrixTransform::doAction(SoAction* action)
{
    SoModelMatrixElement::mult(action->getState(), this, getPlacement());
}

void SoBrixTransform::GLRender(SoGLRenderAction* action)
{
    doAction(action);
}

void SoBrixTransform::callback(SoCallbackAction* action)
{
    doAction(action);
}

void SoBrixTransform::getBoundingBox(SoGetBoundingBoxAction* action)
{
    doAction(action);
}

void SoBrixTransform::pick(SoPickAction* action)
{
    doAction(action);
}

void SoBrixTransform::getMatrix(SoGetMatrixAction* action)
{
    const SbMatrix placement = getPlacement();
    action->getMatrix().multLeft(placement);
    // With the placement P in front of M, the inverse of PM is M⁻¹P⁻¹, so this factor goes on the
    // other side.
    action->getInverse().multRight(placement.inverse());
}
