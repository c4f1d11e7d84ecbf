#pragma once

#include "ORVAField.h"

/// Holds a text.
class ORVAFIELDS_EXPORT ORVAStringField : public ORVAField
{
    Q_OBJECT
    Q_PROPERTY(QString value READ value WRITE setValue)

public:
    explicit ORVAStringField(QObject* parent);

public slots:
    QString value();
    void setValue(const QString& value);
    /// Goes through the owner's undo when the field is marked value-undoable.
    void setStringValue(const QString& value) override;
    QString internalStringValue() override;

private:
    QString _value;
};
