#pragma once

#include <Inventor/SoInput.h>

/// Reads scenes whose files nobody vouches for: it gives up on one that nests deeper than the stack allows.
class SceneInput : public SoInput
{
public:
    SceneInput();
    ~SceneInput() override;

    using SoInput::read;
    SbBool read(SbName& name, SbBool validIdent = FALSE) override;

private:
    /// Of the input that the others are nested in, when a file includes files.
    static const char* _stackStart;
    bool _isOutermost;
    bool _isTooDeep = false;
};

/// Shapes whose counts and indices don't fit their points draw nothing from now on; the scene graph would read on
/// beyond the points, or without end.
void guardShapes();

/// Engines compute nothing while one of their lists is empty; the scene graph would read ahead of it.
void guardEngines();
void guardKits();

/// OpenGL has no more of them anywhere.
inline bool isTextureUnit(int unit)
{
    return unit >= 0 && unit < 192;
}

/// The types of the values that an SoVertexAttribute can hold.
bool isVertexAttributeType(const SbName& name);

/// The scene graph's own start leaves it open to scenes that end the program. To be called after it.
void guardScenes();
