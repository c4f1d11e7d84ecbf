#include "sceneBridge.h"
#include "SceneBridgeTypes.h"

#include <Inventor/fields/SoSFTime.h>
#include <Inventor/lists/SoFieldList.h>
#include <Inventor/SoDB.h>

namespace {

bool _isClockStopped = false;

SoSFTime* clockField()
{
    return static_cast<SoSFTime*>(SoDB::getGlobalField("realTime"));
}

} // namespace

void InvRunClockOnDemand()
{
    SoFieldList followers;
    const bool isUnused = clockField()->getForwardConnections(followers) == 0;
    if (isUnused != _isClockStopped) {
        _isClockStopped = isUnused;
        SoDB::enableRealTimeSensor(!isUnused);
    }
}

void catchUpClock()
{
    if (_isClockStopped) {
        clockField()->setValue(SbTime::getTimeOfDay());
    }
}
