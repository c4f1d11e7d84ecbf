// The binary form of a tree.

#include "ORVAFile.h"
#include "ORVANameCache.h"
#include "ORVAPackedInput.h"
#include "ORVAPackedValues.h"
#include "ORVATree.h"

#include <QDataStream>
#include <QIODevice>
#include <QtEndian>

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

    stream << static_cast<quint8>(
        (valueBelowBase ? ValueBelowBase : 0) | (node->count() > 0 ? HasChildren : 0) |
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

} // namespace

/// Makes the nodes of a packed tree. Nothing in the bytes is taken for granted.
class ORVATreeReader
{
public:
    ORVATreeReader(QIODevice* device, const QString& baseDirectory)
        : _input(device), _baseDirectory(baseDirectory), _values(device->bytesAvailable())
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
        ORVATreePtr root = new ORVATree(nullptr, QString(), newSource(QString()), 0);
        const bool complete = readNode(root, 0);
        const QByteArray values = _values.takeBytes();
        for (const ORVATree::SourcePtr& source : _sources) {
            source->packedValues = values;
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
        node->_name = _names.find(text.begin, static_cast<size_t>(text.size), [&] { return text.toString(); });
        if (!_input.take(text)) {
            return false;
        }
        if (flags & ValueBelowBase) {
            node->_value = _baseDirectory + text.toString();
        } else if (text.size > 0) {
            node->_packedValue = _values.append(text);
            if (node->_packedValue == 0) {
                return false;
            }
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
        node->_children.reserve(static_cast<size_t>(count));
        for (; count > 0; --count) {
            auto* child = new ORVATree(nullptr, QString(), node->_source, 0);
            node->append(child);
            if (!readNode(child, depth)) {
                return false;
            }
        }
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
        return _sources.back();
    }

    ORVAPackedInput _input;
    const QString _baseDirectory;
    ORVANameCache _names;
    std::vector<ORVATree::SourcePtr> _sources;
    ORVAPackedValues _values;
};

void ORVATree::unpackValue() const
{
    _value = ORVAPackedValues::read(_source->packedValues, _packedValue);
    _packedValue = 0;
}

bool ORVATree::writeToDataStream(QDataStream& stream, const QString& baseDirectory, bool magic) const
{
    stream << (magic ? magicWord : 0u) << formatVersion;
    writeNode(this, stream, QString(), withClosingSlash(baseDirectory));
    return stream.status() == QDataStream::Ok;
}

bool ORVATree::writeToBinaryFile(const QString& fileName, const QString& baseDirectory) const
{
    ORVASaveFile file(fileName);
    if (!file.open(QIODevice::WriteOnly)) {
        return false;
    }
    QDataStream stream(&file);
    return writeToDataStream(stream, baseDirectory) && file.commit();
}

bool ORVATree::readFromDataStream(QDataStream& stream, const QString& baseDirectory)
{
    if (!stream.device()) {
        return false;
    }
    const ORVATreePtr root = ORVATreeReader(stream.device(), withClosingSlash(baseDirectory)).readTree();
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
