/*
 * Turns the input image into an octree in memory and publishes it for other modules. Touching
 * "update" leads to readVolumeFromKX(), which drops the former volume, lets the renderer pull
 * voxels through a bxKXImageLoader, and publishes the result or reports the fault. Because the
 * host runs during a build, _isBuilding keeps a second one from starting inside the first.
 */
#include "kxBrixImageToVolume.h"

#include "bxKXImageLoader.h"
#include "bxVolumeRenderer.h"
#include "kxBrixVolume.h"
#include "kxTimeCounter.h"
#include "kxTraceBuffer.h"

#include <iomanip>
#include <malloc.h>
#include <sstream>

namespace kx {

KX_CLASS_SOURCE(BrixImageToVolume)

BrixImageToVolume::BrixImageToVolume() : BaseOp(1, 0)
{
    KX_TRACE("BrixImageToVolume::BrixImageToVolume()");
    bxVolumeRenderer::globalInit();
    BrixVolume::updateCacheLimits();

    // Off until all fields exist, so that the handler never runs with pointers that aren't set
    // yet.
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
        // During a build, a change of the input is left to the loader's own sensor, which makes
        // the build fail. Without a volume there is nothing that could be out of date.
        readVolumeFromKX();
    } else if (field == getInputField(0) && !_isBuilding && _outVolume.hasObject()) {
        _status->setStringValue("the volume is of another image, build it anew");
        _progress->setFloatValue(0);
    }
}

void BrixImageToVolume::deactivateAttachments()
{
    if (_outVolume.hasObject()) {
        _outVolume.clear();
        // The heap would keep what the volume gives back.
        malloc_trim(0);
        _status->setStringValue("ready.");
        _progress->setFloatValue(0);
    }
    BaseOp::deactivateAttachments();
}

void BrixImageToVolume::readVolumeFromKX()
{
    KX_TRACE("BrixImageToVolume::readVolumeFromKX()");
    // A running build goes on, and the status says so.
    if (_isBuilding || !getUpdatedInImg(0)) {
        return;
    }
    const TimeCounter time;
    _isBuilding = true;
    _status->setStringValue("building");
    // Two volumes may not fit into memory.
    _outVolume.clear();
    std::unique_ptr<bxVolumeDataInterface> volume;
    std::string fault;
    {
        // The block ends the loader's life, and with it the sensor on the input, before the fields
        // are set and listeners run.
        bxKXImageLoader loader(*this, _progress);
        loader.setForce8Bit(_force8Bit->getBoolValue());
        volume.reset(bxVolumeRenderer::createVolumeFromLoader(loader, _creation.getSettings(), &fault));
        fault = volume ? "" : loader.reportFailure(fault);
    }
    // Reset before the outcome is shown, so that a listener may start the next build.
    _isBuilding = false;
    if (!volume) {
        _status->setStringValue("error when creating volume: " + fault);
        _progress->setFloatValue(0);
        return;
    }
    std::ostringstream status;
    status << "creation took " << std::fixed << std::setprecision(1) << time.getRunningTimeInSeconds() << " s";
    _status->setStringValue(status.str());
    _progress->setFloatValue(1);
    // Comes last: a listener that touches "update" from here starts a nested build, whose status
    // must not be overwritten. The output keeps its own copy of the handle, so this one may go.
    _outVolume.publishVolume(*volume);
}

} // namespace kx
