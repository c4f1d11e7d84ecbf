#pragma once

#include "kxBaseOp.h"

namespace kx {

/// The names of all modules, one a line, in the order of their slots.
///
/// The text is made when somebody reads it: made for each new module, it would slow down the loading of large networks.
/// The owner calls notifyAttachments when modules come and go.
class ModuleListField : public StringField
{
public:
    /// The placeholder stands for a module that is still being constructed.
    ModuleListField(const std::string& name, const char* placeholder) : StringField(name), _placeholder(placeholder) {}

    std::string getStringValue() const override
    {
        std::string list;
        for (int slot = 0; slot < BaseOp::getNumBaseOps(); ++slot) {
            if (const BaseOp* module = BaseOp::getBaseOp(slot)) {
                const std::string name = module->whoAmI();
                list += list.empty() ? "" : "\n";
                list += name == "BaseOp" ? _placeholder : name.c_str();
            }
        }
        return list;
    }

private:
    const char* _placeholder;
};

} // namespace kx
