#include "ORVAFieldValidator.h"

ORVAFieldValidator::ORVAFieldValidator(QObject* parent) : QObject(parent) {}

ORVAFieldValidator::~ORVAFieldValidator() = default;

void ORVAFieldValidator::validate() {}

void ORVAFieldValidator::setField(ORVAField* field)
{
    _field = field;
    _active = true;
}

ORVAField* ORVAFieldValidator::field() const
{
    return _field;
}

void ORVAFieldValidator::setActive(bool active)
{
    _active = active;
}

bool ORVAFieldValidator::isActive() const
{
    return _active;
}

#include "moc_ORVAFieldValidator.cpp"
