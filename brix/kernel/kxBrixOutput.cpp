#include "kxBrixOutput.h"

#include "bxVolumeDataInterface.h"
#include "kxBrixVolume.h"

#include <utility>

namespace kx {

void BrixOutput::publish(std::shared_ptr<Base> object)
{
    if (object == _object) {
        return;
    }
    _formerObjects.push_back(std::exchange(_object, std::move(object)));
    // A change from inside a listener reaches the followers only when the outer one has been delivered.
    const bool isNested = std::exchange(_isPublishing, true);
    _field->setBaseValue(_object.get());
    _isPublishing = isNested;
    if (!isNested) {
        _formerObjects.clear();
    }
}

void BrixOutput::publishVolume(const bxVolumeDataInterface& volume)
{
    struct Owner
    {
        explicit Owner(const bxVolumeDataInterface& source) : handle(source), object(&handle) {}

        bxVolumeDataInterface handle;
        BrixVolume object;
    };
    const auto owner = std::make_shared<Owner>(volume);
    publish({owner, &owner->object});
}

} // namespace kx
