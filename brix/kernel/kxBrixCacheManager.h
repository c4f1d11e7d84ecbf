#pragma once

#include "kxBaseOp.h"

namespace kx {

/// Shows and empties the process's caches of node images and of textures. Their limits are the application's
/// properties: the fields only show them.
class BrixCacheManager : public BaseOp
{
    KX_CLASS(BrixCacheManager, BaseOp)
public:
    BrixCacheManager();

protected:
    void handleNotification(Field* field) override;
    void activateAttachments() override;

private:
    void updateCacheInfo();
    void showLimits();

    StringField* _info;
    NotifyField* _clearCache;
    NotifyField* _clearTextureCache;
    IntField* _cacheSize;
    IntField* _textureCacheSize;
};

} // namespace kx
