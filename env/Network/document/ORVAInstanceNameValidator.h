#pragma once

#include "ORVAFieldValidator.h"
#include "ORVANetworkExport.h"

class ORVAModule;

/// Keeps instance names unique in their network and made of letters, digits and "_".
///
/// A user is asked for another name; without one (batch run, a script) a valid unique name is made, with a warning.
class ORVANETWORK_EXPORT ORVAInstanceNameValidator : public ORVAFieldValidator
{
    Q_OBJECT

public:
    ORVAInstanceNameValidator(QObject* parent, ORVAModule* module);

    using ORVAFieldValidator::validate;
    QVariant validate(const QVariant& value, bool* changed = nullptr) override;

private:
    ORVAModule* _module;
};
