#pragma once

#include "kxBaseOp.h"
#include "KXDiagnosisExport.h"

namespace kx {

/// Makes messages that carry an object, such as an image or a field, describe it. One instance at a time is in charge.
class KXDIAGNOSIS_EXPORT RuntimeDump : public BaseOp
{
    KX_CLASS(RuntimeDump, BaseOp)
public:
    RuntimeDump();
    ~RuntimeDump() override;

    void handleNotification(Field* field) override;
    void activateAttachments() override;

    StringField* getInfoFld() const { return _stateInfo; }
    BoolField* getInstallDumpFunctionFld() const { return _installDumpFunction; }

private:
    /// Both say how it went.
    const char* _install();
    const char* _uninstall();
    static char* _dump(const void* object, const RuntimeType* type);

    StringField* _stateInfo;
    BoolField* _installDumpFunction;
    static const RuntimeDump* _responsible;
};

} // namespace kx
