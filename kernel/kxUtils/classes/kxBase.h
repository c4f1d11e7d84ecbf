#pragma once

#include "kxRuntimeClass.h"

namespace kx {

class TreeNode;

/// Root of the persistent kernel objects. Derived classes override the state functions and declare KX_CLASS.
class KXUTILS_EXPORT Base
{
public:
    Base() = default;
    virtual ~Base();

    /// The object's state as text, or null. The caller gives it back with clearPersistentState.
    virtual char* getPersistentState() const;
    virtual void setPersistentState(const char* state);
    virtual void clearPersistentState(char* state) const;
    virtual void addStateToTree(TreeNode* parent) const;
    virtual void readStateFromTree(TreeNode* parent);

    /// Version of the tree state that the class writes.
    static int getAddStateVersion() { return 0; }

    KX_ROOT_CLASS(Base)
};
} // namespace kx
