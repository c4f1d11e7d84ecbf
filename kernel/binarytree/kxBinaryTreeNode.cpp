/*
 * Maps the kernel's tree interface onto a tree of BinaryNode, which holds the data, while tree
 * nodes are thin handles made on demand. Writing appends a binary child, tags it with the name and
 * stores the value as text or raw bytes. Reading looks up the first child with that tag, makes or
 * reuses its handle and parses the data. A root owns the binary tree and its descendants only
 * point into it, so handles must be deleted before the binary nodes are replaced.
 */
#include "kxBinaryTreeNode.h"

#include "kxBinaryNodeIO.h"
#include "kxMemory.h"
#include "kxStringConversion.h"
#include "kxUtilsAPI.h"

#include <algorithm>
#include <cstring>
#include <sstream>
#include <utility>

namespace kx {

KX_CLASS_SOURCE(BinaryTreeNode)

namespace {

// These lie below 36, so BinaryTreeNodeException::getMessage leaves their wording to
// TreeNodeException. The codes 11 to 25 for values that do not parse stand in the KX_TREE_VALUE
// lines.
enum TreeError {
    ReadingFailed = 0,
    ChildNotFound = 2,
    NullObject = 3,
    NoInstance = 4,
    WritingFailed = 30,
    InternalError = 33
};

/// Whatever an object throws while it reads itself reaches the caller as this tree's exception.
template <class Body> void withTreeExceptions(Body body)
{
    try {
        body();
    } catch (const BinaryTreeNodeException&) {
        // Keeps the exception's own code, such as 2 for a missing child, which the next handler
        // would turn into 33.
        throw;
    } catch (...) {
        throw BinaryTreeNodeException(InternalError, "Unknown error?");
    }
}

/// The node's data with a NUL behind it, as the data of raw bytes or of a damaged file need not have one.
char* newTerminatedCopy(const BinaryNode& node)
{
    const size_t size = node.getDataSize();
    // An empty node gives one byte, the NUL. The caller releases the copy with deleteString.
    auto* const copy = static_cast<char*>(Memory::allocateMemory(size + 1, KX_MEMORY_RETURN_NULL));
    if (!copy) {
        throw BinaryTreeNodeException(InternalError, "Out of memory.");
    }
    *std::copy_n(static_cast<const char*>(node.getData()), size, copy) = 0;
    return copy;
}

} // namespace

// ---- the nodes ----
//
// The child tree node at an index stands for the binary child at that index. It is made when somebody asks for it:
// until then its entry is null, or the list is shorter.

BinaryTreeNode::BinaryTreeNode(ConstructionMode mode)
    : TreeNode(mode), _ownTree(new(std::nothrow) BinaryNode), _binNode(_ownTree.get())
{
    // The nothrow new leaves null when memory runs out, which becomes an exception here. _ownTree
    // must stay declared before _binNode, which is initialised from it.
    _checkForBinaryNode(nullptr);
}

// Borrows the binary node, so _ownTree stays null. The parent is kept for the destructor, which
// clears this node's entry there.
BinaryTreeNode::BinaryTreeNode(BinaryTreeNode& parentNode, BinaryNode& binNode)
    : _parentNode(&parentNode), _binNode(&binNode)
{
}

BinaryTreeNode::~BinaryTreeNode()
{
    deleteChildTreeNodes();
    if (_parentNode) {
        std::vector<TreeNode*>& siblings = _parentNode->_getChildTreeNodes();
        // The entry becomes null instead of being erased, so that later entries keep the index of
        // their binary child and childAt can fill this one again.
        std::replace(siblings.begin(), siblings.end(), static_cast<TreeNode*>(this), static_cast<TreeNode*>(nullptr));
    }
}

void BinaryTreeNode::deleteChildTreeNodes()
{
    // The list is emptied before the first delete, so the children's destructors find no entry to
    // clear. Deleting a null entry does nothing.
    for (TreeNode* child : std::exchange(_getChildTreeNodes(), {})) {
        delete child;
    }
}

void BinaryTreeNode::_checkForBinaryNode(const char* reason) const
{
    if (!_binNode) {
        throw BinaryTreeNodeException(InternalError, reason);
    }
}

// Needs an index below the number of binary children. The list first grows to that number with
// null entries: for index 2 of 3 in an empty list it becomes null, null, node. The cast relies on
// the list holding only nodes made here.
BinaryTreeNode& BinaryTreeNode::childAt(size_t index)
{
    std::vector<TreeNode*>& children = _getChildTreeNodes();
    children.resize(_binNode->getNumChildren());
    if (!children[index]) {
        children[index] = new BinaryTreeNode(*this, *_binNode->getChild(KXint64(index)));
    }
    return *static_cast<BinaryTreeNode*>(children[index]);
}

BinaryTreeNode* BinaryTreeNode::_findChildWithTag(const char* tagName)
{
    _checkForBinaryNode("_findChildWithTag(const char *tagName)");
    if (!tagName) {
        return nullptr;
    }
    // The size counts the NUL, which is stored with a tag: "text" is looked for as 5 bytes. The
    // search starts at child 0, so the first of equal names wins.
    const auto size = uint32_t(std::strlen(tagName) + 1);
    const KXint64 index = _binNode->findFirstChildWith(tagName, size, BinaryNode::String, true, 0, false);
    try {
        return index < 0 ? nullptr : &childAt(size_t(index));
    } catch (const std::bad_alloc&) {
        throw BinaryTreeNodeException(InternalError, "Error on searching child with tagName.");
    }
}

BinaryTreeNode& BinaryTreeNode::requireChild(const char* tagName, const char* signature)
{
    // Checking here first makes the reason name the public method that was called, not
    // _findChildWithTag.
    _checkForBinaryNode(signature);
    BinaryTreeNode* const child = _findChildWithTag(tagName);
    if (!child) {
        throw BinaryTreeNodeException(ChildNotFound, "Child not found with that tag name");
    }
    return *child;
}

// ---- the whole tree ----

void BinaryTreeNode::writeToFile(const char* fileName)
{
    KX_TRACE("BinaryTreeNode::writeToFile( )");
    _checkForBinaryNode("writeToFile(const char* fileName)");
    if (!fileName || BinaryNodeIO::save(*_binNode, fileName, true) != KX_OK) {
        throw BinaryTreeNodeException(WritingFailed);
    }
}

void BinaryTreeNode::readFromFile(const char* fileName)
{
    KX_TRACE("BinaryTreeNode::readFromFile( )");
    _checkForBinaryNode("readFromFile(const char* fileName)");
    // The handles point at binary nodes that the load replaces, so they go first. A failed load
    // empties the tree too, so they would be invalid either way.
    deleteChildTreeNodes();
    if (BinaryNodeIO::load(*_binNode, fileName ? fileName : "") != KX_OK) {
        throw BinaryTreeNodeException(ReadingFailed);
    }
}

char* BinaryTreeNode::newText(bool readable) const
{
    _checkForBinaryNode("writeToString(char*& str)");
    std::ostringstream stream;
    // Four blanks of indent for each level, no header with versions and sizes, no markup, and -1
    // for the whole depth. A child "a" of the root starts with four blanks and a separating one.
    _binNode->toStream(stream, true, 0, 4, true, false, " ", readable, -1);
    return StringConversion::newString(stream.str().c_str());
}

void BinaryTreeNode::writeToString(char*& str)
{
    str = newText(false);
}

void BinaryTreeNode::writeToReadableString(char*& str)
{
    str = newText(true);
}

void BinaryTreeNode::readFromString(const char* /*str*/)
{
    _checkForBinaryNode("readFromString(const char* const /*str*/)");
    // Leaves the same state as a failed readFromFile, with the handles deleted before their binary
    // nodes.
    deleteChildTreeNodes();
    _binNode->reset();
    throw BinaryTreeNodeException(ReadingFailed);
}

// ---- writing ----

TreeNode* BinaryTreeNode::addChild(const char* tagName)
{
    KX_TRACE("BinaryTreeNode::addChild( )");
    _checkForBinaryNode("addChild(const char* tagName)");
    try {
        // The new binary child is the last one, so its handle has the index of the count less one.
        _binNode->appendChild(new BinaryNode)->setStringTag(tagName ? tagName : "");
        return &childAt(_binNode->getNumChildren() - 1);
    } catch (...) {
        KXPrintAndNotifyFatal(__FILE__, __LINE__, KX_NO_MEMORY);
        throw BinaryTreeNodeException(InternalError);
    }
}

BinaryTreeNode& BinaryTreeNode::newChild(const char* tagName)
{
    return *static_cast<BinaryTreeNode*>(addChild(tagName));
}

void BinaryTreeNode::addChild(const Base* obj, const char* tagName, bool /*generic*/)
{
    _checkForBinaryNode("addChild(const Base* const obj, const char* tagName, bool generic)");
    if (!obj) {
        throw BinaryTreeNodeException(
            NullObject, "addChild(const Base* const obj, const char* tagName, bool generic): NULL base pointer.");
    }
    BinaryTreeNode& child = newChild(tagName);
    // The state text goes back to the object that made it, even if storing it throws. The
    // unique_ptr skips the call for a null text.
    const auto giveBack = [obj](char* text) { obj->clearPersistentState(text); };
    const std::unique_ptr<char, decltype(giveBack)> state(obj->getPersistentState(), giveBack);
    child._binNode->setStringData(state ? state.get() : "");
    obj->addStateToTree(&child);
}

void BinaryTreeNode::addChild(const unsigned char* ptr, unsigned long noBytes, const char* tagName)
{
    _checkForBinaryNode("addChild(const KXuint8 const ptr, unsigned long noBytes, const char* tagName)");
    if (!ptr) {
        throw BinaryTreeNodeException(
            InternalError,
            "addChild(const KXuint8* const ptr, unsigned long noBytes, const char* tagName): NULL data pointer.");
    }
    // Sizes are passed on in 32 bits. Without this check the cast below would turn 4294967297
    // bytes into 1.
    if (noBytes > UINT32_MAX) {
        throw BinaryTreeNodeException(InternalError, "A block of raw bytes must be smaller than 4 GiB.");
    }
    newChild(tagName)._binNode->setData(ptr, uint32_t(noBytes), BinaryNode::Other);
}

void BinaryTreeNode::addChild(const char* text, const char* tagName)
{
    _checkForBinaryNode("addChild(const char* const text, const char* tagName)");
    if (!text) {
        throw BinaryTreeNodeException(
            InternalError, "const char* const text, const char* tagName): NULL text pointer.");
    }
    newChild(tagName)._binNode->setStringData(text);
}

void BinaryTreeNode::_addChild(const std::string& strBuf, const char* tagName)
{
    _checkForBinaryNode("_addChild(const std::string &strBuf, const std::string &tagName)");
    addChild(strBuf.c_str(), tagName);
}

// ---- reading ----

std::string BinaryTreeNode::dataText() const
{
    // Takes the data as text whatever its stored format and stops at its size, so a missing NUL
    // does no harm.
    return BinaryNode::getAsString(_binNode->getData(), _binNode->getDataSize(), BinaryNode::String, true);
}

void BinaryTreeNode::readChild(char*& str, const char* tagName)
{
    str = newTerminatedCopy(*requireChild(tagName, "readChild(char*& str, const char* tagName)")._binNode);
}

void BinaryTreeNode::readChild(void*& ptr, unsigned long& noBytes, const char* tagName)
{
    const BinaryNode& node =
        *requireChild(tagName, "readChild(void*& ptr, unsigned long& noBytes, const char* tagName)")._binNode;
    // The block is one byte longer than noBytes says, because of the added NUL. A node without
    // data gives a null pointer.
    ptr = node.getData() ? newTerminatedCopy(node) : nullptr;
    noBytes = node.getDataSize();
}

void BinaryTreeNode::readChild(TreeNode*& tnode, const char* tagName)
{
    // The node still belongs to the tree. A caller may delete it early, and the next read makes a
    // new one.
    tnode = &requireChild(tagName, "readChild(TreeNode*& tnode, const char* tagName)");
}

void BinaryTreeNode::restore(Base& obj)
{
    // Puts back what addChild stored for an object: the state text first, then the part kept in
    // child nodes. An empty text is not passed on.
    if (const std::string state = dataText(); !state.empty()) {
        obj.setPersistentState(state.c_str());
    }
    obj.readStateFromTree(this);
}

void BinaryTreeNode::readChild(Base& obj, const char* tagName)
{
    withTreeExceptions([&] { requireChild(tagName, "readChild(Base& obj, const char* tagName)").restore(obj); });
}

void BinaryTreeNode::readChild(Base*& objP, const char* tagName)
{
    withTreeExceptions([&] {
        BinaryTreeNode& child = requireChild(tagName, "readChild(Base*& objP, const char* tagName)");
        const RuntimeType* const type = Runtime::fromName(tagName);
        // The cast of the new instance is valid only for classes derived from Base, so this is
        // tested before creating one. An unknown name, another kind of class and a null instance
        // all end in code 4.
        const bool isBase = type && type->isDerivedFrom(Base::getClassTypeId());
        std::unique_ptr<Base> object(isBase ? static_cast<Base*>(type->createInstance()) : nullptr);
        if (!object) {
            throw BinaryTreeNodeException(NoInstance, "Instance could not be created.");
        }
        child.restore(*object);
        // Handed over only after restoring has succeeded. Until then the unique_ptr deletes the
        // object on a throw, and objP keeps its value.
        objP = object.release();
    });
}

// ---- values ----

template <class Value>
void BinaryTreeNode::readValue(Value& val, const char* tagName, int errorCode, const char* signature)
{
    const std::string text = requireChild(tagName, signature).dataText();
    if (!StringConversion::readFromString(text.c_str(), val)) {
        // The text is local, so this needs the constructor that copies the reason. Reading
        // "twelve" as a long gives code 12 with the reason "twelve".
        throw BinaryTreeNodeException(errorCode, text);
    }
}

// Defines the writing and the reading overload for one type. The name appears in the reason when
// there is no binary node, and the code is thrown when the text does not parse.
#define KX_TREE_VALUE(Type, name, errorCode)                                                                           \
    void BinaryTreeNode::addChild(const Type& val, const char* tagName)                                                \
    {                                                                                                                  \
        _addChild(StringConversion::writeToStdString(val), tagName);                                                   \
    }                                                                                                                  \
    void BinaryTreeNode::readChild(Type& val, const char* tagName)                                                     \
    {                                                                                                                  \
        readValue(val, tagName, errorCode, "readChild(" name "& val, const char* tagName)");                           \
    }
KX_TREE_VALUE(unsigned long, "ULong", 11)
KX_TREE_VALUE(KXuint64, "ULong", 11)
KX_TREE_VALUE(long, "Long", 12)
KX_TREE_VALUE(KXint64, "Long", 12)
KX_TREE_VALUE(long double, "LDouble", 15)
KX_TREE_VALUE(Tvec2, "Vec2", 17)
KX_TREE_VALUE(Tvec3, "Vec3", 18)
KX_TREE_VALUE(Tvec4, "Vec4", 19)
KX_TREE_VALUE(Tvec6, "Vec6", 20)
KX_TREE_VALUE(ImageVector, "Vector", 21)
KX_TREE_VALUE(Tmat3, "Mat3", 22)
KX_TREE_VALUE(Tmat4, "Mat4", 23)
KX_TREE_VALUE(SubImgBox, "SubImgBox", 24)
KX_TREE_VALUE(SubImgBoxf, "SubImgBoxf", 25)
#undef KX_TREE_VALUE

void BinaryTreeNode::readChild(double& val, const char* tagName)
{
    // Shares the code and signature text of long double, but parses straight into a double.
    readValue(val, tagName, 15, "readChild(LDouble& val, const char* tagName)");
}

// ---- versions, names and texts ----

void BinaryTreeNode::setVersion(const char* /*className*/, int version)
{
    _checkForBinaryNode("setVersion(const char* /*className*/, KXint version)");
    // The sign is extended to 64 bits: -2 is stored as 18446744073709551614.
    _binNode->setVersion(KXuint64(KXint64(version)));
}

int BinaryTreeNode::getVersion(const char* /*className*/)
{
    _checkForBinaryNode("getVersion(const char* /*className*/)");
    // Keeps the low 32 bits, which gives -2 back.
    return int32_t(_binNode->getVersion());
}

char* BinaryTreeNode::correctName(const char* name) const
{
    return StringConversion::newString(name);
}

void BinaryTreeNode::deleteString(char* str)
{
    StringConversion::deleteString(str);
}

} // namespace kx
