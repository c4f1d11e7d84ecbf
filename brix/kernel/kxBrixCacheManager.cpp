/*
 * Shows the limits and contents of two caches that the whole process shares, and empties them on
 * request. Each notification, whichever field it comes from, ends in updateCacheInfo(), which
 * applies the application's properties to the caches and then writes the fields from them. A size
 * typed into a field is therefore overwritten and changes no cache.
 */
#include "kxBrixCacheManager.h"

#include "bxTextureCache.h"
#include "bxVolumeDataCacheManager.h"
#include "bxVolumeRenderer.h"
#include "kxBrixVolume.h"
#include "kxTraceBuffer.h"

namespace kx {

KX_CLASS_SOURCE(BrixCacheManager)

BrixCacheManager::BrixCacheManager() : BaseOp(0, 0)
{
    KX_TRACE("BrixCacheManager::BrixCacheManager()");
    bxVolumeRenderer::globalInit();
    BrixVolume::updateCacheLimits();

    handleNotificationOff();
    FieldContainer& fields = getFieldContainer();
    _info = fields.addString("info");
    _clearCache = fields.addNotify("clearCache");
    _clearTextureCache = fields.addNotify("clearTextureCache");
    // No pointer is kept, because handleNotification() refreshes the texts for any field.
    fields.addNotify("updateInfo");
    _cacheSize = fields.addInt("cacheSize");
    _textureCacheSize = fields.addInt("textureCacheSize");
    showLimits();
    handleNotificationOn();
}

void BrixCacheManager::handleNotification(Field* field)
{
    KX_TRACE("BrixCacheManager::handleNotification()");
    if (field == _clearCache) {
        bxVolumeDataCacheManager::self()->clear();
    } else if (field == _clearTextureCache) {
        bxTextureCache::instance()->clear();
    }
    updateCacheInfo();
}

void BrixCacheManager::activateAttachments()
{
    updateCacheInfo();
    BaseOp::activateAttachments();
}

void BrixCacheManager::showLimits()
{
    // From bytes to MB: 524288000 >> 20 is 500.
    _cacheSize->setIntValue(KXint64(bxVolumeDataCacheManager::self()->getCacheLimit() >> 20));
    _textureCacheSize->setIntValue(KXint64(bxTextureCache::instance()->getTextureMemoryLimit() >> 20));
}

void BrixCacheManager::updateCacheInfo()
{
    KX_TRACE("BrixCacheManager::updateCacheInfo()");
    // Comes first, so that the sizes and texts below describe the caches under the current limits.
    BrixVolume::updateCacheLimits();
    showLimits();
    std::string nodeImages, textures;
    bxVolumeDataCacheManager::self()->getInfoString(nodeImages);
    bxTextureCache::instance()->getInfoString(textures);
    _info->setStringValue(nodeImages + '\n' + textures);
}

} // namespace kx
