#pragma once

#include "kxBase.h"
#include "KXExport.h"
#include "kxMath.h"
#include "kxSubImgBox.h"

#include <vector>

namespace kx {

/// Thrown by trees. `code` says what went wrong, `reason` may be null and must outlive the exception.
class KX_EXPORT TreeNodeException
{
    KX_ROOT_CLASS(TreeNodeException)
public:
    explicit TreeNodeException(int errorCode = 0, const char* errorReason = nullptr)
        : code(errorCode), reason(errorReason)
    {
    }
    virtual ~TreeNodeException() = default;
    /// A new text, freed with StringConversion::deleteString.
    virtual char* getMessage() const;

    int code;
    const char* reason;
};

/// A node of the tree in which objects are stored: a value, an object's state, or a container with named children.
///
/// Writers add children, readers find the first one of a name; every function throws TreeNodeException when it cannot.
/// How a tree is kept is up to the derived class. Flags and narrow numbers travel as wide ones, so that a value may be
/// read back as another type that holds it.
class KX_EXPORT TreeNode
{
    KX_ROOT_CLASS(TreeNode)
public:
    enum ConstructionMode { WRITE_MODE = 0, READ_MODE = 1 };

    explicit TreeNode(ConstructionMode mode = WRITE_MODE) : _mode(mode) {}
    virtual ~TreeNode() = default;
    TreeNode(const TreeNode&) = delete;
    TreeNode& operator=(const TreeNode&) = delete;
    ConstructionMode getConstructionMode() const { return _mode; }

    virtual void writeToFile(const char* file) = 0;
    virtual void readFromFile(const char* file) = 0;
    virtual void writeToString(char*& text) = 0;
    virtual void readFromString(const char* text) = 0;

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Woverloaded-virtual" // a kind of tree implements some of the forms

    /// A new container, owned by this node.
    virtual TreeNode* addChild(const char* tag) = 0;
    virtual void addChild(const Base* object, const char* tag, bool generic) = 0;
    virtual void addChild(const unsigned char* bytes, unsigned long count, const char* tag) = 0;
    virtual void addChild(const char* text, const char* tag) = 0;
    /// What is handed out as a text or block belongs to the caller, who frees it with deleteString.
    virtual void readChild(char*& text, const char* tag) = 0;
    virtual void readChild(void*& bytes, unsigned long& count, const char* tag) = 0;
    virtual void readChild(TreeNode*& node, const char* tag) = 0;
    /// Restores an object's state, or makes a new object of the type that the tag names.
    virtual void readChild(Base& object, const char* tag) = 0;
    virtual void readChild(Base*& object, const char* tag) = 0;

#define KX_TREE_VALUE(Type)                                                                                            \
    virtual void addChild(const Type& value, const char* tag) = 0;                                                     \
    virtual void readChild(Type& value, const char* tag) = 0;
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

#define KX_TREE_VALUE(Type)                                                                                            \
    virtual void addChild(const Type& value, const char* tag);                                                         \
    virtual void readChild(Type& value, const char* tag);
    KX_TREE_VALUE(double)
    KX_TREE_VALUE(float)
    KX_TREE_VALUE(int)
    KX_TREE_VALUE(unsigned int)
    KX_TREE_VALUE(short)
    KX_TREE_VALUE(unsigned short)
    KX_TREE_VALUE(char)
    KX_TREE_VALUE(unsigned char)
    KX_TREE_VALUE(bool)
#undef KX_TREE_VALUE

#pragma GCC diagnostic pop

    virtual bool hasChild(const char* tag);
    virtual TreeNode* readContainerChild(const char* tag);
    virtual Base* readBaseChild(const char* tag);
    virtual void deleteString(char* text) = 0;
    virtual void setVersion(const char* className, int version) = 0;
    virtual int getVersion(const char* className) = 0;
    /// The nearest name that this kind of tree can store, as a new text.
    virtual char* correctName(const char* name) const = 0;
    virtual bool isCorrectName(const char* name) const = 0;

protected:
    /// In the order in which they were added. The derived class owns them.
    std::vector<TreeNode*>& _getChildTreeNodes() { return _children; }
    void _appendNewChild(TreeNode* child) { _children.push_back(child); }

private:
    ConstructionMode _mode;
    std::vector<TreeNode*> _children;
};

} // namespace kx
