#pragma once

#include "ORVAField.h"

#include <QMetaType>

class SoNode;

/// Carries a scene-graph node between modules. The fields it wraps and the scene keep the node alive, not this field.
class ORVAFIELDS_EXPORT ORVASoNodeField : public ORVAField
{
    Q_OBJECT

public:
    explicit ORVASoNodeField(QObject* parent);

public slots:
    SoNode* value();
    void setValue(SoNode* value);
    bool isNodeDerivedFrom(const QString& name);
    QString nodeType();
    /// The scene below the node in the scene file format.
    QString persistentString();
    /// Puts the scene read from the text into the kernel output at the start of the connection chain.
    void setPersistentString(const QString& string);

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
    SoNode* _value = nullptr;
};

Q_DECLARE_OPAQUE_POINTER(SoNode*)
Q_DECLARE_METATYPE(SoNode*)
