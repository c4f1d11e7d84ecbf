// The image file library against libtiff and DCMTK called by hand. The files are in the system's cache.
//
//     tools/bench BenchImageFormats IMAGE ...
//
// Each argument names a DICOM file. The TIFF files are filled with the samples of the first.

#include "ImageFiles.h"
#include "TestFiles.h"
#include "TiffByHand.h"
#include "Timing.h"

#include "dcmtk/config/osconfig.h"

#include "dcmtk/dcmdata/dcfcache.h"
#include "dcmtk/dcmdata/dctk.h"

#include <cstdio>

namespace {

void require(bool isTrue, const std::string& what)
{
    if (isTrue) {
        return;
    }
    std::fprintf(stderr, "failed: %s\n", what.c_str());
    std::exit(1);
}

template <class Ours, class Theirs>
void compare(const std::string& title, int rounds, const Ours& ours, const Theirs& theirs)
{
    const auto [mine, reference] = secondsOf(rounds, ours, theirs);
    std::printf(
        "%-58s %9.3f ms, by hand %9.3f ms, ratio %.2f\n", title.c_str(), mine * 1e3, reference * 1e3, mine / reference);
}

void readWhole(const std::string& name, std::vector<unsigned char>& samples)
{
    const OpenImage image(name);
    require(image.result == 0 && image.read(samples) == 0, name);
}

/// The file's samples are those of a real image, so that compression has its usual work.
void compareTiff(const char* title, const TiffByHand& tiff, const std::vector<unsigned char>& real)
{
    const std::string name = scratchFile("image.tif");
    std::vector<unsigned char> pixels(tiff.bytes()), samples(pixels.size());
    for (size_t i = 0; i < pixels.size(); ++i) {
        pixels[i] = real[i % real.size()];
    }
    require(tiff.write(name, pixels.data()), name);
    readWhole(name, samples);
    require(samples == pixels, title);
    compare(
        std::string("TIFF ") + title, tiff.compression == COMPRESSION_NONE ? 25 : 7, [&] { readWhole(name, samples); },
        [&] { require(tiff.read(name, samples.data()), name); });
}

void readFramesByHand(const std::string& name, std::vector<unsigned char>& samples)
{
    DcmFileFormat file;
    DcmElement* pixels = nullptr;
    Uint32 size = 0, fragment = 0;
    require(
        file.loadFile(name.c_str()).good() && file.getDataset()->findAndGetElement(DCM_PixelData, pixels).good() &&
            pixels->getUncompressedFrameSize(file.getDataset(), size).good(),
        name);
    DcmFileCache cache;
    OFString colors;
    for (Uint32 frame = 0; frame < samples.size() / size; ++frame) {
        require(
            pixels
                ->getUncompressedFrame(file.getDataset(), frame, fragment, &samples[frame * size], size, colors, &cache)
                .good(),
            name);
    }
}

void compareDicom(const std::string& name)
{
    std::vector<unsigned char> samples;
    readWhole(name, samples);
    compare("DICOM " + name, 100, [&] { readWhole(name, samples); }, [&] { readFramesByHand(name, samples); });

    const auto aThousandTimes = [&](auto open) {
        return [&name, open] {
            for (int i = 0; i < 1000; ++i) {
                require(open(), name);
            }
        };
    };
    compare(
        "    choosing its reader 1000 times", 7, aThousandTimes([&] { return OpenImage(name).result == 0; }),
        aThousandTimes([&] { return DcmFileFormat().loadFile(name.c_str()).good(); }));
}

void compareAddingTags()
{
    const auto addEntries = [] {
        Basalthandle set = nullptr;
        BasaltnewImageParset(&set);
        for (int i = 0; i < 2000; ++i) {
            require(
                BasaltaddImageTagEntry(set, 0x00091000 + i, 4, kBasalttagText, 8, 'L' | 'O' << 8, "text") == 0, "tag");
        }
        BasaltdeleteImageParset(set);
    };
    const auto insertElements = [] {
        DcmDataset set;
        for (int i = 0; i < 2000; ++i) {
            require(set.putAndInsertString(DcmTag(0x0009, Uint16(0x1000 + i), EVR_LO), "text").good(), "element");
        }
    };
    compare("adding 2000 tags", 25, addEntries, insertElements);
}
} // namespace

int main(int argc, char** argv)
{
    require(argc > 1, "the names of DICOM files are missing");
    loadImageFormats();
    OFLog::configure(OFLogger::FATAL_LOG_LEVEL);

    std::vector<unsigned char> real;
    readWhole(argv[1], real);
    compareTiff("4096 x 4096, 16 bits, strips", {4096, 4096, 1, 1, 2, 0}, real);
    compareTiff("4096 x 4096, 16 bits, strips, LZW", {4096, 4096, 1, 1, 2, 0, COMPRESSION_LZW}, real);
    compareTiff("512 x 512 x 100, 16 bits, tiles", {512, 512, 100, 1, 2, 128}, real);
    compareTiff("512 x 512 x 100, 16 bits, tiles, LZW", {512, 512, 100, 1, 2, 128, COMPRESSION_LZW}, real);
    compareTiff("500 x 500 x 100, 16 bits, tiles, PackBits", {500, 500, 100, 1, 2, 128, COMPRESSION_PACKBITS}, real);
    compareTiff("3000 x 3000, RGB, strips", {3000, 3000, 1, 3, 1, 0}, real);
    compareTiff("3000 x 3000, RGB, planar strips", {3000, 3000, 1, 3, 1, 0, COMPRESSION_NONE, true}, real);
    for (int i = 1; i < argc; ++i) {
        compareDicom(argv[i]);
    }
    compareAddingTags();
}
