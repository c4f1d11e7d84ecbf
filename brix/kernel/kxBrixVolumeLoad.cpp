#include "kxBrixVolumeLoad.h"

#include "bxVolumeRenderer.h"
#include "kxBrixVolume.h"
#include "kxTraceBuffer.h"

namespace kx {

KX_CLASS_SOURCE(BrixVolumeLoad)

BrixVolumeLoad::BrixVolumeLoad()
{
    KX_TRACE("BrixVolumeLoad::BrixVolumeLoad()");
    bxVolumeRenderer::globalInit();
    BrixVolume::updateCacheLimits();

    handleNotificationOff();
    FieldContainer& fields = getFieldContainer();
    _filename = fields.addString("filename");
    _dataInfo = fields.addString("dataInfo");
    _isValid = fields.addBool("isValid");
    _maxDepth = fields.addInt("maxDepth");
    _outVolume.addField(fields, "outVolume");
    _close = fields.addNotify("close");
    handleNotificationOn();
}

void BrixVolumeLoad::handleNotification(Field* field)
{
    if (field == _filename) {
        openCacheFile();
    } else if (field == _close) {
        closeCacheFile();
    }
}

void BrixVolumeLoad::activateAttachments()
{
    // First, so that followers hear of it at once when a former volume goes.
    Engine::activateAttachments();
    if (!_filename->getStringValue().empty()) {
        openCacheFile();
    }
}

void BrixVolumeLoad::openCacheFile()
{
    KX_TRACE("BrixVolumeLoad::openCacheFile()");
    _outVolume.clear();
    bxVolumeDataInterface volume;
    const bool isOpen = volume.loadDataFromCacheFile(_filename->getStringValue());
    std::string info;
    volume.getInfo(info);
    _dataInfo->setStringValue(isOpen ? info : "error loading cache file");
    _isValid->setBoolValue(isOpen);
    _maxDepth->setIntValue(isOpen ? volume.getMaxDepth() : 0);
    if (isOpen) {
        _outVolume.publishVolume(volume);
    }
}

void BrixVolumeLoad::closeCacheFile()
{
    KX_TRACE("BrixVolumeLoad::closeCacheFile()");
    _outVolume.clear();
    _dataInfo->setStringValue("cache file closed");
}

} // namespace kx
