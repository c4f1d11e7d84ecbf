/*
 * Writes pixel data to a TIFF file and reads it back, as strips or square tiles, with samples
 * interleaved or in separate planes. Both directions run through the same path: a page is split
 * into blocks, and each block is copied between the file and its place in the gapless pixels. The
 * fields describe the file and must be set before either call; reading takes the size and layout
 * from them, not from the file, so they have to match it.
 */
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <string>
#include <vector>

#include <tiffio.h>

/// A TIFF file as other programs write and read it, with nothing but libtiff. In memory its pixels lie without gaps.
struct TiffByHand
{
    int width, height, pages, planes;
    int sample; ///< bytes
    int tile;   ///< 0 for strips
    int compression = COMPRESSION_NONE;
    bool isPlanar = false;
    const char* mode = "w";

    // The sides are widened before they are multiplied, so an image over 2 GiB doesn't overflow
    // int. Each page takes an equal share, bytes() / pages.
    size_t bytes() const { return size_t(width) * size_t(height) * size_t(pages * planes * sample); }

    bool write(const std::string& name, const unsigned char* pixels) const
    {
        TIFF* const tiff = TIFFOpen(name.c_str(), mode);
        bool isDone = tiff;
        for (int page = 0; page < pages && isDone; ++page) {
            // Set anew for each page, because TIFFWriteDirectory leaves libtiff with an empty
            // directory.
            setFields(tiff);
            // The cast only lets both directions share transferPage; with true the pixels are read
            // and not changed.
            isDone = transferPage(tiff, const_cast<unsigned char*>(pixels) + bytes() / pages * page, true) &&
                     TIFFWriteDirectory(tiff);
        }
        TIFFClose(tiff);
        return isDone;
    }

    bool read(const std::string& name, unsigned char* pixels) const
    {
        TIFF* const tiff = TIFFOpen(name.c_str(), "rm"); // mapping it is slower for one pass
        bool isDone = tiff;
        for (int page = 0; page < pages && isDone; ++page) {
            // Opening has already loaded the first directory, so only later pages move on to the
            // next.
            isDone =
                (page == 0 || TIFFReadDirectory(tiff)) && transferPage(tiff, pixels + bytes() / pages * page, false);
        }
        TIFFClose(tiff);
        return isDone;
    }

private:
    void setFields(TIFF* tiff) const
    {
        TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, width);
        TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, height);
        TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, sample * 8);
        TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, planes);
        TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, planes == 3 ? PHOTOMETRIC_RGB : PHOTOMETRIC_MINISBLACK);
        TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, isPlanar ? PLANARCONFIG_SEPARATE : PLANARCONFIG_CONTIG);
        TIFFSetField(tiff, TIFFTAG_COMPRESSION, compression);
        if (tile) {
            TIFFSetField(tiff, TIFFTAG_TILEWIDTH, tile);
            TIFFSetField(tiff, TIFFTAG_TILELENGTH, tile);
        } else {
            // Comes last, since libtiff works out the default from the row size and the codec,
            // which the fields above determine.
            TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, TIFFDefaultStripSize(tiff, 0));
        }
    }

    bool transferPage(TIFF* tiff, unsigned char* pixels, bool isWriting) const
    {
        int rows = tile;
        if (!tile) {
            TIFFGetField(tiff, TIFFTAG_ROWSPERSTRIP, &rows);
        }
        const int columns = tile ? tile : width;
        std::vector<unsigned char> block(size_t(tile ? TIFFTileSize(tiff) : TIFFStripSize(tiff)));
        // libtiff counts blocks from left to right, then down, then plane by plane, and the loops
        // keep that order. With 100 x 100 pixels and tiles of 64 a plane has 4 blocks, so the
        // second plane starts at 4.
        uint32_t number = 0;
        bool isDone = true;
        for (int plane = 0; plane < (isPlanar ? planes : 1); ++plane) {
            for (int y = 0; y < height; y += rows) {
                for (int x = 0; x < width; x += columns) {
                    // Blocks at the right and lower edge are cut to the image: with width 100 and
                    // tiles of 64 the second has 36 columns. A failed block doesn't stop the
                    // others, but the result stays false.
                    isDone &= transferBlock(
                        tiff, number++, block, pixels + ((size_t(y) * width + x) * planes + plane) * sample,
                        std::min(columns, width - x), std::min(rows, height - y), isWriting);
                }
            }
        }
        return isDone;
    }

    bool transferBlock(
        TIFF* tiff, uint32_t number, std::vector<unsigned char>& block, unsigned char* first, int columns, int rows,
        bool isWriting) const
    {
        const size_t pixel = size_t(planes * sample);
        // A row in a tile has the full tile width, even where the image covers less of it.
        const size_t blockRow = size_t(tile ? tile : width) * (isPlanar ? size_t(sample) : pixel);
        // Tiles are stored whole, whereas the last strip holds only the rows that are left.
        const tmsize_t size = tmsize_t(tile ? block.size() : blockRow * rows);
        // Interleaved strips are laid out as the pixels in memory are, so they are read in place
        // without the block.
        if (!isWriting && !tile && !isPlanar) {
            return TIFFReadEncodedStrip(tiff, number, first, size) == size;
        }
        if (!isWriting &&
            (tile ? TIFFReadEncodedTile : TIFFReadEncodedStrip)(tiff, number, block.data(), size) != size) {
            return false;
        }
        // The longest piece that is contiguous on both sides: one sample for separate planes,
        // otherwise the whole row.
        const size_t run = isPlanar ? size_t(sample) : pixel * columns;
        for (int y = 0; y < rows; ++y) {
            unsigned char* const stored = &block[y * blockRow];
            unsigned char* const row = first + y * width * pixel;
            // Spares a memcpy call for every single byte.
            if (run == 1 && !isWriting) {
                for (int x = 0; x < columns; ++x) {
                    row[x * pixel] = stored[x];
                }
            } else {
                for (int x = 0; x < (isPlanar ? columns : 1); ++x) {
                    isWriting ? std::memcpy(stored + x * run, row + x * pixel, run)
                              : std::memcpy(row + x * pixel, stored + x * run, run);
                }
            }
        }
        // When writing an edge tile, the bytes beyond the image are whatever the block held
        // before; readers ignore them.
        return !isWriting ||
               (tile ? TIFFWriteEncodedTile : TIFFWriteEncodedStrip)(tiff, number, block.data(), size) == size;
    }
};
