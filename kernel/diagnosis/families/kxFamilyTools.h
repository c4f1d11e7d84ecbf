#pragma once

#include "kxBaseOp.h"
#include "kxHost.h"
#include "kxMemoryTester.h"
#include "kxTestInfos.h"

/// What the families of GeneralTester's tests have in common.
///
/// Whatever a family allocates while memory is counted, it frees before the counting ends: it would be taken for the
/// module's leak.
namespace kx::family {

/// Calls into a module's code; false when that throws.
template <class Call> bool survives(Call call)
{
    try {
        call();
        return true;
    } catch (...) {
        return false;
    }
}

inline bool survivesDeletion(BaseOp* instance)
{
    return survives([instance] { BaseOp::destroy(instance); });
}

inline void reportCrash(TestInfos& infos, const BaseOp& module, const std::string& text)
{
    infos.add(TestInfos::FreeText, "", TestInfos::Fatal, "*** Module '" + module.whoAmI(true) + "':" + text, "");
}

/// Cached pages are nobody's leak.
inline void startCountingWithoutCache()
{
    Host::getDefaultHost().getCache().clearCache();
    MemoryTester::startMemoryCounting();
}

inline void finishCountingWithoutCache()
{
    Host::getDefaultHost().getCache().clearCache();
    MemoryTester::finishMemoryCounting();
}

} // namespace kx::family
