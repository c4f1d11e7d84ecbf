#include "BasaltfileHandleBase.h"
#include "BasaltmoduleBase.h"
#include "BasaltmoduleEntry.h"

#include <cctype>
#include <string>
#include <vector>

// A format plug-in is a library "Basalt_NAME.so" beside the image file library. While it is loaded it registers a
// BasaltmoduleEntry, which makes a BasaltmoduleBase for each image that is read or written.
//
// This one knows the binary greyscale and colour images of the PNM family: a header "P5 width height maximum" or
// "P6 ...", one white-space character, and the rows, with the high byte of 16-bit samples first.

namespace {

class PnmImage : public BasaltmoduleBase
{
public:
    int checkWriteParsets() override
    {
        int dimensions = 0, colorSpace = 0, dataType = 0, bitDepth = 0;
        int error = BasaltgetImageSize(getImageParset(), 2, &dimensions, &_width, &_height);
        if (!error && dimensions != 2) {
            error = kBasalterrBadDimension;
        }
        if (!error) {
            error = BasaltgetImagePlanes(getImageParset(), &_planes);
        }
        if (!error) {
            error = BasaltgetImageColorSpace(getImageParset(), &colorSpace);
        }
        if (!error) {
            error = BasaltgetImageDataType(getImageParset(), &dataType);
        }
        if (!error) {
            error = BasaltgetImageBitDepth(getImageParset(), &bitDepth);
        }
        if (error) {
            return error;
        }
        if (dataType != kBasaltdataUnsigned) {
            return kBasalterrBadDataType;
        }
        if (bitDepth < 2 || bitDepth > 16) {
            return kBasalterrBadBitDepth;
        }
        _maximum = (1 << bitDepth) - 1;
        if (_planes != (colorSpace == kBasaltcolorRGB ? 3 : 1)) {
            return kBasalterrTooManyPlanes;
        }
        if (colorSpace != kBasaltcolorInverted) {
            return 0;
        }
        // The library inverts the samples on their way here.
        error = BasaltsetImageAltColor(getImageParset(), kBasaltcolorLuminance);
        return error ? error : int(kBasalterrAlternativeColorSpace);
    }

    int writeHeader() override
    {
        const std::string header = std::string(_planes == 3 ? "P6\n" : "P5\n") + std::to_string(_width) + ' ' +
                                   std::to_string(_height) + '\n' + std::to_string(_maximum) + '\n';
        return getFileHandle()->write(header.data(), int(header.size()), nullptr);
    }

    /// Whole rows one after another, as many at a time as the library likes.
    int getWriteBlockLayout(bool /*isRandom*/, int* blockSize, int* strides, int* order) override
    {
        layOut(blockSize, strides);
        order[0] = 0;
        order[1] = 1;
        return 0;
    }

    int writeBlock(const void* data, const int* /*position*/, const int* size, const int* strides) override
    {
        for (int y = 0; y < size[1]; ++y) {
            const unsigned char* const row = static_cast<const unsigned char*>(data) + int64_t(y) * strides[1];
            _row.assign(row, row + rowBytes());
            if (sampleSize() == 2 && isLittleEndian()) {
                swapBytes2(_row.data(), int(_row.size()));
            }
            if (const int error = getFileHandle()->write(_row.data(), int(_row.size()), nullptr)) {
                return error;
            }
        }
        return 0;
    }

    int endWrite() override { return 0; }

    int readHeader() override
    {
        char start[2] = {};
        getFileHandle()->read(start, 2, nullptr);
        if (start[0] != 'P' || (start[1] != '5' && start[1] != '6')) {
            return kBasalterrUnknownFormat;
        }
        _planes = start[1] == '6' ? 3 : 1;
        if (!readNumber(_width) || !readNumber(_height) || !readNumber(_maximum) || _maximum > 65535) {
            return kBasalterrBadImageFormat;
        }
        if (int64_t(_width) * _planes * sampleSize() > INT32_MAX) {
            return kBasalterrBadSize;
        }
        int64_t size = 0;
        int error = getFileHandle()->tell(&_start);
        if (!error) {
            error = getFileHandle()->getSize(&size);
        }
        if (!error && (size - _start) / rowBytes() < _height) {
            error = kBasalterrEndOfFile;
        }
        int bitDepth = 2;
        while (_maximum >> bitDepth) {
            ++bitDepth;
        }
        if (!error) {
            error = BasaltsetImageSize(getImageParset(), 2, _width, _height);
        }
        if (!error) {
            error = BasaltsetImagePlanes(getImageParset(), _planes);
        }
        if (!error) {
            error = BasaltsetImageColorSpace(getImageParset(), _planes == 3 ? kBasaltcolorRGB : kBasaltcolorLuminance);
        }
        if (!error) {
            error = BasaltsetImageDataType(getImageParset(), kBasaltdataUnsigned);
        }
        return error ? error : BasaltsetImageBitDepth(getImageParset(), bitDepth);
    }

    int getReadBlockLayout(bool /*isRandom*/, int* blockSize, int* strides, int* /*order*/) override
    {
        layOut(blockSize, strides);
        return 0;
    }

    int readBlock(void* data, const int* position, const int* size, const int* strides) override
    {
        int error = getFileHandle()->seek(_start + int64_t(position[1]) * rowBytes(), BasaltfileHandleBase::FromStart);
        for (int y = 0; y < size[1] && !error; ++y) {
            unsigned char* const row = static_cast<unsigned char*>(data) + int64_t(y) * strides[1];
            error = getFileHandle()->read(row, rowBytes(), nullptr);
            if (sampleSize() == 2 && isLittleEndian()) {
                swapBytes2(row, rowBytes());
            }
        }
        return error;
    }

    int endRead() override { return 0; }

private:
    int sampleSize() const { return _maximum > 255 ? 2 : 1; }
    int rowBytes() const { return _width * _planes * sampleSize(); }

    void layOut(int* blockSize, int* strides) const
    {
        blockSize[0] = _width;
        blockSize[1] = 0;
        blockSize[2] = _planes;
        strides[0] = _planes * sampleSize();
        strides[1] = rowBytes();
        strides[2] = sampleSize();
    }

    /// The next number of the header, and the character behind it. Comments begin with # and end with their line.
    bool readNumber(int& number)
    {
        number = 0;
        bool isComment = false;
        char c = 0;
        while (getFileHandle()->read(&c, 1, nullptr) == 0) {
            if (isComment || c == '#') {
                isComment = c != '\n';
            } else if (c >= '0' && c <= '9' && number < 100000000) {
                number = number * 10 + c - '0';
            } else if (std::isspace(static_cast<unsigned char>(c)) == 0) {
                return false;
            } else if (number > 0) {
                return true;
            }
        }
        return false;
    }

    int _width = 0;
    int _height = 0;
    int _planes = 1;
    int _maximum = 255;
    int64_t _start = 0; ///< of the samples
    std::vector<unsigned char> _row;
};

class PnmFormat : public BasaltmoduleEntry
{
public:
    PnmFormat() { BasaltaddModule(this); }

    const char* getName() const override { return "PNM"; }
    const char* getAliasList() const override { return "pgm ppm"; }
    const char* getInfo() const override { return "Portable greyscale and colour images"; }
    const char* getCopyright() const override { return "Orvane"; }
    int getFlags() const override { return CanRead | CanWrite; }
    const int* getImageProps() const override
    {
        static const int codes[] = {Basaltcode("Size"), Basaltcode("Plns"), Basaltcode("Colr"), Basaltcode("ACol"),
                                    Basaltcode("DTyp"), Basaltcode("Bits"), Basaltcode("MnMx"), 0};
        return codes;
    }
    const int* getFormatProps() const override
    {
        static const int none[] = {0};
        return none;
    }
    BasaltmoduleBase* createModule() override { return new PnmImage; }
    void deleteModule(BasaltmoduleBase* module) override { delete module; }
};

PnmFormat pnmFormat;

} // namespace
