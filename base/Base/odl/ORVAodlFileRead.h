#pragma once

#include "ORVAODLInputStream.h"

/// The bytes that the parser reads, from a file, an archive or a text.
class ORVABASE_EXPORT ORVAodlFileRead : public ORVAODLInputStream
{
public:
    /// Overwrites the byte at the position and goes on; false at the end.
    bool put(uint8_t byte);
};
