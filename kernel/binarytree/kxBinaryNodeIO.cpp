/*
 * Saves a tree of nodes to a binary file and loads it back, also on a machine of the other byte
 * order. The file holds a header text, a byte order word, the nodes with each parent before its
 * children, and an end word. Saving goes through a buffered Writer, whose draft replaces the
 * target only in commit. Loading goes through a Reader that checks each requested size against
 * what is left of the file. Both directions recurse under the same level limit, and their order of
 * fields must stay the same.
 */
#include "kxBinaryNodeIO.h"

#include "kxTraceBuffer.h"
#include "kxUtilsAPI.h"
#include "NewFile.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <utility>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace kx {

namespace {

// Written and compared with its NUL, 32 bytes in all. A change to the text makes load refuse
// existing files.
constexpr char headerText[] = "BinaryTreeNodeFile 000.000.0000";
// Written in the machine's own order; load takes a value other than 1 as a sign that numbers need
// swapping.
constexpr KXuint64 byteOrderWord = 1;
constexpr KXuint64 endWord = 4711;
constexpr size_t bufferSize = 256 * 1024;

// Six words of 8 bytes, 48 in all and without padding. The formats are widened to 64 bits so that
// the record can be written as it stands and swapped word by word.
struct Record
{
    KXuint64 version, dataSize, tagSize;
    KXint64 dataFormat, tagFormat;
    KXuint64 numChildren;
};

void swapBlock(char* block, uint32_t size, BinaryNode::DataFormat format)
{
    // Strings and raw bytes have no byte order and stay as they are. The range test and the width
    // both depend on the order of the enum.
    if (format >= BinaryNode::Int32 && format <= BinaryNode::UInt64) {
        KXSwapBytes(block, size, format <= BinaryNode::UInt32 ? 4 : 8);
    }
}

} // namespace

/// A new file that takes the place of its target when it is whole, and is removed otherwise.
class BinaryNodeIO::Writer
{
public:
    explicit Writer(const std::string& path)
    {
        std::error_code isNew;
        const std::string resolved = std::filesystem::canonical(path, isNew); // a link stays one
        // The path cannot be resolved when nothing is there yet, and is then used as given.
        _target = isNew ? path : resolved;
        struct stat former;
        const bool exists = ::stat(_target.c_str(), &former) == 0;
        // A rename needs no write permission on the file that it replaces, so a read-only target
        // is refused here. Leaving early keeps the descriptor at -1, which save reports as a file
        // that could not be opened.
        if (path.empty() || (exists && (!S_ISREG(former.st_mode) || !KXFileIsWritable(_target.c_str())))) {
            return;
        }
        _buffer.reserve(bufferSize);
        _file = NewFile::createBeside(_target, ".", ".tree", S_IRUSR | S_IWUSR, _draft);
        // A replaced file hands its permission bits on to the new one.
        if (isOpen() && exists) {
            ::fchmod(_file, former.st_mode & 0777);
        }
    }

    ~Writer()
    {
        // Still open means that commit did not get as far as closing, so an early return or
        // exception in save leaves no draft behind.
        if (isOpen()) {
            KXclose(_file);
            KXremove(_draft.c_str());
        }
    }

    bool isOpen() const { return _file >= 0; }
    /// The first failure; nothing is written after it.
    int getError() const { return _error; }

    void append(const void* data, uint32_t size)
    {
        // With 200,000 bytes waiting, another 100,000 would exceed 262,144, so the buffer is
        // written first. A block larger than the whole buffer always gets here too, which keeps
        // the bytes in order when it is then written directly.
        if (_buffer.size() + size > bufferSize) {
            flush();
        }
        if (size > bufferSize) {
            write(data, size);
        } else if (size) {
            _buffer.append(static_cast<const char*>(data), size);
        }
    }

    int commit()
    {
        flush();
        if (_error) {
            return _error;
        }
        // The draft stays locked until it has its name, or another program would take it for a leftover.
        const int lock = ::fcntl(_file, F_DUPFD_CLOEXEC, 0);
        // A failed close counts as a failed save, as a write error may show up only then. The
        // descriptor is given up first, so the destructor will not close it again.
        _error = KXclose(std::exchange(_file, -1));
        if (!_error) {
            _error = KXrename(_draft.c_str(), _target.c_str());
        }
        if (_error) {
            // The destructor no longer removes the draft once the descriptor is -1, so it is done
            // here.
            KXremove(_draft.c_str());
        }
        if (lock >= 0) {
            ::close(lock);
        }
        return _error;
    }

private:
    void flush()
    {
        write(_buffer.data(), uint32_t(_buffer.size()));
        _buffer.clear();
    }

    void write(const void* data, uint32_t size)
    {
        // Once an error is set, later writes do nothing, so callers may go on appending and ask
        // for the error at the end.
        if (!_error) {
            _error = KXFileAppendBinaryDataWithDescriptor(_file, data, size);
        }
    }

    std::string _target, _draft, _buffer;
    int _file = -1;
    int _error = KX_OK;
};

/// Hands out the bytes of a file piece by piece, and never takes more memory than the file has bytes.
class BinaryNodeIO::Reader
{
public:
    explicit Reader(const std::string& path) : _file(KXopen(path.c_str(), O_RDONLY | O_CLOEXEC, 0))
    {
        // A file that is not open, or a negative size, counts as 0 bytes, and every request for
        // more than that then fails.
        _rest = KXuint64(std::max<KXint64>(isOpen() ? KXFileGetSizeFromDescriptor(_file) : 0, 0));
    }
    ~Reader() { close(); }

    bool isOpen() const { return _file >= 0; }
    int close() { return isOpen() ? KXclose(std::exchange(_file, -1)) : KX_OK; }

    /// The next bytes, valid until the next call; null when the file does not have them all.
    char* take(KXuint64 size)
    {
        // The check against the rest comes before fill resizes the buffer, so a damaged size of 4
        // GB in a small file allocates nothing. Size 0 succeeds even at the end of the file.
        if (size > _rest || (size > _end - _next && !fill(size))) {
            return nullptr;
        }
        _rest -= size;
        return _buffer.data() + std::exchange(_next, _next + size);
    }

    template <class Words> bool takeWords(Words& words, bool requiresSwapping)
    {
        const char* const bytes = take(sizeof words);
        if (!bytes) {
            return false;
        }
        // Copied because the bytes may lie at any alignment. The type must consist of 8-byte words
        // only, or the swap would mix its fields.
        std::memcpy(&words, bytes, sizeof words);
        if (requiresSwapping) {
            KXSwapBytes(&words, sizeof words, 8);
        }
        return true;
    }

private:
    bool fill(size_t size)
    {
        _end -= _next;
        // Bytes not handed out yet move to the front: with 262,100 of 262,144 used, 44 are kept
        // and reading goes on behind them. This is what ends the validity of earlier pointers from
        // take.
        std::memmove(_buffer.data(), _buffer.data() + std::exchange(_next, 0), _end);
        _buffer.resize(std::max<size_t>(size, std::min<KXuint64>(_rest, bufferSize)));
        // A read may bring less than asked, so it is repeated until the request is covered. An
        // interrupted read is tried again; an end of file here means that the file became shorter
        // after it was opened.
        while (_end < size) {
            const ssize_t count = ::read(_file, _buffer.data() + _end, _buffer.size() - _end);
            if (count > 0) {
                _end += size_t(count);
            } else if (count == 0 || errno != EINTR) {
                return false;
            }
        }
        return true;
    }

    int _file;
    KXuint64 _rest; ///< bytes that were not handed out yet
    std::string _buffer;
    // The bytes from _next up to _end are read but not handed out.
    size_t _next = 0, _end = 0;
};

int BinaryNodeIO::save(const BinaryNode& root, const std::string& path, bool replace)
{
    KX_TRACE("BinaryNodeIO::save( )");
    if (!replace && KXFileExists(path.c_str())) {
        return KX_OBJECT_OR_FILE_EXISTS;
    }
    try {
        Writer file(path);
        if (!file.isOpen()) {
            return KX_COULD_NOT_OPEN_FILE;
        }
        file.append(headerText, sizeof headerText);
        file.append(&byteOrderWord, sizeof byteOrderWord);
        // Leaving here skips commit, so the target keeps its former content.
        if (const int code = _recursiveSave(root, file, 1)) {
            return code;
        }
        file.append(&endWord, sizeof endWord);
        return file.commit();
    } catch (...) {
        KXPrintAndNotifyFatal(
            "BinaryNodeIO::save()", KX_UNKNOWN_EXCEPTION, "Unknown exception caught!", __FILE__, __LINE__);
        return KX_UNKNOWN_EXCEPTION;
    }
}

int BinaryNodeIO::_recursiveSave(const BinaryNode& root, Writer& file, int level)
{
    // The root is level 1. Load has the same limit, so a tree too deep to be read back is never
    // put in place.
    if (level > MaxLevels) {
        return KX_FILE_OR_DATA_STRUCTURE_CORRUPTED;
    }
    const Record record{root.getVersion(),    root.getDataSize(),  root.getTagSize(),
                        root.getDataFormat(), root.getTagFormat(), root.getNumChildren()};
    file.append(&record, sizeof record);
    file.append(root.getData(), root.getDataSize());
    file.append(root.getTag(), root.getTagSize());
    for (uint32_t i = 0; i < root.getNumChildren(); ++i) {
        if (const int code = _recursiveSave(*root.getChild(i), file, level + 1)) {
            return code;
        }
    }
    // Reports a failed write after each subtree, which ends the loops above it early.
    return file.getError();
}

int BinaryNodeIO::load(BinaryNode& root, const std::string& path)
{
    KX_TRACE("BinaryNodeIO::load( )");
    const auto readAll = [&]() -> int {
        Reader file(path);
        if (!file.isOpen()) {
            return KX_COULD_NOT_OPEN_FILE;
        }
        const char* const header = file.take(sizeof headerText);
        KXuint64 word = 0;
        // The word is read unswapped, as it is what tells whether swapping is needed.
        if (!header || std::memcmp(header, headerText, sizeof headerText) != 0 || !file.takeWords(word, false)) {
            return KX_FILE_OR_DATA_STRUCTURE_CORRUPTED;
        }
        const bool requiresSwapping = word != byteOrderWord;
        if (const int code = _recursiveLoad(root, file, requiresSwapping, 1)) {
            return code;
        }
        if (!file.takeWords(word, requiresSwapping)) {
            return KX_FILE_IO_ERROR;
        }
        return word == endWord ? file.close() : KX_FILE_OR_DATA_STRUCTURE_CORRUPTED;
    };

    // The old content is gone even if the file cannot be opened. A failure later on empties the
    // root again, so the caller gets a whole tree or an empty node.
    root.reset();
    int code = KX_UNKNOWN_EXCEPTION;
    try {
        code = readAll();
    } catch (const std::bad_alloc&) {
        code = KX_NO_MEMORY;
    } catch (...) {
        // The code still has its initial value here, because the assignment was never reached.
        KXPrintAndNotifyFatal(
            "BinaryNodeIO::load", code, "Unknown exception caught in BinaryNodeIO::load()!", __FILE__, __LINE__);
    }
    if (code) {
        root.reset();
    }
    return code;
}

int BinaryNodeIO::_recursiveLoad(BinaryNode& root, Reader& file, bool requiresSwapping, int level)
{
    if (level > MaxLevels) {
        return KX_FILE_OR_DATA_STRUCTURE_CORRUPTED;
    }
    Record record;
    if (!file.takeWords(record, requiresSwapping)) {
        return KX_FILE_IO_ERROR;
    }
    // With both sizes below 2^32 their sum cannot wrap in 64 bits, and the later casts to 32 bits
    // lose nothing.
    const bool areSizesSound = record.dataSize <= UINT32_MAX && record.tagSize <= UINT32_MAX;
    // Data and tag are taken in one piece, since a second call could move the first. Both must be
    // copied into the node before a child is loaded, which reuses the buffer.
    char* const data = areSizesSound ? file.take(record.dataSize + record.tagSize) : nullptr;
    if (!data) {
        return KX_FILE_OR_DATA_STRUCTURE_CORRUPTED;
    }
    char* const tag = data + record.dataSize;
    const auto dataFormat = BinaryNode::DataFormat(int32_t(record.dataFormat));
    const auto tagFormat = BinaryNode::DataFormat(int32_t(record.tagFormat));
    // Swapped in place in the reader's buffer, before the setters copy the blocks.
    if (requiresSwapping) {
        swapBlock(data, uint32_t(record.dataSize), dataFormat);
        swapBlock(tag, uint32_t(record.tagSize), tagFormat);
    }
    root.setVersion(record.version);
    root.setData(data, uint32_t(record.dataSize), dataFormat);
    root.setTag(tag, uint32_t(record.tagSize), tagFormat);

    // The count is not believed: a child is made only when the one before it was really there.
    for (KXuint64 i = 0; i < record.numChildren; ++i) {
        // The child belongs to the root before it is filled, so a failure at any level is cleaned
        // up by the reset in load.
        if (const int code = _recursiveLoad(*root.appendChild(new BinaryNode), file, requiresSwapping, level + 1)) {
            return code;
        }
    }
    return KX_OK;
}

} // namespace kx
