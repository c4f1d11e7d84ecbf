#pragma once

#include <Inventor/lists/SoPathList.h>
#include <Inventor/SoInput.h>
#include <Inventor/SoType.h>

class SoField;
class SoFieldContainer;
class SoGroup;

/// Reads scenes whose files nobody vouches for: it gives up on one that nests deeper than the stack allows.
class SceneInput : public SoInput
{
public:
    SceneInput();
    ~SceneInput() override;

    using SoInput::read;
    SbBool read(SbName& name, SbBool validIdent = FALSE) override;
    /// Some types are named by texts.
    SbBool read(SbString& text) override;

private:
    /// Of the input that the others are nested in, when a file includes files.
    static const char* _stackStart;
    static bool _isTooDeep;
    static int _numOpen;
    bool _isOutermost;
};

/// Whether the scene graph can live with that value, perhaps of another field, in the field \a name.
bool isPossible(const SoFieldContainer* container, const SbName& name, const SoField* value);
/// The same for a field that may stand alone, and then takes everything.
bool canTake(const SoField* field, const SoField& value);

/// To be kept while children leave the group: a dragger owns a path to itself, which may be the last to hold it, and
/// the scene graph would delete both while it cuts the path.
SoPathList pathsThrough(const SoGroup* group);

/// The scene graph's own start leaves it open to scenes that end the program. To be called after it.
void guardScenes();

/// Impossible values are replaced as soon as they come.
void guardValues();

/// Parts of kits that are no such parts are left out while the kit is read.
void guardKits();

/// Engines compute nothing while one of their lists is empty; the scene graph would read ahead of it.
void guardEngines();

/// Shapes whose counts and indices don't fit their points draw nothing from now on; the scene graph would read on
/// beyond the points, or without end.
void guardShapes();

/// Times that no calendar reaches can become texts.
void guardTimes();

template <class Guarded> void replaceType(SoType type)
{
    SoType::overrideType(type, [] { return static_cast<void*>(new Guarded); });
}

template <template <class> class Guarded, class... Types> void replaceTypes()
{
    (replaceType<Guarded<Types>>(Types::getClassTypeId()), ...);
}
