#include "DicomInput.h"

#include "dcmtk/dcmdata/dcdeftag.h"
#include "dcmtk/dcmdata/dcdict.h"
#include "dcmtk/dcmdata/dcistrma.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <string>

namespace {

/// People set the variable for another program, and the dictionary that it names may be old or gone. DCMTK reads all
/// that are named when it first needs one, and the last counts: people's own over DCMTK's for private tags.
const bool isDictionaryComplete = [] {
    const char* const named = std::getenv(DCM_DICT_ENVIRONMENT_VARIABLE);
    const char next = ENVIRONMENT_PATH_SEPARATOR;
    const std::string own = DCM_DICT_DEFAULT_PATH, standard = own.substr(0, own.find(next));
    const std::string files = next + (named ? named : own) + next;
    return files.find(next + standard + next) != std::string::npos ||
           !setenv(DCM_DICT_ENVIRONMENT_VARIABLE, (own + files + standard).c_str(), 1);
}();

const ptrdiff_t stackLimit = 1 << 20;

const char* stackPosition()
{
    return static_cast<const char*>(__builtin_frame_address(0));
}

class MemoryInput : public DicomInput
{
public:
    int64_t size() const override { return int64_t(bytes.size()); }

    std::string bytes;

private:
    int64_t readFile(char* buffer, int64_t length, int64_t position) override
    {
        return int64_t(bytes.copy(buffer, size_t(length), size_t(position)));
    }
};

class Producer : public DcmProducer
{
public:
    Producer(const std::shared_ptr<DicomInput>& input, int64_t position, int64_t size)
        : _input(input), _size(size), _position(position)
    {
    }

    const std::shared_ptr<DicomInput>& input() const { return _input; }
    int64_t position() const { return _position; }

    OFBool good() const override { return _status.good(); }
    OFCondition status() const override { return _status; }
    OFBool eos() override { return _position >= _size; }
    offile_off_t avail() override { return _size - _position; }

    offile_off_t read(void* buffer, offile_off_t length) override
    {
        const int64_t wanted = good() ? std::min(length, avail()) : 0;
        const int64_t count = _input->read(static_cast<char*>(buffer), wanted, _position);
        if (count < wanted) {
            _status = EC_InvalidStream;
        }
        _position += count;
        return count;
    }

    offile_off_t skip(offile_off_t length) override
    {
        const offile_off_t count = std::min(length, avail());
        _position += count;
        return count;
    }

    void putback(offile_off_t length) override
    {
        if (length <= _position) {
            _position -= length;
        } else {
            _status = EC_PutbackFailed;
        }
    }

private:
    std::shared_ptr<DicomInput> _input;
    int64_t _size;
    int64_t _position;
    OFCondition _status = EC_Normal;
};

class Stream : public DcmInputStream
{
public:
    Stream(const std::shared_ptr<DicomInput>& input, int64_t start, int64_t end)
        : DcmInputStream(&_producer), _producer(input, start, end)
    {
    }

    DcmInputStreamFactory* newFactory() const override;
    OFCondition installCompressionFilter(E_StreamCompression compression) override;

    /// DCMTK calls itself for every nested sequence, and looks here before each element.
    offile_off_t avail() override
    {
        _isTooDeep |= _stackStart - stackPosition() > stackLimit;
        return _isTooDeep ? 0 : DcmInputStream::avail();
    }
    bool isTooDeep() const { return _isTooDeep; }

    /// DCMTK calls it before each tag, unless there is no room for one.
    void mark() override
    {
        notePadding();
        DcmInputStream::mark();
    }
    void notePadding()
    {
        const int64_t position = _producer.position();
        if (position < _endOfPadding || _producer.eos()) {
            return;
        }
        _endOfPadding = _producer.input()->skipPadding(position);
        if (_endOfPadding == _producer.input()->size()) {
            _endOfElements = position;
        }
    }
    /// In the input, when padding follows; else -1.
    int64_t endOfElements() const { return _endOfElements; }
    bool isInflated(const std::shared_ptr<DicomInput>& input) const { return _producer.input() != input; }

private:
    Producer _producer;
    const char* const _stackStart = stackPosition();
    bool _isTooDeep = false;
    int64_t _endOfElements = -1;
    int64_t _endOfPadding = 0; ///< of what was looked at last, since a long gap counts as many elements
};

class StreamFactory : public DcmInputStreamFactory
{
public:
    StreamFactory(const std::shared_ptr<DicomInput>& input, int64_t start) : _input(input), _start(start) {}

    DcmInputStream* create() const override { return new Stream(_input, _start, _input->size()); }
    DcmInputStreamFactory* clone() const override { return new StreamFactory(*this); }
    DcmInputStreamFactoryType ident() const override { return DFT_DcmInputFileStreamFactory; }

private:
    const std::shared_ptr<DicomInput> _input;
    const int64_t _start;
};

DcmInputStreamFactory* Stream::newFactory() const
{
    return new StreamFactory(_producer.input(), _producer.position());
}

/// Inflates all at once. Behind a filter DCMTK cannot tell how much is left, and makes room for whatever an element
/// claims to hold: gigabytes for a file of a few kilobytes.
OFCondition Stream::installCompressionFilter(E_StreamCompression compression)
{
    Stream packed(_producer.input(), _producer.position(), _producer.input()->size());
    const OFCondition condition = packed.DcmInputStream::installCompressionFilter(compression);
    if (condition.bad()) {
        return condition;
    }
    const auto inflated = std::make_shared<MemoryInput>();
    char block[1 << 14];
    try {
        while (const offile_off_t count = packed.read(block, sizeof block)) {
            inflated->bytes.append(block, size_t(count));
        }
    } catch (const std::bad_alloc&) {
        return EC_MemoryExhausted;
    }
    _producer = Producer(inflated, 0, inflated->size());
    return packed.good() && !packed.eos() ? OFCondition(EC_InvalidStream) : packed.status();
}
} // namespace

const std::string& DicomInput::holdStart(int64_t length)
{
    std::string start(size_t(length), '\0');
    start.resize(size_t(read(start.data(), length, 0)));
    return _start = std::move(start);
}

int64_t DicomInput::read(char* buffer, int64_t length, int64_t position)
{
    if (length <= 0) {
        return 0;
    }
    if (position < int64_t(_start.size())) {
        const int64_t count = int64_t(_start.copy(buffer, size_t(length), size_t(position)));
        return count + read(buffer + count, length - count, position + count);
    }
    if (position < _windowStart || position + length > _windowStart + _windowSize) {
        // A small file comes at once.
        const bool isSmall = size() <= int64_t(sizeof _window);
        const int64_t windowSize = isSmall ? size() : int64_t(sizeof _window) / 2;
        if (!isSmall && length > windowSize / 2) {
            return readFile(buffer, length, position);
        }
        // From a little before the position, since DCMTK likes to step back.
        _windowStart = isSmall ? 0 : std::max<int64_t>(0, position - 256);
        _windowSize = readFile(_window, std::min(windowSize, size() - _windowStart), _windowStart);
        length = std::min(length, _windowStart + _windowSize - position);
        if (length <= 0) {
            return 0;
        }
    }
    std::memcpy(buffer, _window + (position - _windowStart), size_t(length));
    return length;
}

int64_t DicomInput::skipPadding(int64_t position)
{
    char bytes[64];
    while (const int64_t count = read(bytes, std::min<int64_t>(sizeof bytes, size() - position), position)) {
        const char* const content =
            std::find_if(bytes, bytes + count, [](char byte) { return byte && byte != '\r' && byte != '\n'; });
        position += content - bytes;
        if (content != bytes + count) {
            break;
        }
    }
    return position;
}

OFCondition parseDicom(const std::shared_ptr<DicomInput>& input, DcmFileFormat& file, int64_t size)
{
    // Some archives forget what even standard elements hold.
    dcmEnableUnknownVRConversion.set(OFTrue);
    Stream stream(input, 0, size < 0 ? input->size() : size);
    file.transferInit();
    const OFCondition condition = file.read(stream);
    file.transferEnd();
    if (condition.bad()) {
        stream.notePadding();
    }
    // DCMTK takes padding for elements, or for the start of one.
    if (size < 0 && stream.endOfElements() >= 0 && !stream.isInflated(input)) {
        file.clear();
        return parseDicom(input, file, stream.endOfElements());
    }
    return stream.isTooDeep() ? makeOFCondition(OFM_dcmdata, 0xffff, OF_error, "Sequences are nested too deeply")
                              : condition;
}

bool isCutShort(const OFCondition& condition)
{
    return condition == EC_StreamNotifyClient || condition == EC_InvalidStream || condition == EC_EndOfStream;
}

bool hasSignedPixels(DcmItem& dataSet)
{
    Uint16 representation = 0;
    return dataSet.findAndGetUint16(DCM_PixelRepresentation, representation).good() && representation == 1;
}

DcmEVR representationOf(DcmElement& element, bool arePixelsSigned)
{
    if (element.ident() == EVR_SQ) {
        return EVR_SQ;
    }
    return arePixelsSigned && element.getVR() == EVR_xs && element.getVM() == 1 ? EVR_SS : element.getVR();
}
