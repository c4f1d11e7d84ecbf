/*
 * Notifies the attachments of each field, forwards and then backwards, and reports the fields
 * where that throws. It works either on the instance passed in, as a stage of another test, or on
 * a new one that it creates and deletes itself. The caller learns about a crash through the last
 * parameter.
 */
#include "kxFamilyTools.h"
#include "kxGeneralTester.h"

namespace kx {

unsigned GeneralTester::_fieldTouchTests(
    BaseOp& module, bool useItself, const std::string& suffix, bool countMemory, bool& crashed)
{
    if (suffix.empty()) {
        _showProgress("Testing field touches...");
    }
    // Overwrites what the caller had there, so an earlier crash would be forgotten; the other
    // tests call this only while nothing has crashed.
    crashed = false;
    if (!(_enabledTests & FieldTouches)) {
        return 0;
    }

    if (countMemory) {
        family::startCountingWithoutCache();
    }
    BaseOp* const target = useItself ? &module : createNewInstance(module, nullptr);
    if (target) {
        // Forwards, then backwards.
        const unsigned count = target->getFieldContainer().getSize();
        // Three fields are visited as 0, 1, 2, 2, 1, 0: step 3 gives 6 - 1 - 3 = 2.
        for (unsigned step = 0; step < 2 * count && !isTimeExceeded(); ++step) {
            Field* const field = target->getFieldContainer().getField(step < count ? step : 2 * count - 1 - step);
            if (field && !family::survives([field] { field->notifyAttachments(2); })) {
                crashed = true;
                getInfo().add(
                    TestInfos::FieldTouchFailed, "", TestInfos::Fatal, module.whoAmI(true), field->getName() + suffix);
            }
        }
    }
    if (!useItself && !family::survivesDeletion(target)) {
        crashed = true;
        family::reportCrash(getInfo(), module, " Error: Deleting\nan instance after touching all its fields failed.\n");
    }
    if (countMemory) {
        family::finishCountingWithoutCache();
    }
    if (!target) {
        return FieldTouches;
    }

    const std::string when = "After touching all fields and deleting the module";
    if (countMemory && !crashed) {
        checkAndAddLeak(*_module, when);
    }
    checkAndAddExceeds(*_module, when);
    return FieldTouches;
}

} // namespace kx
