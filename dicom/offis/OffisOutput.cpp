#include "OffisOutput.h"

#include "NewFile.h"
#include "TagwoodException.h"

#include <cerrno>
#include <climits>
#include <cstring>
#include <utility>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace Tagwood_OFFIS {

OffisOutput::OffisOutput(const std::string& fileName) : _name(fileName)
{
    struct stat info;
    const bool exists = stat(_name.c_str(), &info) == 0;
    if (!exists || (S_ISREG(info.st_mode) && access(_name.c_str(), W_OK) == 0)) {
        // Behind a link it is the file that is replaced.
        char path[PATH_MAX];
        _target = exists && realpath(_name.c_str(), path) ? path : _name;
        std::string newFile;
        _file = NewFile::createBeside(_target, ".", ".part", 0666, newFile);
        if (_file >= 0) {
            _newFile = newFile;
            if (exists) {
                fchmod(_file, info.st_mode & 07777);
            }
            return;
        }
        if (!exists || errno != EACCES) {
            fail(strerror(errno));
        }
    }
    _file = open(_name.c_str(), O_WRONLY | O_TRUNC | O_CLOEXEC);
    if (_file < 0) {
        fail(strerror(errno));
    }
}

OffisOutput::~OffisOutput()
{
    if (_file >= 0) {
        close(_file);
    }
    if (!_newFile.empty()) {
        unlink(_newFile.c_str());
    }
}

FILE* OffisOutput::openStream() const
{
    FILE* const stream = fdopen(fcntl(_file, F_DUPFD_CLOEXEC, 0), "wb");
    if (!stream) {
        fail(strerror(errno));
    }
    return stream;
}

void OffisOutput::commit(FILE* stream)
{
    if (fflush(stream) != 0 || ferror(stream) || close(std::exchange(_file, -1)) != 0 ||
        (!_newFile.empty() && rename(_newFile.c_str(), _target.c_str()) != 0)) {
        fail(strerror(errno));
    }
    _newFile.clear();
}

void OffisOutput::fail(const std::string& why) const
{
    throw Tagwood::Exception("OffisWriter::writeMessage", "cannot write " + _name + ": " + why);
}
} // namespace Tagwood_OFFIS
