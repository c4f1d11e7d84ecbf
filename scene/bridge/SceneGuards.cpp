#include "SceneGuards.h"

#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/C/glue/gl.h>
#include <Inventor/caches/SoGLRenderCache.h>
#include <Inventor/draggers/SoDragger.h>
#include <Inventor/elements/SoCacheElement.h>
#include <Inventor/elements/SoShapeStyleElement.h>
#include <Inventor/errors/SoReadError.h>
#include <Inventor/manips/SoCenterballManip.h>
#include <Inventor/misc/SoState.h>
#include <Inventor/nodes/SoNodes.h>
#include <Inventor/sensors/SoFieldSensor.h>
#include <Inventor/VRMLnodes/SoVRMLBackground.h>

#include <algorithm>
#include <cstdlib>
#include <initializer_list>
#include <iterator>
#include <type_traits>

namespace {

/// A level of groups takes about 750 bytes while it is read and less when it is drawn. The stack has 8 MB.
constexpr ptrdiff_t _maxStack = 2 << 20;

/// A file that includes itself ends here as well.
class GuardedFile : public SoFile
{
protected:
    SbBool readNamedFile(SoInput* input) override
    {
        // Within another file that one's input goes on; a new name comes with a new input.
        SceneInput own;
        return SoFile::readNamedFile(dynamic_cast<SceneInput*>(input) ? input : &own);
    }
};

/// The scene graph takes a new value of one field for a drag, and moves the center and the translation after it.
class GuardedCenterballManip : public SoCenterballManip
{
public:
    GuardedCenterballManip()
    {
        for (SoFieldSensor* const sensor :
             {rotateFieldSensor, translFieldSensor, scaleFieldSensor, centerFieldSensor, scaleOrientFieldSensor}) {
            sensor->setFunction(followField);
        }
    }

private:
    static void followField(void* self, SoSensor* sensor)
    {
        SoDragger* const dragger = static_cast<GuardedCenterballManip*>(self)->getDragger();
        dragger->removeValueChangedCallback(SoTransformManip::valueChangedCB, self);
        fieldSensorCB(self, sensor);
        dragger->addValueChangedCallback(SoTransformManip::valueChangedCB, self);
    }
};

/// It follows new pictures through pointers that it never set, so they count from the start or not at all.
class GuardedBackground : public SoVRMLBackground
{
public:
    GuardedBackground()
    {
        for (SoMFString* picture : {&backUrl, &bottomUrl, &frontUrl, &leftUrl, &rightUrl, &topUrl}) {
            picture->enableNotify(FALSE);
        }
    }
};

bool canDrawIntoMemory()
{
    static const bool can = [] {
        void* context = cc_glglue_context_create_offscreen(1, 1);
        if (context) {
            cc_glglue_context_destruct(context);
        }
        return context != nullptr;
    }();
    return can;
}

/// Textures that it draws into memory, which not every display can do.
template <class Texture> class GuardedTexture : public Texture
{
public:
    void notify(SoNotList* changes) override
    {
        SoNode* const root = this->scene.getValue();
        if (changes->getLastField() == &this->scene && root && root->isOfType(SoAnnotation::getClassTypeId())) {
            // It waits for the rest of its scene, which there must be.
            auto* group = new SoSeparator;
            group->addChild(root);
            this->scene = group;
        } else {
            Texture::notify(changes);
        }
    }

    void GLRender(SoGLRenderAction* action) override
    {
        if (isDrawnAtOnce(action->getState()) || canDrawIntoMemory()) {
            Texture::GLRender(action);
        }
    }

private:
    /// Then the display's own memory will do.
    bool isDrawnAtOnce(SoState* state) const
    {
        if constexpr (std::is_same_v<Texture, SoSceneTexture2>) {
            const SoNode* own = this->sceneTransparencyType.getValue();
            const int transparency = own && own->isOfType(SoTransparencyType::getClassTypeId())
                                         ? static_cast<const SoTransparencyType*>(own)->value.getValue()
                                         : SoShapeStyleElement::getTransparencyType(state);
            const int atOnce[] = {
                SoGLRenderAction::NONE, SoGLRenderAction::BLEND, SoGLRenderAction::ADD, SoGLRenderAction::SCREEN_DOOR};
            return std::count(std::begin(atOnce), std::end(atOnce), transparency) > 0;
        }
        return false;
    }
};

/// Shapes after it may draw from vertices that they keep, which the scene graph can't collect while it records a
/// display list. So none is recorded around them: it takes one to be open already.
template <class Node> class Unrecorded : public Node
{
public:
    void GLRender(SoGLRenderAction* action) override
    {
        Node::GLRender(action);
        SoState* state = action->getState();
        if (SoShapeStyleElement::get(state)->getFlags() &
            (SoShapeStyleElement::VERTEXARRAY | SoShapeStyleElement::BUMPMAP)) {
            SoCacheElement::invalidate(state);
            SoCacheElement::set(state, new SoGLRenderCache(state));
        }
    }
};

} // namespace

const char* SceneInput::_stackStart = nullptr;

SceneInput::SceneInput() : _isOutermost(!_stackStart)
{
    if (_isOutermost) {
        _stackStart = reinterpret_cast<const char*>(this);
    }
}

SceneInput::~SceneInput()
{
    if (_isOutermost) {
        _stackStart = nullptr;
    }
}

SbBool SceneInput::read(SbName& name, SbBool validIdent)
{
    const char here = 0;
    if (!_isTooDeep && std::abs(_stackStart - &here) > _maxStack) {
        _isTooDeep = true;
        SoReadError::post(this, "Its groups lie too deep in each other.");
    }
    return !_isTooDeep && SoInput::read(name, validIdent);
}

void guardScenes()
{
    guardValues();
    guardKits();
    guardEngines();
    guardShapes();
    guardTimes();
    replaceType<GuardedCenterballManip>(SoCenterballManip::getClassTypeId());
    replaceType<GuardedFile>(SoFile::getClassTypeId());
    replaceType<GuardedBackground>(SoVRMLBackground::getClassTypeId());
    replaceTypes<GuardedTexture, SoSceneTexture2, SoSceneTextureCubeMap>();
    replaceTypes<Unrecorded, SoBumpMap, SoCacheHint>();
}
