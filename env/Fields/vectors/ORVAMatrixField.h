#pragma once

#include "ORVAField.h"
#include "ORVAMatrix4.h"

#include <QVariant>

/// Holds a 4 by 4 matrix; its text is four lines of four numbers.
class ORVAFIELDS_EXPORT ORVAMatrixField : public ORVAField
{
    Q_OBJECT
    Q_PROPERTY(QVariantList value READ constMatrixValue WRITE setMatrixValue)

public:
    explicit ORVAMatrixField(QObject* parent);

public slots:
    ORVAMatrix4 value();
    /// The element as stored, without asking the wrapped field; 0 for an index outside the matrix.
    double value(int i, int j);
    void setValue(const ORVAMatrix4& value);
    /// A list of rows; missing numbers become 0.
    void setMatrixValue(const QVariantList& value);
    void setValue(const QVariantList& value);
    QVariantList matrixValue();
    QVariantList constMatrixValue();
    /// Missing numbers are those of the identity.
    void setStringValue(const QString& value) override;
    QString internalStringValue() override;
    QString constStringValue() override;

private:
    ORVAMatrix4 _value;
};
