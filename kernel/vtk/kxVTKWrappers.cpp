/*
 * Lets a parent wrapper notify without a listener, and turns VTK objects of the wrong class into
 * null.
 */
#include "kxVTKWrappers.h"

namespace kx {

KX_CLASS_SOURCE(vtkObjectTypeWrapper)
KX_CLASS_SOURCE(KXVTKParentWrapper)

void KXVTKParentWrapper::notify() const
{
    if (_listener) {
        _listener();
    }
}

vtkObject* checkPointer(const char* className, vtkObject* object)
{
    return object && object->IsA(className) ? object : nullptr;
}

} // namespace kx
