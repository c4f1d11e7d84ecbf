#pragma once

#include "ORVAField.h"
#include "ORVAVec.h"

#include <QVariant>

/// Base of the fields that hold two to four numbers; their text is the numbers with blanks between them.
class ORVAFIELDS_EXPORT ORVAVectorField : public ORVAField
{
    Q_OBJECT
    Q_PROPERTY(QVariantList value READ constVectorValue WRITE setVectorValue)

public slots:
    /// 0 for an index outside the vector.
    virtual double value(int i);
    virtual QVariantList vectorValue();
    QVariantList constVectorValue();
    /// Missing components become 0, surplus ones are ignored.
    virtual void setVectorValue(const QVariantList& value);
    virtual void setValue(const QVariantList& value);
    /// Component i in a printf format with one number in it; any other format gives the plain text.
    virtual QString formattedStringValue(const QString& cformat, int i);
    virtual int size();
    /// Component i as stored, without asking the wrapped field.
    virtual double internalValue(int i);
    void setStringValue(const QString& value) override;
    QString constStringValue() override;
    QString internalStringValue() override;

protected:
    ORVAVectorField(QObject* parent, int size);

    void takeNumbers(const double* numbers, int count) override;
    /// Stores the components and notifies.
    void store(const ORVAVec4f& components);
    /// The components after asking the wrapped field; those beyond size() are 0.
    const ORVAVec4f& components();

private:
    ORVAVec4f _components;
    int _size;
};
