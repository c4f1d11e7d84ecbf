#pragma once

#include "BasaltmoduleBase.h"
#include "TiffFile.h"

#include <memory>
#include <vector>

/// One TIFF file. The third dimension of an image are its pages. Where the file tells that these are slices of several
/// times and channels, the property "Axes" has the three numbers, and the pages come in that order.
///
/// Of pages that differ in size, samples or colour, the kind with the most pixels is read, and the header gives the
/// warning "Image incomplete". Pages that are marked as reduced copies or as masks are no slices.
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
        uint16_t orientation = ORIENTATION_TOPLEFT;
        /// Palettes, inks and the like. The library makes colours or greys of 8 bits of a whole page.
        bool isConverted = false;

        /// The same size, samples and colour: slices of one volume.
        bool isLike(const Format& other) const;
        bool hasBlocksOf(const Format& other) const;
        /// The stored rows are the columns of the upright picture.
        bool isTurned() const { return orientation >= ORIENTATION_LEFTTOP; }
        /// Upright, the first stored pixel is at the bottom, or at the right.
        bool startsBelow() const { return (orientation - 1) & 2; }
        bool startsRight() const { return orientation & 2; }
        bool isPlanar() const { return planes > 1 && configuration == PLANARCONFIG_SEPARATE; }
        uint32_t blockWidth() const { return tileWidth ? tileWidth : width; }
        int planesInBlock() const { return isPlanar() ? 1 : planes; }
        int64_t bytesOf(int64_t pixels) const { return (pixels * bits * planesInBlock() + 7) / 8; }
        int64_t rowBytes() const { return bytesOf(blockWidth()); }
        int64_t blockBytes() const { return rowBytes() * tileHeight; }
    };

    struct Page
    {
        uint64_t directory = 0;
        Format format;
        int error = 0; ///< why it can't be read
        bool isSlice = true;
    };

    int describe(int colorSpace);
    int readFormat(Format& format) const;
    int listPages(std::vector<Page>& pages);
    void choosePages(std::vector<Page> pages);
    void findStack(int64_t fileSize);
    int checkSizes(int64_t fileSize) const;
    void layOut(int* blockSize, int* strides) const;
    /// The number of a tile or strip; of planar files that of the plane so far behind the position.
    uint32_t blockAt(const int* position, int plane) const;
    bool decodeBlock(int page, uint32_t block, char* target, tmsize_t bytes);
    bool readRows(int page, uint32_t block, char* rows, const int* size, int64_t stride);
    bool convertPage();
    bool assemblePage(int page, char* rows, int64_t stride);
    bool writeRows(uint32_t block, const char* rows, const int* size, int64_t stride);
    bool openPage(int page);
    void setFields();

    std::unique_ptr<TiffFile> _file;
    Format _format; ///< as the caller gets the blocks
    int _dimensions = 2;
    int _numPages = 1;
    std::vector<Page> _pages; ///< when reading
    std::vector<int> _order;  ///< the page of each slice, unless they are in the file's order
    /// The pages have blocks of different shapes, or don't begin at the upper left, so the caller gets whole pages.
    bool _isMixed = false;
    /// A microscope's stack. A palette only tints its values, which count.
    bool _isMeasured = false;
    /// Not 0 when one directory stands for all pages, which follow one another at this distance.
    int64_t _stackStride = 0;
    int _page = -1;
    std::vector<char> _block; ///< for blocks that reach beyond the image
};
