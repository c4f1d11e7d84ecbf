#pragma once

#include "ScriptObjectsExport.h"

/// Second base of an object that stands for a pointer to a class that is no QObject, and that scripts may hand back to
/// slots in its place.
class SCRIPTOBJECTS_EXPORT ScriptWrapper
{
public:
    virtual ~ScriptWrapper();
    virtual const char* wrappedClass() const = 0;
    /// Null once the wrapped object is gone.
    virtual void* wrappedPointer() const = 0;
};
