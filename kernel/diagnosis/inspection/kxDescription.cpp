/*
 * Lets the caller fill a tree, prints it as text and gives that text back to the tree that
 * allocated it.
 */
#include "kxDescription.h"

#include "kxBinaryTreeNode.h"

namespace kx {

std::string readableDescription(const std::function<void(TreeNode&)>& describe)
{
    BinaryTreeNode root(TreeNode::WRITE_MODE);
    describe(root);
    char* text = nullptr;
    root.writeToReadableString(text);
    const auto release = [&root](char* owned) { root.deleteString(owned); };
    // Declared after root, so the text is released while root still exists, also when copying it
    // into the result throws.
    const std::unique_ptr<char, decltype(release)> owner(text, release);
    return text ? text : "";
}

} // namespace kx
