#pragma once

#include "kxBinaryNode.h"
#include "kxBinaryTreeNodeException.h"

namespace kx {

/// The kernel's tree interface on a tree of BinaryNode: a child's name is its tag, its value is text in its data.
///
/// The root owns everything; nodes that it handed out end with it, and when it reads a file. Names need not be unique,
/// and a null name is the empty one when written. Failures are thrown as BinaryTreeNodeException.
class KXBINARYTREE_EXPORT BinaryTreeNode : public TreeNode
{
    KX_CLASS(BinaryTreeNode, TreeNode)
public:
    /// A root, which reads and writes in either mode.
    explicit BinaryTreeNode(ConstructionMode mode);
    ~BinaryTreeNode() override;

    void writeToFile(const char* fileName) override;
    void readFromFile(const char* fileName) override;
    /// A line for each node, with its name and value in hexadecimal. Free the text with deleteString.
    void writeToString(char*& str) override;
    /// The same with names and values as they were given; only raw bytes are hexadecimal.
    void writeToReadableString(char*& str);
    /// Not supported: empties the tree and throws.
    void readFromString(const char* str) override;

    using TreeNode::addChild;
    using TreeNode::readChild;

    TreeNode* addChild(const char* tagName) override;
    /// Stores both the object's state text and what it adds to a tree.
    void addChild(const Base* obj, const char* tagName, bool generic) override;
    void addChild(const unsigned char* ptr, unsigned long noBytes, const char* tagName) override;
    void addChild(const char* text, const char* tagName) override;
    void readChild(char*& str, const char* tagName) override;
    void readChild(void*& ptr, unsigned long& noBytes, const char* tagName) override;
    void readChild(TreeNode*& tnode, const char* tagName) override;
    void readChild(Base& obj, const char* tagName) override;
    /// The name is that of a class derived from Base. The new object belongs to the caller.
    void readChild(Base*& objP, const char* tagName) override;

#define KX_TREE_VALUE(Type)                                                                                            \
    void addChild(const Type& val, const char* tagName) override;                                                      \
    void readChild(Type& val, const char* tagName) override;
    KX_TREE_VALUE(SubImgBoxf)
    KX_TREE_VALUE(SubImgBox)
    KX_TREE_VALUE(Tmat4)
    KX_TREE_VALUE(Tmat3)
    KX_TREE_VALUE(ImageVector)
    KX_TREE_VALUE(Tvec6)
    KX_TREE_VALUE(Tvec4)
    KX_TREE_VALUE(Tvec3)
    KX_TREE_VALUE(Tvec2)
    KX_TREE_VALUE(long double)
    KX_TREE_VALUE(KXint64)
    KX_TREE_VALUE(KXuint64)
    KX_TREE_VALUE(long)
    KX_TREE_VALUE(unsigned long)
#undef KX_TREE_VALUE
    /// Not by way of a long double: rounding twice would change the last bit of some numbers.
    void readChild(double& val, const char* tagName) override;

    void deleteString(char* str) override;
    /// A node has one version, whatever the class.
    void setVersion(const char* className, int version) override;
    int getVersion(const char* className) override;
    char* correctName(const char* name) const override;
    bool isCorrectName(const char* /*name*/) const override { return true; }

protected:
    /// For the type registry: a node without a tree, which throws whatever it is asked.
    BinaryTreeNode() = default;

    /// Throws with the caller's signature as the reason when there is no binary node.
    void _checkForBinaryNode(const char* reason) const;
    void _addChild(const std::string& strBuf, const char* tagName);
    /// Null when there is none.
    BinaryTreeNode* _findChildWithTag(const char* tagName);

private:
    BinaryTreeNode(BinaryTreeNode& parentNode, BinaryNode& binNode);

    BinaryTreeNode& childAt(size_t index);
    BinaryTreeNode& requireChild(const char* tagName, const char* signature);
    BinaryTreeNode& newChild(const char* tagName);
    void deleteChildTreeNodes();
    char* newText(bool readable) const;
    std::string dataText() const;
    void restore(Base& obj);
    template <class Value> void readValue(Value& val, const char* tagName, int errorCode, const char* signature);

    BinaryTreeNode* _parentNode = nullptr;
    std::unique_ptr<BinaryNode> _ownTree; ///< of a root
    BinaryNode* _binNode = nullptr;
};

} // namespace kx
