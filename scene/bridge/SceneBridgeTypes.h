#pragma once

#include <Inventor/fields/SoField.h>
#include <Inventor/fields/SoFieldContainer.h>

/// Handles are these base classes' pointers; the special classes are reached through them.
inline SoFieldContainer* containerOf(void* handle)
{
    return static_cast<SoFieldContainer*>(handle);
}

inline SoField* fieldOf(void* handle)
{
    return static_cast<SoField*>(handle);
}

/// Before objects are made: engines take the time of their creation from a clock that may have stood still.
void catchUpClock();

/// Single strings are taken raw, everything else is parsed. 0 when the text does not parse.
int setFieldText(SoField* field, const char* text);

/// False, with a message, for an engine and for a node that holds `whole`: no traversal of that scene would end.
bool canBecomePartOf(const SoFieldContainer* whole, SoFieldContainer* part);

/// As registered, but for the double fields, which the callers know by their class names.
const char* fieldTypeName(SoType type);
