#include "ORVAZipFile.h"

#include "ORVAAbsolutePath.h"
#include "ORVABasics.h"
#include "ORVAEncodings.h"
#include "ORVAFile.h"
#include "ORVAMessage.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <QDir>
#include <QFile>

#include <minizip/unzip.h>

namespace {

void reportZipError(int code, const char* function, const QString& path)
{
    orvaError("ORVAZipFile") << "error " << code << " with zipfile in " << function << " " << path.toHtmlEscaped();
}

/// Most tools write UTF-8, whether they say so or not.
QString decodeName(const char* bytes, int size)
{
    if (std::all_of(bytes, bytes + size, [](char byte) { return static_cast<signed char>(byte) >= 0; })) {
        return QString::fromLatin1(bytes, size);
    }
    return orvaDecodeUtf8(bytes, size).value_or(QString::fromLatin1(bytes, size));
}

/// A name that would lie outside the directory over which the archive is mounted.
bool leadsOutside(const QString& name)
{
    return name.startsWith(QLatin1Char('/')) || name == QLatin1String("..") || name.startsWith(QLatin1String("../")) ||
           name.endsWith(QLatin1String("/..")) || name.contains(QLatin1String("/../"));
}

/// Sorts "/" before all else, so that a directory's content follows it at once.
QString sortKey(const QString& name)
{
    return name.toLower().replace(QLatin1Char('/'), QChar(1));
}

} // namespace

/// The archive file as minizip reads it: byte by byte, mostly. One read from disk serves many of them.
class ORVAZipFile::Input
{
public:
    explicit Input(const QString& path) : _file(path) { _file.open(QIODevice::ReadOnly | QIODevice::Unbuffered); }

    /// How many bytes one read from disk fetches at least.
    void setReadAhead(int size) { _buffer.resize(size_t(size)); }

    unzFile openArchive()
    {
        zlib_filefunc64_def functions = {};
        functions.opaque = this;
        functions.zopen64_file = [](voidpf input, const void*, int) -> voidpf {
            return self(input)._file.isOpen() ? input : nullptr;
        };
        functions.zread_file = [](voidpf, voidpf input, void* target, uLong size) -> uLong {
            return self(input).read(static_cast<char*>(target), qint64(size));
        };
        functions.ztell64_file = [](voidpf, voidpf input) -> ZPOS64_T { return ZPOS64_T(self(input)._position); };
        functions.zseek64_file = [](voidpf, voidpf input, ZPOS64_T offset, int origin) -> long {
            return self(input).seek(qint64(offset), origin);
        };
        functions.zclose_file = [](voidpf, voidpf) -> int { return 0; };
        functions.zerror_file = [](voidpf, voidpf input) -> int { return self(input)._file.error() != QFile::NoError; };
        return unzOpen2_64("", &functions);
    }

private:
    static Input& self(voidpf input) { return *static_cast<Input*>(input); }

    uLong read(char* target, qint64 size)
    {
        qint64 done = 0;
        while (done < size) {
            const qint64 part = readPart(target + done, size - done);
            if (part <= 0) {
                break;
            }
            done += part;
            _position += part;
        }
        return uLong(done);
    }

    qint64 readPart(char* target, qint64 size)
    {
        if (_position < _bufferStart || _position >= _bufferStart + _bufferedSize) {
            if (!_file.seek(_position)) {
                return -1;
            }
            if (size >= qint64(_buffer.size())) {
                return _file.read(target, size);
            }
            _bufferStart = _position;
            _bufferedSize = _file.read(_buffer.data(), qint64(_buffer.size()));
        }
        const qint64 at = _position - _bufferStart;
        const qint64 part = std::min(size, _bufferedSize - at);
        if (part > 0) {
            std::memcpy(target, _buffer.data() + at, size_t(part));
        }
        return part;
    }

    long seek(qint64 offset, int origin)
    {
        const qint64 base = origin == ZLIB_FILEFUNC_SEEK_SET   ? 0
                            : origin == ZLIB_FILEFUNC_SEEK_CUR ? _position
                                                               : _file.size();
        if (base + offset < 0) {
            return -1;
        }
        _position = base + offset;
        return 0;
    }

    QFile _file;
    std::vector<char> _buffer = std::vector<char>(1 << 20);
    qint64 _bufferStart = 0;
    qint64 _bufferedSize = 0;
    qint64 _position = 0;
};

QDateTime ORVAZipFile::Entry::date() const
{
    const auto bits = [this](int shift, int count) { return int(dosDate >> shift & ((1u << count) - 1)); };
    return QDateTime(
        QDate(1980 + bits(25, 7), bits(21, 4), bits(16, 5)), QTime(bits(11, 5), bits(5, 6), 2 * bits(0, 5)));
}

std::unique_ptr<ORVAZipFile> ORVAZipFile::open(const QString& path)
{
    std::unique_ptr<ORVAZipFile> archive(new ORVAZipFile);
    archive->_path = orvaAbsolutePath(path);
    archive->_mountPrefix = archive->_path.left(archive->_path.lastIndexOf(QLatin1Char('/')) + 1);
    archive->_input = std::make_unique<Input>(archive->_path);
    archive->_handle = archive->_input->openArchive();
    if (!archive->_handle) {
        orvaError("ORVAZipFile") << "no zipfile, or a damaged one: " << archive->_path.toHtmlEscaped();
        return nullptr;
    }
    if (!archive->readDirectory()) {
        return nullptr;
    }
    archive->_input->setReadAhead(4 << 10);
    return archive;
}

ORVAZipFile::~ORVAZipFile()
{
    if (_handle) {
        unzClose(_handle);
    }
}

bool ORVAZipFile::readDirectory()
{
    unz_global_info64 global;
    int code = unzGetGlobalInfo64(_handle, &global);
    if (code != UNZ_OK) {
        reportZipError(code, "unzGetGlobalInfo", _path);
        return false;
    }
    // The archive tells the number of its entries; each takes 46 bytes at least.
    const quint64 expected = std::min<quint64>(global.number_entry, quint64(QFileInfo(_path).size()) / 46);
    _entries.reserve(expected);
    _entryIndex.reserve(int(expected));

    std::vector<char> nameBuffer(1 << 16);
    QStringList refused;
    for (ZPOS64_T i = 0; i < global.number_entry; ++i) {
        if (i > 0 && (code = unzGoToNextFile(_handle)) != UNZ_OK) {
            reportZipError(code, "unzGoToNextFile", _path);
            return false;
        }
        unz_file_info64 info;
        code = unzGetCurrentFileInfo64(_handle, &info, nameBuffer.data(), nameBuffer.size(), nullptr, 0, nullptr, 0);
        if (code != UNZ_OK) {
            reportZipError(code, "unzGetCurrentFileInfo", _path);
            return false;
        }
        unz64_file_pos position;
        unzGetFilePos64(_handle, &position);

        Entry entry;
        entry.name = decodeName(nameBuffer.data(), int(info.size_filename));
        entry.name.replace(QLatin1Char('\\'), QLatin1Char('/'));
        if (leadsOutside(entry.name)) {
            refused.append(entry.name);
            continue;
        }
        entry.isDirectory = entry.name.endsWith(QLatin1Char('/'));
        if (entry.isDirectory || entry.name.contains(QLatin1String("./")) || entry.name.contains(QLatin1String("//"))) {
            entry.name = QDir::cleanPath(entry.name);
        }
        entry.directoryOffset = position.pos_in_zip_directory;
        entry.number = position.num_of_file;
        entry.size = info.uncompressed_size;
        entry.compressedSize = info.compressed_size;
        entry.dosDate = quint32(info.dosDate);
        addEntry(std::move(entry));
    }
    if (!refused.isEmpty()) {
        orvaError("ORVAZipFile") << refused.size() << " entries of zipfile " << _path.toHtmlEscaped()
                                 << " ignored: they lead out of its directory, as " << refused.first().toHtmlEscaped();
    }
    orvaInfo() << "Adding zip: " << orvaStringLastPathComponent(_path).toHtmlEscaped() << " (" << _entries.size()
               << " files)";
    addMissingParents();
    return true;
}

void ORVAZipFile::addEntry(Entry entry)
{
    _entryIndex.insert(entry.name.toLower(), int(_entries.size()));
    _entries.push_back(std::move(entry));
}

/// Many tools store the files alone.
void ORVAZipFile::addMissingParents()
{
    QString lastParent;
    const size_t stored = _entries.size();
    for (size_t i = 0; i < stored; ++i) {
        const QString name = _entries[i].name;
        int slash = name.lastIndexOf(QLatin1Char('/'));
        if (slash <= 0 || name.leftRef(slash) == lastParent) {
            continue;
        }
        lastParent = name.left(slash);
        while (slash > 0) {
            Entry parent;
            parent.name = name.left(slash);
            if (_entryIndex.contains(parent.name.toLower())) {
                break;
            }
            parent.dosDate = _entries[i].dosDate;
            parent.isDirectory = true;
            addEntry(std::move(parent));
            slash = name.lastIndexOf(QLatin1Char('/'), slash - 1);
        }
    }
}

const ORVAZipFile::Entry* ORVAZipFile::findEntry(const QString& path) const
{
    if (!path.startsWith(_mountPrefix, Qt::CaseInsensitive)) {
        return nullptr;
    }
    const QString name = path.mid(_mountPrefix.length());
    const QString key = name.toLower();
    const Entry* result = nullptr;
    for (auto i = _entryIndex.constFind(key); i != _entryIndex.constEnd() && i.key() == key; ++i) {
        const Entry& entry = _entries[size_t(i.value())];
        if (entry.name == name) {
            return &entry;
        }
        result = &entry;
    }
    return result;
}

bool ORVAZipFile::readEntry(const Entry& entry, const std::function<bool(const char*, int)>& receive) const
{
    const QString path = _mountPrefix + entry.name;
    const unz64_file_pos position = {entry.directoryOffset, entry.number};
    int code = unzGoToFilePos64(_handle, &position);
    if (code != UNZ_OK) {
        reportZipError(code, "unzGoToFilePos", path);
        return false;
    }
    code = unzOpenCurrentFile(_handle);
    if (code != UNZ_OK) {
        reportZipError(code, "unzOpenCurrentFile", path);
        return false;
    }

    std::vector<char> buffer(size_t(std::clamp<quint64>(entry.size, 1, 256 << 10)));
    quint64 size = 0;
    bool isWanted = true;
    while (isWanted && (code = unzReadCurrentFile(_handle, buffer.data(), unsigned(buffer.size()))) > 0) {
        size += quint64(code);
        isWanted = receive(buffer.data(), code);
    }
    const int closeCode = unzCloseCurrentFile(_handle);
    if (!isWanted) {
        return false;
    }
    if (code < 0) {
        reportZipError(code, "unzReadCurrentFile", path);
        return false;
    }
    if (closeCode != UNZ_OK) {
        reportZipError(closeCode, "unzCloseCurrentFile", path);
        return false;
    }
    if (size != entry.size) {
        orvaError("ORVAZipFile") << "damaged zipfile: " << path.toHtmlEscaped() << " has " << size << " bytes, not "
                                 << entry.size;
        return false;
    }
    return true;
}

QByteArray ORVAZipFile::readEntry(const Entry& entry) const
{
    constexpr quint64 maximumSize = std::numeric_limits<int>::max() - 64;
    if (entry.size > maximumSize) {
        orvaError("ORVAZipFile") << "too large to be read as a whole: " << (_mountPrefix + entry.name).toHtmlEscaped();
        return QByteArray();
    }
    // Deflate packs 1032 bytes into one at most: a larger size is a lie that shall not cost memory.
    QByteArray bytes("");
    bytes.reserve(int(std::min<quint64>(entry.size, (entry.compressedSize + 1) * 1032)));
    const bool isRead = readEntry(entry, [&bytes](const char* part, int size) {
        bytes.append(part, size);
        return true;
    });
    return isRead ? bytes : QByteArray();
}

const std::vector<std::pair<QString, int>>& ORVAZipFile::sortedEntries() const
{
    if (_sortedEntries.empty()) {
        _sortedEntries.reserve(_entries.size());
        for (size_t i = 0; i < _entries.size(); ++i) {
            _sortedEntries.emplace_back(sortKey(_entries[i].name), int(i));
        }
        std::sort(_sortedEntries.begin(), _sortedEntries.end());
    }
    return _sortedEntries;
}

QStringList ORVAZipFile::contentOfDirectory(const Entry& directory, int flags, const QList<QRegExp>& nameFilter) const
{
    const auto& entries = sortedEntries();
    const QString prefix = sortKey(directory.name) + QChar(1);
    QStringList result;
    for (auto i = std::lower_bound(entries.begin(), entries.end(), std::make_pair(prefix, 0));
         i != entries.end() && i->first.startsWith(prefix); ++i) {
        const QString below = i->first.mid(prefix.length());
        const bool isDeeper = below.contains(QChar(1));
        const bool isHidden = below.startsWith(QLatin1Char('.')) || below.contains(QLatin1String("\1."));
        const Entry& entry = _entries[size_t(i->second)];
        if (isHidden || (isDeeper && !(flags & ORVAFile::ListRecursive)) ||
            !(flags & (entry.isDirectory ? ORVAFile::ListDirectories : ORVAFile::ListFiles))) {
            continue;
        }
        // In a recursive listing the filter is for files.
        const bool isFree = nameFilter.isEmpty() || (entry.isDirectory && (flags & ORVAFile::ListRecursive));
        if (isFree || ORVAFile::matchFilterList(nameFilter, orvaStringLastPathComponent(entry.name))) {
            result.append(_mountPrefix + entry.name);
        }
    }
    return result;
}
