#pragma once

#include "BasaltfileHandleBase.h"

#include "dcmtk/config/osconfig.h"

#include "dcmtk/dcmdata/dcistrma.h"

#include <memory>

/// A file handle that several streams read in turn.
struct DicomFile
{
    BasaltfileHandleBase& handle;
    int64_t size = 0;
    int64_t position = 0;
};

/// Lets DCMTK read from a file handle.
class DicomProducer : public DcmProducer
{
public:
    DicomProducer(std::shared_ptr<DicomFile> file, int64_t position);

    OFBool good() const override { return _status.good(); }
    OFCondition status() const override { return _status; }
    OFBool eos() override { return _position >= _file->size; }
    offile_off_t avail() override { return _file->size - _position; }
    offile_off_t read(void* buffer, offile_off_t length) override;
    offile_off_t skip(offile_off_t length) override;
    void putback(offile_off_t length) override;

private:
    const std::shared_ptr<DicomFile> _file;
    const char* const _stackStart;
    int64_t _position;
    OFCondition _status;
};

class DicomInput : public DcmInputStream
{
public:
    explicit DicomInput(std::shared_ptr<DicomFile> file, int64_t position = 0);

    /// For large values, which DCMTK reads when they are asked for.
    DcmInputStreamFactory* newFactory() const override;

private:
    const std::shared_ptr<DicomFile> _file;
    const int64_t _start;
    DicomProducer _producer;
};
