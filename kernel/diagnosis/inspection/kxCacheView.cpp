/*
 * Ties a handful of fields to the page cache of the default host. An entered limit or level is
 * clamped on its way to the cache, and the cache's own value is then written back into the field.
 * Changes made elsewhere come in through _handleKXNotifyCB(). The methods that write fields on
 * such occasions hold a HandlingOff, so that their own writes are not handled as input.
 */
#include "kxCacheView.h"

#include "kxCacheSettings.h"
#include "kxHandlingOff.h"

namespace kx {

KX_CLASS_SOURCE(CacheView)

CacheView::CacheView() : BaseOp(0, 0)
{
    // The subscription exists before this body starts. With handling off, the callback returns
    // before it touches field pointers that are not set yet.
    const HandlingOff quiet(*this);
    FieldContainer& fields = getFieldContainer();
    _limit = fields.addInt("cacheSizeInKB");
    _used = fields.addInt("currentlyUsedCacheSizeInKB");
    _clearCache = fields.addNotify("clearTotalCache");
    _updateAll = fields.addNotify("updateAll");
    _optimization = fields.addInt("memoryOptimization");
    _autoCompute = fields.addBool("autoCompute");
    for (size_t priority = 0; priority < _shareOfPriority.size(); ++priority) {
        _shareOfPriority[priority] = fields.addProgress("usedCachePriority" + std::to_string(priority));
    }
    _utilization = fields.addProgress("cacheUtilizationAll");

    _limit->setIntValue(defaultCache().getMaxCacheSizeKB());
    _used->setIntValue(defaultCache().getCurrentCacheSizeKB());
    _optimization->setIntValue(defaultCache().getMemoryOptimizationLevel());
}

void CacheView::activateAttachments()
{
    // Also keeps the callback from replacing the stored level with the cache's while the limit is
    // being entered; the level is compared after that.
    const HandlingOff quiet(*this);
    BaseOp::activateAttachments();
    // A new module holds the cache's own values, which may lie outside of what a user can enter.
    if (_limit->getIntValue() != defaultCache().getMaxCacheSizeKB()) {
        handleNotification(_limit);
    }
    if (_optimization->getIntValue() != defaultCache().getMemoryOptimizationLevel()) {
        handleNotification(_optimization);
    }
    _showUse();
}

void CacheView::handleNotification(Field* field)
{
    const HandlingOff quiet(*this);
    const bool isAutomatic = _autoCompute->getBoolValue();
    if (field == _limit) {
        enterCacheLimit(_limit->getIntValue());
    }
    // With automatic updates on, a change of any field refreshes the display.
    if (field == _limit || field == _updateAll || isAutomatic) {
        _showUse();
    }
    if (field == _clearCache) {
        _clear();
    }
    if (field == _optimization) {
        enterOptimizationLevel(_optimization->getIntValue());
        // Shows the level the cache took: an entry of 12 is clamped to 9.
        _optimization->setIntValue(defaultCache().getMemoryOptimizationLevel());
    }
}

/// With the limit as it is now: somebody else may have set it.
void CacheView::_showUse()
{
    const Cache& cache = defaultCache();
    const KXint64 limit = cache.getMaxCacheSizeKB();
    const KXint64 used = cache.getCurrentCacheSizeKB();
    _limit->setIntValue(limit);
    _used->setIntValue(used);
    // A fraction, not a percentage: 512 KB used of 2048 give 0.25. The lower bound of 1 avoids a
    // division by zero.
    _utilization->setFloatValue(float(double(used) / double(std::max<KXint64>(limit, 1))));
    for (size_t priority = 0; priority < _shareOfPriority.size(); ++priority) {
        const double bytes = double(cache.getUsedBytes(int(priority)));
        // A share of what is used, not of the limit. Bytes are set against kilobytes, hence the
        // 1024: 1048576 bytes of 2048 KB used give 0.5. An empty cache shows 0.
        _shareOfPriority[priority]->setFloatValue(used ? float(bytes / (double(used) * 1024)) : 0);
    }
}

void CacheView::_clear()
{
    defaultCache().clearCache();
    _showUse();
    _autoCompute->setBoolValue(false);
}

void CacheView::_handleKXNotifyCB(unsigned code, void* user, void*, void*)
{
    // Notifications on other threads are dropped, not queued; the next refresh picks up the
    // change.
    if ((code != NotifyCacheLimit && code != NotifyCacheLevel) || !Host::isKernelThread()) {
        return;
    }
    // Values that are being loaded or applied have their turn first.
    CacheView& self = *static_cast<CacheView*>(user);
    if (self.isHandleNotificationOn() && self.getFieldContainer().isActive()) {
        const HandlingOff quiet(self);
        self._optimization->setIntValue(defaultCache().getMemoryOptimizationLevel());
        self._showUse();
    }
}

} // namespace kx
