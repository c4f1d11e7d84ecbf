#pragma once

// What every node of the library needs. OpenGL's header must come before the scene graph's.

#include "gnGLState.h"
#include "SoGlintExport.h"
#include "SoGlobalTraceBuffer.h"

#include <Inventor/misc/SoState.h>
#include <Inventor/nodes/SoNode.h>
#include <Inventor/nodes/SoSubNode.h>
#include <Inventor/SbColor.h>
#include <Inventor/SbVec2f.h>
#include <Inventor/sensors/SoFieldSensor.h>

#include <functional>
#include <list>
#include <vector>

// The classes are registered while the library is loaded. The scene graph's way to clear a class's type would run then
// too, for some files afterwards; this way is the linker's work.
#undef STATIC_SOTYPE_INIT
#define STATIC_SOTYPE_INIT = SoType()

#define SOGLINT_TRACE(function) SO_TRACE(__FILE_NAME__ ":" #function)

/// Calls functions when fields change. Declare it after the fields, so that it goes first.
///
/// The call comes inside the change, unless that happens in another such call: then it follows that one, once for each
/// field. So a function may hear of its own writes late, and must tell them by their values.
class SOGLINT_EXPORT SoGlintFieldWatcher
{
public:
    void watch(const std::vector<SoField*>& fields, const std::function<void()>& reaction);

private:
    struct Watch
    {
        std::function<void()> reaction;
        SoFieldSensor sensor;
    };

    std::list<Watch> _watches;
};

/// While it lives, changes of a node reach neither its parents nor its node sensors. Field sensors, and so panels,
/// still hear of them.
class SoGlintQuiet
{
public:
    explicit SoGlintQuiet(SoFieldContainer* node) : _node(node), _wasNotifying(node->enableNotify(FALSE)) {}
    ~SoGlintQuiet() { _node->enableNotify(_wasNotifying); }
    SoGlintQuiet(const SoGlintQuiet&) = delete;
    SoGlintQuiet& operator=(const SoGlintQuiet&) = delete;

private:
    SoFieldContainer* _node;
    SbBool _wasNotifying;
};

template <class Field, class Value> void setIfChanged(Field& field, const Value& value)
{
    if (field.getValue() != value) {
        field.setValue(value);
    }
}

/// Whether the pick style lets a volume or surface be picked. `location` is for the message about an unknown style.
bool isPickedAsShape(SoState* state, const char* location);

/// Red lies in the lowest byte. Null targets are skipped.
void unpackColor(uint32_t packed, float* red, float* green, float* blue, float* alpha);

/// Switches off what a scene has set for its ordinary shapes: textures, culling, stippling, flat shading and colours
/// that set the material.
void switchOffSceneEffects();
