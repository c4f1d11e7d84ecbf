#include "ORVAEnumItem.h"

ORVAEnumItem::ORVAEnumItem(const QString& name, const QString& title, int value)
    : _name(name), _title(title), _value(value)
{
}

ORVAEnumItem* ORVAEnumItem::clone() const
{
    return new ORVAEnumItem(*this);
}
