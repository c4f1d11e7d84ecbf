#pragma once

#include "kxBaseOp.h"
#include "KXDiagnosisExport.h"

namespace kx {

/// Prints, reports, throws or ends the process at the press of a button, to try out whoever must cope with that.
///
/// "errorMessageType" is the error code of the messages, the exit code of "exitWithCode" and the int that
/// "executeErrThrow" throws. "debugPrint" and "assert" do nothing.
class KXDIAGNOSIS_EXPORT ErrorTest : public BaseOp
{
    KX_CLASS(ErrorTest, BaseOp)
public:
    ErrorTest();

    void handleNotification(Field* field) override;

    NotifyField& getStdCoutPrintFld() const { return *_stdCoutPrint; }
    NotifyField& getStdCerrPrintFld() const { return *_stdCerrPrint; }
    NotifyField& getOtherPrintFld() const { return *_otherPrint; }
    NotifyField& getDebugPrintFld() const { return *_debugPrint; }
    NotifyField& getInformationPrintFld() const { return *_informationPrint; }
    NotifyField& getWarningPrintFld() const { return *_warningPrint; }
    NotifyField& getErrorPrintFld() const { return *_errorPrint; }
    NotifyField& getFatalPrintFld() const { return *_fatalPrint; }
    NotifyField& getExit0Fld() const { return *_exit0; }
    NotifyField& getExit1Fld() const { return *_exit1; }
    NotifyField& getExitWithCodeFld() const { return *_exitWithCode; }
    NotifyField& getAbortFld() const { return *_abort; }
    NotifyField& getAssertFld() const { return *_assert; }
    NotifyField& getNullAccessFld() const { return *_nullAccess; }
    NotifyField& getExecuteThrowFld() const { return *_executeThrow; }
    NotifyField& getExecuteErrThrowFld() const { return *_executeErrThrow; }
    NotifyField& getExecuteMsgThrowFld() const { return *_executeMsgThrow; }
    EnumField& getMessTypeFld() const { return *_code; }
    StringField& getMessTextFld() const { return *_text; }

private:
    void _print(const Field* button) const;
    void _throw(const Field* button) const;
    void _endProcess(const Field* button) const;

    NotifyField* _stdCoutPrint;
    NotifyField* _stdCerrPrint;
    NotifyField* _otherPrint;
    NotifyField* _debugPrint;
    NotifyField* _informationPrint;
    NotifyField* _warningPrint;
    NotifyField* _errorPrint;
    NotifyField* _fatalPrint;
    NotifyField* _exit0;
    NotifyField* _exit1;
    NotifyField* _exitWithCode;
    NotifyField* _abort;
    NotifyField* _assert;
    NotifyField* _nullAccess;
    NotifyField* _executeThrow;
    NotifyField* _executeErrThrow;
    NotifyField* _executeMsgThrow;
    EnumField* _code;
    StringField* _text;
};

} // namespace kx
