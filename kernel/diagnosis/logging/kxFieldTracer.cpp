#include "kxFieldTracer.h"

namespace kx {

KX_CLASS_SOURCE(FieldTracer)

FieldTracer::FieldTracer() : BaseOp(0, 0) {}

void FieldTracer::handleNotification(Field* field)
{
    if (field != _startStopTracing) {
        return;
    }
    if (_isTracingActive->getBoolValue()) {
        _isTracingActive->setBoolValue(false);
        _updateNotificationListFld();
    } else {
        _records.clear();
        _isTracingActive->setBoolValue(true);
    }
}

void FieldTracer::activateAttachments()
{
    _isTracingActive->setBoolValue(false);
    _records.clear();
    _updateNotificationListFld();
    BaseOp::activateAttachments();
}

void FieldTracer::_updateNotificationListFld()
{
    std::string text = "#:Description:Value\n";
    for (size_t i = 0; i < _records.size(); ++i) {
        text += _records[i].getAsString(unsigned(i), ":", "\n");
    }
    _notificationList->setStringValue(text);
}

void FieldTracer::_handleKXNotifyCB(unsigned code, void* user, void* module, void* field)
{
    FieldTracer& self = *static_cast<FieldTracer*>(user);
    if (code == NotifyFieldNotified && self._isTracingActive->getBoolValue()) {
        self._records.emplace_back(static_cast<BaseOp*>(module), static_cast<Field*>(field));
    }
}

} // namespace kx
