/*
 * Answers questions about value representations from one constant table, whose index is the
 * enumerator and whose entries hold the two-letter name and a bit set of access classes. Texts are
 * searched for in the table, and enumerators index it after a range check.
 */
#include "TagwoodVr.h"

#include "TagwoodException.h"
#include "TagwoodUtils.h"

#include <cstdint>
#include <iterator>

namespace Tagwood {

namespace {

// One bit for each class, at the position of its enumerator: VRC_STRING is 0 and VRC_DATE is 1, so
// DA gets 1 | 2 = 3.
constexpr uint32_t classes(std::initializer_list<VRCType> types)
{
    uint32_t bits = 0;
    for (VRCType type : types) {
        bits |= 1u << type;
    }
    return bits;
}

struct VrEntry
{
    const char* name;
    uint32_t classes;
};

// In the order of the enumeration.
constexpr VrEntry vrTable[] = {
    {"AE", classes({VRC_STRING})},
    {"AS", classes({VRC_STRING})},
    {"CS", classes({VRC_STRING})},
    {"DA", classes({VRC_STRING, VRC_DATE})},
    {"DS", classes({VRC_STRING, VRC_FLOAT, VRC_DOUBLE})},
    {"DT", classes({VRC_STRING, VRC_DATE, VRC_DATETIME, VRC_TIME})},
    {"IS", classes({VRC_STRING, VRC_INT, VRC_FLOAT, VRC_DOUBLE})},
    {"LO", classes({VRC_STRING})},
    {"LT", classes({VRC_STRING})},
    {"PN", classes({VRC_STRING})},
    {"SH", classes({VRC_STRING})},
    {"ST", classes({VRC_STRING})},
    {"TM", classes({VRC_STRING, VRC_TIME})},
    {"UT", classes({VRC_STRING})},
    {"UI", classes({VRC_STRING})},
    {"SS", classes({VRC_INT, VRC_SHORT, VRC_FLOAT, VRC_DOUBLE})},
    {"US", classes({VRC_INT, VRC_UINT, VRC_USHORT, VRC_FLOAT, VRC_DOUBLE})},
    {"AT", classes({VRC_UINT, VRC_TAG, VRC_FLOAT, VRC_DOUBLE})},
    {"SL", classes({VRC_INT, VRC_FLOAT, VRC_DOUBLE})},
    {"UL", classes({VRC_UINT, VRC_FLOAT, VRC_DOUBLE})},
    {"FL", classes({VRC_FLOAT, VRC_DOUBLE})},
    {"FD", classes({VRC_DOUBLE})},
    {"OB", classes({VRC_BINARY})},
    {"OW", classes({VRC_BINARY})},
    {"OL", 0},
    {"OF", classes({VRC_FLOAT, VRC_DOUBLE})},
    {"SQ", classes({VRC_SEQUENCE})},
    {"UN", classes({VRC_BINARY})},
};
// Guards the number of entries but not their order: two swapped lines would compile and give wrong
// names and classes.
static_assert(std::size(vrTable) == UN + 1);

const VrEntry* findVr(const std::string& text)
{
    for (const VrEntry& entry : vrTable) {
        if (text == entry.name) {
            return &entry;
        }
    }
    return nullptr;
}
} // namespace

std::string toString(Vr vr)
{
    // The cast turns negative values into large ones, so one comparison covers both ends.
    return vrTable[unsigned(vr) < UN ? vr : UN].name;
}

Vr toVr(const std::string& text)
{
    const VrEntry* entry = findVr(text);
    if (!entry) {
        throw Exception("toVr", "cannot convert to vr vrstr was " + text);
    }
    // The distance from the start of the table is the enumerator: "DS" is found at index 4, which
    // is DS.
    return Vr(entry - vrTable);
}

bool isValidVrStr(const std::string& text)
{
    return findVr(text);
}

bool isType(Vr vr, VRCType type)
{
    // Both range checks must come first, as they protect the table index and the shift.
    return unsigned(vr) <= UN && unsigned(type) <= VRC_TAG && (vrTable[vr].classes >> type & 1);
}
} // namespace Tagwood

namespace Tagwood_Utils {

Tagwood::Vr toVr(const std::string& text)
{
    // The qualified names matter: a plain toVr would find this function itself and recurse without
    // end.
    return Tagwood::isValidVrStr(text) ? Tagwood::toVr(text) : Tagwood::UN;
}

std::string toString(Tagwood::Vr vr)
{
    return Tagwood::toString(vr);
}
} // namespace Tagwood_Utils
