#include "kxBase.h"

namespace kx {

KX_ABSTRACT_CLASS_SOURCE(Base)

Base::~Base() = default;

char* Base::getPersistentState() const
{
    return nullptr;
}

void Base::setPersistentState(const char*) {}
void Base::clearPersistentState(char*) const {}
void Base::addStateToTree(TreeNode*) const {}
void Base::readStateFromTree(TreeNode*) {}
} // namespace kx
