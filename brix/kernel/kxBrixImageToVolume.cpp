#include "kxBrixImageToVolume.h"

#include "bxKXImageLoader.h"
#include "bxVolumeRenderer.h"
#include "kxBrixVolume.h"
#include "kxTimeCounter.h"
#include "kxTraceBuffer.h"

#include <sstream>

namespace kx {

KX_CLASS_SOURCE(BrixImageToVolume)

BrixImageToVolume::BrixImageToVolume() : BaseOp(1, 0)
{
    KX_TRACE("BrixImageToVolume::BrixImageToVolume()");
    bxVolumeRenderer::globalInit();
    BrixVolume::updateCacheLimits();

    handleNotificationOff();
    FieldContainer& fields = getFieldContainer();
    _force8Bit = fields.addBool("force8bit");
    _progress = fields.addProgress("progress");
    _creation.addLayout(fields);
    _creation.addParentComputation(fields);
    _status = fields.addString("status");
    _status->setStringValue("ready.");
    _outVolume.addField(fields, "outVolume");
    _update = fields.addNotify("update");
    handleNotificationOn();
}

void BrixImageToVolume::handleNotification(Field* field)
{
    if (field == _update) {
        readVolumeFromKX();
    }
}

void BrixImageToVolume::readVolumeFromKX()
{
    KX_TRACE("BrixImageToVolume::readVolumeFromKX()");
    if (!getUpdatedInImg(0)) {
        return;
    }
    const TimeCounter time;
    // Two volumes may not fit into memory.
    _outVolume.clear();
    std::unique_ptr<bxVolumeDataInterface> volume;
    {
        bxKXImageLoader loader(*this, _progress);
        loader.setForce8Bit(_force8Bit->getBoolValue());
        volume.reset(bxVolumeRenderer::createVolumeFromLoader(loader, _creation.getSettings()));
    }
    if (!volume) {
        _status->setStringValue("error when creating volume");
        _progress->setFloatValue(0);
        return;
    }
    std::ostringstream status;
    status << "creation took " << time.getRunningTimeInSeconds();
    _status->setStringValue(status.str());
    _progress->setFloatValue(1);
    _outVolume.publishVolume(*volume);
}

} // namespace kx
