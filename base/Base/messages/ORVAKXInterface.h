#pragma once

#include "ORVABaseExport.h"

/// Hands the environment's messages to the kernel utilities, whose message callback brings them to ORVADiagnosis.
/// Any thread. Most code prints through ORVAMessage.
class ORVABASE_EXPORT ORVAKXInterface
{
public:
    /// type: 1 information and warnings, 2 errors, 4 fatal errors. The prefix, such as "ORVAError: ", decides how the
    /// message is shown and counted. All texts are UTF-8, the message is HTML; line -1 for none.
    static void orvaDebugConstPrint(
        int type, const char* prefix, const char* name, const char* message, const char* handling, const char* file,
        long line);

    /// Shown when _orvaDebugState or the kernel's debug names ask for the symbol.
    static void orvaHandleDebugPrint(const char* debugSymbol, const char* message, const char* file, long line);
};
