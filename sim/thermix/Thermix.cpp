/*
 * Keeps creation and deletion inside the library, and turns any exception during construction into
 * a null result.
 */
#include "Thermix.h"

#include "bipolar/BipolarRFA.h"

#include <cstring>

namespace kx {

IThermix* getObject(const char* name)
{
    if (!name || std::strcmp(name, "bipolar") != 0) {
        return nullptr;
    }
    try {
        return new BipolarRFA;
    } catch (...) {
        return nullptr;
    }
}

void deleteObject(IThermix* object)
{
    delete object;
}
} // namespace kx
