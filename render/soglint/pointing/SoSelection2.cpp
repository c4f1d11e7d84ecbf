#include "SoSelection2.h"

#include <Inventor/SoPickedPoint.h>

namespace {

SbVec3f realPartOf(const SbVec4f& point)
{
    return SbVec3f(point[0], point[1], point[2]) / (point[3] != 0 ? point[3] : 1);
}

} // namespace

SO_NODE_SOURCE(SoSelection2)

void SoSelection2::initClass()
{
    SO_NODE_INIT_CLASS(SoSelection2, SoSelection, "Selection");
}

SoSelection2::SoSelection2()
{
    SO_NODE_CONSTRUCTOR(SoSelection2);
    SO_NODE_ADD_FIELD(objectVoxel, (-1, -1, -1));
    SO_NODE_ADD_FIELD(objectWorld, (-1, -1, -1));
    SO_NODE_ADD_FIELD(normalVoxel, (-1, -1, -1));
    SO_NODE_ADD_FIELD(normalWorld, (-1, -1, -1));
    SO_NODE_ADD_FIELD(textureVoxel3, (-1, -1, -1));
    SO_NODE_ADD_FIELD(textureWorld3, (-1, -1, -1));
    SO_NODE_ADD_FIELD(textureVoxel4, (-1, -1, -1, -1));
    SO_NODE_ADD_FIELD(textureWorld4, (-1, -1, -1, -1));
    SO_NODE_ADD_FIELD(pickMatching, (FALSE));
    setPickFilterCallback(
        [](void* self, const SoPickedPoint* point) { return static_cast<SoSelection2*>(self)->_pickFilterCB(point); },
        this, TRUE);
}

SoSelection2::~SoSelection2() = default;

SoPath* SoSelection2::_pickFilterCB(const SoPickedPoint* point)
{
    SOGLINT_TRACE(SoSelection2::_pickFilterCB);
    objectVoxel = point->getObjectPoint();
    objectWorld = point->getPoint();
    normalVoxel = point->getObjectNormal();
    normalWorld = point->getNormal();
    textureVoxel4 = point->getObjectTextureCoords();
    textureVoxel3 = realPartOf(textureVoxel4.getValue());
    textureWorld4 = point->getTextureCoords();
    textureWorld3 = realPartOf(textureWorld4.getValue());
    return point->getPath();
}
