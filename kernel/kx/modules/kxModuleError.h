#pragma once

#include "kxBaseOp.h"

#include <new>
#include <stdexcept>

namespace kx {

/// What a module's own code has thrown, told with the module's name.
class ModuleError : public std::runtime_error
{
public:
    ModuleError(const BaseOp& module, const std::string& reason) : std::runtime_error(module.whoAmI() + ": " + reason)
    {
    }
};

/// Calls code of a module's author.
template <class Work> auto callModule(const BaseOp& module, Work work)
{
    try {
        return work();
    } catch (const ModuleError&) {
        throw; // of a module that this one has called
    } catch (const std::bad_alloc&) {
        throw ModuleError(module, "there is not enough memory");
    } catch (const std::exception& error) {
        throw ModuleError(module, error.what());
    }
}

} // namespace kx
