#pragma once

#include "kxBaseOp.h"
#include "KXDiagnosisExport.h"

namespace kx {

/// A snapshot of the trace buffer: the functions entered last, newest first, and those running, innermost first.
class KXDIAGNOSIS_EXPORT TraceView : public BaseOp
{
    KX_CLASS(TraceView, BaseOp)
public:
    TraceView();

    void handleNotification(Field* field) override;
    void activateAttachments() override;

    /// Empty when there is no colon, null for null.
    static const char* getRestAfterColon(const char* text);

    StringField* getTraceListFld() const { return _list; }
    StringField* getTraceStackFld() const { return _stack; }
    NotifyField* getUpdateFld() const { return _updateTrigger; }

private:
    void _update();

    StringField* _list;
    IntField* _listDepth;
    StringField* _stack;
    IntField* _stackDepth;
    BoolField* _clipList;
    BoolField* _clipStack;
    NotifyField* _updateTrigger;
};

} // namespace kx
