#include "SceneGuards.h"

#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/C/glue/gl.h>
#include <Inventor/caches/SoGLRenderCache.h>
#include <Inventor/draggers/SoDragger.h>
#include <Inventor/elements/SoCacheElement.h>
#include <Inventor/elements/SoShapeStyleElement.h>
#include <Inventor/errors/SoDebugError.h>
#include <Inventor/errors/SoReadError.h>
#include <Inventor/fields/SoMField.h>
#include <Inventor/manips/SoCenterballManip.h>
#include <Inventor/misc/SoState.h>
#include <Inventor/nodes/SoBumpMap.h>
#include <Inventor/nodes/SoCacheHint.h>
#include <Inventor/nodes/SoFile.h>
#include <Inventor/nodes/SoGeoCoordinate.h>
#include <Inventor/nodes/SoGeoLocation.h>
#include <Inventor/nodes/SoGeoOrigin.h>
#include <Inventor/nodes/SoGeoSeparator.h>
#include <Inventor/nodes/SoSceneTextureCubeMap.h>
#include <Inventor/nodes/SoVertexAttribute.h>
#include <Inventor/nodes/SoVertexProperty.h>
#include <Inventor/sensors/SoFieldSensor.h>
#include <Inventor/VRMLnodes/SoVRMLBackground.h>

#include <algorithm>
#include <cstdlib>
#include <initializer_list>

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

/// It makes itself a field of the type that it is told, and enters a null field when it can't.
class GuardedVertexAttribute : public SoVertexAttribute
{
public:
    void notify(SoNotList* changes) override
    {
        if (changes->getLastField() == &typeName && !isVertexAttributeType(typeName.getValue())) {
            SoNode::notify(changes);
        } else {
            SoVertexAttribute::notify(changes);
        }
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
        const SbBool reports = dragger->enableValueChangedCallbacks(FALSE);
        fieldSensorCB(self, sensor);
        dragger->enableValueChangedCallbacks(reports);
    }
};

/// Its texture coordinates belong to the first of its units.
class GuardedVertexProperty : public SoVertexProperty
{
public:
    void notify(SoNotList* changes) override
    {
        const int32_t* units = textureUnit.getValues(0);
        if (textureUnit.getNum() == 0 || !std::all_of(units, units + textureUnit.getNum(), isTextureUnit)) {
            SoDebugError::postWarning("SceneBridge", "A VertexProperty needs a possible textureUnit; it takes 0.");
            textureUnit = 0;
            return;
        }
        SoVertexProperty::notify(changes);
    }
};

/// It asks for a system of coordinates without looking whether it has one.
template <class Node> class GuardedPlace : public Node
{
public:
    void notify(SoNotList* changes) override
    {
        if (this->geoSystem.getNum() == 0) {
            SoDebugError::postWarning("SceneBridge", "A place on earth needs a geoSystem; it takes the usual one.");
            const char* usual[] = {"GD", "WE"};
            this->geoSystem.setValues(0, 2, usual);
            return;
        }
        Node::notify(changes);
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

/// It draws into memory, which not every display can do.
class GuardedCubeMap : public SoSceneTextureCubeMap
{
public:
    void GLRender(SoGLRenderAction* action) override
    {
        static const bool canDrawIntoMemory = [] {
            void* context = cc_glglue_context_create_offscreen(1, 1);
            if (context) {
                cc_glglue_context_destruct(context);
            }
            return context != nullptr;
        }();
        if (canDrawIntoMemory) {
            SoSceneTextureCubeMap::GLRender(action);
        }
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

template <class Guarded> void replaceType(SoType type)
{
    SoType::overrideType(type, [] { return static_cast<void*>(new Guarded); });
}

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
    guardShapes();
    replaceType<GuardedCenterballManip>(SoCenterballManip::getClassTypeId());
    guardEngines();
    guardKits();
    replaceType<GuardedFile>(SoFile::getClassTypeId());
    replaceType<GuardedVertexAttribute>(SoVertexAttribute::getClassTypeId());
    replaceType<GuardedVertexProperty>(SoVertexProperty::getClassTypeId());
    replaceType<GuardedCubeMap>(SoSceneTextureCubeMap::getClassTypeId());
    replaceType<GuardedPlace<SoGeoCoordinate>>(SoGeoCoordinate::getClassTypeId());
    replaceType<GuardedPlace<SoGeoLocation>>(SoGeoLocation::getClassTypeId());
    replaceType<GuardedPlace<SoGeoOrigin>>(SoGeoOrigin::getClassTypeId());
    replaceType<GuardedPlace<SoGeoSeparator>>(SoGeoSeparator::getClassTypeId());
    replaceType<GuardedBackground>(SoVRMLBackground::getClassTypeId());
    replaceType<Unrecorded<SoBumpMap>>(SoBumpMap::getClassTypeId());
    replaceType<Unrecorded<SoCacheHint>>(SoCacheHint::getClassTypeId());
}

bool isVertexAttributeType(const SbName& name)
{
    const SoType type = SoType::fromName(name);
    return !type.isBad() && type.isDerivedFrom(SoMField::getClassTypeId()) && type.canCreateInstance();
}
