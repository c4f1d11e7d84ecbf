#include "ViewerPrograms.h"

#include <QOpenGLContext>
#include <QPoint>
#include <QVariant>

#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/elements/SoCacheElement.h>
#include <Inventor/elements/SoGLCacheContextElement.h>
#include <Inventor/nodes/SoShaderProgram.h>

namespace {

/// Of the current context's own objects, where `shared` stands for those that it shares.
int getOwnIdentifier(int shared)
{
    QOpenGLContext* const context = QOpenGLContext::currentContext();
    if (!context) {
        return shared;
    }
    constexpr const char* name = "orvaneSharedAndOwnIdentifier";
    QPoint identifiers = context->property(name).toPoint();
    if (shared != identifiers.x() && shared != identifiers.y()) {
        identifiers = {shared, int(SoGLCacheContextElement::getUniqueCacheContext())};
        context->setProperty(name, identifiers);
    }
    return identifiers.y();
}

/// The program, and what follows it in its group, belong to the current context alone.
class ViewerProgram : public SoShaderProgram
{
public:
    void GLRender(SoGLRenderAction* action) override
    {
        SoState* const state = action->getState();
        const int identifier = getOwnIdentifier(SoGLCacheContextElement::get(state));
        if (identifier != SoGLCacheContextElement::get(state)) {
            // Display lists would bring the program to other viewers.
            SoCacheElement::invalidate(state);
            const SbBool isRemote = SoGLCacheContextElement::getIsRemoteRendering(state);
            // Makes an element that goes when the group ends.
            state->getElement(SoGLCacheContextElement::getClassStackIndex());
            SoGLCacheContextElement::set(state, identifier, FALSE, isRemote);
        }
        SoShaderProgram::GLRender(action);
    }
};

} // namespace

void separateViewerPrograms()
{
    SoType::overrideType(SoShaderProgram::getClassTypeId(), [] { return static_cast<void*>(new ViewerProgram); });
}
