#pragma once

#include "ORVAField.h"

/// Stands for an output of a scene-graph engine, so that scene-graph fields can be connected from it. Has no value.
class ORVAFIELDS_EXPORT ORVAEngineOutputField : public ORVAField
{
    Q_OBJECT

public:
    explicit ORVAEngineOutputField(QObject* parent);

public slots:
    void setStringValue(const QString& value) override;
    QString stringValue() override;
    QString internalStringValue() override;
    bool isConnectionPossible(ORVAField* field) override;

protected:
    // What it wraps is no field and must not be read or written as one.
    void getValueFromInventor() override;
    void updateInventorField() override;
    QString valueKey() override;
};
