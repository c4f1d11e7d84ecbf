#pragma once

#include "kxBase.h"
#include "KXBrixExport.h"

#include <cstdint>

class bxVolumeDataInterface;

namespace kx {

/// Carries a large volume from the module that built or loaded it to modules and scene nodes, through base fields.
///
/// That module owns both this object and the handle, and clears its output field before it frees them. A copy of the
/// handle keeps the volume alive beyond that.
class KXBRIX_EXPORT BrixVolume : public Base
{
    KX_CLASS(BrixVolume, Base)
public:
    explicit BrixVolume(bxVolumeDataInterface* volume);

    /// Null for null and for an object of another type.
    static BrixVolume* from(Base* object);
    /// Sizes the caches of node images and of textures by the application's properties.
    static void updateCacheLimits();

    bxVolumeDataInterface* getVolume() const { return _volume; }
    /// Tells objects apart that had the same address. A copy has that of its source.
    uint32_t getSerialNumber() const { return _serialNumber; }

private:
    static uint32_t _serialNumberGlobal;

    bxVolumeDataInterface* _volume;
    uint32_t _serialNumber;
};

} // namespace kx
