/*
 * Builds the exception of binary trees and words its message. Codes from 36 on get their text
 * here, lower ones from TreeNodeException.
 */
#include "kxBinaryTreeNodeException.h"

#include "kxStringConversion.h"

namespace kx {

KX_CLASS_SOURCE(BinaryTreeNodeException)

const char* const BinaryTreeNodeException::_stdErrorMsg[4] = {
    "BinaryNode (file) parsing error.", "Error reading size of raw data.", "Unknown error.", "Unspecific error."};

BinaryTreeNodeException::BinaryTreeNodeException(KXint64 errorCode, const char* errorReason)
    : TreeNodeException(int(errorCode), errorReason)
{
}

BinaryTreeNodeException::BinaryTreeNodeException(KXint64 errorCode, const std::string& errorReason)
    : TreeNodeException(int(errorCode)), _ownReason(std::make_shared<const std::string>(errorReason))
{
    // The base class holds a plain pointer, so the text must outlive the constructor's argument.
    reason = _ownReason->c_str();
}

char* BinaryTreeNodeException::getMessage() const
{
    const int firstOwnCode = 36;
    if (code < firstOwnCode) {
        return TreeNodeException::getMessage();
    }
    std::string text = "BinaryTreeNodeException occurred (code " + std::to_string(code) + "): ";
    if (size_t(code - firstOwnCode) < std::size(_stdErrorMsg)) {
        // Code 37 with the reason "x" takes entry 1 and gives "Error reading size of raw data. -
        // x" after the prefix.
        text.append(_stdErrorMsg[code - firstOwnCode]).append(reason ? " - " : "").append(reason ? reason : "");
    } else {
        text += reason ? reason : "No additional information available.";
    }
    return StringConversion::newString(text.c_str());
}

} // namespace kx
