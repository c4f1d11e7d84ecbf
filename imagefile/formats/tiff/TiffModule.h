#pragma once

#include "BasaltmoduleBase.h"
#include "TiffFile.h"

#include <memory>
#include <vector>

/// One TIFF file. The third dimension of an image are its pages.
class TiffModule : public BasaltmoduleBase
{
public:
    int checkWriteParsets() override;
    int getWriteBlockLayout(bool isRandom, int* blockSize, int* strides, int* order) override;
    int writeHeader() override;
    int writeBlock(const void* data, const int* position, const int* size, const int* strides) override;
    int endWrite() override;

    int readHeader() override;
    int getReadBlockLayout(bool isRandom, int* blockSize, int* strides, int* order) override;
    int readBlock(void* data, const int* position, const int* size, const int* strides) override;
    int endRead() override { return 0; }

private:
    /// How the samples of every page are stored.
    struct Format
    {
        uint32_t width = 0;
        uint32_t height = 0;
        uint32_t tileWidth = 0; ///< 0 for strips, which are as wide as the image
        uint32_t tileHeight = 0;
        uint16_t bits = 1;
        uint16_t planes = 1;
        uint16_t sampleFormat = SAMPLEFORMAT_UINT;
        uint16_t photometric = PHOTOMETRIC_MINISBLACK;
        uint16_t configuration = PLANARCONFIG_CONTIG;
        uint16_t compression = COMPRESSION_NONE;

        bool operator==(const Format& other) const;
        bool isPlanar() const { return planes > 1 && configuration == PLANARCONFIG_SEPARATE; }
        uint32_t blockWidth() const { return tileWidth ? tileWidth : width; }
        int planesInBlock() const { return isPlanar() ? 1 : planes; }
        int64_t bytesOf(int64_t pixels) const { return (pixels * bits * planesInBlock() + 7) / 8; }
        int64_t rowBytes() const { return bytesOf(blockWidth()); }
        int64_t blockBytes() const { return rowBytes() * tileHeight; }
    };

    int describe(int colorSpace);
    int readFormat(Format& format) const;
    int findPages();
    void layOut(int* blockSize, int* strides) const;
    /// The number of a tile or strip; of planar files that of the plane so far behind the position.
    uint32_t blockAt(const int* position, int plane) const;
    bool readRows(uint32_t block, char* rows, const int* size, int64_t stride);
    bool writeRows(uint32_t block, const char* rows, const int* size, int64_t stride);
    bool openPage(int page);
    void setFields();

    std::unique_ptr<TiffFile> _file;
    Format _format;
    int _dimensions = 2;
    int _numPages = 1;
    std::vector<uint64_t> _pages; ///< where they are, when reading
    int _page = -1;
    std::vector<char> _block; ///< for blocks that reach beyond the image
};
