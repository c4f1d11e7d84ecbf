/*
 * Writes a text about the volume at its input field, both when that field is notified and when the
 * module is activated. BrixVolume::from() yields null for an empty field or a foreign object; the
 * text is then empty and "isValid" false.
 */
#include "kxBrixVolumeInfo.h"

#include "bxVolumeDataInterface.h"
#include "kxBrixVolume.h"
#include "kxTraceBuffer.h"

namespace kx {

KX_CLASS_SOURCE(BrixVolumeInfo)

BrixVolumeInfo::BrixVolumeInfo()
{
    KX_TRACE("BrixVolumeInfo::BrixVolumeInfo()");
    handleNotificationOff();
    FieldContainer& fields = getFieldContainer();
    _isValid = fields.addBool("isValid");
    _inVolume = fields.addBase("inVolume");
    _info = fields.addString("info");
    handleNotificationOn();
}

void BrixVolumeInfo::handleNotification(Field* field)
{
    if (field == _inVolume) {
        describeVolume();
    }
}

void BrixVolumeInfo::activateAttachments()
{
    Engine::activateAttachments();
    describeVolume();
}

void BrixVolumeInfo::describeVolume()
{
    KX_TRACE("BrixVolumeInfo::describeVolume()");
    const BrixVolume* const object = BrixVolume::from(_inVolume->getBaseValue());
    std::string info;
    if (object) {
        object->getVolume()->getInfo(info);
    }
    // Set before "isValid", so that whoever listens to that finds the matching text.
    _info->setStringValue(info);
    _isValid->setBoolValue(object != nullptr);
}

} // namespace kx
