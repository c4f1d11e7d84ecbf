/*
 * Stores the links between fields and delivers changes along them. A setter ends in valueSet(),
 * which picks a cause for notify(); that runs rounds of deliver() until nobody changes the value
 * any more. While this lasts, _delivery points to an object on the stack through which the code
 * learns that the field was deleted or set again. Links are kept at both ends, so both must be
 * changed together. Lists of destinations and sensors never shrink during a delivery but get null
 * gaps, which the end of the delivery removes.
 */
#include "kxField.h"

#include "kxBaseOp.h"
#include "kxErrorOutput.h"
#include "kxFieldContainer.h"
#include "kxNotifications.h"
#include "kxNotify.h"

#include <algorithm>
#include <utility>

namespace kx {

KX_ABSTRACT_CLASS_SOURCE(Field)

bool Field::_areNotificationsEnabled = true;
// One flag for the whole process. changeFromOutside() raises it and notify() lowers it before
// telling anybody, so setters called in response do not count as set from outside.
bool Field::_isSetFromOutside = false;

/// One notification under way. The field's destructor clears `field`, so that whoever is telling others can stop.
struct Field::Delivery
{
    // A field has one delivery at a time; callers look at _delivery before they make one.
    explicit Delivery(Field& f) : field(&f) { f._delivery = this; }
    // Only now may the lists close up, as the loops over them go by index. If the field is gone,
    // so are its lists.
    ~Delivery()
    {
        if (!field) {
            return;
        }
        field->_delivery = nullptr;
        auto& destinations = field->_destinations;
        destinations.erase(std::remove(destinations.begin(), destinations.end(), nullptr), destinations.end());
        auto& sensors = field->_sensors;
        sensors.erase(std::remove(sensors.begin(), sensors.end(), nullptr), sensors.end());
    }

    Field* field;
    bool isChangedAgain = false;
};

Field::Field(const std::string& name) : _name(name) {}

Field::Field(const Field& other) : _name(other._name) {}

// Takes the name only; container, connections and sensors stay those of this field.
Field& Field::operator=(const Field& other)
{
    _name = other._name;
    return *this;
}

Field::~Field()
{
    // Tells the functions still running further up the stack not to touch this field again. As
    // _delivery stays set, isolate() leaves its lists uncleared, and they go with the field.
    if (_delivery) {
        _delivery->field = nullptr;
    }
    isolate();
    if (_container) {
        _container->forget(*this);
    }
}

void Field::isolate()
{
    leaveFollowers();
    for (FieldSensor*& sensor : _sensors) {
        if (sensor) {
            std::exchange(sensor, nullptr)->field = nullptr;
        }
    }
    for (Field* source : _sources) {
        // The source may be in the middle of telling its destinations, so it decides itself
        // whether to erase or leave a gap.
        source->removeFrom(source->_destinations, this);
    }
    _sources.clear();
    for (Field*& destination : _destinations) {
        if (destination) {
            auto& sources = std::exchange(destination, nullptr)->_sources;
            // Erasing is fine here, since no delivery walks through the sources. The entry is
            // there because linkTo() enters both ends.
            sources.erase(std::find(sources.begin(), sources.end(), this));
        }
    }
    if (_delivery) {
        return; // which takes the gaps out of the lists
    }
    _sensors.clear();
    _destinations.clear();
}

int Field::getNumbers(double* /*numbers*/, int /*size*/) const
{
    return 0;
}

void Field::copyValue(const Field& source)
{
    setFromOutside(source.getStringValue());
}

BaseOp* Field::getBaseOp() const
{
    return _container ? _container->getBaseOp() : nullptr;
}

int Field::isActiveAttachments() const
{
    return !_container || _container->isActive();
}

void Field::notifyAttachments(int /*strength*/)
{
    notify(Cause::Announced);
}

void Field::touch()
{
    notify(Cause::Outside);
}

void Field::setFromOutside(const std::string& text)
{
    changeFromOutside([&] { setStringValue(text); });
}

void Field::valueSet(bool hasChanged)
{
    // Setting 5 over 5 is Outside for a user and Announced for the module itself; 6 over 5 is
    // Changed for both.
    notify(hasChanged ? Cause::Changed : _isSetFromOutside ? Cause::Outside : Cause::Announced);
}

void Field::notify(Cause cause)
{
    _isSetFromOutside = false;
    passStaleness();
    if (!_areNotificationsEnabled) {
        return;
    }
    if (_delivery) {
        // Only another value asks for a further round. This lets rings come to rest: a is set to 5
        // and tells b, b hands 5 back, a's setter reports no change, and it ends here.
        if (cause == Cause::Changed) {
            _delivery->isChangedAgain = true;
        }
        return;
    }
    const int mostRounds = 100;
    Delivery delivery(*this);
    for (int round = 1;; ++round) {
        delivery.isChangedAgain = false;
        deliver(cause, delivery);
        // The field is asked for first, as after its deletion only the local `delivery` may still
        // be read.
        if (!delivery.field || !delivery.isChangedAgain) {
            return;
        }
        if (round == mostRounds) {
            break;
        }
        cause = Cause::Changed;
    }
    KXErrorOutput.printAndNotify(
        KX_ERROR, "KX", "Function=", "Field::notify()", KX_INVALID_RECURSION,
        "Whoever is told of a change of field '" + _name + "' changes it again, without end. Leaving it as it is.",
        __FILE__, __LINE__);
}

// Any callback may delete this field, so delivery.field is looked at after each one, before a
// member is used again.
void Field::deliver(Cause cause, const Delivery& delivery)
{
    if (KXNotify.getNumNotifyCBs()) {
        KXNotify.notify(NotifyFieldNotified, getBaseOp(), this);
        if (!delivery.field) {
            return;
        }
    }
    if (isActiveAttachments()) {
        tellModule(cause);
        if (delivery.field) {
            tellDestinations(delivery);
        }
    } else {
        // Module and connected fields are left out for now, while the sensors below are still
        // told.
        _isMissed = true;
    }
    if (!delivery.field) {
        return;
    }
    // Sensors attached during the round wait for the next one. The index stays valid, as detached
    // sensors leave a gap and the list may move in memory.
    const size_t count = _sensors.size();
    for (size_t i = 0; i < count; ++i) {
        if (const FieldSensor* sensor = _sensors[i]) {
            sensor->cb(sensor->user, this);
        }
        if (!delivery.field) {
            return;
        }
    }
}

void Field::tellModule(Cause cause)
{
    if (BaseOp* module = getBaseOp()) {
        module->hear(*this, cause == Cause::Announced);
    }
}

void Field::tellDestinations(const Delivery& delivery)
{
    const size_t count = _destinations.size();
    for (size_t i = 0; i < count; ++i) {
        if (Field* destination = _destinations[i]) {
            destination->copyValue(*this);
        }
        if (!delivery.field) {
            return;
        }
    }
}

// Hands the present value to the connected fields once, however many changes they missed. Sensors
// were told at the time.
void Field::tellWhatWasMissed()
{
    if (!_isMissed) {
        return;
    }
    _isMissed = false;
    if (_delivery) {
        return;
    }
    Delivery delivery(*this);
    tellDestinations(delivery);
}

void Field::attachField(Field& source, int /*mode*/)
{
    if (&source == this) {
        return;
    }
    linkTo(source);
    copyValue(source);
}

// Enters the link at both ends and refuses a second one to the same source, so removing a single
// entry is enough to end it.
void Field::linkTo(Field& source)
{
    if (&source == this || std::find(_sources.begin(), _sources.end(), &source) != _sources.end()) {
        return;
    }
    _sources.push_back(&source);
    source._destinations.push_back(this);
}

void Field::detachSourceFields()
{
    while (!_sources.empty()) {
        Field* source = _sources.back();
        // Off the list before sourceDetached() is called, so that an override finds the link
        // already ended.
        _sources.pop_back();
        source->removeFrom(source->_destinations, this);
        sourceDetached(*source);
    }
}

void Field::sourceDetached(Field& /*source*/) {}

Field* Field::getSourceField(int i) const
{
    return i >= 0 && i < getNumSourceFields() ? _sources[size_t(i)] : nullptr;
}

Field* Field::getDestinationField(int i) const
{
    return i >= 0 && i < getNumDestinationFields() ? _destinations[size_t(i)] : nullptr;
}

// To be called on the owner of the list, because it is the owner's delivery that decides between a
// gap and erasing.
template <class Item> void Field::removeFrom(std::vector<Item*>& list, const Item* item)
{
    const auto at = std::find(list.begin(), list.end(), item);
    if (at == list.end()) {
        return;
    }
    if (_delivery) {
        *at = nullptr;
    } else {
        list.erase(at);
    }
}

void SensorLink::attach(FieldSensor& sensor, Field& field)
{
    if (sensor.field == &field) {
        return;
    }
    detach(sensor);
    sensor.field = &field;
    field._sensors.push_back(&sensor);
}

void SensorLink::detach(FieldSensor& sensor)
{
    if (!sensor.field) {
        return;
    }
    sensor.field->removeFrom(sensor.field->_sensors, &sensor);
    sensor.field = nullptr;
}

} // namespace kx
