#pragma once

#include "kxBaseOp.h"

namespace kx {

/// While it lives, a module writes its own fields without hearing of it, and survives whatever their sensors do.
/// Not for destructors.
class HandlingOff
{
public:
    explicit HandlingOff(BaseOp& module) : _use(module), _module(module) { module.handleNotificationOff(); }
    ~HandlingOff() { _module.handleNotificationOn(); }

private:
    ModuleUse _use;
    BaseOp& _module;
};

} // namespace kx
