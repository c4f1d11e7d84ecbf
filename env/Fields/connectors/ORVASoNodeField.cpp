#include "ORVASoNodeField.h"

#include "kxCAPI.h"
#include "sceneBridge.h"

ORVASoNodeField::ORVASoNodeField(QObject* parent) : ORVAField(parent)
{
    setParameterField(false);
}

SoNode* ORVASoNodeField::value()
{
    updateValue();
    return _value;
}

void ORVASoNodeField::setValue(SoNode* value)
{
    _value = value;
    notify();
}

bool ORVASoNodeField::isNodeDerivedFrom(const QString& name)
{
    return value() && InvNodeIsDerivedFrom(_value, name.toLatin1().constData());
}

QString ORVASoNodeField::nodeType()
{
    return value() ? QString::fromLatin1(InvNodeGetType(_value)) : QString();
}

QString ORVASoNodeField::persistentString()
{
    if (!value()) {
        return QLatin1String("");
    }
    void* const action = InvCreateWriteAction();
    InvWriteActionUseBuffer(action);
    InvWriteActionApplyNode(action, _value);
    size_t size = 0;
    const void* const text = InvWriteActionGetBuffer(action, &size);
    const QString scene = QString::fromLatin1(static_cast<const char*>(text), static_cast<int>(size));
    InvDeleteWriteAction(action);
    return scene;
}

void ORVASoNodeField::setPersistentString(const QString& string)
{
    auto* const target = qobject_cast<ORVASoNodeField*>(getInputField());
    if (!target) {
        return;
    }
    const QByteArray text = string.toLatin1();
    target->setValue(static_cast<SoNode*>(InvCreateSceneFromBuffer(text.constData(), size_t(text.size()))));
}

void ORVASoNodeField::setStringValue(const QString&) {}

QString ORVASoNodeField::stringValue()
{
    return QLatin1String("");
}

QString ORVASoNodeField::additionalToolTipInfo()
{
    return value() ? nodeType() : QLatin1String("");
}

void ORVASoNodeField::setFromField(ORVAField* field)
{
    // In/out fields of all classes connect, but only this one has a node to give.
    auto* const source = qobject_cast<ORVASoNodeField*>(field);
    setValue(source ? source->value() : nullptr);
}

void ORVASoNodeField::delegateDisconnected()
{
    setValue(nullptr);
}

void ORVASoNodeField::getValueFromInventor()
{
    _value = static_cast<SoNode*>(InvNodeFieldGetNodePointer(inventorField()));
    enableNotify(true);
}

void ORVASoNodeField::updateInventorField()
{
    InvNodeFieldSetNodePointer(inventorField(), _value);
}

void ORVASoNodeField::getValueFromKX()
{
    _value = static_cast<SoNode*>(KXSoNodeFieldGetPtr(KXField()));
    enableNotify(true);
}

void ORVASoNodeField::updateKXField()
{
    KXSoNodeFieldSetPtr(KXField(), _value);
}

bool ORVASoNodeField::needsToBeStored()
{
    return false;
}

QString ORVASoNodeField::valueKey()
{
    return QString::number(reinterpret_cast<quintptr>(value()));
}

#include "moc_ORVASoNodeField.cpp"
