#include "OffisInput.h"

#include "TagwoodException.h"

#include "dcmtk/dcmdata/dcerror.h"
#include "dcmtk/dcmdata/dcistrmf.h"

#include <algorithm>
#include <cstring>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace Tagwood_OFFIS {

namespace {

const offile_off_t windowLength = 1 << 16;
const ptrdiff_t stackLimit = 1 << 20;

const char* stackPosition()
{
    return static_cast<const char*>(__builtin_frame_address(0));
}

int openFile(const std::string& fileName)
{
    const int file = open(fileName.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0)
        throw Tagwood::Exception("OffisReader::readMessage", "cannot read " + fileName + ": " + strerror(errno));
    return file;
}
} // namespace

FileWindow::FileWindow(const std::string& fileName)
    : _stackStart(stackPosition()), _file(openFile(fileName)), _status(EC_Normal), _window(new char[windowLength])
{
    struct stat info;
    if (fstat(_file, &info) == 0 && S_ISREG(info.st_mode))
        _size = info.st_size;
    else
        _status = makeOFCondition(OFM_dcmdata, 0xffff, OF_error, "It is no regular file");
}

FileWindow::~FileWindow()
{
    close(_file);
}

offile_off_t FileWindow::readFile(char* buffer, offile_off_t length, offile_off_t position)
{
    offile_off_t done = 0;
    while (done < length) {
        const ssize_t count = pread(_file, buffer + done, size_t(length - done), position + done);
        if (count < 0 && errno == EINTR)
            continue;
        if (count <= 0) {
            _status = EC_InvalidStream;
            break;
        }
        done += count;
    }
    return done;
}

offile_off_t FileWindow::read(void* buffer, offile_off_t length)
{
    if (_stackStart - stackPosition() > stackLimit)
        _status = makeOFCondition(OFM_dcmdata, 0xffff, OF_error, "Sequences are nested too deeply");
    if (_status.bad())
        return 0;
    char* target = static_cast<char*>(buffer);
    const offile_off_t wanted = std::min(length, avail());
    offile_off_t done = 0;
    while (done < wanted && _status.good()) {
        const offile_off_t inWindow = _windowStart + _windowSize - _position;
        if (_position >= _windowStart && inWindow > 0) {
            const offile_off_t count = std::min(inWindow, wanted - done);
            memcpy(target + done, &_window[size_t(_position - _windowStart)], size_t(count));
            _position += count;
            done += count;
        } else if (wanted - done >= windowLength) {
            const offile_off_t count = readFile(target + done, wanted - done, _position);
            _position += count;
            done += count;
        } else {
            // Some bytes before the position, since DCMTK likes to step back.
            _windowStart = std::max<offile_off_t>(0, _position - 256);
            _windowSize = readFile(_window.get(), std::min(windowLength, _size - _windowStart), _windowStart);
        }
    }
    return done;
}

offile_off_t FileWindow::skip(offile_off_t length)
{
    const offile_off_t count = std::min(length, avail());
    _position += count;
    return count;
}

void FileWindow::putback(offile_off_t length)
{
    if (length <= _position)
        _position -= length;
    else
        _status = EC_PutbackFailed;
}

OffisInput::OffisInput(const std::string& fileName)
    : DcmInputStream(&_producer), _fileName(fileName), _producer(fileName)
{}

DcmInputStreamFactory* OffisInput::newFactory() const
{
    // What lies behind a filter cannot be found in the file again.
    return currentProducer() == &_producer ? new DcmInputFileStreamFactory(_fileName.c_str(), tell()) : nullptr;
}
} // namespace Tagwood_OFFIS
