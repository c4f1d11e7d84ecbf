/*
 * Relays each change that _observer sees in a field to a plug-in's slot, as the field's name and
 * string value, and stays silent once the field is gone.
 */
#include "ORVAExternalWidgetFieldListener.h"

#include "ORVAField.h"

ORVAExternalWidgetFieldListener::ORVAExternalWidgetFieldListener(
    QObject* parent, ORVAField* field, QObject* receiver, const char* slot)
    : QObject(parent), _field(field)
{
    _observer.observe(field, [this] { fieldChanged(); });
    connect(this, SIGNAL(fieldChanged(QString, QString)), receiver, slot);
}

void ORVAExternalWidgetFieldListener::fieldChanged()
{
    if (_field) {
        emit fieldChanged(_field->getName(), _field->stringValue());
    }
}

#include "moc_ORVAExternalWidgetFieldListener.cpp"
