#pragma once

#include "Basalt.h"
#include "DicomJpeg2000.h"

#include "dcmtk/config/osconfig.h"

#include "dcmtk/dcmdata/dcfcache.h"
#include "dcmtk/dcmdata/dctk.h"

#include <optional>
#include <vector>

/// The frames of a data set, as stored values of whole samples. Colours that are not red, green and blue become so.
class DicomPixels
{
public:
    /// What is missing or not supported, as an error code.
    int describe(DcmDataset& dataSet);
    int writeTo(Basalthandle imageSet) const;

    int width() const { return _width; }
    int height() const { return _height; }
    int frames() const { return _frames; }
    int planes() const { return _planes; }
    int sampleSize() const { return _sampleSize; }
    /// The planes lie one behind the other and not side by side.
    bool isPlanar() const { return _isPlanar; }
    int64_t frameSize() const { return int64_t(_width) * _height * _planes * _sampleSize; }

    /// Whether the file can hold what its header says.
    int check() const;
    int readFrame(int frame, void* buffer);

private:
    enum class Source { None, Stored, Bits, Numbers, Converted };

    int describeSamples();
    int describeConvertedColors(const OFString& colors);
    int reportedDepth() const;
    /// Run-length coding.
    bool hasRuns() const;
    int readStored(int frame, void* buffer);
    int decodeWithDcmtk(int frame, void* buffer);
    int decodeJpeg2000(int frame, void* buffer);
    int readBits(int frame, unsigned char* buffer);
    int readConverted(int frame, void* buffer);
    int convertColors(DcmDataset& dataSet, E_TransferSyntax syntax, int frame, void* buffer) const;
    template <class T> void dropForeignBits(T* samples, int64_t count) const;

    DcmDataset* _dataSet = nullptr;
    DcmElement* _element = nullptr;
    DcmPixelSequence* _fragments = nullptr; ///< of compressed pixels
    DcmFileCache _cache;
    bool _isJpeg2000 = false;
    std::optional<DicomJpeg2000> _jpeg2000; ///< from the first frame that is read
    Source _source = Source::None;
    int _width = 0;
    int _height = 0;
    int _frames = 1;
    bool _hasFrames = false;
    int _planes = 1;
    int _storedSamples = 1; ///< for each pixel
    int _sampleSize = 1;
    int _colorSpace = kBasaltcolorLuminance;
    int _dataType = kBasaltdataUnsigned;
    int _bitDepth = 8;
    int _allocatedBits = 8;
    int _lowestBit = 0;
    bool _isPlanar = false;
    bool _areFragmentsChecked = false;
    std::vector<Uint32> _firstFragments; ///< of each frame, where some have several
    Uint32 _nextFragment = 0;
    int _nextFrame = 0;
};
