/*
 * Writes to a replacement that takes over the file's name in commit(). The caller fills the stream
 * from openStream() and passes it to commit() still open.
 */
#include "OffisOutput.h"

#include "TagwoodException.h"

#include <cerrno>
#include <cstring>
#include <utility>

#include <fcntl.h>
#include <unistd.h>

namespace Tagwood_OFFIS {

OffisOutput::OffisOutput(const std::string& fileName) : _name(fileName), _file(_replacement.open(fileName))
{
    if (_file < 0) {
        fail(strerror(errno));
    }
}

OffisOutput::~OffisOutput()
{
    if (_file >= 0) {
        close(_file);
    }
}

FILE* OffisOutput::openStream() const
{
    // The stream gets a duplicate, so closing it leaves _file open.
    FILE* const stream = fdopen(fcntl(_file, F_DUPFD_CLOEXEC, 0), "wb");
    if (!stream) {
        fail(strerror(errno));
    }
    return stream;
}

void OffisOutput::commit(FILE* stream)
{
    // Buffered data must be out before the replacement is committed. The exchange keeps the
    // destructor from closing the descriptor again.
    if (fflush(stream) != 0 || ferror(stream) || close(std::exchange(_file, -1)) != 0 || !_replacement.commit()) {
        fail(strerror(errno));
    }
}

void OffisOutput::fail(const std::string& why) const
{
    throw Tagwood::Exception("OffisWriter::writeMessage", "cannot write " + _name + ": " + why);
}
} // namespace Tagwood_OFFIS
