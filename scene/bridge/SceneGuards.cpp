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
#include <Inventor/SoDB.h>
#include <Inventor/VRMLnodes/SoVRMLBackground.h>
#include <Inventor/VRMLnodes/SoVRMLInline.h>

#include <algorithm>
#include <cstdlib>
#include <initializer_list>
#include <iterator>
#include <regex>
#include <string>
#include <type_traits>
#include <unistd.h>

namespace {

/// A level of groups takes about 750 bytes while it is read and less when it is drawn. The stack has 8 MB.
constexpr ptrdiff_t _maxStack = 2 << 20;
/// Of files in each other. The system lets a program open 1,024.
constexpr int _maxFiles = 100;

/// For a type that it doesn't know the scene graph runs the library of that name, and any file may name one. Names
/// without a folder lead to the system's libraries only.
bool isHarmless(const SoInput* input, const std::string& name)
{
    if (name.find('/') == name.npos) {
        return true;
    }
    // The loader puts folders in the place of these.
    static const std::regex folder(R"(\$\{?(ORIGIN|LIB|PLATFORM)\b)");
    if (std::regex_search(name, folder)) {
        SoReadError::post(input, "%s may be a library.", name.c_str());
        return false;
    }
    for (const char* const start : {"", "lib", "VRML", "libVRML"}) {
        for (const char* const end : {".so", ".dll", ".dylib"}) {
            if (access((start + name + end).c_str(), F_OK) == 0) {
                SoReadError::post(input, "%s is a library.", name.c_str());
                return false;
            }
        }
    }
    return true;
}

/// A file that includes itself ends here as well. What the last one showed would stay when the new one can't be read.
class GuardedFile : public SoFile
{
protected:
    SbBool readNamedFile(SoInput*) override
    {
        getChildren()->truncate(0);
        // An empty or broken-off file would confuse the input of the file around it.
        OwnInput own;
        return SoFile::readNamedFile(&own);
    }

private:
    /// A prototype's file that can't be read stays open. Some builds of the scene graph end the program then.
    class OwnInput : public SceneInput
    {
    public:
        const char* getCurFileName() const override
        {
            if (_name.empty()) {
                _name = SceneInput::getCurFileName();
            }
            return _name.c_str();
        }

    private:
        mutable std::string _name;
    };
};

/// The same for the files of the Web.
class GuardedInline : public SoVRMLInline
{
private:
    SbBool readLocalFile(SoInput*) override
    {
        setChildData(nullptr);
        SceneInput own;
        if (url.getNum() == 0 || !own.pushFile(url[0].getString())) {
            return TRUE;
        }
        setFullURLName(own.getCurFileName());
        if (SoNode* const scene = SoDB::readAll(&own)) {
            setChildData(scene);
        } else {
            SoReadError::post(&own, "Unable to read Inline file: ``%s''", url[0].getString());
        }
        return TRUE;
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
bool SceneInput::_isTooDeep = false;
int SceneInput::_numOpen = 0;

SceneInput::SceneInput() : _isOutermost(!_stackStart)
{
    ++_numOpen;
    if (_isOutermost) {
        _stackStart = reinterpret_cast<const char*>(this);
        _isTooDeep = false;
    }
}

SceneInput::~SceneInput()
{
    --_numOpen;
    if (_isOutermost) {
        _stackStart = nullptr;
    }
}

SbBool SceneInput::read(SbName& name, SbBool validIdent)
{
    const char here = 0;
    if (!_isTooDeep && (_numOpen > _maxFiles || std::abs(_stackStart - &here) > _maxStack)) {
        _isTooDeep = true;
        SoReadError::post(this, "Its groups lie too deep in each other.");
    }
    return !_isTooDeep && SoInput::read(name, validIdent) && isHarmless(this, name.getString());
}

SbBool SceneInput::read(SbString& text)
{
    return SoInput::read(text) && isHarmless(this, text.getString());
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
    replaceType<GuardedInline>(SoVRMLInline::getClassTypeId());
    replaceType<GuardedBackground>(SoVRMLBackground::getClassTypeId());
    replaceTypes<GuardedTexture, SoSceneTexture2, SoSceneTextureCubeMap>();
    replaceTypes<Unrecorded, SoBumpMap, SoCacheHint>();
}
