#include "sceneBridge.h"

#include "SceneBridgeMessages.h"
#include "SceneBridgeTypes.h"
#include "SoSFKXImage.h"

#include <Inventor/engines/SoEngineOutput.h>
#include <Inventor/SbTime.h>
#include <Inventor/sensors/SoFieldSensor.h>
#include <Inventor/sensors/SoSensorManager.h>
#include <Inventor/sensors/SoTimerSensor.h>
#include <Inventor/SoDB.h>

#include <sys/time.h>

namespace {

/// A sensor whose callback sees it as an untyped handle.
template <class Sensor> class HandleSensor : public Sensor
{
public:
    HandleSensor(void* userData, InvSensorCB* callback)
        : Sensor(forward, this), _userData(userData), _callback(callback)
    {
    }

private:
    static void forward(void* self, SoSensor* sensor)
    {
        const auto* that = static_cast<HandleSensor*>(self);
        that->_callback(that->_userData, static_cast<Sensor*>(sensor));
    }

    void* _userData;
    InvSensorCB* _callback;
};

/// Its callback may delete it, although the scene graph still uses a sensor after that.
class FieldSensor : public HandleSensor<SoFieldSensor>
{
public:
    using HandleSensor::HandleSensor;

    void trigger() override
    {
        ++_running;
        SoFieldSensor::trigger();
        if (--_running == 0 && _isDeleted) {
            delete this;
        }
    }

    void deleteWhenIdle()
    {
        detach();
        if (_running == 0) {
            delete this;
        } else {
            _isDeleted = true;
        }
    }

private:
    int _running = 0;
    bool _isDeleted = false;
};

SoFieldSensor* fieldSensorOf(void* handle)
{
    return static_cast<SoFieldSensor*>(handle);
}

SoTimerSensor* timerSensorOf(void* handle)
{
    return static_cast<SoTimerSensor*>(handle);
}

SoSFKXImage* imageFieldOf(void* handle)
{
    return static_cast<SoSFKXImage*>(fieldOf(handle));
}

} // namespace

// ---- Field sensors

void* InvCreateFieldSensor(void* userData, InvSensorCB* callback, unsigned int priority)
{
    if (!callback) {
        sceneBridgeReport(__func__, ": no callback");
        return nullptr;
    }
    SoFieldSensor* sensor = new FieldSensor(userData, callback);
    sensor->setPriority(priority);
    return sensor;
}

void InvFieldSensorAttach(void* sensor, void* field)
{
    if (!sceneBridgeIsNull(sensor, __func__) && !sceneBridgeIsNull(field, __func__)) {
        fieldSensorOf(sensor)->attach(fieldOf(field));
    }
}

void InvFieldSensorDetach(void* sensor)
{
    if (!sceneBridgeIsNull(sensor, __func__)) {
        fieldSensorOf(sensor)->detach();
    }
}

void InvFieldSensorSetPriority(void* sensor, unsigned int priority)
{
    if (!sceneBridgeIsNull(sensor, __func__)) {
        fieldSensorOf(sensor)->setPriority(priority);
    }
}

unsigned int InvFieldSensorGetPriority(void* sensor)
{
    return sceneBridgeIsNull(sensor, __func__) ? 0 : fieldSensorOf(sensor)->getPriority();
}

void* InvFieldSensorGetField(void* sensor)
{
    return sceneBridgeIsNull(sensor, __func__) ? nullptr : fieldSensorOf(sensor)->getAttachedField();
}

void InvDeleteFieldSensor(void* sensor)
{
    if (sensor) {
        static_cast<FieldSensor*>(fieldSensorOf(sensor))->deleteWhenIdle();
    }
}

// ---- Connections

int InvFieldConnectFrom(void* field, void* source)
{
    if (sceneBridgeIsNull(field, __func__) || sceneBridgeIsNull(source, __func__)) {
        return 0;
    }
    return fieldOf(field)->connectFrom(fieldOf(source));
}

int InvFieldConnectFromEngineOutput(void* field, void* output)
{
    if (sceneBridgeIsNull(field, __func__) || sceneBridgeIsNull(output, __func__)) {
        return 0;
    }
    return fieldOf(field)->connectFrom(static_cast<SoEngineOutput*>(output));
}

void InvFieldDisconnect(void* field)
{
    if (!sceneBridgeIsNull(field, __func__)) {
        fieldOf(field)->disconnect();
    }
}

int InvFieldIsConnected(void* field)
{
    return !sceneBridgeIsNull(field, __func__) && fieldOf(field)->isConnected();
}

void InvKXImageFieldConnectFromKX(void* imageField, void* kernelOutput)
{
    if (!sceneBridgeIsNull(imageField, __func__)) {
        imageFieldOf(imageField)->connectFromKX(kernelOutput);
    }
}

void InvKXImageFieldDisconnectFromKX(void* imageField)
{
    if (!sceneBridgeIsNull(imageField, __func__)) {
        imageFieldOf(imageField)->disconnectFromKX();
    }
}

void InvYTImageFieldConnectFromKX(void* imageField, void* kernelOutput)
{
    InvKXImageFieldConnectFromKX(imageField, kernelOutput);
}

void InvYTImageFieldDisconnectFromKX(void* imageField)
{
    InvKXImageFieldDisconnectFromKX(imageField);
}

// ---- Timer sensors

void* InvCreateTimerSensor(void* userData, InvSensorCB* callback)
{
    if (!callback) {
        sceneBridgeReport(__func__, ": no callback");
        return nullptr;
    }
    return static_cast<SoTimerSensor*>(new HandleSensor<SoTimerSensor>(userData, callback));
}

void InvTimerSensorSetInterval(void* sensor, int seconds, int microseconds)
{
    if (!sceneBridgeIsNull(sensor, __func__)) {
        timerSensorOf(sensor)->setInterval(SbTime(seconds, microseconds));
    }
}

void InvTimerSensorSchedule(void* sensor)
{
    if (!sceneBridgeIsNull(sensor, __func__)) {
        timerSensorOf(sensor)->schedule();
    }
}

void InvTimerSensorUnschedule(void* sensor)
{
    if (!sceneBridgeIsNull(sensor, __func__) && timerSensorOf(sensor)->isScheduled()) {
        timerSensorOf(sensor)->unschedule();
    }
}

void InvDeleteTimerSensor(void* sensor)
{
    if (!sceneBridgeIsNull(sensor, __func__)) {
        InvTimerSensorUnschedule(sensor);
        delete timerSensorOf(sensor);
    }
}

// ---- Queues

void InvSensorManagerSetChangedCB(InvQueueChangedCB* callback, void* userData)
{
    SoDB::getSensorManager()->setChangedCallback(callback, userData);
}

void* InvSensorManagerGetChangedCB()
{
    return nullptr;
}

int InvSensorManagerIsTimerSensorPending(double* secondsLeft)
{
    SbTime due;
    const bool isPending = SoDB::getSensorManager()->isTimerSensorPending(due);
    if (secondsLeft) {
        *secondsLeft = isPending ? (due - SbTime::getTimeOfDay()).getValue() : 0;
    }
    return isPending;
}

int InvSensorManagerIsDelaySensorPending()
{
    return SoDB::getSensorManager()->isDelaySensorPending();
}

int InvSensorManagerGetDelaySensorTimeout()
{
    struct timeval timeout;
    SoDB::getDelaySensorTimeout().getValue(&timeout);
    return int(timeout.tv_sec * 1000 + timeout.tv_usec / 1000);
}

void InvSensorManagerProcessTimerQueue()
{
    SoDB::getSensorManager()->processTimerQueue();
}

void InvSensorManagerProcessDelayQueue(int isIdle)
{
    SoDB::getSensorManager()->processDelayQueue(isIdle != 0);
}
