#pragma once

#include "ORVAField.h"

#include <QStringList>

/// Carries a pointer to a kernel object between modules. The kernel owns the object.
class ORVAFIELDS_EXPORT ORVAKXBaseField : public ORVAField
{
    Q_OBJECT

public:
    explicit ORVAKXBaseField(QObject* parent);

public slots:
    void* value();
    void setValue(void* value);
    /// The object's state as the kernel writes it; empty without a kernel output at the start of the connection chain.
    QString persistentString();
    void setPersistentString(const QString& string);
    QString getKXBaseType();
    bool isKXBaseDerivedFrom(const QString& parent);
    /// From the parent type to the root type.
    QStringList getKXBaseAncestors();

    void setStringValue(const QString& value) override;
    QString stringValue() override;
    QString additionalToolTipInfo() override;
    void setFromField(ORVAField* field) override;
    void delegateDisconnected() override;
    void getValueFromInventor() override;
    void updateInventorField() override;
    void getValueFromKX() override;
    void updateKXField() override;
    bool needsToBeStored() override;

protected:
    QString valueKey() override;

private:
    void* _value = nullptr;
};
