#pragma once

#include "dcmtk/config/osconfig.h"

#include "dcmtk/dcmdata/dcistrma.h"

#include <memory>
#include <string>

namespace Tagwood_OFFIS {

/// A file from which DCMTK reads in small steps, back and forth, without a system call for each.
///
/// DCMTK calls itself for every nested sequence. This is where that ends before the stack does.
class FileWindow : public DcmProducer
{
public:
    /// Throws when the file cannot be opened.
    explicit FileWindow(const std::string& fileName);
    FileWindow(const FileWindow&) = delete;
    FileWindow& operator=(const FileWindow&) = delete;
    ~FileWindow() override;

    OFBool good() const override { return _status.good(); }
    OFCondition status() const override { return _status; }
    OFBool eos() override { return _position >= _size; }
    offile_off_t avail() override { return _size - _position; }
    offile_off_t read(void* buffer, offile_off_t length) override;
    offile_off_t skip(offile_off_t length) override;
    void putback(offile_off_t length) override;

private:
    offile_off_t readFile(char* buffer, offile_off_t length, offile_off_t position);

    const char* const _stackStart;
    const int _file;
    offile_off_t _size = 0;
    offile_off_t _position = 0;
    OFCondition _status;
    std::unique_ptr<char[]> _window;
    offile_off_t _windowStart = 0;
    offile_off_t _windowSize = 0;
};

class OffisInput : public DcmInputStream
{
public:
    explicit OffisInput(const std::string& fileName);

    /// For large values, which DCMTK reads when they are asked for.
    DcmInputStreamFactory* newFactory() const override;

private:
    const std::string _fileName;
    FileWindow _producer;
};
} // namespace Tagwood_OFFIS
