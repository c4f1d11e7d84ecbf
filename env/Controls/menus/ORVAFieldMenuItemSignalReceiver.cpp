/*
 * Carries state both ways between a menu item and its field: the observer calls fieldChanged() to
 * set the check mark, and the item's signal calls menuItemTriggered() to write or touch the field.
 */
#include "ORVAFieldMenuItemSignalReceiver.h"

#include "ORVABoolField.h"
#include "ORVAScriptMenuItemSignalReceiver.h"
#include "ORVATriggerField.h"

ORVAFieldMenuItemSignalReceiver::ORVAFieldMenuItemSignalReceiver(QAction* item, ORVAField* field)
    : QObject(item), _field(field), _item(item)
{
    _observer.observe(field, [this] { fieldChanged(); });
    fieldChanged();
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
            // Comparing first stops the echo when fieldChanged() sets the check mark and the item
            // signals that back.
            asUser(field)->setValue(checked);
        }
    } else if (auto* trigger = qobject_cast<ORVATriggerField*>(_field.data())) {
        asUser(trigger)->touch();
    }
}

#include "moc_ORVAFieldMenuItemSignalReceiver.cpp"
#include "moc_ORVAScriptMenuItemSignalReceiver.cpp"
