#include "newUID.h"

#include "TagwoodException.h"
#include "TagwoodUIDGenerator.h"

#include <random>

namespace {

/// A site that has registered a root of its own puts it here.
const char* const uidRoot = "2.25.92800770816467476364";

/// False on a computer without an Ethernet adapter.
bool startGenerator()
{
    try {
        Tagwood_Utils::UIDGenerator::initialize(uidRoot, "3", "42");
    } catch (const Tagwood::Exception&) {
    }
    return Tagwood_Utils::UIDGenerator::isInitialized();
}

/// A random UUID as one decimal number.
std::string randomUuid()
{
    std::random_device device;
    std::uniform_int_distribution<uint64_t> bits;
    const uint64_t withVersion = (bits(device) & ~uint64_t(0xf000)) | 0x4000;
    const uint64_t withVariant = bits(device) >> 2 | uint64_t(1) << 63;
    std::string digits;
    for (__uint128_t number = __uint128_t(withVersion) << 64 | withVariant; number; number /= 10) {
        digits.insert(digits.begin(), char('0' + number % 10));
    }
    return digits;
}

} // namespace

std::string newUID()
{
    static const bool hasGenerator = startGenerator();
    return hasGenerator ? Tagwood_Utils::UIDGenerator::uid() : "2.25." + randomUuid();
}
