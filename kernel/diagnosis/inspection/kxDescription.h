#pragma once

#include <functional>
#include <string>

namespace kx {

class TreeNode;

/// What a function adds to an empty tree, as indented text for people to read.
std::string readableDescription(const std::function<void(TreeNode&)>& describe);

} // namespace kx
