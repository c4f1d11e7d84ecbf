#pragma once

#include "kxTypeDefs.h"
#include "kxUtilsExport.h"

namespace kx {

/// Memory blocks that cross library borders. Whoever receives one frees it with freeMemory or KXFree.
class KXUTILS_EXPORT Memory
{
public:
    static void* allocateMemory(KXuint64 size, KXMemoryErrorHandling handling);
    /// A size of 0 frees the block and then counts as a failure. Otherwise a failure leaves the block as it was.
    static void* reallocateMemory(void* block, KXuint64 size, KXMemoryErrorHandling handling);
    static void freeMemory(void* block);
    static void* duplicateMemory(const void* source, KXuint64 size, KXMemoryErrorHandling handling);
    /// Null for a null text, whatever the handling.
    static char* duplicateString(const char* text, KXMemoryErrorHandling handling);
};
} // namespace kx
