/*
 * Maps error codes to description texts through one table in which the code is the index, and lets
 * callers add codes while the program runs. The built-in texts are literals at the front; added
 * texts follow as heap copies, which removeAddedErrorCodes frees again. numErrorCodes marks the
 * end of the used part and bounds the lookups in both directions. Nothing here locks, so adding or
 * removing codes must not overlap with other use of the table.
 */
#include "kxMemory.h"
#include "kxUtilsAPI.h"

#include <algorithm>
#include <cstring>

// Must equal the number of literals in the table: they fill codes 0 to 69, the first added code is
// 70, and everything from 70 on is treated as heap memory.
static const int builtInErrorCodes = 70;
static const int maxErrorCodes = 1023;

// One slot more than codes, so that the table always ends with a null.
static const char* errorCodeDescriptions[maxErrorCodes + 1] = {
    "Ok",
    "UnknownExceptionOccured",
    "MemoryAllocationFailed",
    "OperatorGraphDisconnected",
    "OperatorGraphHasCycle",
    "BadOperatorPointer",
    "BadIndexOfOutputImage",
    "BadFieldPointerOrName",
    "CalculationOfImageDataFailed",
    "CalculationOfRequiredImageInputExtensionFailed",
    "CalculationOfImagePropertiesFailed",
    "IndexToOperatorInputIsInvalid",
    "PointerToInputImageIsInvalid",
    "BadDataType",
    "ProgrammingError",
    "NoErrorMessage",
    "PageCalculationErrorInModule",
    "PropertyCalculationErrorInModule",
    "InboxCalculationErrorInModule",
    "BadParameter",
    "CalculationError",
    "BadImageDimension",
    "InvalidRecursion",
    "LibraryLoad/initFailed",
    "FileIOError",
    "ErrorDueToPreviousError",
    "BadIndex",
    "OutOfRange",
    "MissingVoxelTypeOperations",
    "BadFieldType",
    "BadFieldPointerOrMemoryAllocationFailed",
    "FieldCreationErrorOrMemoryAllocationFailed",
    "TypeInitializationError",
    "ExceptionInNew",
    "ExceptionInDelete",
    "TableFull",
    "ErrorFromExternalLibraryOrApplication",
    "BadBaseFieldType",
    "BadContentInBaseField",
    "RequiredTypeNotRegistered",
    "LibraryInitFailed",
    "BadPointerOr0",
    "BadState",
    "TooManyPushesOrAdds",
    "TooManyPopsOrRemoves",
    "StackTableOrBufferEmpty",
    "StackTableOrBufferNotEmpty",
    "ElementNotFound",
    "InvalidFileName",
    "InvalidFileDescriptor",
    "FileNotOpen",
    "NoOrInvalidPermissions",
    "DiskOrResourceFull",
    "FileOrDataStructureCorrupted",
    "InvalidVersion",
    "UnknownOrInvalidCompressionScheme",
    "TypeAlreadyRegistered",
    "TypeIsAbstract",
    "TypeNotDerivedFromExpectedParentClass",
    "OperationInterrupted",
    "BadPageId",
    "OutOfRessources",
    "ObjectOrFileExists",
    "ObjectOrFileDoesNotExist",
    "DeadlockWouldOccurr",
    "CouldNotOpenFile",
    "LibraryUnloadError",
    "LibraryUnloadException",
    "NotSupportedOnThisSystem",
    "ObjectStillReferenced",
};
static int numErrorCodes = builtInErrorCodes;

namespace kx {
// Pointers to added texts that were handed out before are invalid afterwards, and the same codes
// are given out anew.
void removeAddedErrorCodes()
{
    for (int code = builtInErrorCodes; code < numErrorCodes; ++code) {
        Memory::freeMemory(const_cast<char*>(errorCodeDescriptions[code]));
        errorCodeDescriptions[code] = nullptr;
    }
    numErrorCodes = builtInErrorCodes;
}
} // namespace kx

const char* KXGetErrorCodeDescription(int errorCode)
{
    return errorCode >= 0 && errorCode < numErrorCodes ? errorCodeDescriptions[errorCode] : "InvalidErrorCode";
}

int KXGetNumErrorCodes()
{
    return numErrorCodes;
}

// Unused slots are null, so a caller can walk the table up to the first null without asking for
// the count.
const char* const* KXGetErrorCodeDescriptionTable()
{
    return errorCodeDescriptions;
}

int KXFindErrorCodeDescription(const char* description)
{
    if (!description) {
        return -1;
    }
    const auto end = errorCodeDescriptions + numErrorCodes;
    // The comparison is exact, including case. The search stops at numErrorCodes because strcmp
    // must not meet the null slots behind it.
    const auto found =
        std::find_if(errorCodeDescriptions, end, [=](const char* text) { return std::strcmp(text, description) == 0; });
    return found == end ? -1 : int(found - errorCodeDescriptions);
}

int KXAddNewErrorCodeDescription(const char* description)
{
    // A text that is already present is refused, not answered with its existing code. The last
    // code that can be given out is 1022, which leaves slot 1023 null.
    if (!description || numErrorCodes >= maxErrorCodes || KXFindErrorCodeDescription(description) >= 0) {
        return -1;
    }
    const char* copy = kx::Memory::duplicateString(description, KX_MEMORY_RETURN_NULL);
    if (!copy) {
        return -1;
    }
    errorCodeDescriptions[numErrorCodes] = copy;
    // Returns the index just filled and then counts it: the first call returns 70 and leaves 71
    // codes.
    return numErrorCodes++;
}
