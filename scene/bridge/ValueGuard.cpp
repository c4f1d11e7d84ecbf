#include "SceneGuards.h"

#include <Inventor/draggers/SoDragger.h>
#include <Inventor/engines/SoEngines.h>
#include <Inventor/errors/SoDebugError.h>
#include <Inventor/errors/SoReadError.h>
#include <Inventor/fields/SoFields.h>
#include <Inventor/nodekits/SoBaseKit.h>
#include <Inventor/nodekits/SoNodekitCatalog.h>
#include <Inventor/nodekits/SoNodeKitListPart.h>
#include <Inventor/nodes/SoGeoCoordinate.h>
#include <Inventor/nodes/SoGeoLocation.h>
#include <Inventor/nodes/SoGeoOrigin.h>
#include <Inventor/nodes/SoGeoSeparator.h>
#include <Inventor/nodes/SoNodes.h>
#include <Inventor/VRMLnodes/SoVRMLFontStyle.h>
#include <Inventor/VRMLnodes/SoVRMLText.h>

#include <algorithm>
#include <iterator>
#include <limits>
#include <vector>

namespace {

/// What the scene graph can do something with. It would divide by other values, read beyond them or run on without end.
struct Rule
{
    SoType (*container)();
    const char* field;
    bool (*isPossible)(const SoFieldContainer*, const SoField*);
};

bool isStep(const SoFieldContainer*, const SoField* value)
{
    return static_cast<const SoSFShort*>(value)->getValue() != 0;
}

bool isNotEmpty(const SoFieldContainer*, const SoField* value)
{
    return static_cast<const SoMField*>(value)->getNum() > 0;
}

/// -1 stands for that of the picture itself.
bool isImageSide(const SoFieldContainer*, const SoField* value)
{
    const int side = static_cast<const SoSFInt32*>(value)->getValue();
    return side == -1 || (side > 0 && side <= std::numeric_limits<short>::max());
}

bool areTextureUnits(const SoFieldContainer*, const SoField* value)
{
    // OpenGL has no more of them anywhere.
    const auto isUnit = [](int unit) { return unit >= 0 && unit < 192; };
    if (value->isOfType(SoSFInt32::getClassTypeId())) {
        return isUnit(static_cast<const SoSFInt32*>(value)->getValue());
    }
    const auto* units = static_cast<const SoMFInt32*>(value);
    return units->getNum() > 0 && std::all_of(units->getValues(0), units->getValues(0) + units->getNum(), isUnit);
}

/// The node makes itself a field of that type, once.
bool isValuesType(const SoFieldContainer* container, const SoField* value)
{
    const SoType type = SoType::fromName(static_cast<const SoSFName*>(value)->getValue());
    const SoField* values = static_cast<const SoVertexAttribute*>(container)->getValuesField();
    return values ? type == values->getTypeId()
                  : !type.isBad() && type.isDerivedFrom(SoMField::getClassTypeId()) && type.canCreateInstance();
}

template <class Node> bool isA(const SoFieldContainer*, const SoField* value)
{
    const SoNode* node = static_cast<const SoSFNode*>(value)->getValue();
    return node && node->isOfType(Node::getClassTypeId());
}

template <class Node> bool isNoneOr(const SoFieldContainer* container, const SoField* value)
{
    return !static_cast<const SoSFNode*>(value)->getValue() || isA<Node>(container, value);
}

/// A dragger says by itself that it is dragged, and by what.
bool isAtRest(const SoFieldContainer*, const SoField* value)
{
    return !static_cast<const SoSFBool*>(value)->getValue();
}

const Rule _rules[] = {
    {SoCounter::getClassTypeId, "step", isStep},
    {SoTimeCounter::getClassTypeId, "step", isStep},
    {SoDragger::getClassTypeId, "isActive", isAtRest},
    {SoGeoCoordinate::getClassTypeId, "geoSystem", isNotEmpty},
    {SoGeoLocation::getClassTypeId, "geoSystem", isNotEmpty},
    {SoGeoOrigin::getClassTypeId, "geoSystem", isNotEmpty},
    {SoGeoSeparator::getClassTypeId, "geoSystem", isNotEmpty},
    {SoImage::getClassTypeId, "width", isImageSide},
    {SoImage::getClassTypeId, "height", isImageSide},
    {SoNodeKitListPart::getClassTypeId, "containerNode", isA<SoGroup>},
    {SoTextureUnit::getClassTypeId, "unit", areTextureUnits},
    {SoVertexAttribute::getClassTypeId, "typeName", isValuesType},
    {SoVertexProperty::getClassTypeId, "textureUnit", areTextureUnits},
    {SoVertexShape::getClassTypeId, "vertexProperty", isNoneOr<SoVertexProperty>},
    {SoVRMLText::getClassTypeId, "fontStyle", isNoneOr<SoVRMLFontStyle>},
};

/// Whoever brings an impossible value, also by a connection: the field takes its usual one.
template <class Container> class Mended : public Container
{
public:
    void notify(SoNotList* changes) override
    {
        SoField* const field = changes->getLastField();
        SbName name;
        if (!field || !this->getFieldName(field, name) || isPossible(this, name, field)) {
            Container::notify(changes);
            return;
        }
        SoDebugError::postWarning(
            "SceneBridge", "%s can't have this %s; it takes the usual one.", this->getTypeId().getName().getString(),
            name.getString());
        static Container* const usual = [] {
            auto* container = new Container;
            container->ref();
            return container;
        }();
        field->copyFrom(*usual->getField(name));
    }
};

/// Some builds of the scene graph end the program at an empty line, or one that isn't UTF-8. So they see a blank there.
class GuardedText : public Mended<SoVRMLText>
{
public:
    void GLRender(SoGLRenderAction* action) override
    {
        withBlanks([&] { Mended::GLRender(action); });
    }
    void getPrimitiveCount(SoGetPrimitiveCountAction* action) override
    {
        withBlanks([&] { Mended::getPrimitiveCount(action); });
    }

protected:
    void generatePrimitives(SoAction* action) override
    {
        withBlanks([&] { Mended::generatePrimitives(action); });
    }
    void computeBBox(SoAction* action, SbBox3f& box, SbVec3f& center) override
    {
        withBlanks([&] { Mended::computeBBox(action, box, center); });
    }

private:
    /// The field doesn't learn of them.
    template <class Use> void withBlanks(const Use& use)
    {
        SbString* const lines = string.startEditing();
        const std::vector<SbString> former(lines, lines + string.getNum());
        const auto isEmpty = [](const SbString& line) { return cc_string_utf8_validate_length(line.getString()) == 0; };
        std::replace_if(lines, lines + string.getNum(), isEmpty, SbString(" "));
        use();
        std::copy(former.begin(), former.end(), lines);
    }
};

class GuardedVertexAttribute : public SoVertexAttribute
{
public:
    void notify(SoNotList* changes) override
    {
        if (changes->getLastField() != &typeName || isPossible(this, "typeName", &typeName)) {
            SoVertexAttribute::notify(changes);
            return;
        }
        const SbName possible = getValuesField() ? getValuesField()->getTypeId().getName() : SbName();
        if (typeName.getValue() != possible) {
            typeName = possible;
        } else {
            SoNode::notify(changes);
        }
    }

protected:
    SbBool readInstance(SoInput* input, unsigned short flags) override
    {
        const SbBool isRead = SoVertexAttribute::readInstance(input, flags);
        if (getField("values") != getValuesField()) {
            SoReadError::post(input, "VertexAttribute has more than one typeName.");
            return FALSE;
        }
        return isRead;
    }
};

} // namespace

bool isPossible(const SoFieldContainer* container, const SbName& name, const SoField* value)
{
    if (container->isOfType(SoBaseKit::getClassTypeId()) && value->isOfType(SoSFNode::getClassTypeId())) {
        const SoNodekitCatalog* catalog = static_cast<const SoBaseKit*>(container)->getNodekitCatalog();
        const int part = catalog->getPartNumber(name);
        const SoNode* node = static_cast<const SoSFNode*>(value)->getValue();
        return part < 0 || (node ? node->isOfType(catalog->getType(part)) : catalog->isNullByDefault(part));
    }
    return std::all_of(std::begin(_rules), std::end(_rules), [&](const Rule& rule) {
        return !container->isOfType(rule.container()) || name != rule.field || rule.isPossible(container, value);
    });
}

bool canTake(const SoField* field, const SoField& value)
{
    const SoFieldContainer* container = field->getContainer();
    SbName name;
    return !container || !container->getFieldName(field, name) || isPossible(container, name, &value);
}

void guardValues()
{
    replaceTypes<
        Mended, SoCounter, SoTimeCounter, SoGeoCoordinate, SoGeoLocation, SoGeoOrigin, SoGeoSeparator, SoImage,
        SoTextureUnit, SoVertexProperty>();
    replaceType<GuardedText>(SoVRMLText::getClassTypeId());
    replaceType<GuardedVertexAttribute>(SoVertexAttribute::getClassTypeId());
}
