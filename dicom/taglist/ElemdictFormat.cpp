#include "ElemdictFormat.h"

#include <cstdio>

namespace Elemdict {

Basalthandle dicomFormat()
{
    if (const Basalthandle format = BasaltfindModuleByName("DICOM")) {
        return format;
    }
    if (!BasaltisFailure(reported(Basaltinit(kBasaltverLibrary), "Basaltinit(kBasaltverLibrary)"))) {
        reported(BasaltloadModules(nullptr, nullptr), "BasaltloadModules(0,0)");
    }
    return BasaltfindModuleByName("DICOM");
}

int reported(int result, const char* call)
{
    if (BasaltisFailure(result)) {
        std::fprintf(stderr, "ERROR: %s (%d)\n", call, result);
    }
    return result;
}
} // namespace Elemdict
