#include "ORVAExternalWidgetFieldListener.h"

#include "ORVAField.h"

ORVAExternalWidgetFieldListener::ORVAExternalWidgetFieldListener(
    QObject* parent, ORVAField* field, QObject* receiver, const char* slot)
    : QObject(parent), _field(field)
{
    field->addObserver(this, fieldChangedCB);
    connect(this, SIGNAL(fieldChanged(QString, QString)), receiver, slot);
}

ORVAExternalWidgetFieldListener::~ORVAExternalWidgetFieldListener()
{
    if (_field) {
        _field->removeObserver(this);
    }
}

void ORVAExternalWidgetFieldListener::fieldChangedCB(void* listener, ORVAField*)
{
    static_cast<ORVAExternalWidgetFieldListener*>(listener)->fieldChanged();
}

void ORVAExternalWidgetFieldListener::fieldChanged()
{
    if (_field) {
        emit fieldChanged(_field->getName(), _field->stringValue());
    }
}

#include "moc_ORVAExternalWidgetFieldListener.cpp"
