#pragma once

#include "ORVAFieldsExport.h"

#include <QObject>
#include <QVariant>

class ORVAField;

/// Checks and corrects every value that its field is about to store. Owned by the field.
class ORVAFIELDS_EXPORT ORVAFieldValidator : public QObject
{
    Q_OBJECT

public:
    explicit ORVAFieldValidator(QObject* parent);
    ~ORVAFieldValidator() override;

    /// Corrects the value that the field holds now.
    virtual void validate();
    /// The value to store instead; changed, if given, tells whether it is another one.
    virtual QVariant validate(const QVariant& value, bool* changed = nullptr) = 0;
    /// Called by the field; activates the validator.
    virtual void setField(ORVAField* field);

    ORVAField* field() const;
    /// An inactive validator leaves the field's present value alone, but still checks new ones.
    void setActive(bool active);
    bool isActive() const;

private:
    ORVAField* _field = nullptr;
    bool _active = false;
};
