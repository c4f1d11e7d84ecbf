#pragma once

#include "kxFieldContainer.h"

#include <memory>

class bxVolumeDataInterface;

namespace kx {

/// A base field of a module together with the object that it names. An object is freed only after everybody who
/// follows the field has heard of the next one, so no field is left with it and the next one has another address.
class BrixOutput
{
public:
    BrixOutput() = default;
    ~BrixOutput() { clear(); }
    BrixOutput(const BrixOutput&) = delete;

    void addField(FieldContainer& fields, const char* name) { _field = fields.addBase(name); }

    /// Listeners run meanwhile, and may publish again.
    void publish(std::shared_ptr<Base> object);
    /// In a new BrixVolume.
    void publishVolume(const bxVolumeDataInterface& volume);
    void clear() { publish(nullptr); }
    bool hasObject() const { return bool(_object); }

private:
    BaseField* _field = nullptr;
    std::shared_ptr<Base> _object;
    std::vector<std::shared_ptr<Base>> _formerObjects;
    bool _isPublishing = false;
};

} // namespace kx
