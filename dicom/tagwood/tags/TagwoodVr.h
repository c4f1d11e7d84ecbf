#pragma once

#include "TagwoodExport.h"

#include <string>

namespace Tagwood {

/// Value representations: what the bytes of an attribute's values mean.
enum Vr {
    AE,
    AS,
    CS,
    DA,
    DS,
    DT,
    IS,
    LO,
    LT,
    PN,
    SH,
    ST,
    TM,
    UT,
    UI, // texts
    SS,
    US,
    AT,
    SL,
    UL,
    FL,
    FD,
    OB,
    OW,
    OL,
    OF,
    SQ,
    UN
};

/// Classes of value representations: which typed access a tag allows.
enum VRCType {
    VRC_STRING,
    VRC_DATE,
    VRC_DATETIME,
    VRC_TIME,
    VRC_FLOAT,
    VRC_DOUBLE,
    VRC_SEQUENCE,
    VRC_INT,
    VRC_UINT,
    VRC_SHORT,
    VRC_USHORT,
    VRC_BINARY,
    VRC_TAG
};

/// "UN" for a value outside the enumeration.
TAGWOOD_EXPORT std::string toString(Vr vr);
/// Throws for a text that names none. Tagwood_Utils::toVr gives UN instead.
TAGWOOD_EXPORT Vr toVr(const std::string& text);
TAGWOOD_EXPORT bool isValidVrStr(const std::string& text);
TAGWOOD_EXPORT bool isType(Vr vr, VRCType type);
} // namespace Tagwood
