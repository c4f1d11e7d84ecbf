#include "ORVATriggerField.h"

#include "kxCAPI.h"
#include "sceneBridge.h"

ORVATriggerField::ORVATriggerField(QObject* parent) : ORVAField(parent) {}

void* ORVATriggerField::representedKXField()
{
    return isKXField() ? KXField() : _representedKXField;
}

QString ORVATriggerField::stringValue()
{
    return QLatin1String("");
}

void ORVATriggerField::setStringValue(const QString&) {}

bool ORVATriggerField::needsToBeStored()
{
    return false;
}

void ORVATriggerField::setFromField(ORVAField*)
{
    touch();
}

void ORVATriggerField::updateStateFromField(ORVAField* field)
{
    if (field->metaObject() == &ORVATriggerField::staticMetaObject) {
        _representedKXField = static_cast<ORVATriggerField*>(field)->representedKXField();
    }
}

void ORVATriggerField::updateKXField()
{
    KXFieldTouch(KXField());
}

void ORVATriggerField::updateInventorField()
{
    InvFieldTouch(inventorField());
}

void ORVATriggerField::getValueFromKX() {}

void ORVATriggerField::getValueFromInventor() {}

void ORVATriggerField::delegateConnected() {}

void ORVATriggerField::delegateDisconnected() {}

void ORVATriggerField::delegateDisconnecting() {}

QString ORVATriggerField::valueKey()
{
    return QString();
}

#include "moc_ORVATriggerField.cpp"
