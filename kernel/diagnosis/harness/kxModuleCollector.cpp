/*
 * Builds the list of modules to test in two steps: a public method gathers runtime types, from the
 * registry, the existing modules or a field's connections, and _append creates an instance of
 * each. The old list is destroyed before the gathering starts. Types may repeat, and each
 * occurrence gives an instance of its own.
 */
#include "kxModuleCollector.h"

#include "kxErrorOutput.h"
#include "kxTools.h"

#include <algorithm>
#include <utility>

namespace kx {

KX_CLASS_SOURCE(ModuleCollector)

void ModuleCollector::clearModulePointerList()
{
    // The list is emptied before the first module is destroyed, so it holds no pointer to a module
    // that is already gone.
    for (BaseOp* module : std::exchange(_modules, {})) {
        BaseOp::destroy(module);
    }
}

void ModuleCollector::appendModulesFromRuntime()
{
    clearModulePointerList();
    _append(Runtime::getAllDerivedFrom(BaseOp::getClassTypeId()));
}

void ModuleCollector::appendModulesFromInstantiatedModules()
{
    // Must come before the scan, or the instances of the previous list would be found as existing
    // modules and be collected again.
    clearModulePointerList();
    // The types first: a new module may take a free slot that is still to be visited.
    std::vector<const RuntimeType*> types;
    for (int slot = 0; slot < BaseOp::getNumBaseOps(); ++slot) {
        if (const BaseOp* module = BaseOp::getBaseOp(slot)) {
            types.push_back(module->getTypeId());
        }
    }
    _append(types);
}

void ModuleCollector::appendModulesFromFieldConnections(const Field& field)
{
    clearModulePointerList();
    std::vector<const RuntimeType*> types;
    const auto addOwner = [&types](const Field* connected) {
        // Fields without a module are passed over. Two connections to the same module add its type
        // twice.
        if (const BaseOp* module = connected ? connected->getBaseOp() : nullptr) {
            types.push_back(module->getTypeId());
        }
    };
    for (int i = 0; i < field.getNumSourceFields(); ++i) {
        addOwner(field.getSourceField(i));
    }
    for (int i = 0; i < field.getNumDestinationFields(); ++i) {
        addOwner(field.getDestinationField(i));
    }
    _append(types);
}

void ModuleCollector::_append(const std::vector<const RuntimeType*>& types)
{
    for (const RuntimeType* type : types) {
        try {
            // A null type or a null instance is left out without a message; only an exception is
            // reported, and the loop goes on with the next type.
            if (void* module = type ? type->createInstance() : nullptr) {
                _modules.push_back(static_cast<BaseOp*>(module));
            }
        } catch (...) {
            KXErrorOutput.printAndNotify(
                KX_ERROR, "KX", "Function=", "ModuleCollector", KX_UNKNOWN_EXCEPTION,
                std::string("The constructor of '") + type->getName() + "' threw. The type is not tested.", __FILE__,
                __LINE__);
        }
    }
}

std::string ModuleCollector::getModuleNameList() const
{
    std::string names;
    for (const BaseOp* module : _modules) {
        names += (names.empty() ? "" : "\n") + module->whoAmI(true);
    }
    return names;
}

bool ModuleCollector::isForbiddenModule(const std::string& name) const
{
    const std::vector<std::string> names = Tools::separate(_forbiddenNames, "\n");
    return std::find(names.begin(), names.end(), name) != names.end();
}

} // namespace kx
