/*
 * Gives each volume object a number of its own, recovers such objects from untyped base fields,
 * and sets the limits of the two shared caches from the application's properties.
 */
#include "kxBrixVolume.h"

#include "bxTextureCache.h"
#include "bxVolumeDataCacheManager.h"
#include "kxApplicationProperties.h"

#include <algorithm>
#include <cmath>

namespace kx {

KX_ABSTRACT_CLASS_SOURCE(BrixVolume)

uint32_t BrixVolume::_serialNumberGlobal = 1;

// The remainder keeps the number within a signed 32-bit integer: after 2147483647 comes 0.
BrixVolume::BrixVolume(bxVolumeDataInterface* volume)
    : _volume(volume), _serialNumber(_serialNumberGlobal++ % (1u << 31))
{
}

BrixVolume* BrixVolume::from(Base* object)
{
    const RuntimeType* const type = object ? object->getTypeId() : nullptr;
    return type && type->isDerivedFrom(getClassTypeId()) ? static_cast<BrixVolume*>(object) : nullptr;
}

void BrixVolume::updateCacheLimits()
{
    const auto property = [](const char* name, int defaultValue) {
        return std::max(ApplicationProperties::getInt(name, defaultValue), 0);
    };
    // The defaults give 90 % of 128 MB, 115.2, rounded up to 116. The cap below keeps the shift to
    // bytes from overflowing.
    const double textureMegabytes =
        std::ceil(property("BrixTextureCachePercentage", 90) / 100.0 * property("TextureMemoryInMB", 128));
    bxTextureCache::instance()->setTextureMemoryLimit(std::min(uint64_t(textureMegabytes), UINT64_MAX >> 20) << 20);

    bxVolumeDataCacheManager& nodeImages = *bxVolumeDataCacheManager::self();
    nodeImages.setCacheLimit(uint64_t(property("BrixVolumeDataCacheInMB", 500)) << 20);
    nodeImages.flush();
}

} // namespace kx
