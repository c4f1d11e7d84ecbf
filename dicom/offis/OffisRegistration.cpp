#include "OffisDict.h"
#include "OffisParameter.h"
#include "OffisReader.h"
#include "OffisWriter.h"

namespace {

// While the library is loaded, so that programs find everything in their own static initialisation.
const bool isRegistered = [] {
    Tagwood_OFFIS::OffisDict::registerSingleton();
    Tagwood_OFFIS::OffisReader::registerPrototype();
    Tagwood_OFFIS::OffisWriter::registerPrototype();
    Tagwood_OFFIS::OffisParameter::registerPrototype();
    return true;
}();
} // namespace
