/*
 * Supplies the answers of a proxy without viewer and numbers for new cursor shapes.
 */
#include "SoViewerProxy.h"

namespace {
// slicingCursor is 39, so free numbers start at 40.
constexpr int _numPredefinedShapes = SoViewerProxy::slicingCursor + 1;
int _nextFreeShapeID = _numPredefinedShapes;
} // namespace

SoViewerProxy::~SoViewerProxy() = default;

void SoViewerProxy::setCursor(int) {}

bool SoViewerProxy::hasShape(int shape)
{
    return shape >= 0 && shape < _numPredefinedShapes;
}

int SoViewerProxy::defineCursor(const char*, int, int, int)
{
    return -1;
}

int SoViewerProxy::getNextFreeShapeID()
{
    return _nextFreeShapeID++;
}
