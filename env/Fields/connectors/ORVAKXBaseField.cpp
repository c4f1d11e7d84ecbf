#include "ORVAKXBaseField.h"

#include "kxCAPI.h"
#include "ORVAMessage.h"
#include "sceneBridge.h"

ORVAKXBaseField::ORVAKXBaseField(QObject* parent) : ORVAField(parent)
{
    setParameterField(false);
}

void* ORVAKXBaseField::value()
{
    updateValue();
    return _value;
}

void ORVAKXBaseField::setValue(void* value)
{
    _value = value;
    notify();
}

QString ORVAKXBaseField::getKXBaseType()
{
    return value() ? QString::fromLatin1(KXBaseGetType(_value)) : QLatin1String("");
}

bool ORVAKXBaseField::isKXBaseDerivedFrom(const QString& parent)
{
    return value() && KXBaseIsDerivedFrom(_value, parent.toLatin1().constData());
}

QStringList ORVAKXBaseField::getKXBaseAncestors()
{
    QStringList names;
    const void* type = value() ? KXBaseGetTypeObject(_value) : nullptr;
    while (type && (type = KXTypeGetParentType(type))) {
        names += QString::fromLatin1(KXTypeGetName(type));
    }
    return names;
}

QString ORVAKXBaseField::persistentString()
{
    void* const input = value() ? getInputKXField() : nullptr;
    char* const state = input ? KXBaseFieldGetPersistentState(input) : nullptr;
    if (!state) {
        return QLatin1String("");
    }
    const QString text = QString::fromLatin1(state);
    KXBaseFieldClearPersistentState(input, state);
    return text;
}

void ORVAKXBaseField::setPersistentString(const QString& string)
{
    if (!value()) {
        return;
    }
    void* const input = getInputKXField();
    if (!input) {
        orvaWarning(metaObject()->className()) << "setPersistentString: Can't find kx field";
        return;
    }
    KXBaseFieldSetPersistentState(input, string.toLatin1().constData());
    touch();
}

void ORVAKXBaseField::setStringValue(const QString&) {}

QString ORVAKXBaseField::stringValue()
{
    return QLatin1String("");
}

QString ORVAKXBaseField::additionalToolTipInfo()
{
    return value() ? QString::fromLatin1(KXBaseGetType(_value)) : QStringLiteral("(NULL)");
}

void ORVAKXBaseField::setFromField(ORVAField* field)
{
    // In/out fields of all classes connect, but only this one has such a pointer to give.
    auto* const source = qobject_cast<ORVAKXBaseField*>(field);
    setValue(source ? source->value() : nullptr);
}

void ORVAKXBaseField::delegateDisconnected()
{
    setValue(nullptr);
}

void ORVAKXBaseField::getValueFromInventor()
{
    _value = InvSFKXBaseGetPtr(inventorField());
    enableNotify(true);
}

void ORVAKXBaseField::updateInventorField()
{
    InvSFKXBaseSetPtr(inventorField(), _value);
}

void ORVAKXBaseField::getValueFromKX()
{
    _value = KXBaseFieldGetPtr(KXField());
    enableNotify(true);
}

void ORVAKXBaseField::updateKXField()
{
    KXBaseFieldSetPtr(KXField(), _value);
}

bool ORVAKXBaseField::needsToBeStored()
{
    return false;
}

QString ORVAKXBaseField::valueKey()
{
    return QString::number(reinterpret_cast<quintptr>(value()));
}

#include "moc_ORVAKXBaseField.cpp"
