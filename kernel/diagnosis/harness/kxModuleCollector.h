#pragma once

#include "kxBaseOp.h"
#include "KXDiagnosisExport.h"

namespace kx {

/// The modules that a Tester tests: new instances, owned by this, of the types that it is asked to find. The modules
/// that a user works with are never touched.
///
/// Each way of collecting replaces the whole list. A type whose constructor throws is reported and left out.
class KXDIAGNOSIS_EXPORT ModuleCollector
{
    KX_ROOT_CLASS(ModuleCollector)
public:
    ModuleCollector() = default;
    virtual ~ModuleCollector() { clearModulePointerList(); }
    ModuleCollector(const ModuleCollector&) = delete;
    ModuleCollector& operator=(const ModuleCollector&) = delete;

    void clearModulePointerList();
    /// One of each registered type.
    void appendModulesFromRuntime();
    /// One for each module that exists.
    void appendModulesFromInstantiatedModules();
    /// One for each field that this field follows or that follows it.
    void appendModulesFromFieldConnections(const Field& field);

    const std::vector<BaseOp*>& getModuleList() const { return _modules; }
    /// One a line.
    std::string getModuleNameList() const;

    /// Type names, one a line.
    void setForbiddenModules(const std::string& names) { _forbiddenNames = names; }
    bool isForbiddenModule(const std::string& name) const;

private:
    void _append(const std::vector<const RuntimeType*>& types);

    std::vector<BaseOp*> _modules;
    std::string _forbiddenNames;
};

} // namespace kx
