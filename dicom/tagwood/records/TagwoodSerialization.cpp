/*
 * Writes bytes straight to a file descriptor and reads them back through a buffered FILE, throwing
 * when a transfer cannot be completed.
 */
#include "TagwoodSerialization.h"

#include "TagwoodException.h"

#include <cerrno>
#include <cstdio>

#include <fcntl.h>
#include <unistd.h>

namespace Tagwood_Serialization {

FileSink::FileSink(std::string fileName) : _file(open(fileName.c_str(), O_RDWR | O_CREAT | O_TRUNC | O_CLOEXEC, 0666))
{
    if (_file < 0) {
        throw Tagwood::Exception("FileSink::FileSink", "cannot open file for writing");
    }
}

FileSink::~FileSink()
{
    close(_file);
}

void FileSink::writeX(const void* data, unsigned int size)
{
    const char* bytes = static_cast<const char*>(data);
    while (size) {
        // write may take fewer bytes than asked, so the loop goes on with the rest. A call broken
        // off by a signal is repeated, while 0 written counts as a failure and so cannot loop
        // forever.
        const ssize_t written = write(_file, bytes, size);
        if (written < 0 && errno == EINTR) {
            continue;
        }
        if (written <= 0) {
            throw Tagwood::Exception("FileSink::writeX", "cannot write to file");
        }
        bytes += written;
        size -= unsigned(written);
    }
}

FileSource::FileSource(std::string fileName) : _file(fopen(fileName.c_str(), "rbe"))
{
    if (!_file) {
        throw Tagwood::Exception("FileSource::FileSource", "cannot open file for reading");
    }
}

FileSource::~FileSource()
{
    fclose(_file);
}

void FileSource::readX(void* data, unsigned int size)
{
    // Items of one byte make the result a byte count, so a file that ends early throws as well.
    if (fread(data, 1, size, _file) != size) {
        throw Tagwood::Exception("FileSource::readX", "cannot read from file");
    }
}

void FileSource::rewind()
{
    if (fseek(_file, 0, SEEK_SET) != 0) {
        throw Tagwood::Exception("FileSource::rewind", "cannot fseek file");
    }
}
} // namespace Tagwood_Serialization
