#include "ORVAFieldMenuItemSignalReceiver.h"

#include "ORVABoolField.h"
#include "ORVAScriptMenuItemSignalReceiver.h"
#include "ORVATriggerField.h"

ORVAFieldMenuItemSignalReceiver::ORVAFieldMenuItemSignalReceiver(QAction* item, ORVAField* field)
    : QObject(item), _field(field), _item(item)
{
    field->addObserver(this, fieldChangedCB);
    fieldChanged();
}

ORVAFieldMenuItemSignalReceiver::~ORVAFieldMenuItemSignalReceiver()
{
    if (_field) {
        _field->removeObserver(this);
    }
}

void ORVAFieldMenuItemSignalReceiver::fieldChangedCB(void* receiver, ORVAField*)
{
    static_cast<ORVAFieldMenuItemSignalReceiver*>(receiver)->fieldChanged();
}

void ORVAFieldMenuItemSignalReceiver::fieldChanged()
{
    if (auto* field = qobject_cast<ORVABoolField*>(_field.data())) {
        _item->setChecked(field->value());
    }
}

void ORVAFieldMenuItemSignalReceiver::menuItemTriggered(bool checked)
{
    if (auto* field = qobject_cast<ORVABoolField*>(_field.data())) {
        // The item has the new state already.
        if (field->value() != checked) {
            field->setChangedFromGUI();
            field->setValue(checked);
        }
    } else if (auto* trigger = qobject_cast<ORVATriggerField*>(_field.data())) {
        trigger->setChangedFromGUI();
        trigger->touch();
    }
}

#include "moc_ORVAFieldMenuItemSignalReceiver.cpp"
#include "moc_ORVAScriptMenuItemSignalReceiver.cpp"
