/*
 * Starts the scene graph first, because the event types registered afterwards derive from its own
 * types and need those to exist.
 */
#include "sceneInput.h"

#include "sceneBridge.h"
#include "SoAppleRemoteButtonEvent.h"
#include "SoPowerMateButtonEvent.h"
#include "SoPowerMateMotionEvent.h"
#include "SoWiiMoteAccelerationEvent.h"
#include "SoWiiMoteButtonEvent.h"

void InvInitInput()
{
    InvInitInventor();
    SoPowerMateMotionEvent::initClass();
    SoPowerMateButtonEvent::initClass();
    SoAppleRemoteButtonEvent::initClass();
    SoWiiMoteButtonEvent::initClass();
    SoWiiMoteAccelerationEvent::initClass();
}
