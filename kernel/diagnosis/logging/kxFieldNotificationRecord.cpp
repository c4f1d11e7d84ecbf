#include "kxFieldNotificationRecord.h"

#include <cstdio>

namespace kx {

KX_CLASS_SOURCE(FieldNotificationRecord)

FieldNotificationRecord::FieldNotificationRecord(BaseOp* module, Field* field) : _module(module), _field(field)
{
    if (module) {
        _moduleName = module->whoAmI();
    }
    if (!field) {
        return;
    }
    _fieldName = field->getName();
    _fieldValue = field->getStringValue();
    _typeName = field->getTypeIdName();
    const RuntimeType* const type = field->getTypeId();
    _isInvalid = type == NotifyField::getClassTypeId() || type == OutputConnectorField::getClassTypeId() ||
                 type == InputConnectorField::getClassTypeId();
}

std::string
FieldNotificationRecord::getAsString(unsigned index, const std::string& separator, const std::string& rowEnd) const
{
    const auto address = [](const void* pointer) {
        char text[32];
        std::snprintf(text, sizeof text, "%p", pointer);
        return std::string(text);
    };
    const std::string rows[][4] = {
        {std::to_string(index), "BaseOp Name", _moduleName, address(_module)},
        {"", "Field Name", _fieldName, address(_field)},
        {"", "Field Value", _fieldValue, ""},
        {"", "Type Name", _typeName, ""},
        {"", "Value Valid", _isInvalid ? "No " : "Yes", ""},
        {"", "", "", ""},
    };
    std::string text;
    for (const auto& row : rows) {
        text += row[0] + separator + row[1] + separator + row[2] + separator + row[3] + rowEnd;
    }
    return text;
}

} // namespace kx
