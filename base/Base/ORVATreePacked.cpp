#include "ORVANameCache.h"
#include "ORVAPackedInput.h"
#include "ORVATree.h"

#include <QDataStream>
#include <QIODevice>
#include <QSaveFile>
#include <QtEndian>

#include <algorithm>
#include <cstring>

// The binary form of a tree.

namespace {

constexpr uint32_t magicWord = 0x4F525641; // "ORVA"
constexpr uint32_t formatVersion = 1;

enum NodeFlag : uint8_t {
    ValueBelowBase = 1, ///< the value is stored without the base directory
    HasChildren = 2,
    WholeFile = 4, ///< the file name is stored whole, as it does not lie below the base directory
};

/// Flags, line and the sizes of three texts.
constexpr int smallestNode = 17;

QString withClosingSlash(const QString& baseDirectory)
{
    QString result = baseDirectory;
    result.replace(QLatin1Char('\\'), QLatin1Char('/'));
    if (!result.endsWith(QLatin1Char('/'))) {
        result += QLatin1Char('/');
    }
    return result;
}

void writeNode(const ORVATree* node, QDataStream& stream, const QString& parentFile, const QString& baseDirectory)
{
    const QString& value = node->getValue();
    const QString& file = node->getFile();
    const bool valueBelowBase = value.startsWith(baseDirectory);
    const bool fileBelowBase = file.size() > baseDirectory.size() && file.startsWith(baseDirectory);
    const bool ownFile = file != parentFile;

    stream << static_cast<quint8>((valueBelowBase ? ValueBelowBase : 0) | (node->count() > 0 ? HasChildren : 0) |
                                  (ownFile && !fileBelowBase ? WholeFile : 0));
    stream << node->getName() << (valueBelowBase ? value.mid(baseDirectory.size()) : value);
    stream << static_cast<qint32>(node->getLine());
    stream << (!ownFile ? QString() : fileBelowBase ? file.mid(baseDirectory.size()) : file);
    if (node->count() > 0) {
        stream << static_cast<qint32>(node->count());
        for (const ORVATree* child : node->children()) {
            writeNode(child, stream, file, baseDirectory);
        }
    }
}

/// Stands before each value kept for later.
struct ValueHeader {
    int size;
    /// As in the file; else Latin-1.
    bool isUtf16;
};

constexpr int headerSize = sizeof(ValueHeader);

void writeHeader(char* at, const ValueHeader& header)
{
    std::memcpy(at, &header, headerSize);
}

ValueHeader readHeader(const char* at)
{
    ValueHeader header;
    std::memcpy(&header, at, headerSize);
    return header;
}

} // namespace

/// Makes the nodes of a packed tree. Nothing in the bytes is taken for granted.
class ORVATreeReader
{
public:
    ORVATreeReader(QIODevice* device, const QString& baseDirectory)
        : _input(device), _baseDirectory(baseDirectory)
    {
    }

    /// Null unless the tree is complete.
    ORVATreePtr readTree()
    {
        uint32_t magic = 0;
        uint32_t version = 0;
        if (!_input.take(magic) || magic != magicWord || !_input.take(version) || version != formatVersion) {
            return nullptr;
        }
        ORVATreePtr root = new ORVATree(nullptr, newSource(QString()), 0);
        const bool complete = readNode(root, 0);
        _values.resize(_valuesEnd);
        _values.squeeze();
        for (const ORVATree::SourcePtr& source : _sources) {
            source->bytes = _values;
        }
        _input.finish();
        return complete ? root : nullptr;
    }

private:
    /// The node has its parent's source.
    bool readNode(ORVATree* node, int depth)
    {
        uint8_t flags = 0;
        ORVAPackedInput::Text text;
        if (!_input.take(flags) || !_input.take(text)) {
            return false;
        }
        node->_name = _names.find(text.begin, text.size, [&] { return text.toString(); });
        if (!_input.take(text)) {
            return false;
        }
        if (flags & ValueBelowBase) {
            node->_value = _baseDirectory + text.toString();
        } else if (text.size > 0 && !keepValue(text, node->_valueOffset)) {
            return false;
        }
        if (!_input.take(node->_line) || !_input.take(text)) {
            return false;
        }
        if (text.size > 0 || flags & WholeFile) {
            node->_source = source((flags & WholeFile ? QString() : _baseDirectory) + text.toString());
        }
        return !(flags & HasChildren) || readChildren(node, depth + 1);
    }

    bool readChildren(ORVATree* node, int depth)
    {
        int32_t count = 0;
        if (depth > ORVATree::maximumDepth || !_input.take(count) || count < 0 ||
            !_input.has(int64_t(count) * smallestNode)) {
            return false;
        }
        node->_children = std::make_unique<ORVATreeVector>();
        node->_children->reserve(static_cast<size_t>(count));
        for (; count > 0; --count) {
            auto* child = new ORVATree(nullptr, node->_source, 0);
            node->append(child);
            if (!readNode(child, depth)) {
                return false;
            }
        }
        return true;
    }

    /// Puts the value where the node finds it when it is asked for; most texts need one byte for a character.
    bool keepValue(const ORVAPackedInput::Text& text, uint32_t& offset)
    {
        if (text.size > INT32_MAX / 4 - _valuesEnd) {
            return false;
        }
        const int end = _valuesEnd + headerSize + text.size;
        if (end > _values.size()) {
            _values.resize(std::max(end, 2 * _values.size()));
        }
        char* const header = _values.data() + _valuesEnd;
        char* const value = header + headerSize;
        char highBytes = 0;
        const int length = text.size / 2;
        for (int i = 0; i < length; ++i) {
            highBytes |= text.begin[2 * i];
            value[i] = text.begin[2 * i + 1];
        }
        if (highBytes) {
            std::memcpy(value, text.begin, static_cast<size_t>(text.size));
        }
        const int size = highBytes ? text.size : length;
        writeHeader(header, {size, highBytes != 0});
        offset = static_cast<uint32_t>(_valuesEnd);
        _valuesEnd += headerSize + size;
        return true;
    }

    /// Neighbours are most often from one file.
    const ORVATree::SourcePtr& source(const QString& file)
    {
        return _sources.back()->file == file ? _sources.back() : newSource(file);
    }

    const ORVATree::SourcePtr& newSource(const QString& file)
    {
        _sources.push_back(new ORVATree::Source(file));
        _sources.back()->form = ORVATree::Source::Packed;
        return _sources.back();
    }

    ORVAPackedInput _input;
    const QString _baseDirectory;
    ORVANameCache _names;
    std::vector<ORVATree::SourcePtr> _sources;
    QByteArray _values;
    /// Begins at 1, as no value has the offset 0.
    int _valuesEnd = 1;
};

QString ORVATree::Source::packedValue(uint32_t offset) const
{
    const char* const at = bytes.constData() + offset;
    const ValueHeader header = readHeader(at);
    const char* const text = at + headerSize;
    return header.isUtf16 ? ORVAPackedInput::Text{text, header.size}.toString() : QString::fromLatin1(text, header.size);
}

bool ORVATree::writeToDataStream(QDataStream& stream, const QString& baseDirectory, bool magic) const
{
    stream << (magic ? magicWord : 0u) << formatVersion;
    writeNode(this, stream, QString(), withClosingSlash(baseDirectory));
    return stream.status() == QDataStream::Ok;
}

bool ORVATree::writeToBinaryFile(const QString& fileName, const QString& baseDirectory) const
{
    QSaveFile file(fileName);
    if (!file.open(QIODevice::WriteOnly)) {
        return false;
    }
    QDataStream stream(&file);
    return writeToDataStream(stream, baseDirectory) && file.commit();
}

bool ORVATree::readFromDataStream(QDataStream& stream, const QString& baseDirectory)
{
    const ORVATreePtr root = stream.device() ? ORVATreeReader(stream.device(), withClosingSlash(baseDirectory)).readTree() : nullptr;
    if (!root) {
        stream.setStatus(QDataStream::ReadCorruptData);
        return false;
    }
    _name = root->_name;
    setValue(root->getValue());
    _source = root->_source;
    _line = root->_line;
    for (ORVATree* child : root->children()) {
        append(child);
    }
    return true;
}
