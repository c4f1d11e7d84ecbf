#pragma once

#include "ORVAField.h"

/// Holds no value: touching it, or a change of the field it is connected from, fires it.
class ORVAFIELDS_EXPORT ORVATriggerField : public ORVAField
{
    Q_OBJECT

public:
    explicit ORVATriggerField(QObject* parent);

public slots:
    /// The kernel trigger that this field wraps or, as a macro module's interface field, stands for.
    void* representedKXField();
    QString stringValue() override;
    void setStringValue(const QString& value) override;
    bool needsToBeStored() override;
    void setFromField(ORVAField* field) override;
    void updateStateFromField(ORVAField* field) override;
    void updateKXField() override;
    void updateInventorField() override;
    void getValueFromKX() override;
    void getValueFromInventor() override;
    void delegateConnected() override;
    void delegateDisconnected() override;
    void delegateDisconnecting() override;

protected:
    QString valueKey() override;

private:
    void* _representedKXField = nullptr;
};
