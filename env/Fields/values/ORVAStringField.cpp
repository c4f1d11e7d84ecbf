/*
 * Stores a text and can send changes to it through the owner's undo.
 */
#include "ORVAStringField.h"

#include "ORVAFieldOwner.h"
#include "ORVAFieldValidator.h"

ORVAStringField::ORVAStringField(QObject* parent) : ORVAField(parent), _value(QLatin1String(""))
{
    mark(Utf8Text, true);
}

QString ORVAStringField::value()
{
    updateValue();
    return _value;
}

void ORVAStringField::setValue(const QString& value)
{
    _value = validator() && has(NotifyEnabled) ? validator()->validate(value).toString() : value;
    // Replaces a null text, from the caller or the validator, before observers are told.
    if (_value.isNull()) {
        _value = QLatin1String("");
    }
    notify();
}

void ORVAStringField::setStringValue(const QString& value)
{
    // SettingUndoable marks the owner's call back into this method, which must set the value
    // directly or the two would call each other endlessly.
    if (!has(NotifyEnabled) || !has(ValueUndoable) || has(SettingUndoable) || !owner()) {
        setValue(value);
        return;
    }
    // The owner comes back here to set the value.
    const Watch watch(this);
    mark(SettingUndoable, true);
    owner()->fieldSetStringValueUndoable(this, value);
    if (watch.alive()) {
        mark(SettingUndoable, false);
    }
}

QString ORVAStringField::internalStringValue()
{
    return _value;
}

#include "moc_ORVAStringField.cpp"
