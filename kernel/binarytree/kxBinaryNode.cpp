/*
 * Builds, copies, compares and prints trees in which each node owns a data block, a tag block and
 * its children. The block setters and the node constructors all end in Block::set, which makes the
 * copy and keeps pointer and size in step. Insertions and copies of children pass through
 * insertChild, where ownership moves into the child list. Copying, comparing, counting and
 * printing recurse from parent to child, while deletion runs as a loop over a flat list. Text
 * output joins a header line with the tag and data as converted by getAsString.
 */
#include "kxBinaryNode.h"

#include "kxErrorOutput.h"
#include "kxGuard.h"
#include "kxMemory.h"
#include "kxTraceBuffer.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <iterator>
#include <ostream>

namespace kx {

KX_CLASS_SOURCE(BinaryNode)

namespace {

// Writes two digits per byte, high half first: the byte 175 gives "AF". Bytes are read as unsigned
// so that the shift cannot produce a negative index. Null data gives an empty text whatever the
// size.
std::string hexText(const void* data, uint32_t size)
{
    std::string text;
    const auto* const bytes = static_cast<const unsigned char*>(data);
    for (uint32_t i = 0; bytes && i < size; ++i) {
        text += "0123456789ABCDEF"[bytes[i] >> 4];
        text += "0123456789ABCDEF"[bytes[i] & 15];
    }
    return text;
}

// Null data reads as 0, fewer bytes than the number needs come out as hexadecimal, and surplus
// bytes are ignored. The value is copied out with memcpy because the data need not be aligned for
// the type.
template <class Number> std::string numberText(const void* data, uint32_t size)
{
    Number value = 0;
    if (data && size < sizeof value) {
        return hexText(data, size);
    }
    if (data) {
        std::memcpy(&value, data, sizeof value);
    }
    if constexpr (std::is_integral_v<Number>) {
        return std::to_string(value);
    } else {
        char text[320]; // the largest double has 309 digits
        // A sign, 309 digits, the point and six decimals make 317 characters, so the conversion
        // fits the array. The returned text is then limited to 255 characters.
        const char* const end = std::to_chars(text, std::end(text), value, std::chars_format::fixed, 6).ptr;
        return std::string(text, std::min<size_t>(size_t(end - text), 255));
    }
}

/// A new node for a list of children; lack of memory is reported and passed on.
template <class... Arguments> BinaryNode* newBinaryNode(const Arguments&... arguments)
{
    try {
        return new BinaryNode(arguments...);
    } catch (const std::bad_alloc&) {
        KXPrintAndNotifyFatal(__FILE__, __LINE__, KX_NO_MEMORY);
        // Thrown on, so that insertChildCopy never passes a null child to insertChild, which would
        // quietly insert nothing.
        throw;
    }
}

} // namespace

// ---- blocks ----

void BinaryNode::Block::Free::operator()(void* block) const
{
    Memory::freeMemory(block);
}

const void* BinaryNode::Block::set(const void* source, uint32_t newSize, DataFormat newFormat)
{
    // The copy is made before the old block is freed, so the source may lie inside that old block.
    // If the copy throws, the block still has its former bytes, size and format.
    bytes.reset(source && newSize ? Memory::duplicateMemory(source, newSize, KX_MEMORY_FATAL_THROW) : nullptr);
    // Null bytes and size 0 go together; hasBytes relies on this. The format is stored even for an
    // empty block.
    size = bytes ? newSize : 0;
    format = newFormat;
    return bytes.get();
}

const char* BinaryNode::Block::setText(const char* text)
{
    // The NUL is counted: "ab" takes 3 bytes and "" takes 1, while a null text leaves an empty
    // block of format String.
    return static_cast<const char*>(set(text, text ? uint32_t(std::strlen(text) + 1) : 0, String));
}

bool BinaryNode::Block::hasBytes(const void* other, uint32_t otherSize) const
{
    // Two empty blocks match without a look at the pointers, which may be null. A null pointer
    // with a matching size above 0 is no match.
    return size == otherSize && (size == 0 || (other && std::memcmp(bytes.get(), other, size) == 0));
}

// The returned pointer stays valid only until the data is set again, or the node is reset,
// assigned to or deleted.
const void* BinaryNode::setData(const void* data, uint32_t size, DataFormat format)
{
    KX_TRACE("BinaryNode::setData( )");
    return _data.set(data, size, format);
}

const void* BinaryNode::setTag(const void* tag, uint32_t size, DataFormat format)
{
    KX_TRACE("BinaryNode::setTag( )");
    return _tag.set(tag, size, format);
}

// ---- whole nodes ----

BinaryNode::BinaryNode(
    const void* newData, uint32_t newDataSize, DataFormat dataFormat, const void* newTag, uint32_t newTagSize,
    DataFormat tagFormat, int32_t version)
    : _version(KXuint64(KXint64(version)))
{
    KX_TRACE("BinaryNode::BinaryNode( )");
    // The version was sign-extended to 64 bits on the way in, so -1 is stored as the largest
    // unsigned value. If the tag cannot be copied, the data block is freed by its own destructor
    // as the exception leaves.
    try {
        _data.set(newData, newDataSize, dataFormat);
        _tag.set(newTag, newTagSize, tagFormat);
    } catch (...) {
        KXPrintAndNotifyFatal(
            "BinaryNode::_commonConstructor(...)", KX_UNKNOWN_EXCEPTION,
            "Crash while copying binary node. Trying to continue with reset node.", __FILE__, __LINE__);
        throw;
    }
}

BinaryNode::BinaryNode(const BinaryNode& binaryNode)
    : BinaryNode(
          binaryNode.getData(), binaryNode.getDataSize(), binaryNode.getDataFormat(), binaryNode.getTag(),
          binaryNode.getTagSize(), binaryNode.getTagFormat(), 0)
{
    // The delegated constructor takes only a 32-bit version, so it gets 0 and the full 64-bit
    // value is set here.
    _version = binaryNode._version;
    for (const auto& child : binaryNode._children) {
        // Recurses through insertChildCopy back into this constructor, one call chain per level.
        // Should a copy throw, the destructor frees the children made so far, because the
        // delegated constructor has already finished.
        appendChildCopy(*child);
    }
}

BinaryNode& BinaryNode::operator=(const BinaryNode& bn)
{
    KX_TRACE("BinaryNode::operator=( )");
    if (&bn == this) {
        return *this;
    }
    try {
        BinaryNode copy(bn); // the source may be one of the children that go
        _version = copy._version;
        // The former content moves into the local copy and is freed at the end of the try block.
        // If the source was a descendant of this node, it goes too, and the caller's reference to
        // it is dead from then on.
        std::swap(_data, copy._data);
        std::swap(_tag, copy._tag);
        std::swap(_children, copy._children);
    } catch (...) {
        reset();
        KXPrintAndNotifyFatal(
            "BinaryNode &BinaryNode::operator=(const BinaryNode &bn)", KX_UNKNOWN_EXCEPTION,
            "Crash while assigning binary node. Target node has been reset.", __FILE__, __LINE__);
        throw;
    }
    return *this;
}

BinaryNode::~BinaryNode()
{
    // Empties the list first, because destroying the vector with its children in place would
    // recurse once per level.
    unlinkAndDeleteAllChildren();
}

bool BinaryNode::reset()
{
    KX_TRACE("BinaryNode::reset( )");
    _version = 0;
    _data = Block();
    _tag = Block();
    return unlinkAndDeleteAllChildren();
}

bool BinaryNode::treesEqual(const BinaryNode& bn, KXint64 maxDepth) const
{
    KX_TRACE("BinaryNode::treesEqual( )");
    // Formats must agree even when both blocks are empty.
    if (_version != bn._version || _data.format != bn._data.format || _tag.format != bn._tag.format ||
        !_data.hasBytes(bn.getData(), bn.getDataSize()) || !_tag.hasBytes(bn.getTag(), bn.getTagSize())) {
        return false;
    }
    const auto isEqual = [=](const auto& a, const auto& b) { return a->treesEqual(*b, maxDepth - 1); };
    // At depth 0 not even the number of children counts. With depth 1 the children are compared by
    // their own version and blocks, since they are called with 0; lists of different length are
    // unequal.
    return maxDepth <= 0 ||
           std::equal(_children.begin(), _children.end(), bn._children.begin(), bn._children.end(), isEqual);
}

// ---- children ----

uint32_t BinaryNode::getNumNodes() const
{
    uint32_t count = 1;
    for (const auto& child : _children) {
        count += child->getNumNodes();
    }
    return count;
}

uint32_t BinaryNode::getNumLevels() const
{
    // A leaf has one level; a root with a child and a grandchild has 3, the longest path deciding.
    uint32_t below = 0;
    for (const auto& child : _children) {
        below = std::max(below, child->getNumLevels());
    }
    return below + 1;
}

BinaryNode* BinaryNode::getChild(KXint64 idx) const
{
    // The signed index lets a -1 from getChildIndex come through as null.
    return idx >= 0 && idx < getNumChildren() ? _children[size_t(idx)].get() : nullptr;
}

KXint64 BinaryNode::getChildIndex(const BinaryNode* child) const
{
    const auto at =
        std::find_if(_children.begin(), _children.end(), [=](const auto& own) { return own.get() == child; });
    return at == _children.end() ? -1 : at - _children.begin();
}

KXint64 BinaryNode::findFirstChildWith(
    const void* data, uint32_t size, DataFormat format, bool searchTag, uint32_t startIndex, bool compareFormat) const
{
    KX_TRACE("BinaryNode::findFirstChildWith( )");
    // A start index past the end gives -1. To go through all matches, pass the last result plus 1.
    // Null data with size 0 finds empty blocks.
    for (size_t i = startIndex; i < _children.size(); ++i) {
        const Block& block = searchTag ? _children[i]->_tag : _children[i]->_data;
        if ((!compareFormat || block.format == format) && block.hasBytes(data, size)) {
            return KXint64(i);
        }
    }
    return -1;
}

BinaryNode* BinaryNode::insertChild(BinaryNode* child, uint32_t idx)
{
    KX_TRACE("BinaryNode::insertChild( )");
    if (child) {
        // An index of 9 in a list of 3 becomes 3, the end. The child must come from new and have
        // no other owner, and must not be this node or one of its ancestors, or the tree would own
        // itself.
        const auto place = _children.begin() + std::min(idx, getNumChildren());
        reportExceptions(__FILE__, __LINE__, [&] { _children.insert(place, std::unique_ptr<BinaryNode>(child)); });
    }
    return child;
}

BinaryNode* BinaryNode::insertChildCopy(uint32_t idx, const BinaryNode& rNode)
{
    // The copy is complete before it joins the list, so a node can be given a copy of itself as a
    // child.
    return insertChild(newBinaryNode(rNode), idx);
}

BinaryNode* BinaryNode::insertChildCopy(
    uint32_t idx, const void* newData, uint32_t newDataSize, DataFormat dataFormat, const void* newTag,
    uint32_t newTagSize, DataFormat tagFormat, int32_t version)
{
    return insertChild(newBinaryNode(newData, newDataSize, dataFormat, newTag, newTagSize, tagFormat, version), idx);
}

BinaryNode* BinaryNode::appendChildCopy(
    const void* newData, uint32_t newDataSize, DataFormat dataFormat, const void* newTag, uint32_t newTagSize,
    DataFormat tagFormat, int32_t version)
{
    return insertChildCopy(getNumChildren(), newData, newDataSize, dataFormat, newTag, newTagSize, tagFormat, version);
}

BinaryNode* BinaryNode::unlinkChild(uint32_t idx)
{
    KX_TRACE("BinaryNode::unlinkChild( )");
    if (idx >= getNumChildren()) {
        return nullptr;
    }
    // Released before the erase, which would otherwise delete the node. Later siblings move down
    // by one index.
    BinaryNode* const child = _children[idx].release();
    _children.erase(_children.begin() + idx);
    return child;
}

bool BinaryNode::unlinkAndDeleteChild(uint32_t idx)
{
    // The temporary owner deletes the child with its whole subtree; false means that the index was
    // outside the list.
    return std::unique_ptr<BinaryNode>(unlinkChild(idx)) != nullptr;
}

bool BinaryNode::unlinkAndDeleteAllChildren()
{
    // Each node is deleted without its children, so that no tree is too deep for the stack.
    std::vector<std::unique_ptr<BinaryNode>> doomed;
    doomed.swap(_children);
    // The list grows while it is walked. With children A and B, where A has A1 and A2, the first
    // pass leaves an empty slot, B, A1 and A2, and deletes A alone.
    for (size_t i = 0; i < doomed.size(); ++i) {
        // Moved to a local first, because the appending below may reallocate the list.
        const std::unique_ptr<BinaryNode> node = std::move(doomed[i]);
        std::move(node->_children.begin(), node->_children.end(), std::back_inserter(doomed));
        // Removes the null pointers left by the move. The node's destructor runs this same method
        // and would follow them.
        node->_children.clear();
    }
    return true;
}

// ---- text ----

std::string BinaryNode::getFormatAsString(DataFormat format, bool isTag)
{
    static const char* const names[] = {"Other", "String", "Int32", "UInt32", "Double", "Int64", "UInt64"};
    // The names are indexed by the enum value, so their order must match it. A loaded format can
    // be any 32-bit number, hence the check.
    if (format < Other || format > UInt64) {
        return "<InvalidDataFormat>";
    }
    return std::string(names[format]) + (isTag ? "Tag" : "Data");
}

std::string BinaryNode::getAsString(const void* data, uint32_t size, DataFormat format, bool readable)
{
    KX_TRACE("BinaryNode::getAsString( )");
    const auto* const text = static_cast<const char*>(data);
    switch (readable ? format : Other) {
    case Other:
        return hexText(data, size);
    case String:
        // The size bounds the search for the NUL, so a String block without one is not read past
        // its end.
        return text ? std::string(text, strnlen(text, size)) : std::string();
    case Int32:
        return numberText<int32_t>(data, size);
    case UInt32:
        return numberText<uint32_t>(data, size);
    case Double:
        return numberText<double>(data, size);
    case Int64:
        return numberText<KXint64>(data, size);
    case UInt64:
        return numberText<KXuint64>(data, size);
    }
    // Reached only for a readable conversion with a format outside the enum; the result is then an
    // empty text.
    KXErrorOutput.printAndNotify(
        KX_ERROR, "KX", "Function=", "std::string BinaryNode::getAsString(...)", KX_PROGRAMMING_ERROR,
        "Not converting data section", __FILE__, __LINE__);
    return std::string();
}

std::string BinaryNode::header(bool readable) const
{
    const auto formatText = [=](DataFormat format, bool isTag) {
        return readable ? getFormatAsString(format, isTag) : std::to_string(format);
    };
    const std::pair<const char*, std::string> entries[] = {
        {"Version=", std::to_string(_version)},        {"DataSize=", std::to_string(_data.size)},
        {"TagSize=", std::to_string(_tag.size)},       {"DataFormat=", formatText(_data.format, false)},
        {"TagFormat=", formatText(_tag.format, true)}, {"NumChildren=", std::to_string(_children.size())}};
    std::string text;
    for (const auto& [label, value] : entries) {
        // Without labels only the values remain, parted by spaces: a new node gives "0 0 0 0 0 0".
        text.append(text.empty() ? "" : " ").append(readable ? label : "").append(value);
    }
    return text;
}

void BinaryNode::toStream(
    std::ostream& stream, bool newLine, uint32_t indentLevel, uint32_t indentStep, bool hideHeader, bool markup,
    const std::string& indentText, bool readable, KXint64 maxDepth) const
{
    KX_TRACE("BinaryNode::toStream( )");
    if (!hideHeader) {
        stream << header(readable);
    }
    for (const Block* block : {&_tag, &_data}) {
        stream << (markup ? " <font color=gray>" : " ")
               << getAsString(block->bytes.get(), block->size, block->format, readable) << (markup ? "</font>" : "");
    }
    if (maxDepth == 0 || _children.empty()) {
        return;
    }
    const uint32_t childLevel = indentLevel + indentStep;
    // Each child line starts with as many indent texts as its level: from level 0 with step 2,
    // children get two and grandchildren four. Without new lines a single indent text parts the
    // nodes.
    std::string separator = newLine ? "\n" : indentText;
    for (uint32_t i = 0; newLine && i < childLevel; ++i) {
        separator += indentText;
    }
    // A negative depth is passed on unchanged and so never reaches 0, the value that stops the
    // descent.
    const KXint64 childDepth = maxDepth < 0 ? maxDepth : maxDepth - 1;
    for (const auto& child : _children) {
        stream << separator;
        child->toStream(stream, newLine, childLevel, indentStep, hideHeader, markup, indentText, readable, childDepth);
    }
}

} // namespace kx
