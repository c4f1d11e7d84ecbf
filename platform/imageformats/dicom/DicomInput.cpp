#include "DicomInput.h"

#include "dcmtk/dcmdata/dcerror.h"

#include <algorithm>

namespace {

const ptrdiff_t stackLimit = 1 << 20;

const char* stackPosition()
{
    return static_cast<const char*>(__builtin_frame_address(0));
}

class DicomInputFactory : public DcmInputStreamFactory
{
public:
    DicomInputFactory(std::shared_ptr<DicomFile> file, int64_t position) : _file(std::move(file)), _position(position) {}

    DcmInputStream* create() const override { return new DicomInput(_file, _position); }
    DcmInputStreamFactory* clone() const override { return new DicomInputFactory(*this); }
    DcmInputStreamFactoryType ident() const override { return DFT_DcmInputFileStreamFactory; }

private:
    const std::shared_ptr<DicomFile> _file;
    const int64_t _position;
};

}

DicomProducer::DicomProducer(std::shared_ptr<DicomFile> file, int64_t position)
    : _file(std::move(file)), _stackStart(stackPosition()), _position(position), _status(EC_Normal)
{}

offile_off_t DicomProducer::read(void* buffer, offile_off_t length)
{
    // DCMTK calls itself for every nested sequence. This ends before the stack does.
    if (_stackStart - stackPosition() > stackLimit)
        _status = makeOFCondition(OFM_dcmdata, 0xffff, OF_error, "Sequences are nested too deeply");
    if (_status.bad())
        return 0;
    if (_file->position != _position && _file->handle.seek(_position, BasaltfileHandleBase::FromStart) != 0)
        _status = EC_InvalidStream;
    char* target = static_cast<char*>(buffer);
    offile_off_t left = std::min<offile_off_t>(length, avail());
    while (left > 0 && _status.good()) {
        int done = 0;
        const int wanted = int(std::min<offile_off_t>(left, 1 << 30));
        if (_file->handle.read(target, wanted, &done) != 0)
            _status = EC_InvalidStream;
        target += done;
        left -= done;
        _position += done;
    }
    _file->position = _position;
    return target - static_cast<char*>(buffer);
}

offile_off_t DicomProducer::skip(offile_off_t length)
{
    const offile_off_t count = std::min<offile_off_t>(length, avail());
    _position += count;
    return count;
}

void DicomProducer::putback(offile_off_t length)
{
    if (length <= _position)
        _position -= length;
    else
        _status = EC_PutbackFailed;
}

DicomInput::DicomInput(std::shared_ptr<DicomFile> file, int64_t position)
    : DcmInputStream(&_producer), _file(file), _start(position), _producer(std::move(file), position)
{}

DcmInputStreamFactory* DicomInput::newFactory() const
{
    // What lies behind a filter cannot be found in the file again.
    return currentProducer() == &_producer ? new DicomInputFactory(_file, _start + tell()) : nullptr;
}
