/*
 * Overrides the field's value handling with empty bodies and null strings, so nothing passes to or
 * from what it wraps, and isConnectionPossible() refuses every field.
 */
#include "ORVAEngineOutputField.h"

ORVAEngineOutputField::ORVAEngineOutputField(QObject* parent) : ORVAField(parent)
{
    // This mark is the only state that the class itself sets.
    mark(EngineOutput, true);
}

void ORVAEngineOutputField::setStringValue(const QString&) {}

QString ORVAEngineOutputField::stringValue()
{
    return QString();
}

QString ORVAEngineOutputField::internalStringValue()
{
    return QString();
}

bool ORVAEngineOutputField::isConnectionPossible(ORVAField*)
{
    return false;
}

void ORVAEngineOutputField::getValueFromInventor() {}

void ORVAEngineOutputField::updateInventorField() {}

QString ORVAEngineOutputField::valueKey()
{
    return QString();
}

#include "moc_ORVAEngineOutputField.cpp"
