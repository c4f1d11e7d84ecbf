/*
 * Connects text fields to a lookup table held in an LUTPointsFunction member. Changes to the
 * points or the relative flag, and activation of attachments, run update(), which passes both to
 * the function, puts "ok" or its fault in the status, and then notifies outLUT.
 */
#include "LUTPoints.h"

#include "kxModuleLibrary.h"

namespace kx {

KX_CLASS_SOURCE(LUTPoints)

LUTPoints::LUTPoints()
{
    handleNotificationOff();
    FieldContainer& fields = getFieldContainer();
    _points = fields.addString("points");
    _relative = fields.addBool("relative");
    _status = fields.addString("status");
    _outLUT = fields.addBase("outLUT");
    _points->setStringValue("0 0 0 0 0; 255 1 1 1 1");
    _outLUT->setBaseValue(&_function);
    update();
    handleNotificationOn();
}

LUTPoints::~LUTPoints()
{
    // The field points to a member, which is destroyed before the base class.
    _outLUT->setBaseValue(nullptr);
}

void LUTPoints::handleNotification(Field* field)
{
    if (field == _points || field == _relative) {
        update();
    }
}

void LUTPoints::activateAttachments()
{
    update();
    Engine::activateAttachments();
}

void LUTPoints::update()
{
    _function.setRelative(_relative->getBoolValue());
    const std::string fault = _function.setPoints(_points->getStringValue());
    _status->setStringValue(fault.empty() ? "ok" : fault);
    _outLUT->notifyAttachments();
}

} // namespace kx

KX_MODULE_LIBRARY(KXLUTModules)
{
    kx::LUTPointsFunction::initClass();
    kx::LUTPoints::initClass();
}
