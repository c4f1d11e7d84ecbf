#pragma once

#include "dcmtk/config/osconfig.h"

#include "dcmtk/dcmdata/dcfilefo.h"

#include <cstdint>
#include <memory>
#include <string>

/// The bytes of a DICOM file. DCMTK asks for a few at a time, back and forth; they come from a window on the file.
class DicomInput
{
public:
    virtual ~DicomInput() = default;

    virtual int64_t size() const = 0;
    /// Gives how many bytes came: fewer than asked for only after a failure or at the end.
    int64_t read(char* buffer, int64_t length, int64_t position);

    /// Reads the first bytes at once and keeps them: nobody who writes to the file meanwhile changes them any more.
    const std::string& holdStart(int64_t length);

    /// Past zeros and line ends. Copying from tapes or through text channels may leave some at the end of a file.
    int64_t skipPadding(int64_t position);

protected:
    virtual int64_t readFile(char* buffer, int64_t length, int64_t position) = 0;

private:
    std::string _start;
    char _window[1 << 15];
    int64_t _windowStart = 0;
    int64_t _windowSize = 0;
};

/// Large values stay in the input until they are asked for. Fails before nested sequences can exhaust the stack. Reads
/// so many bytes, or all up to the padding.
OFCondition parseDicom(const std::shared_ptr<DicomInput>& input, DcmFileFormat& file, int64_t size = -1);
/// Whether parsing failed because the file ends in the middle of something.
bool isCutShort(const OFCondition& condition);

bool hasSignedPixels(DcmItem& dataSet);
/// Files with implicit representations don't tell whether some numbers have a sign; their pixels do.
DcmEVR representationOf(DcmElement& element, bool arePixelsSigned);
