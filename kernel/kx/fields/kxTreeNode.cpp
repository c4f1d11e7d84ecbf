#include "kxTreeNode.h"

#include "kxStringConversion.h"

#include <limits>

namespace kx {

KX_CLASS_SOURCE(TreeNodeException)
KX_ABSTRACT_CLASS_SOURCE(TreeNode)

char* TreeNodeException::getMessage() const
{
    const std::string text = "TreeNodeException occurred (code " + std::to_string(code) +
                             "): " + (reason ? reason : "No additional information available.");
    return StringConversion::newString(text.c_str());
}

namespace {

/// Reads a number in its wide form. One that the narrow type cannot hold has the type's own error code.
template <class Wide, class Narrow> void readNarrow(TreeNode& tree, Narrow& value, const char* tag, int errorCode)
{
    Wide wide = 0;
    tree.readChild(wide, tag);
    if (wide < static_cast<Wide>(std::numeric_limits<Narrow>::lowest()) ||
        wide > static_cast<Wide>(std::numeric_limits<Narrow>::max())) {
        throw TreeNodeException(errorCode, "The stored number is too large for the type that it is read into.");
    }
    value = static_cast<Narrow>(wide);
}

} // namespace

#define KX_TREE_FORWARD(Type, Wide, errorCode)                                                                         \
    void TreeNode::addChild(const Type& value, const char* tag)                                                        \
    {                                                                                                                  \
        const Wide wide = value;                                                                                       \
        addChild(wide, tag);                                                                                           \
    }                                                                                                                  \
    void TreeNode::readChild(Type& value, const char* tag)                                                             \
    {                                                                                                                  \
        readNarrow<Wide>(*this, value, tag, errorCode);                                                                \
    }
KX_TREE_FORWARD(bool, long, 5)
KX_TREE_FORWARD(char, long, 6)
KX_TREE_FORWARD(unsigned char, unsigned long, 7)
KX_TREE_FORWARD(short, long, 8)
KX_TREE_FORWARD(unsigned short, unsigned long, 9)
KX_TREE_FORWARD(int, long, 10)
KX_TREE_FORWARD(unsigned int, unsigned long, 13)
#undef KX_TREE_FORWARD

void TreeNode::addChild(const float& value, const char* tag)
{
    addChild(static_cast<double>(value), tag);
}

void TreeNode::readChild(float& value, const char* tag)
{
    double wide = 0;
    readChild(wide, tag);
    value = static_cast<float>(wide);
}

void TreeNode::addChild(const double& value, const char* tag)
{
    const long double wide = value;
    addChild(wide, tag);
}

void TreeNode::readChild(double& value, const char* tag)
{
    long double wide = 0;
    readChild(wide, tag);
    value = static_cast<double>(wide);
}

bool TreeNode::hasChild(const char* tag)
{
    try {
        return readContainerChild(tag) != nullptr;
    } catch (const TreeNodeException&) {
        return false;
    }
}

TreeNode* TreeNode::readContainerChild(const char* tag)
{
    TreeNode* child = nullptr;
    readChild(child, tag);
    return child;
}

Base* TreeNode::readBaseChild(const char* tag)
{
    Base* object = nullptr;
    readChild(object, tag);
    return object;
}

} // namespace kx
