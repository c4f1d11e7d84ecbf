#pragma once

#include "kxBaseOp.h"
#include "KXDiagnosisExport.h"
#include "kxSubscription.h"

#include <array>

namespace kx {

/// Shows on demand how full the page cache is, sets its limit and clears it.
///
/// Limit and level follow the cache: they are stored with a network, which must not bring back earlier ones.
class KXDIAGNOSIS_EXPORT CacheView : public BaseOp
{
    KX_CLASS(CacheView, BaseOp)
public:
    CacheView();

    void handleNotification(Field* field) override;
    void activateAttachments() override;

    IntField* getCacheSizeInKBFld() const { return _limit; }
    IntField* getCurrentUsedCacheFld() const { return _used; }
    IntField* getMemoryOptFld() const { return _optimization; }
    NotifyField* getClearCacheFld() const { return _clearCache; }
    NotifyField* getUpdateAllFld() const { return _updateAll; }
    BoolField* getBoolFld() const { return _autoCompute; }
    ProgressField* getProgressBarCacheUtilizeFld() const { return _utilization; }
    ProgressField* getProgressBarPriorityFlds(size_t priority) const
    {
        return priority < _shareOfPriority.size() ? _shareOfPriority[priority] : nullptr;
    }

private:
    void _showUse();
    void _clear();
    static void _handleKXNotifyCB(unsigned code, void* user, void*, void*);

    IntField* _limit;
    IntField* _used;
    NotifyField* _clearCache;
    NotifyField* _updateAll;
    IntField* _optimization;
    BoolField* _autoCompute;
    std::array<ProgressField*, 10> _shareOfPriority;
    ProgressField* _utilization;
    Subscription _subscription{this, _handleKXNotifyCB};
};

} // namespace kx
