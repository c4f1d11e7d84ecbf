#pragma once

#include "KXBinaryTreeExport.h"
#include "kxRuntimeClass.h"

#include <cstdint>
#include <iosfwd>
#include <memory>
#include <string>
#include <vector>

namespace kx {

/// A node of a tree of tagged binary values: a version, a data block, a tag block, and children that it owns.
///
/// Blocks are copied, also from the node itself or its descendants. An empty block is null; a null source gives an
/// empty one. Lack of memory is reported as a fatal error and thrown. One thread at a time uses a tree.
class KXBINARYTREE_EXPORT BinaryNode
{
    KX_ROOT_CLASS(BinaryNode)
public:
    /// How a block is read. A String includes its NUL; numbers are in the machine's byte order.
    enum DataFormat : int32_t { Other, String, Int32, UInt32, Double, Int64, UInt64 };

    BinaryNode() = default;
    BinaryNode(
        const void* newData, uint32_t newDataSize, DataFormat dataFormat, const void* newTag, uint32_t newTagSize,
        DataFormat tagFormat, int32_t version);
    BinaryNode(const BinaryNode& binaryNode);
    BinaryNode& operator=(const BinaryNode& bn);
    virtual ~BinaryNode();

    /// Back to a new node.
    bool reset();

    KXuint64 getVersion() const { return _version; }
    void setVersion(KXuint64 version) { _version = version; }

    const void* getData() const { return _data.bytes.get(); }
    uint32_t getDataSize() const { return _data.size; }
    DataFormat getDataFormat() const { return _data.format; }
    const void* getTag() const { return _tag.bytes.get(); }
    uint32_t getTagSize() const { return _tag.size; }
    DataFormat getTagFormat() const { return _tag.format; }

    /// The setters return the node's copy.
    const void* setData(const void* data, uint32_t size, DataFormat format);
    const char* setStringData(const char* text) { return _data.setText(text); }
    const int32_t* setInt32Data(int32_t value) { return _data.setNumber(value, Int32); }
    const uint32_t* setUInt32Data(uint32_t value) { return _data.setNumber(value, UInt32); }
    const double* setDoubleData(double value) { return _data.setNumber(value, Double); }
    const KXint64* setInt64Data(KXint64 value) { return _data.setNumber(value, Int64); }
    const KXuint64* setUInt64Data(KXuint64 value) { return _data.setNumber(value, UInt64); }

    const void* setTag(const void* tag, uint32_t size, DataFormat format);
    const char* setStringTag(const char* text) { return _tag.setText(text); }
    const int32_t* setInt32Tag(int32_t value) { return _tag.setNumber(value, Int32); }
    const uint32_t* setUInt32Tag(uint32_t value) { return _tag.setNumber(value, UInt32); }
    const double* setDoubleTag(double value) { return _tag.setNumber(value, Double); }
    const KXint64* setInt64Tag(KXint64 value) { return _tag.setNumber(value, Int64); }
    const KXuint64* setUInt64Tag(KXuint64 value) { return _tag.setNumber(value, UInt64); }

    uint32_t getNumChildren() const { return uint32_t(_children.size()); }
    /// Both count this node too.
    uint32_t getNumNodes() const;
    uint32_t getNumLevels() const;
    /// Null outside the list.
    BinaryNode* getChild(KXint64 idx) const;
    /// -1 for a node that is no child of this one.
    KXint64 getChildIndex(const BinaryNode* child) const;
    /// The index of the first child whose data, or tag, has these bytes; -1 when there is none.
    KXint64 findFirstChildWith(
        const void* data, uint32_t size, DataFormat format, bool searchTag, uint32_t startIndex,
        bool compareFormat) const;

    /// Takes the child over and returns it. An index beyond the end appends; null inserts nothing.
    BinaryNode* insertChild(BinaryNode* child, uint32_t idx);
    BinaryNode* insertChildCopy(uint32_t idx, const BinaryNode& rNode);
    BinaryNode* insertChildCopy(
        uint32_t idx, const void* newData, uint32_t newDataSize, DataFormat dataFormat, const void* newTag,
        uint32_t newTagSize, DataFormat tagFormat, int32_t version);
    BinaryNode* appendChild(BinaryNode* child) { return insertChild(child, getNumChildren()); }
    BinaryNode* appendChildCopy(const BinaryNode& rNode) { return insertChildCopy(getNumChildren(), rNode); }
    BinaryNode* appendChildCopy(
        const void* newData, uint32_t newDataSize, DataFormat dataFormat, const void* newTag, uint32_t newTagSize,
        DataFormat tagFormat, int32_t version);
    /// The child belongs to the caller now. Null outside the list.
    BinaryNode* unlinkChild(uint32_t idx);
    bool unlinkAndDeleteChild(uint32_t idx);
    bool unlinkAndDeleteAllChildren();

    /// Compares `maxDepth` levels of children; 0 or less compares the two nodes alone, as the operators do.
    bool treesEqual(const BinaryNode& bn, KXint64 maxDepth) const;
    bool operator==(const BinaryNode& bn) const { return treesEqual(bn, -1); }
    bool operator!=(const BinaryNode& bn) const { return !(*this == bn); }

    static std::string getFormatAsString(DataFormat format, bool isTag);
    /// Hexadecimal unless `readable`; so are raw bytes, and a number that lacks some of its bytes.
    static std::string getAsString(const void* data, uint32_t size, DataFormat format, bool readable);
    /// Header, tag and data of this node and of `maxDepth` levels below it; a negative depth writes all.
    void toStream(
        std::ostream& stream, bool newLine, uint32_t indentLevel, uint32_t indentStep, bool hideHeader, bool markup,
        const std::string& indentText, bool readable, KXint64 maxDepth) const;

private:
    struct Block
    {
        struct Free
        {
            void operator()(void* block) const;
        };

        const void* set(const void* source, uint32_t newSize, DataFormat newFormat);
        const char* setText(const char* text);
        template <class Number> const Number* setNumber(Number value, DataFormat newFormat)
        {
            return static_cast<const Number*>(set(&value, sizeof value, newFormat));
        }
        bool hasBytes(const void* other, uint32_t otherSize) const;

        std::unique_ptr<void, Free> bytes;
        uint32_t size = 0;
        DataFormat format = Other;
    };

    std::string header(bool readable) const;

    KXuint64 _version = 0;
    Block _data;
    Block _tag;
    std::vector<std::unique_ptr<BinaryNode>> _children;
};

} // namespace kx
