#pragma once

#include "KXBinaryTreeExport.h"
#include "kxTreeNode.h"

#include <memory>
#include <string>

namespace kx {

/// What BinaryTreeNode throws. Codes below 36 are those of all trees.
class KXBINARYTREE_EXPORT BinaryTreeNodeException : public TreeNodeException
{
    KX_CLASS(BinaryTreeNodeException, TreeNodeException)
public:
    /// For a reason that is a constant.
    explicit BinaryTreeNodeException(KXint64 errorCode = 0, const char* errorReason = nullptr);
    /// Keeps a copy of the reason.
    BinaryTreeNodeException(KXint64 errorCode, const std::string& errorReason);

    char* getMessage() const override;

    /// The standard reasons of the codes 36 to 39.
    static const char* const _stdErrorMsg[4];

private:
    std::shared_ptr<const std::string> _ownReason; ///< shared, so that `reason` stays valid in copies
};

} // namespace kx
