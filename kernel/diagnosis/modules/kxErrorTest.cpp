#include "kxErrorTest.h"

#include "kxErrorOutput.h"
#include "kxHandlingOff.h"

#include <csignal>
#include <cstdlib>
#include <iostream>

namespace kx {

KX_CLASS_SOURCE(ErrorTest)

ErrorTest::ErrorTest() : BaseOp(0, 0)
{
    const HandlingOff quiet(*this);
    FieldContainer& fields = getFieldContainer();
    _stdCoutPrint = fields.addNotify("stdCoutPrint");
    _stdCerrPrint = fields.addNotify("stdCerrPrint");
    _otherPrint = fields.addNotify("otherPrint");
    _debugPrint = fields.addNotify("debugPrint");
    _informationPrint = fields.addNotify("informationPrint");
    _warningPrint = fields.addNotify("warningPrint");
    _errorPrint = fields.addNotify("errorPrint");
    _fatalPrint = fields.addNotify("fatalPrint");
    _exit0 = fields.addNotify("exit0");
    _exit1 = fields.addNotify("exit1");
    _exitWithCode = fields.addNotify("exitWithCode");
    _abort = fields.addNotify("abort");
    _assert = fields.addNotify("assert");
    _nullAccess = fields.addNotify("nullAccess");
    _executeThrow = fields.addNotify("executeThrow");
    _executeErrThrow = fields.addNotify("executeErrThrow");
    _executeMsgThrow = fields.addNotify("executeMsgThrow");
    _code = fields.addEnum("errorMessageType", KXGetErrorCodeDescriptionTable(), KXGetNumErrorCodes());
    _text = fields.addString("errorMessageText");

    _text->setStringValue("Default Message Text");
}

void ErrorTest::handleNotification(Field* field)
{
    _print(field);
    _throw(field);
    _endProcess(field);
}

void ErrorTest::_print(const Field* button) const
{
    const std::string text = _text->getStringValue();
    const int code = _code->getEnumValue();
    if (button == _stdCoutPrint) {
        std::cout << text << std::flush;
    } else if (button == _stdCerrPrint) {
        std::cerr << text << std::flush;
    } else if (button == _otherPrint) {
        KXErrorOutput.printAndNotify(
            KX_OTHER, "KX", "<FunctionPrefix>", "<FunctioName:Here 'ErrorTest::handleNotification'", text,
            "<HandlingInfos>", "kxErrorTest", __LINE__, nullptr, nullptr, code);
    }
    const std::pair<const Field*, KXMessageType> messageButtons[] = {
        {_informationPrint, KX_INFORMATION},
        {_warningPrint, KX_WARNING},
        {_errorPrint, KX_ERROR},
        {_fatalPrint, KX_FATAL}};
    for (const auto& [messageButton, type] : messageButtons) {
        if (button == messageButton) {
            KXErrorOutput.printAndNotify(
                type, "KX", "Function=", "ErrorTest::handleNotification", code, text, "kxErrorTest", __LINE__);
        }
    }
}

void ErrorTest::_throw(const Field* button) const
{
    if (button == _executeErrThrow) {
        throw _code->getEnumValue();
    }
    if (button == _executeMsgThrow) {
        throw _text->getStringValue();
    }
}

void ErrorTest::_endProcess(const Field* button) const
{
    if (button == _exit0) {
        std::exit(0);
    } else if (button == _exit1) {
        std::exit(1);
    } else if (button == _exitWithCode) {
        std::exit(_code->getEnumValue());
    } else if (button == _abort) {
        std::abort();
    } else if (button == _nullAccess) {
        std::raise(SIGSEGV);
    } else if (button == _executeThrow) {
        std::terminate();
    }
}

} // namespace kx
