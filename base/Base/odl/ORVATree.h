#pragma once

#include "ORVABaseExport.h"
#include "ORVASmartPtr.h"
#include "ORVATreeChildren.h"

#include <QByteArray>
#include <QKeySequence>
#include <QMap>
#include <QRect>
#include <QRegularExpression>
#include <QSize>
#include <QString>
#include <QStringList>

#include <cstdint>
#include <iosfwd>
#include <vector>

class ORVATree;
class QDataStream;
class QTextStream;

using ORVATreePtr = ORVASmartPtr<ORVATree>;

/// Nodes without references: whoever keeps one beyond the life of the tree references the nodes himself.
using ORVATreeVector = std::vector<ORVATree*>;

/// Nodes keyed by a name, most often their value; without references.
using ORVATreeMap = QMap<QString, ORVATree*>;

/// A node of the definition language ODL: a tag name, a value, its children in order and where it was written.
///
/// Nodes are shared by counted references and may hang below several parents. A new node has the count 0 and
/// belongs to nobody: reference it (ORVATreePtr) or insert it below a parent. GUI thread only.
class ORVABASE_EXPORT ORVATree
{
public:
    /// The encodings that ODL text is written in, with the numbers that stored settings and callers use.
    enum Encoding { Latin1 = 1, Utf8 = 6 };

    /// What findLocal and its kin compare.
    enum MatchMode { MatchName = 1, MatchValue = 2, MatchNameAndValue = 3 };

    /// Trees nested deeper than this are refused by the readers.
    static constexpr int maximumDepth = 2000;

    explicit ORVATree(
        const QString& name, const QString& value = QString(), const QString& file = QString(), int line = 0,
        bool isStatic = true);
    ORVATree(const ORVATree&) = delete;
    ORVATree& operator=(const ORVATree&) = delete;
    virtual ~ORVATree();

    static void* operator new(size_t size);
    static void operator delete(void* node, size_t size);

    virtual void setValue(const QString& value);
    /// Only a node that keeps its unresolved value stores the second text.
    virtual void setValue(const QString& value, const QString& unresolvedValue);
    /// The value as the file has it, before variables were expanded; empty unless the parser was asked to keep it.
    virtual const QString& getUnresolvedValue() const;

    const QString& getName() const { return *_name; }
    /// The interned name, to be compared by identity with constString().
    const QString* constName() const { return _name; }
    void setName(const QString& name);
    const QString& getValue() const
    {
        if (_packedValue) {
            unpackValue();
        }
        return _value;
    }
    /// The value as it is shown to users.
    QString getValueTr() const { return getValue(); }
    /// The source file; null for nodes made in code.
    const QString& getFile() const { return _source->file; }
    void setFile(const QString& file);
    /// The line of the tag, the first being 1; 0 for nodes made in code.
    int getLine() const { return _line; }
    void setLine(int line) { _line = line; }
    /// The line on which the value starts.
    int getValueLine() const { return _line + _valueLineOffset; }
    void setValueLineOffset(uint16_t offset) { _valueLineOffset = offset; }

    /// Not owned; after validation the ORVATreeValidatorTagEntry that describes the node.
    void* userData() const { return _userData; }
    void setUserData(void* data) { _userData = data; }

    bool isValid() const { return _flags & Valid; }
    void setValid(bool on) { setFlag(Valid, on); }
    bool isStatic() const { return _flags & Static; }
    bool isExpanded() const { return _flags & Expanded; }
    void setIsExpanded(bool on) { setFlag(Expanded, on); }
    bool needsTranslation() const { return _flags & NeedsTranslation; }
    void setNeedsTranslation(bool on) { setFlag(NeedsTranslation, on); }

    /// True for the definition of a module: "KXModule", "InventorModule" or "MacroModule".
    bool isModule() const;
    static const QStringList& moduleNames();
    /// The distribution that the node's file belongs to: "std", "stelmar" or "none".
    QString getModuleDistrib() const;

    void ref()
    {
        if (_references < 0) {
            reportZombie("zombie ORVATree refed!");
        }
        ++_references;
    }
    void unref();
    void unrefNoDelete() { --_references; }
    /// Keeps released nodes in memory, so that a reference too few shows as a message and not as a crash.
    static void setKeepZombies(bool on);

    /// Null when the node never had a child.
    const ORVATreeChildren* getChildren() const { return _children.begin() ? &_children : nullptr; }
    /// For loops: empty when there are none.
    const ORVATreeChildren& children() const { return _children; }
    int count() const { return static_cast<int>(_children.size()); }
    /// The number of all descendants.
    int deepCount() const;
    ORVATree* getChild(int index) const { return getChildren() ? _children[static_cast<size_t>(index)] : nullptr; }
    /// Before the last occurrence of the reference node; at the end without one or when it is no child.
    bool insert(ORVATree* child, ORVATree* referenceNode = nullptr);
    bool insertReference(ORVATree* child, ORVATree* referenceNode = nullptr) { return insert(child, referenceNode); }
    /// Appends a new node and returns it.
    ORVATree* addTree(const QString& name, const QString& value = QString());
    bool remove(ORVATree* child);
    bool replace(ORVATree* oldChild, ORVATree* newChild);
    void clearChildren();
    bool getCopyOfChildren(ORVATreeVector& result) const;
    /// Sorted by value; with modulesLast the modules follow the other tags, which keep their order.
    bool getSortedChildren(ORVATreeVector& result, bool modulesLast) const;
    void sortChildren(bool modulesLast);
    /// The node of this subtree that has the given node as a child, or null.
    ORVATree* findParentOfTree(const ORVATree* node) const;

    /// The first direct child that matches, or null. Values are compared exactly, names in MatchNameAndValue too.
    ORVATree* findLocal(
        const QString& name, const QString& value, int mode, bool onlyStatic = true, bool caseSensitive = true) const;
    ORVATree* findLocal(const QString& name) const;
    ORVATree* findLocalNoCase(const QString& name) const;
    /// The fastest search: the name is what constString() returned.
    ORVATree* constFindLocal(const QString* constName) const;
    /// Like findLocal, then in the subtrees of the children, one after the other.
    ORVATree* findDown(
        const QString& name, const QString& value = QString(), int mode = MatchName, bool onlyStatic = true,
        bool caseSensitive = true) const;
    /// Appends the direct children with that name in any letter case (MatchValue too compares the names);
    /// MatchNameAndValue also wants the exact value.
    void findAllLocal(
        ORVATreeVector& result, const QString& name, const QString& value = QString(), int mode = MatchName,
        bool onlyStatic = true, bool caseSensitive = true) const;
    void findAllDown(
        ORVATreeVector& result, const QString& name, const QString& value = QString(), int mode = MatchName,
        bool onlyStatic = true, bool caseSensitive = true) const;
    /// Enters the nodes of this subtree that have one of the tag names under their values. A value that occurs
    /// again is reported, and the later node wins.
    void fillMap(ORVATreeMap& map, const QStringList& tagNames, bool recurseIntoMatches, bool skipLeaves);

    /// True for exactly "true", "yes", "1" and "on" in any letter case.
    bool boolValue() const;
    int intValue(bool* ok = nullptr) const;
    unsigned long ulongValue(bool* ok = nullptr) const;
    float floatValue(bool* ok = nullptr) const;
    double doubleValue(bool* ok = nullptr) const;
    /// Rounded; a value other than 0 never becomes 0 but 1.
    int scaledIntValue(float scaleFactor, bool* ok = nullptr) const;
    /// From "x y width height"; missing numbers are 0.
    QRect rectValue() const;
    QSize sizeValue() const;
    QKeySequence getKeySequence() const;
    /// The value with its \n, \t and \f turned into the characters they stand for.
    QString getValueResolveEscapes() const;

    /// What separates the items of a list value: white space and commas, or commas alone.
    static const QRegularExpression& listSeparator();
    static const QRegularExpression& authorListSeparator() { return commaListSeparator(); }
    static const QRegularExpression& fileListSeparator() { return commaListSeparator(); }
    static const QRegularExpression& commaListSeparator();

    /// Names, values and children of both trees are equal; differences are reported when wanted.
    bool compareTree(const ORVATree* other, bool report = false) const;
    /// A deep copy of names, values, files and lines, with the count 0.
    ORVATree* treeCopy() const;
    /// Merges children of equal name and value; the others are shared with the other tree, not copied.
    void mergeTree(const ORVATree* other);
    /// As mergeTree, but only children with that tag are merged, all others appended.
    void mergeTreeWithTagName(const ORVATree* other, const QString& tagName);

    /// The one copy of a tag name in this process: equal names give equal pointers. Valid until cleanup().
    static const QString* constString(const QString& text);
    static const QString* constString(const char* latin1Text);
    /// The interned copy, or the address of the given text when there is none.
    static const QString* constStringLookup(const QString& text);
    static QStringList allTagNames();
    static void printConstStrings();
    /// Frees all interned names. At shutdown only, when all trees are gone.
    static void cleanup();

    /// Writes the children as ODL text. Text beyond Latin-1 turns the encoding into UTF-8 and then always gets the
    /// header line, without which it would be read wrongly.
    void writeToTextStream(int encoding, QTextStream& stream, bool header) const;
    QString writeToString() const;
    /// For diagnosis: the same layout with marks at the ends of long blocks. The number has no effect.
    bool printToStream(
        std::ostream& stream, int number, bool useUnresolved, bool printAll, int level = 0, int indent = 2) const;

    /// Texts that begin with the base directory are stored without it. False when the stream reports an error.
    bool writeToDataStream(QDataStream& stream, const QString& baseDirectory, bool magic = true) const;
    /// Appears under its name only when it is complete; false (and no change to an existing file) otherwise.
    bool writeToBinaryFile(const QString& fileName, const QString& baseDirectory) const;
    /// Reads into this node. False for anything but a complete tree; the node is then unchanged.
    bool readFromDataStream(QDataStream& stream, const QString& baseDirectory);

    /// Called on the global definition tree: its genres, each with the modules that name it. The modules are shared,
    /// not copied; the result has the count 0.
    ORVATree* createGenreHierarchy(const ORVATreeMap& modules) const;

protected:
    void writeToTextStream(QTextStream& stream, int level, int indent) const;
    static QString escapeString(const QString& text);

private:
    friend class ORVAODLParser;
    friend class ORVATreeReader;
    friend class ORVAVerboseTree;

    enum Flag : uint8_t { Valid = 1, Static = 2, Expanded = 4, Deleted = 8, NeedsTranslation = 16 };

    /// What the nodes of one file share.
    struct Source
    {
        explicit Source(const QString& fileName) : file(fileName) {}
        void ref() { ++references; }
        void unref()
        {
            if (--references == 0) {
                delete this;
            }
        }

        QString file;
        /// The values of nodes read from a binary file, which wait here until somebody asks for them.
        QByteArray packedValues;
        int references = 0;
    };
    using SourcePtr = ORVASmartPtr<Source>;

    /// For readers, which know the interned name and share the source.
    ORVATree(const QString* constName, QString value, const SourcePtr& source, int line)
        : _name(constName), _value(std::move(value)), _source(source), _line(line)
    {
    }

    void setFlag(Flag flag, bool on) { _flags = static_cast<uint8_t>(on ? _flags | flag : _flags & ~flag); }
    void append(ORVATree* child);
    void unpackValue() const;
    void reportZombie(const char* message) const;
    static const SourcePtr& noSource();

    ORVATreeChildren _children;
    const QString* _name;
    mutable QString _value;
    SourcePtr _source;
    void* _userData = nullptr;
    int32_t _line;
    int32_t _references = 0;
    /// Where the value lies in the source's packed values; 0 once it is in _value.
    mutable uint32_t _packedValue = 0;
    uint16_t _valueLineOffset = 0;
    uint8_t _flags = Static;
};
