#include "SoGlintSupport.h"

#include "gnColor4f.h"
#include "gnOutputs.h"

#include <Inventor/elements/SoPickStyleElement.h>
#include <Inventor/errors/SoDebugError.h>

void SoGlintFieldWatcher::watch(const std::vector<SoField*>& fields, const std::function<void()>& reaction)
{
    for (SoField* field : fields) {
        Watch& added = _watches.emplace_back();
        added.reaction = reaction;
        added.sensor.setFunction([](void* self, SoSensor*) { static_cast<Watch*>(self)->reaction(); });
        added.sensor.setData(&added);
        added.sensor.setPriority(0);
        added.sensor.attach(field);
    }
}

bool isPickedAsShape(SoState* state, const char* location)
{
    switch (SoPickStyleElement::get(state)) {
    case SoPickStyleElement::SHAPE:
        return true;
    case SoPickStyleElement::BOUNDING_BOX:
    case SoPickStyleElement::UNPICKABLE:
        return false;
    default:
        SoDebugError::post(location, "Unknown pick style! Ignoring call");
        return true;
    }
}

void unpackColor(uint32_t packed, float* red, float* green, float* blue, float* alpha)
{
    gnColor4f color;
    color.setPacked(packed);
    gnStoreEach({red, green, blue, alpha}, color);
}

void switchOffSceneEffects()
{
    // While colours set the material, Mesa's glPopAttrib doesn't bring that back after unlit drawing.
    for (GLenum effect :
         {GL_TEXTURE_2D, GL_TEXTURE_3D, GL_TEXTURE_CUBE_MAP, GL_TEXTURE_GEN_S, GL_TEXTURE_GEN_T, GL_CULL_FACE,
          GL_POLYGON_STIPPLE, GL_COLOR_MATERIAL}) {
        glDisable(effect);
    }
    glShadeModel(GL_SMOOTH);
}
