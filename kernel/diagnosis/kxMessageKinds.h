#pragma once

#include "kxTypeDefs.h"

#include <cstddef>

namespace kx {

struct MessageKind
{
    KXMessageType type;
    const char* fieldSuffix;
    const char* label;
    /// For the output of streams, which is collected under a header; else null.
    const char* blockHeader;
};

constexpr size_t numMessageKinds = 8;
/// In the order in which modules have a field for each.
inline constexpr MessageKind messageKinds[numMessageKinds] = {
    {KX_INFORMATION, "Information", "Information:", nullptr},
    {KX_WARNING, "Warnings", "Warning:", nullptr},
    {KX_ERROR, "Errors", "Error:", nullptr},
    {KX_FATAL, "Fatals", "Fatal Error:", nullptr},
    {KX_DEBUG, "Debugs", "Debug:", nullptr},
    {KX_COUT, "Couts", "Cout:", "****KX Output to cout:\n"},
    {KX_CERR, "Cerrs", "Cerr:", "****KX Output to cerr:\n"},
    {KX_OTHER, "Others", "Other:", "****KX Output from other sources:\n"},
};

} // namespace kx
