/*
 * Opens a cache file and publishes its volume. The name comes from "filename" or, if that contains
 * a variable, from "trueFilename"; path() makes this choice for every opening. openCacheFile()
 * drops the old volume, loads the new one, fills the describing fields and publishes last.
 */
#include "kxBrixVolumeLoad.h"

#include "bxVolumeRenderer.h"
#include "kxBrixVolume.h"
#include "kxFilenameVariables.h"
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
    _trueFilename = fields.addString("trueFilename");
    _dataInfo = fields.addString("dataInfo");
    _isValid = fields.addBool("isValid");
    _maxDepth = fields.addInt("maxDepth");
    _outVolume.addField(fields, "outVolume");
    _close = fields.addNotify("close");
    handleNotificationOn();
}

void BrixVolumeLoad::handleNotification(Field* field)
{
    // Decides which field may open a file: a change of "trueFilename" is ignored while "filename"
    // has no variable.
    const bool hasVariable = hasFilenameVariable(_filename->getStringValue());
    if (field == _filename && hasVariable) {
        // Until the script has set it anew, which opens the file.
        handleNotificationOff();
        // Set silently, or the handler would take the change as a request to open an empty path.
        _trueFilename->setStringValue("");
        handleNotificationOn();
    } else if (field == _filename || (field == _trueFilename && hasVariable)) {
        openCacheFile();
    } else if (field == _close) {
        closeCacheFile();
    }
}

void BrixVolumeLoad::activateAttachments()
{
    // First, so that followers hear of it at once when a former volume goes.
    Engine::activateAttachments();
    // Without a name, the describing fields stay as they are instead of reporting an error.
    if (!path().empty()) {
        openCacheFile();
    }
}

std::string BrixVolumeLoad::path() const
{
    const std::string name = _filename->getStringValue();
    return hasFilenameVariable(name) ? _trueFilename->getStringValue() : name;
}

void BrixVolumeLoad::openCacheFile()
{
    KX_TRACE("BrixVolumeLoad::openCacheFile()");
    // Comes before loading, so followers let go of the former volume first, and a failed load
    // leaves the output empty.
    _outVolume.clear();
    bxVolumeDataInterface volume;
    const bool isOpen = volume.loadDataFromCacheFile(path());
    std::string info;
    volume.getInfo(info);
    _dataInfo->setStringValue(isOpen ? info : "error loading cache file");
    _isValid->setBoolValue(isOpen);
    _maxDepth->setIntValue(isOpen ? volume.getMaxDepth() : 0);
    if (isOpen) {
        // By now the other fields describe this volume, so followers can rely on them. The
        // published object copies the handle, which is local here.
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
