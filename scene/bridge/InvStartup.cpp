#include "sceneBridge.h"

#include "SceneBridgeMessages.h"
#include "SceneGuards.h"
#include "SoDummy.h"
#include "SoKXTransform.h"
#include "SoMouseWheelEvent.h"
#include "SoSFKXBase.h"
#include "SoSFKXConnector.h"
#include "SoSFKXImage.h"
#include "SoStelmar.h"
#include "SoViewerElement.h"

#include "kxCAPI.h"
#include "kxErrorCodes.h"
#include "kxUtilsAPI.h"

#include <Inventor/errors/SoDebugError.h>
#include <Inventor/errors/SoMemoryError.h>
#include <Inventor/errors/SoReadError.h>
#include <Inventor/nodekits/SoNodeKit.h>
#include <Inventor/SoDB.h>
#include <Inventor/SoInteraction.h>

#include <clocale>
#include <cstdlib>
#include <dlfcn.h>

namespace {

bool _initDone = false;
bool _initInventorDone = false;

int messageTypeOf(const SoError* error)
{
    if (!error->isOfType(SoDebugError::getClassTypeId())) {
        return KX_ERROR;
    }
    switch (static_cast<const SoDebugError*>(error)->getSeverity()) {
    case SoDebugError::WARNING:
        return KX_WARNING;
    case SoDebugError::INFO:
        return KX_OTHER;
    default:
        return KX_ERROR;
    }
}

void forwardMessage(const SoError* error, void*)
{
    const char* printsOff = getenv("TARN_INVENTOR_PRINTS_OFF");
    if (!error || (printsOff && atoi(printsOff) != 0)) {
        return;
    }
    KXPrintAndNotify(
        messageTypeOf(error), "Open Inventor", "", "", error->getDebugString().getString(), "", "", -1,
        KX_ERROR_FROM_EXTERNAL_LIBRARY_OR_APPLICATION);
}

void startSceneGraph()
{
    // Qt has taken over the system's locale. In any but this one the scene graph's calculator reads 2.5 as 2 where
    // people write 2,5, and every number in a text costs two changes of the locale.
    setlocale(LC_NUMERIC, "C");
    // Some builds of the scene graph end the program when the context isn't GLX's.
    setenv("COIN_GL_NO_CURRENT_CONTEXT_CHECK", "1", 1);
    SoDB::init();
    SoNodeKit::init();
    SoInteraction::init();
    SoStelmar::init();
    guardScenes();
}

void forwardAllMessages()
{
    SoError::setHandlerCallback(forwardMessage, nullptr);
    SoReadError::setHandlerCallback(forwardMessage, nullptr);
    SoDebugError::setHandlerCallback(forwardMessage, nullptr);
    SoMemoryError::setHandlerCallback(forwardMessage, nullptr);
}

} // namespace

int InvInit()
{
    if (!_initDone) {
        _initDone = true;
        startSceneGraph();
        forwardAllMessages();
    }
    return 1;
}

int InvInitInventor()
{
    if (_initInventorDone) {
        return 1;
    }
    _initInventorDone = true;
    startSceneGraph();

    // SoSFDouble and SoMFDouble are the scene graph's own.
    SoViewerElement::initClass();
    SoMouseWheelEvent::initClass();
    SoSFKXImage::initClass();
    SoSFKXConnector::initClass();
    SoSFKXBase::initClass();
    SoDummy::initClass();
    SoKXTransform::initClass();

    forwardAllMessages();
    KXSetSoNodeReferenceCB(InvNodeRef, InvNodeUnref);
    return 1;
}

int InvLoadLibrary(const char* name)
{
    // Without a name the loader would answer with the program itself.
    if (name && dlopen(name, RTLD_NOW | RTLD_GLOBAL)) {
        return 1;
    }
    std::cout << "InvLoadLibrary(" << (name ? name : "") << ") failed!" << std::endl;
    return 0;
}
