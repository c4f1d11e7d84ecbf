#pragma once

#include "kxFieldNotificationRecord.h"
#include "kxSubscription.h"

namespace kx {

/// Records every field notification between two presses of its button, and then shows them as a table.
class KXDIAGNOSIS_EXPORT FieldTracer : public BaseOp
{
    KX_CLASS(FieldTracer, BaseOp)
public:
    FieldTracer();

    void handleNotification(Field* field) override;
    void activateAttachments() override;

    NotifyField* getStartStopTracingFld() const { return _startStopTracing; }
    BoolField* getIsTracingOnFld() const { return _isTracingActive; }
    StringField* getNotificationListFld() const { return _notificationList; }

private:
    void _updateNotificationListFld();
    static void _handleKXNotifyCB(unsigned code, void* user, void* module, void* field);

    NotifyField* _startStopTracing = getFieldContainer().addNotify("startStopTracing");
    BoolField* _isTracingActive = getFieldContainer().addBool("isTracingActive");
    StringField* _notificationList = getFieldContainer().addString("notificationList");
    std::vector<FieldNotificationRecord> _records;
    Subscription _subscription{this, _handleKXNotifyCB};
};

} // namespace kx
