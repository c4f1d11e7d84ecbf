// Drives the program on series that are made here, and judges its files with DCMTK and libtiff.

#include "Feeding.h"

#include "dcmtk/config/osconfig.h"
#include "dcmtk/dcmdata/dcpxitem.h"
#include "dcmtk/dcmdata/dctk.h"

#include <gtest/gtest.h>
#include <tiffio.h>

#include <cmath>
#include <functional>
#include <map>
#include <numeric>
#include <regex>
#include <set>

#include <sys/stat.h>

namespace {

namespace fs = std::filesystem;
using Tags = std::map<DcmTagKey, std::string>;
using Words = std::vector<std::string>;
/// The value of each page of a TIFF file.
using Pages = std::vector<int>;
using Volumes = std::vector<Pages>;
using Change = std::function<void(DcmDataset&)>;

Words namesIn(const std::string& folder, const std::string& extension = "")
{
    std::set<std::string> names;
    std::error_code ignored;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder, ignored)) {
        if (!entry.is_directory() && (extension.empty() || entry.path().extension() == extension)) {
            names.insert(entry.path().lexically_relative(folder));
        }
    }
    return {names.begin(), names.end()};
}

/// All samples of each page, as bytes. The planes of a pixel lie side by side.
Words bytesOfPages(const std::string& name)
{
    Words pages;
    TIFF* const tiff = TIFFOpen(name.c_str(), "r");
    for (bool hasPage = tiff; hasPage; hasPage = TIFFReadDirectory(tiff)) {
        uint32_t height = 0;
        TIFFGetField(tiff, TIFFTAG_IMAGELENGTH, &height);
        const size_t row = size_t(TIFFScanlineSize(tiff));
        std::string& page = pages.emplace_back(row * height, '?');
        std::string tile(size_t(TIFFIsTiled(tiff) ? TIFFTileSize(tiff) : 0), '?');
        const size_t tileRow = tile.size() / 128;
        for (uint32_t y = 0; y < height; ++y) {
            for (size_t at = 0; at < row && tileRow; at += tileRow) {
                TIFFReadTile(tiff, tile.data(), uint32_t(at / tileRow * 128), y, 0, 0);
                tile.copy(&page[y * row + at], std::min(tileRow, row - at), y % 128 * tileRow);
            }
            if (!tileRow) {
                TIFFReadScanline(tiff, &page[y * row], y);
            }
        }
    }
    if (tiff) {
        TIFFClose(tiff);
    }
    return pages;
}

std::string textOf(DcmItem& item, const DcmTagKey& key)
{
    OFString text;
    return item.tagExists(key) ? (item.findAndGetOFStringArray(key, text), text.c_str()) : "none";
}

/// A tag file as another reader sees it.
class TagFile
{
public:
    explicit TagFile(const std::string& name) { EXPECT_TRUE(_file.loadFile(name.c_str()).good()) << name; }

    DcmItem& root() { return *_file.getDataset(); }
    std::string operator[](const DcmTagKey& key) { return textOf(root(), key); }
    std::string privateTag(Uint16 group, const std::string& creator, int offset)
    {
        return (*this)[privateKey(group, creator, offset)];
    }
    /// From the innermost level that has the tag; t is -1 for a grid without time.
    std::string at(int p, int t, const DcmTagKey& key)
    {
        const DcmTagKey level = privateKey(0x41, "Stelmar StructuredMF data", 2);
        DcmItem* item = &root();
        std::string text = textOf(*item, key);
        for (const int index : {t, p}) {
            if (index >= 0 && item->findAndGetSequenceItem(level, item, index).bad()) {
                return "no frame";
            }
            text = item->tagExists(key) ? textOf(*item, key) : text;
        }
        return text;
    }

private:
    DcmTagKey privateKey(Uint16 group, const std::string& creator, int offset)
    {
        Uint16 slot = 0x10;
        while (slot < 0xff && (*this)[{group, slot}] != creator) {
            ++slot;
        }
        return {group, Uint16(slot << 8 | offset)};
    }

    DcmFileFormat _file;
};

void putPrivate(DcmItem& item, Uint16 group, Uint16 element, const char* text)
{
    item.putAndInsertString(DcmTag(group, element, EVR_LO), text);
}

class Slicefeeder : public testing::Test
{
protected:
    Slicefeeder() { startAnew(); }
    void startAnew()
    {
        fs::remove_all(scratchFile("run"));
        fs::create_directories(_in);
        _count = 0;
    }

    /// 4 x 2 pixels at that height, all with the number of the file as their value. The first file has number 1.
    std::string slice(double z, const Tags& tags = {}, const Change& change = {})
    {
        const std::string number = std::to_string(++_count);
        Tags all = {
            {DCM_SOPClassUID, UID_CTImageStorage},
            {DCM_SOPInstanceUID, "1.2." + number},
            {DCM_SeriesInstanceUID, "1.1"},
            {DCM_InstanceNumber, number},
            {DCM_PatientName, "Doering^Jane"},
            {DCM_PatientID, "42"},
            {DCM_ImagePositionPatient, "10\\20\\" + (std::ostringstream() << z).str()},
            {DCM_ImageOrientationPatient, "1\\0\\0\\0\\1\\0"},
            {DCM_Rows, "2"},
            {DCM_Columns, "4"},
            {DCM_SamplesPerPixel, "1"},
            {DCM_BitsAllocated, "16"},
            {DCM_PixelRepresentation, "1"},
            {DCM_PhotometricInterpretation, "MONOCHROME2"}};
        for (const auto& [key, text] : tags) {
            all[key] = text;
        }
        DcmFileFormat file;
        DcmDataset& data = *file.getDataset();
        for (const auto& [key, text] : all) {
            EXPECT_TRUE(data.putAndInsertString(key, text.c_str()).good()) << key.toString();
        }
        const std::vector<Uint16> pixels(64, Uint16(_count));
        data.putAndInsertUint16Array(DCM_PixelData, pixels.data(), pixels.size());
        if (change) {
            change(data);
        }
        // Not in the order of the numbers.
        const std::string name = _in + "/" + std::to_string(_count * 7919 % 1000) + "-" + number;
        const bool isPlain = data.canWriteXfer(EXS_LittleEndianExplicit);
        EXPECT_TRUE(file.saveFile(name.c_str(), isPlain ? EXS_LittleEndianExplicit : EXS_RLELossless).good());
        return name;
    }
    Words stack(const std::vector<double>& heights, const Tags& tags = {}, const Change& change = {})
    {
        Words names;
        for (const double z : heights) {
            names.push_back(slice(z, tags, change));
        }
        return names;
    }

    Words command(Words options) const
    {
        options.insert(options.end(), {_in, _out});
        return slicefeeder(options);
    }
    Ending feed(const Words& options = {}) const { return Running(command(options)).finish(); }

    /// In the order of their names.
    Volumes volumes() const
    {
        Volumes all;
        for (const std::string& name : namesIn(_out, ".tif")) {
            all.emplace_back();
            for (const std::string& page : bytesOfPages(_out + '/' + name)) {
                all.back().push_back(int16_t(uint8_t(page[0]) | uint8_t(page[1]) << 8));
            }
        }
        return all;
    }
    std::string firstTagFile() const { return _out + '/' + namesIn(_out, ".dcm").at(0); }

    const std::string _in = scratchFile("run/Prüfung 試");
    const std::string _out = scratchFile("run/out 試");
    int _count = 0;
};

/// Pixel data that claim to be compressed, and are nonsense.
void spoilPixels(DcmDataset& data)
{
    auto* const fragments = new DcmPixelSequence(DcmTag(DCM_PixelData, EVR_OB));
    fragments->insert(new DcmPixelItem(DcmTag(DCM_Item, EVR_OB)));
    auto* const fragment = new DcmPixelItem(DcmTag(DCM_Item, EVR_OB));
    fragment->putUint8Array(reinterpret_cast<const Uint8*>("nonsense"), 8);
    fragments->insert(fragment);
    auto* const pixels = new DcmPixelData(DCM_PixelData);
    pixels->putOriginalRepresentation(EXS_RLELossless, nullptr, fragments);
    data.insert(pixels, OFTrue);
}

} // namespace

// --- order -----------------------------------------------------------------------------------------------------------

TEST_F(Slicefeeder, PositionsBecomeRegularBlocks)
{
    struct Row
    {
        const char* what;
        std::vector<double> heights;
        Words options;
        Volumes volumes;
        int status;
    };
    const Row rows[] = {
        {"descending", {6, 4, 2, 0}, {}, {{4, 3, 2, 1}}, 0},
        {"time series", {0, 4, 2, 0, 4, 2}, {}, {{1, 3, 2, 4, 6, 5}}, 0},
        {"split", {0, 1, 2, 0, 1, 2}, {"-3"}, {{1, 2, 3}, {4, 5, 6}}, 0},
        {"too short", {0, 1, 2, 0, 1, 2}, {"-mtp", "3"}, {{1, 2, 3}, {4, 5, 6}}, 0},
        {"long enough", {0, 1, 2, 0, 1, 2}, {"-mtp", "2"}, {{1, 2, 3, 4, 5, 6}}, 0},
        {"gaps on both sides", {0, 2, 3, 4, 5, 8, 9}, {}, {{1, 0, 2, 3, 4, 5, 0, 0, 6, 7}}, -1},
        {"no bridges", {0, 1, 2, 3, 5, 6, 7}, {"-bm", "0"}, {{1, 2, 3, 4}, {5, 6, 7}}, -1},
        {"widest gap", {0, 1, 2, 8}, {}, {{1, 2, 3, 0, 0, 0, 0, 0, 4}}, -1},
        {"too wide", {0, 1, 2, 9}, {}, {{1, 2, 3}, {4}}, -1},
        {"far off", {0, 1, 2, 4294967298.0}, {}, {{1, 2, 3}, {4}}, -1},
        {"twice the spacing", {0, 1, 2, 3, 5, 7}, {}, {{1, 2, 3, 4, 0, 5, 0, 6}}, -1},
        {"repeated slices", {0, 1, 2, 3, 4, 5, 2, 4}, {}, {{1, 2, 3, 4, 5, 6}, {7, 8}}, -1},
        {"repeated at once", {0, 1, 2, 2, 3, 4}, {}, {{1, 2, 3, 5, 6}, {4}}, -1},
        {"more time points at one end", {0, 1, 2, 3, 2, 3}, {}, {{1, 2}, {3, 4, 5, 6}}, -1},
        {"short of a time point", {0, 1, 2, 0, 1}, {}, {{1, 2, 3, 4, 5, 0}}, -1},
        {"time point in pieces",
         {0, 1, 2, 3, 4, 5, 6, 7, 8, 0, 1, 2, 4, 6, 8},
         {"-3"},
         {{1, 2, 3, 4, 5, 6, 7, 8, 9}, {12, 13, 14, 15}, {10, 11}},
         -1},
        {"nearly one place", {0, 1, 2, 2.009, 0, 1, 2.012}, {}, {{1, 2, 3, 5, 6, 4}, {7}}, -1},
        {"rounded", {0, 0.6, 1.3, 1.9, 2.5}, {"-gt", "200"}, {{1, 2, 3, 4, 5}}, 0},
        {"play", {0, 1.3, 2.5, 3.8, 5}, {}, {{1, 2, 3, 4, 5}}, 0},
        {"other distances",
         {0, 5, 10, 15, 20, 25.4, 30.8, 36.2, 41.6, 47},
         {},
         {{1, 2, 3, 4, 5, 6}, {7, 8, 9, 10}},
         -1},
        {"no play", {0, 1.3, 2.6, 3.8, 5}, {"-gt", "10"}, {{1, 2, 3}, {4, 5}}, -1},
        {"no geometry", {4, 0, 9}, {"-g"}, {{1, 2, 3}}, 0},
        {"too few", {0, 1}, {}, {}, -4},
        {"few allowed", {1, 0}, {"-2"}, {{2, 1}}, 0},
        {"only listed", {0, 1, 2}, {"-l", "-deleteall"}, {}, -4},
    };
    for (const Row& row : rows) {
        SCOPED_TRACE(row.what);
        startAnew();
        stack(row.heights);
        const Ending ending = feed(row.options);
        EXPECT_EQ(ending.status, row.status) << ending.output;
        EXPECT_EQ(volumes(), row.volumes);
        EXPECT_EQ(namesIn(_in).size(), row.heights.size());
    }
}

TEST_F(Slicefeeder, MissingSlicesShiftNoOthersInTime)
{
    const auto phase = [&](const char* time, const std::vector<double>& heights) {
        stack(heights, {{DCM_AcquisitionTime, time}});
    };
    phase("093000", {1, 2, 3, 4}); // the very first is missing
    phase("093100", {0, 1, 2, 3});
    phase("093200", {0, 1, 2, 3, 4});
    const Ending ending = feed();
    EXPECT_EQ(volumes(), (Volumes{{0, 1, 2, 3, 4, 5, 6, 7, 8, 0, 9, 10, 11, 12, 13}})) << ending.output;
    EXPECT_TRUE(ending.says("Missing slices (n=2)"));
    EXPECT_FALSE(ending.says("may be mixed"));
}

TEST_F(Slicefeeder, TimesOfSlicesTearNoStack)
{
    struct Row
    {
        const char* what;
        size_t slicesAtOnce;
        std::vector<double> heights;
        Volumes volumes;
    };
    const Row rows[] = {
        {"wide gap", 1, {0, 1, 2, 3, 4, 20, 21, 22, 23}, {{1, 2, 3, 4, 5}, {6, 7, 8, 9}}},
        {"three in each turn", 3, {0, 1, 2, 3, 4, 5, 20, 21, 22}, {{1, 2, 3, 4, 5, 6}, {7, 8, 9}}},
        {"skull and brain", 1, {0, 1, 2, 3, 5.5, 8, 10.5}, {{1, 2, 3, 4}, {5, 6, 7}}},
    };
    for (const Row& row : rows) {
        SCOPED_TRACE(row.what);
        startAnew();
        for (const double height : row.heights) {
            slice(height, {{DCM_AcquisitionTime, std::to_string(120000 + size_t(_count) / row.slicesAtOnce)}});
        }
        EXPECT_EQ(feed().status, -1);
        EXPECT_EQ(volumes(), row.volumes);
        fs::remove_all(_out);
        EXPECT_EQ(feed({"-g"}).status, 0);
        EXPECT_EQ(volumes().size(), 1u);
    }
}

TEST_F(Slicefeeder, SlicesOfATiltedGantryAreAStack)
{
    // Two heads beside each other.
    for (const char* place : {"10\\20\\", "90\\20\\"}) {
        for (const char* height : {"0", "5", "10"}) {
            slice(
                0, {{DCM_ImagePositionPatient, std::string(place) + height},
                    {DCM_ImageOrientationPatient, "1\\0\\0\\0\\0.96\\-0.28"}});
        }
    }
    EXPECT_EQ(feed().status, 0);
    EXPECT_EQ(volumes(), (Volumes{{1, 2, 3}, {4, 5, 6}}));
}

TEST_F(Slicefeeder, SmallStepsSidewaysTearNoStack)
{
    // Two scans beside each other, and one whose gantry was tilted by a degree.
    for (const auto& [places, tilt] : {std::pair(std::vector<double>{10, 12}, 0.), {{10}, 1.}}) {
        startAnew();
        Volumes stacks;
        for (const double x : places) {
            const std::string number = std::to_string(stacks.size() + 1);
            Pages& pages = stacks.emplace_back();
            for (int i = 0; i < 30; ++i) {
                slice(
                    0,
                    {{DCM_SeriesNumber, number},
                     {DCM_PixelSpacing, "0.8\\0.8"},
                     {DCM_ImagePositionPatient, std::to_string(x) + "\\20\\" + std::to_string(5 * i)},
                     {DCM_ImageOrientationPatient, tilt > 0 ? "1\\0\\0\\0\\0.999848\\0.017452" : "1\\0\\0\\0\\1\\0"}});
                pages.push_back(_count);
            }
        }
        EXPECT_EQ(feed().status, 0);
        EXPECT_EQ(volumes(), stacks);
    }
}

TEST_F(Slicefeeder, ScoutsOfSeveralTablePositionsAreNoTimeSeries)
{
    for (const char* z : {"-175", "225", "-575"}) {
        for (const char* x : {"10", "0", "-10"}) {
            slice(
                0, {{DCM_ImagePositionPatient, x + std::string("\\-225\\") + z},
                    {DCM_ImageOrientationPatient, "0\\1\\0\\0\\0\\-1"}});
        }
    }
    feed();
    EXPECT_EQ(volumes(), (Volumes{{1, 2, 3}, {4, 5, 6}, {7, 8, 9}}));
}

TEST_F(Slicefeeder, AStoppedScanKeepsItsWholeTimePoints)
{
    for (const char* time : {"1", "2", "3"}) {
        for (int z = 0; z < (time == std::string("3") ? 3 : 10); ++z) {
            slice(z, {{DCM_AcquisitionTime, "12000" + std::string(time)}});
        }
    }
    feed();
    Pages whole(20);
    std::iota(whole.begin(), whole.end(), 1);
    EXPECT_EQ(volumes(), (Volumes{whole, {21, 22, 23}}));
}

TEST_F(Slicefeeder, SlicesTakenInTurnsAreAStack)
{
    stack({0, 2, 4, 6, 1, 3, 5, 7}, {{DCM_AcquisitionNumber, "1"}});
    stack({0, 2, 4, 6}, {{DCM_AcquisitionNumber, "2"}}); // stopped
    feed();
    EXPECT_EQ(volumes(), (Volumes{{1, 5, 2, 6, 3, 7, 4, 8, 9, 0, 10, 0, 11, 0, 12, 0}}));

    startAnew();
    stack({0, 4.5, 9, 13.5, 2.3, 6.8, 11.3, 15.8}); // 2.25 mm apart, but rounded
    EXPECT_EQ(feed().status, 0);
    EXPECT_EQ(volumes(), (Volumes{{1, 5, 2, 6, 3, 7, 4, 8}}));

    startAnew();
    for (const int turn : {0, 1, 2}) { // stopped amid the second time point
        const double first = turn % 2;
        stack({first, first + 2, first + 4}, {{DCM_AcquisitionNumber, std::to_string(turn)}});
    }
    feed();
    EXPECT_EQ(volumes(), (Volumes{{1, 4, 2, 5, 3, 6, 7, 0, 8, 0, 9, 0}}));

    startAnew();
    stack({0, 10, 20, 30}, {{DCM_AcquisitionNumber, "1"}});
    stack({5, 15, 25, 36}, {{DCM_AcquisitionNumber, "2"}}); // the last beside its place
    feed();
    EXPECT_EQ(volumes(), (Volumes{{1, 5, 2, 6, 3, 7, 4}, {8}}));

    startAnew();
    stack({0, 2, 4, 14, 16, 18, 1, 3, 5, 15, 17, 19}); // with a gap
    feed();
    EXPECT_EQ(volumes(), (Volumes{{1, 7, 2, 8, 3, 9}, {4, 10, 5, 11, 6, 12}}));
}

TEST_F(Slicefeeder, MidnightTearsNoTimeSeries)
{
    for (int t = 0; t < 4; ++t) {
        stack(
            {0, 1, 2}, {{DCM_AcquisitionNumber, std::to_string(t + 1)},
                        {DCM_AcquisitionDate, t < 2 ? "20240101" : "20240102"},
                        {DCM_AcquisitionTime, t < 2 ? "23595" + std::to_string(t) : "00000" + std::to_string(t)}});
    }
    EXPECT_EQ(feed().status, 0);
    EXPECT_EQ(volumes(), (Volumes{{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12}}));

    startAnew();
    for (const int turn : {0, 2, 3, 4, 5, 6, 7, 8}) { // a second for each slice, and one is missing
        const bool isOver = turn > 4;
        slice(
            turn % 3,
            {{DCM_TemporalPositionIdentifier, std::to_string(turn / 3)},
             {DCM_AcquisitionDate, isOver ? "20240102" : "20240101"},
             {DCM_AcquisitionTime, isOver ? "00000" + std::to_string(turn - 5) : std::to_string(235955 + turn)}});
    }
    feed();
    EXPECT_EQ(volumes(), (Volumes{{1, 0, 2, 3, 4, 5, 6, 7, 8}}));
}

TEST_F(Slicefeeder, NumbersOfAnotherOrderProveNoTimePoints)
{
    // Three phases of each slice. One is missing, and the others were numbered anew.
    stack({0, 0, 0, 1, 1, 1, 2, 2, 3, 3, 3});
    EXPECT_TRUE(feed().says("these may be mixed"));
}

TEST_F(Slicefeeder, VoxelsOfMicrometresAreNoOnePlace)
{
    for (const double size : {0.009, 0.0005}) {
        startAnew();
        const std::string text = std::to_string(size);
        stack({0, size, 2 * size, 4 * size, 5 * size}, {{DCM_PixelSpacing, text + '\\' + text}});
        EXPECT_TRUE(feed().says("Missing slices (n=1)"));
        EXPECT_EQ(volumes(), (Volumes{{1, 2, 3, 0, 4, 5}}));
    }
}

TEST_F(Slicefeeder, PositionsRoundedToHundredthsStayEven)
{
    for (const double size : {0.075, 0.3333}) {
        startAnew();
        std::vector<double> heights;
        for (int slice = 0; slice < 30; ++slice) {
            heights.push_back(std::round(100 * (slice * size - 123.45)) / 100);
        }
        const std::string text = std::to_string(size);
        stack(heights, {{DCM_PixelSpacing, text + '\\' + text}});
        EXPECT_EQ(feed().status, 0);
        EXPECT_EQ(volumes().size(), 1u) << size;
    }
}

TEST_F(Slicefeeder, ObliqueSlicesWithRoundedPositionsAreAStack)
{
    for (int i = 0; i < 30; ++i) {
        const double z = 5.5 * i;
        char position[50];
        std::snprintf(
            position, sizeof position, "%.2f\\%.2f\\%.2f", -0.126134 * z - 186.696, -0.422618 * z - 143.237,
            0.897488 * z - 192.626);
        slice(
            0, {{DCM_ImagePositionPatient, position},
                {DCM_ImageOrientationPatient, "0.990268\\0\\0.139173\\-0.058817\\0.906308\\0.418505"},
                {DCM_PixelSpacing, "0.8\\0.8"}});
    }
    EXPECT_EQ(feed().status, 0);
    EXPECT_EQ(volumes().size(), 1u);
}

TEST_F(Slicefeeder, TagsDecideWhatBelongsTogether)
{
    struct Row
    {
        const char* what;
        Tags first, second;
        Words options;
        Volumes volumes;
    };
    const Volumes together = {{1, 2, 3, 4, 5, 6}}, apart = {{1, 2, 3}, {4, 5, 6}};
    const Tags turned = {{DCM_ImageOrientationPatient, "0\\1\\0\\-1\\0\\0"}};
    const Row rows[] = {
        {"numbers, not texts", {{DCM_SeriesNumber, "10"}}, {{DCM_SeriesNumber, "9"}}, {}, {{4, 5, 6, 1, 2, 3}}},
        {"series apart", {{DCM_SeriesNumber, "1"}}, {{DCM_SeriesNumber, "2"}}, {"-s"}, apart},
        {"geometry ignored", {{DCM_SeriesNumber, "1"}}, {{DCM_SeriesNumber, "2"}}, {"-g"}, apart},
        {"one number twice", {{DCM_SeriesInstanceUID, "1.1"}}, {{DCM_SeriesInstanceUID, "1.2"}}, {"-g"}, apart},
        {"absent comes first", {}, {{DCM_SliceThickness, "2"}}, {}, apart},
        {"nearly equal", {{DCM_SliceThickness, "2"}}, {{DCM_SliceThickness, "2.00001"}}, {}, together},
        {"switched off", {}, {{DCM_SliceThickness, "2"}}, {"-iss"}, together},
        {"ignored", {}, {{DCM_SliceThickness, "2"}}, {"-ignore", "(18, 50"}, together},
        {"own rule", {{DCM_EchoTime, "5"}}, {{DCM_EchoTime, "30"}}, {"-part", "(0018,0081)"}, apart},
        {"own order",
         {{DCM_FlipAngle, "90"}},
         {{DCM_FlipAngle, "8"}},
         {"-iin", "-sort", "(0018,1314)"},
         {{4, 5, 6, 1, 2, 3}}},
        {"turned", turned, {}, {}, apart},
        {"barely turned", {}, {{DCM_ImageOrientationPatient, "1\\0.0004\\0\\-0.0004\\1\\0"}}, {}, together},
    };
    for (const Row& row : rows) {
        SCOPED_TRACE(row.what);
        startAnew();
        stack({0, 1, 2}, row.first);
        stack({0, 1, 2}, row.second);
        EXPECT_EQ(feed(row.options).status, 0);
        EXPECT_EQ(volumes(), row.volumes);
    }
}

TEST_F(Slicefeeder, AnOwnOrderHoldsWhereOtherTagsDisagree)
{
    for (const int time : {0, 1}) {
        for (const int z : {0, 1, 2}) {
            slice(
                z, {{DCM_AcquisitionNumber, std::to_string(19 + (z + time) / 2)},
                    {DCM_InstanceNumber, std::to_string(10 * z + 5 - 3 * time)},
                    {DCM_FlipAngle, std::to_string(8 + time)}});
        }
    }
    EXPECT_EQ(feed({"-ian", "-iin", "-sort", "(0018,1314)"}).status, 0);
    EXPECT_EQ(volumes(), (Volumes{{1, 2, 3, 4, 5, 6}}));
}

TEST_F(Slicefeeder, SeriesOfAnExaminationAreNotMixed)
{
    struct Series
    {
        double start, distance;
        int slices, times = 1;
    };
    struct Row
    {
        const char* what;
        std::vector<Series> series;
        Volumes volumes; ///< empty for one of each series
    };
    const Row rows[] = {
        {"liver CT", {{2.5, 5, 9}, {0, 5, 10}, {-220, 5, 18}, {5, 5, 9}}, {}},
        {"trauma CT", {{2, 5, 18}, {4.5, 5, 12}, {-200, 5, 8}}, {}},
        {"head CT", {{0, 1, 24}, {9.5, 1, 18}}, {}},
        {"liver MR", {{0, 6.5, 9, 2}, {-10, 6.5, 10}, {0, 6.5, 9, 3}}, {}},
        {"half a slice apart", {{0, 5, 16}, {2.5, 5, 8}}, {}},
        {"biopsy",
         {{0, 5, 3}, {5, 5, 3}, {10, 5, 3}, {15, 5, 3}, {20, 5, 3}, {0, 5, 3}},
         {{1, 2, 3, 16, 17, 18}, {4, 5, 6}, {7, 8, 9}, {10, 11, 12}, {13, 14, 15}}},
        {"beating heart, slice by slice",
         {{0, 8, 1, 2}, {8, 8, 1, 2}, {16, 8, 1, 2}, {0, 8, 4}},
         {{1, 3, 5, 2, 4, 6}, {7, 8, 9, 10}}},
        {"twice slice by slice, the second time higher",
         {{0, 8, 1}, {8, 8, 1}, {16, 8, 1}, {3, 8, 1}, {11, 8, 1}, {19, 8, 1}},
         {{1, 2, 3}, {4, 5, 6}}},
    };
    for (const Row& row : rows) {
        SCOPED_TRACE(row.what);
        startAnew();
        Volumes each;
        for (const auto& [start, distance, slices, times] : row.series) {
            const std::string number = std::to_string(each.size() + 1);
            Pages& pages = each.emplace_back();
            for (int i = 0; i < slices * times; ++i) {
                slice(
                    start + i % slices * distance,
                    {{DCM_SeriesNumber, number},
                     {DCM_SeriesInstanceUID, "1.1." + number},
                     {DCM_InstanceNumber, std::to_string(i + 1)},
                     {DCM_AcquisitionNumber, std::to_string(i / slices + 1)},
                     {DCM_AcquisitionTime, std::to_string(100000 + 100 * each.size() + size_t(i))}});
                pages.push_back(_count);
            }
        }
        feed({"-delete"});
        EXPECT_EQ(volumes(), row.volumes.empty() ? each : row.volumes);
        EXPECT_EQ(namesIn(_in), Words());
    }
}

TEST_F(Slicefeeder, AcquisitionsPartASeriesThatIsNoStack)
{
    struct Row
    {
        const char* what;
        std::vector<std::vector<double>> acquisitions;
        Volumes volumes;
    };
    const Row rows[] = {
        {"finer", {{0, 2, 4, 6}, {0, 1, 2, 3}}, {{1, 2, 3, 4}, {5, 6, 7, 8}}},
        {"finer behind", {{0, 2, 4, 6}, {8, 9, 10, 11}}, {{1, 2, 3, 4}, {5, 6, 7, 8}}},
        {"a number for each slice", {{0}, {1}, {2}, {3}, {5}, {7}, {9}, {11}}, {{4, 5, 6, 7, 8}, {1, 2, 3}}},
        {"between the slices", {{0, 2, 4, 6}, {0.5, 2.5, 4.5, 6.5}}, {{1, 2, 3, 4}, {5, 6, 7, 8}}},
        {"nearly even", {{0, 20, 40}, {6, 26, 46}, {13, 33, 53}}, {{1, 2, 3}, {4, 5, 6}, {7, 8, 9}}},
        {"in the middle", {{0, 2, 4}, {1, 3, 5}, {9.5, 11.5, 13.5}}, {{1, 2, 3}, {4, 5, 6}, {7, 8, 9}}},
        {"biopsy", {{0, 2, 4}, {4, 6, 8}, {8, 10, 12}, {8, 10, 12}}, {{1, 2, 3}, {4, 5, 6}, {7, 8, 9, 10, 11, 12}}},
        {"rounded", {{0, 2.2, 4.5, 6.8}, {9, 11.2, 13.5, 15.8}}, {{1, 2, 3, 4, 5, 6, 7, 8}}},
        {"the first again", {{0, 1, 2}, {0, 1, 2}, {3.05, 4.05, 5.05, 6.05}}, {{1, 2, 3, 7, 8, 9, 10}, {4, 5, 6}}},
        {"half of it again", {{0, 1, 2}, {3.05, 4.05, 5.05}, {3.05, 4.05, 5.05}}, {{1, 2, 3, 4, 5, 6}, {7, 8, 9}}},
        {"nearly in the middle", {{0, 2.5, 5}, {5, 7.5, 10}, {3.8, 6.3, 8.8}}, {{1, 2, 3}, {4, 5, 6}, {7, 8, 9}}},
        {"longer, then on",
         {{0, 5, 10}, {0, 5, 10, 15, 20}, {25.2, 30.2, 35.2}},
         {{1, 2, 3}, {4, 5, 6, 7, 8, 9, 10, 11}}},
        {"the third stopped",
         {{0, 3, 6, 9, 12, 15, 18}, {1, 4, 7, 10, 13, 16, 19}, {2}},
         {{1, 8, 15, 2, 9, 0, 3, 10, 0, 4, 11, 0, 5, 12, 0, 6, 13, 0, 7, 14}}},
    };
    for (const Row& row : rows) {
        SCOPED_TRACE(row.what);
        startAnew();
        int number = 0;
        for (const std::vector<double>& heights : row.acquisitions) {
            stack(heights, {{DCM_AcquisitionNumber, std::to_string(++number)}});
        }
        feed();
        EXPECT_EQ(volumes(), row.volumes);
    }
}

TEST_F(Slicefeeder, IgnoredAcquisitionsPartNoSeries)
{
    for (const double start : {0, 2, 4}) {
        stack({start, start + 1, start + 2}, {{DCM_AcquisitionNumber, std::to_string(int(start))}});
    }
    feed();
    EXPECT_EQ(volumes(), (Volumes{{1, 2, 3}, {4, 5, 6}, {7, 8, 9}}));
    fs::remove_all(_out);
    feed({"-ian"});
    EXPECT_EQ(volumes().front(), (Pages{1, 2, 3, 5, 6, 8, 9}));
}

TEST_F(Slicefeeder, AStoppedTimeSeriesInTurnsIsOneStack)
{
    for (const double turn : {0, 0, 1, 1, 2}) {
        stack({turn, turn + 3, turn + 6}, {{DCM_Modality, "MR"}, {DCM_AcquisitionNumber, std::to_string(int(turn))}});
    }
    feed();
    EXPECT_EQ(volumes(), (Volumes{{1, 7, 13, 2, 8, 14, 3, 9, 15, 4, 10, 0, 5, 11, 0, 6, 12, 0}}));
}

TEST_F(Slicefeeder, SeriesWithSlicesBetweenThoseOfAnotherStayTwo)
{
    for (const DcmTagKey& key : {DCM_SeriesNumber, DCM_AcquisitionNumber}) {
        startAnew();
        stack({0, 2, 4, 6}, {{key, "1"}});
        stack({1, 3, 5, 7}, {{key, "2"}});
        EXPECT_EQ(feed().status, 0);
        EXPECT_EQ(
            volumes(),
            key == DCM_SeriesNumber ? (Volumes{{1, 2, 3, 4}, {5, 6, 7, 8}}) : (Volumes{{1, 5, 2, 6, 3, 7, 4, 8}}));
    }
}

TEST_F(Slicefeeder, TwoTimeSeriesStayTwo)
{
    for (const char* series : {"1", "2"}) {
        stack({0, 1, 0, 1}, {{DCM_SeriesNumber, series}});
    }
    feed();
    EXPECT_EQ(volumes(), (Volumes{{1, 2, 3, 4}, {5, 6, 7, 8}}));
    fs::remove_all(_out);
    EXPECT_TRUE(feed({"-4", "-v"}).says("valid 4d block found (2 positions, 4 timepoints) without further search"));
    EXPECT_EQ(volumes(), (Volumes{{1, 2, 3, 4, 5, 6, 7, 8}}));

    startAnew();
    stack({0, 2, 0, 2}, {{DCM_SeriesNumber, "1"}});
    stack({1, 3, 1, 3}, {{DCM_SeriesNumber, "2"}});
    feed();
    EXPECT_EQ(volumes(), (Volumes{{1, 2, 3, 4}, {5, 6, 7, 8}}));
}

TEST_F(Slicefeeder, ProjectionsAreKeptTogether)
{
    for (const char* orientation : {"1\\0\\0\\0\\0\\1", "0\\1\\0\\0\\0\\1", "0.6\\0.8\\0\\0\\0\\1"}) {
        slice(0, {{DCM_ImageType, "DERIVED\\SECONDARY\\MIP"}, {DCM_ImageOrientationPatient, orientation}});
    }
    EXPECT_EQ(feed({"-nmip"}).status, -4);
    EXPECT_EQ(feed().status, 0);
    EXPECT_EQ(volumes(), (Volumes{{1, 2, 3}}));

    startAnew();
    stack({15, 10, 5, 0}, {{DCM_ImageType, "DERIVED\\SECONDARY\\MIP"}}); // slabs
    EXPECT_EQ(feed().status, 0);
    EXPECT_EQ(volumes(), (Volumes{{4, 3, 2, 1}}));

    startAnew();
    stack({20, 10, 5}, {{DCM_ImageType, "DERIVED\\SECONDARY\\MIP"}});
    for (const char* orientation : {"0\\1\\0\\0\\0\\1", "1\\0\\0\\0\\0\\1", "0.6\\0.8\\0\\0\\0\\1"}) {
        slice(0, {{DCM_ImageType, "DERIVED\\SECONDARY\\MIP"}, {DCM_ImageOrientationPatient, orientation}});
    }
    EXPECT_EQ(feed().status, -1);
    EXPECT_EQ(volumes(), (Volumes{{4, 5, 6}, {3, 2, 0, 1}}));
}

TEST_F(Slicefeeder, SlicesWithoutPositionsAreAStack)
{
    for (const char* series : {"1", "2"}) {
        for (const char* number : {"3", "1", "10", "2"}) {
            const Tags tags = {
                {DCM_SeriesNumber, series}, {DCM_InstanceNumber, number}, {DCM_SpacingBetweenSlices, "5"}};
            slice(0, tags, [](DcmDataset& data) { data.findAndDeleteElement(DCM_ImagePositionPatient); });
        }
    }
    EXPECT_EQ(feed().status, 0);
    EXPECT_EQ(volumes(), (Volumes{{2, 4, 1, 3}, {6, 8, 5, 7}}));
    TagFile file(firstTagFile());
    EXPECT_EQ(file[DCM_NumberOfTemporalPositions], "1");
    EXPECT_EQ(file[DCM_SpacingBetweenSlices], "5");
}

TEST_F(Slicefeeder, SlicesWithoutADirectionAreAStack)
{
    for (const double z : {0, 1, 2}) {
        slice(z, {}, [](DcmDataset& data) { data.findAndDeleteElement(DCM_ImageOrientationPatient); });
    }
    EXPECT_EQ(feed().status, 0);
    EXPECT_EQ(volumes(), (Volumes{{1, 2, 3}}));
}

TEST_F(Slicefeeder, XRaysOfSeveralSeriesAreNoStack)
{
    for (const char* series : {"1", "2", "3", "4"}) {
        const Tags tags = {{DCM_SOPClassUID, UID_DigitalXRayImageStorageForPresentation}, {DCM_SeriesNumber, series}};
        slice(0, tags, [](DcmDataset& data) {
            data.findAndDeleteElement(DCM_ImagePositionPatient);
            data.findAndDeleteElement(DCM_ImageOrientationPatient);
        });
    }
    EXPECT_EQ(feed().status, -4);
    EXPECT_EQ(volumes(), Volumes());
}

TEST_F(Slicefeeder, ContrastsThatLookLikeATimeSeriesAreNoticed)
{
    for (const auto& [name, echo, voltage] : {std::tuple("T1", "10", "80"), {"T2", "90", "140"}}) {
        stack(
            {0, 1, 2},
            {{DCM_SeriesDescription, name}, {DCM_EchoTime, echo}, {DCM_RepetitionTime, "500"}, {DCM_KVP, voltage}});
    }
    const Ending ending = feed();
    EXPECT_EQ(ending.status, -1);
    EXPECT_TRUE(ending.says("differ in SeriesDescription (T1, T2)") && ending.says("differ in EchoTime (10, 90)"));
    EXPECT_TRUE(ending.says("differ in KVP (80, 140)"));
    EXPECT_FALSE(ending.says("RepetitionTime"));
    EXPECT_EQ(volumes(), (Volumes{{1, 2, 3, 4, 5, 6}}));
}

TEST_F(Slicefeeder, VoltagesOfOneMomentAreNotMixed)
{
    for (const int z : {0, 1, 2}) {
        for (const char* voltage : {z == 1 ? "140" : "80", z == 1 ? "80" : "140"}) {
            slice(z, {{DCM_KVP, voltage}, {DCM_InstanceNumber, std::to_string(z)}});
        }
    }
    feed();
    EXPECT_EQ(volumes(), (Volumes{{1, 4, 5, 2, 3, 6}}));
}

TEST_F(Slicefeeder, NumbersWithoutOrderMixNoWeightings)
{
    for (const auto& [z, weighting] : {std::pair(0, "800"), {1, "0"}, {1, "800"}, {2, "800"}, {0, "0"}, {2, "0"}}) {
        slice(z, {}, [weight = weighting](DcmDataset& data) {
            data.putAndInsertFloat64(DCM_DiffusionBValue, std::stod(weight));
        });
    }
    feed();
    EXPECT_EQ(volumes(), (Volumes{{5, 2, 6, 1, 3, 4}}));
}

TEST_F(Slicefeeder, SeriesWithoutTimesAreNotMixed)
{
    for (const auto& [z, series] :
         {std::pair(0, "1.1.1"), {1, "1.1.2"}, {2, "1.1.1"}, {1, "1.1.1"}, {0, "1.1.2"}, {2, "1.1.2"}}) {
        slice(z, {{DCM_SeriesInstanceUID, series}, {DCM_InstanceNumber, std::to_string(z)}});
    }
    feed();
    EXPECT_EQ(volumes(), (Volumes{{1, 4, 3, 5, 2, 6}}));
}

TEST_F(Slicefeeder, CopiesAndStrayFilesChangeNothing)
{
    const Words names = stack({0, 1, 2}, {{DCM_SOPInstanceUID, "1.2"}, {DCM_InstanceNumber, ""}});
    fs::copy(names[1], _in + "/copy");
    std::ofstream(_in + "/notes.txt") << "The patient was late.";
    for (const char* sopClass : {UID_GrayscaleSoftcopyPresentationStateStorage, UID_MRSpectroscopyStorage, "1.2.3"}) {
        slice(0, {{DCM_SOPClassUID, sopClass}}, [&](DcmDataset& data) {
            data.findAndDeleteElement(DCM_PixelData);
            if (sopClass != std::string(UID_MRSpectroscopyStorage)) {
                data.findAndDeleteElement(DCM_Rows);
            }
        });
    }
    ASSERT_EQ(mkfifo((_in + "/pipe").c_str(), 0600), 0);
    fs::create_directory_symlink(_in, _in + "/circle");
    const Ending ending = feed({"-r", "-2", "-v"});
    EXPECT_EQ(ending.status, 0);
    EXPECT_TRUE(ending.says("# passing over 3 DICOM files without pixels.\n"));
    EXPECT_TRUE(ending.says("# excluding 1 file with duplicate DICOM ID.\n"));
    EXPECT_FALSE(ending.says("notes.txt"));
    EXPECT_EQ(volumes(), (Volumes{{1, 2, 3}}));

    fs::remove_all(_out);
    EXPECT_TRUE(feed({"-a"}).says("2 files with duplicate DICOM ID!"));
    EXPECT_EQ(volumes(), (Volumes{{1, 2, 3}, {2}}));
}

TEST_F(Slicefeeder, CommandLinesAreUnderstoodOrRefused)
{
    const std::string file = scratchFile("run/options");
    std::ofstream(file) << "-v\t-gt 2.5\n\n-dt soon -l";
    const std::pair<Words, std::string> refused[] = {
        {{}, "No input directory or files specified.\n"},
        {{"in", "-v3"}, "Unknown option: '-v3'\n"},
        {{"in", "out", "more"}, "Unknown option: 'more'\n"},
        {{"in", "-mtp", "0"}, "Unknown option: '0'\n"},
        {{"in", "-dt"}, "Unknown option: '-dt'\n"},
        {{"in", "-part", "(1111,1100)"}, "Unknown option: '(1111,1100)'\n"},
        {{"+f", "nowhere", "in"}, "Unable to open file <nowhere>.\n"},
        {{"+f", file, "-id", "in//", "-help"}, "options: -v -gt <2.5 micron> -dt <0 sec> -l -id <in> -help \n"},
        {{"-rules", "-part", "(0020,0011)", "-iad"},
         "(0028,0030) PixelSpacing\n * (0020,0010) StudyID~\n * (0008,0021) SeriesDate~\n"},
    };
    for (const auto& [words, text] : refused) {
        const Ending ending = Running(slicefeeder(words)).finish();
        EXPECT_EQ(ending.status, -3) << text;
        EXPECT_TRUE(ending.says(text) && ending.says("\nImage Partitioning Options:\n")) << ending.output;
    }
}

TEST_F(Slicefeeder, EveryOptionOfTheHelpIsKnown)
{
    const std::string help = Running(slicefeeder({"-help"})).finish().output;
    const std::regex option(R"(\n (-[a-z0-9]+)(?:<0\|1\|2>)?(?: (<\w+>|\w|\(gggg,tttt\)))?  +\S)");
    const std::string folder = scratchFile("run");
    const std::map<std::string, std::string> values = {
        {"<file>", folder + "/none.dcm"}, {"<dir>", folder}, {"(gggg,tttt)", "(0010,0010)"}};
    Words words = {"-a", "-delay", "-devset", "-ppcb", "-plzw"};
    for (std::sregex_iterator found(help.begin(), help.end(), option), end; found != end; ++found) {
        const std::string name = (*found)[1], value = (*found)[2];
        if (name == "-help" || name == "-pxxx") {
            continue;
        }
        words.push_back(name);
        if (!value.empty()) {
            words.push_back(values.count(value) ? values.at(value) : "3");
        }
    }
    ASSERT_GT(words.size(), 50U) << help;
    words.push_back("-l");
    const Ending ending = Running(slicefeeder(words)).finish();
    EXPECT_FALSE(ending.says("Unknown option") || ending.says("Usage:")) << ending.output;
}

// --- pixels and tags -------------------------------------------------------------------------------------------------

TEST_F(Slicefeeder, SamplesOfEveryKindComeBackInEveryCompression)
{
    struct Row
    {
        Tags tags;
        size_t pixelBytes;
        int frames;
    };
    const Row rows[] = {
        {{{DCM_BitsAllocated, "8"}, {DCM_PixelRepresentation, "0"}}, 1, 1},
        {{{DCM_BitsStored, "12"}, {DCM_PhotometricInterpretation, "MONOCHROME1"}}, 2, 1},
        {{{DCM_BitsAllocated, "8"},
          {DCM_PixelRepresentation, "0"},
          {DCM_SamplesPerPixel, "3"},
          {DCM_PhotometricInterpretation, "RGB"}},
         3,
         1},
        {{{DCM_NumberOfFrames, "3"}}, 2, 3},
    };
    for (Row row : rows) {
        startAnew();
        row.tags.insert({{DCM_Rows, "130"}, {DCM_Columns, "150"}});
        Words pages;
        for (int z = 0; z < 3; z += row.frames) {
            std::string bytes;
            while (pages.size() < size_t(z + row.frames)) {
                std::string& page = pages.emplace_back(130 * 150 * row.pixelBytes, 0);
                for (size_t i = 0; i < page.size(); ++i) {
                    page[i] = char(int((i * i + pages.size()) % 13) - 6); // also signed 12 bits
                }
                bytes += page;
            }
            slice(z, row.tags, [&](DcmDataset& data) {
                data.putAndInsertUint8Array(DCM_PixelData, reinterpret_cast<const Uint8*>(bytes.data()), bytes.size());
            });
        }
        for (const auto& [option, code] : {std::pair("-p", 1), {"-plzw", 5}, {"-ppcb", 32773}}) {
            fs::remove_all(_out);
            const Ending ending = feed({"-2", option});
            EXPECT_EQ(ending.status, row.frames > 1 ? -1 : 0) << ending.output;
            EXPECT_EQ(ending.says("save compressed image"), code != 1);
            const std::string name = _out + "/Doering_Ja_42_0001.tif";
            EXPECT_TRUE(bytesOfPages(name) == pages) << row.pixelBytes << option;
            TIFF* const tiff = TIFFOpen(name.c_str(), "r");
            ASSERT_TRUE(tiff);
            uint16_t compression = 0;
            TIFFGetField(tiff, TIFFTAG_COMPRESSION, &compression);
            TIFFClose(tiff);
            EXPECT_EQ(compression, code);
        }
    }
}

TEST_F(Slicefeeder, TagFileGivesBackEachSliceAtItsPlace)
{
    for (const char* time : {"120500", "120000"}) {
        for (const double z : {0, 2, 4, 8}) {
            const Tags tags = {
                {DCM_AcquisitionTime, time}, {DCM_WindowCenter, std::to_string(int(z) + 1)}, {DCM_WindowWidth, "400"}};
            // The block that the layout would take first.
            slice(z, tags, [](DcmDataset& data) {
                putPrivate(data, 0x41, 0x10, "Vendor");
                putPrivate(data, 0x41, 0x1002, "theirs");
            });
        }
    }
    EXPECT_EQ(feed({"-bm", "2"}).status, -1);
    TagFile file(firstTagFile());
    EXPECT_EQ(file.at(1, 0, DCM_SOPInstanceUID), "1.2.6");
    EXPECT_EQ(file.at(4, 1, DCM_SOPInstanceUID), "1.2.4");
    EXPECT_EQ(file.at(4, 1, DCM_ImagePositionPatient), "10\\20\\8");
    EXPECT_EQ(file.at(4, 1, DCM_AcquisitionTime), "120500");
    EXPECT_EQ(file.at(3, 1, DCM_ImagePositionPatient), "");
    EXPECT_EQ(file.at(0, 0, {0x41, 0x1002}), "theirs");
    EXPECT_EQ(file.at(0, 0, DCM_MediaStorageSOPInstanceUID), "none");
    const Tags root = {
        {DCM_ImagePositionPatient, "10\\20\\0"},
        {DCM_AcquisitionTime, "120000"},
        {DCM_NumberOfFrames, "10"},
        {DCM_NumberOfTemporalPositions, "2"},
        {DCM_SpacingBetweenSlices, "2"},
        {DCM_WindowCenter, "4.5"},
        {DCM_SmallestImagePixelValue, "1"},
        {DCM_LargestImagePixelValue, "8"},
        {DCM_InstanceNumber, "none"},
        {DCM_PixelData, "none"}};
    for (const auto& [key, text] : root) {
        EXPECT_EQ(file[key], text) << key.toString();
    }
    EXPECT_LE(file[DCM_SOPInstanceUID].size(), 64u);
    EXPECT_EQ(file.privateTag(0x21, "Stelmar SFeed: Timepoint Information", 0x71), "3 0\\3 1");
    EXPECT_EQ(file.privateTag(0x21, "Stelmar SFeed: Timepoint Information", 0x11), "ACQUISITION");
    EXPECT_EQ(file.privateTag(0x09, "Stelmar slicefeeder", 0x11), "-bm <2> " + _in + ' ' + _out);
}

TEST_F(Slicefeeder, PixelsAreBroughtToOneRescale)
{
    slice(0, {{DCM_RescaleSlope, "1"}, {DCM_RescaleIntercept, "0"}});
    slice(1, {{DCM_RescaleSlope, "2"}, {DCM_RescaleIntercept, "-1024"}});
    slice(2);
    EXPECT_EQ(feed().status, -1);
    TagFile file(firstTagFile());
    EXPECT_EQ(file[DCM_RescaleSlope], "1");
    EXPECT_EQ(file.at(1, -1, DCM_RescaleIntercept), "0");
    EXPECT_EQ(file.at(2, -1, DCM_RescaleSlope), "");
    EXPECT_EQ(feed({"-m"}).status, 0);
    EXPECT_EQ(volumes(), (Volumes{{1, -1020, 3}, {1, 2, 3}}));
}

TEST_F(Slicefeeder, PixelsKeepTheirOwnRescaleWhereNoneFitsAll)
{
    for (const char* others : {"1e5", "0.01", "0"}) {
        SCOPED_TRACE(others);
        startAnew();
        for (const char* slope : {"1", others, "1"}) {
            slice(_count, {{DCM_RescaleSlope, slope}, {DCM_RescaleIntercept, "0"}});
        }
        // Without a tag file the values mean nothing.
        if (others != std::string("0")) {
            EXPECT_EQ(feed({"-t", "-m", "-delete"}).status, -1);
            fs::remove_all(_out);
        }
        EXPECT_EQ(feed({"-t", "-delete"}).status, others == std::string("0") ? 0 : -1);
        EXPECT_EQ(volumes(), (Volumes{{1, 2, 3}}));
        EXPECT_EQ(namesIn(_in).size(), others == std::string("0") ? 0u : 3u);
        if (others == std::string("0")) {
            continue;
        }
        fs::remove_all(_out);
        EXPECT_EQ(feed({"-delete"}).status, -1);
        EXPECT_EQ(volumes(), (Volumes{{1, 2, 3}}));
        EXPECT_EQ(TagFile(firstTagFile()).at(1, -1, DCM_RescaleSlope), others);
        EXPECT_EQ(namesIn(_in), Words());
    }
}

TEST_F(Slicefeeder, OnlyOneKindOfScannerMovesTheOrigin)
{
    struct Row
    {
        const char *manufacturer, *modality, *uid, *newUid, *position;
    };
    for (const Row& row :
         {Row{"Siemens Healthineers", "MR", "1.9.5100.4800.0", "1.9", "110\\-180\\0"},
          Row{"SIEMENS", "CT", "1.9.7.2.3", "1.9.7.2.3", "10\\20\\0"},
          Row{"Other", "MR", "1.9.7.2.3", "1.9.7.2.3", "10\\20\\0"},
          Row{"SIEMENS", "MR", "1.9.7.2.4294967299", "1.9.7.2.4294967299", "10\\20\\0"}}) {
        startAnew();
        stack(
            {0, 1, 2},
            {{DCM_Manufacturer, row.manufacturer}, {DCM_Modality, row.modality}, {DCM_FrameOfReferenceUID, row.uid}});
        feed();
        TagFile file(firstTagFile());
        EXPECT_EQ(file[DCM_FrameOfReferenceUID], row.newUid);
        EXPECT_EQ(file[DCM_ImagePositionPatient], row.position);
    }
}

TEST_F(Slicefeeder, NameBirthDateAndPrivateTagsCanBeLeftOut)
{
    for (const char* birth : {"19610317", "19610317", "19610318"}) {
        slice(_count, {{DCM_PatientBirthDate, birth}}, [](DcmDataset& data) {
            DcmItem* item = nullptr;
            data.findOrCreateSequenceItem(DCM_OriginalAttributesSequence, item);
            item->putAndInsertString(DCM_PatientName, "Doering^J");
            item->putAndInsertString(DCM_PatientBirthDate, "19610317");
            putPrivate(*item, 0x29, 0x10, "Secretive");
            // A sequence that the dictionary doesn't know, as it comes from a file without value representations.
            const Uint8 unknown[] = "\xfe\xff\0\xe0\x10\0\0\0\x10\0\x10\0\x08\0\0\0Doering^";
            auto* const element = new DcmOtherByteOtherWord(DcmTag(0x0012, 0x7777, EVR_UN));
            element->putUint8Array(unknown, sizeof unknown - 1);
            data.insert(element);
        });
    }
    EXPECT_EQ(feed({"-fp", "-anon", "-sp"}).status, 0);
    ASSERT_EQ(namesIn(_out), (Words{"Doe_42/Doe_42_0001.dcm", "Doe_42/Doe_42_0001.tif"}));
    for (const char* secret : {"Doering", "1961031", "Secretive", "Prüfung"}) {
        EXPECT_EQ(contentOf(firstTagFile()).find(secret), std::string::npos) << secret;
    }
    TagFile file(firstTagFile());
    EXPECT_EQ(file[DCM_PatientName], "Doe_42");
    EXPECT_EQ(file[DCM_PatientBirthDate], "19610101");
    EXPECT_EQ(file.at(2, -1, DCM_InstanceNumber), "3");
}

// --- nothing is lost -------------------------------------------------------------------------------------------------

TEST_F(Slicefeeder, DeletingTakesOnlyWhatIsSafe)
{
    const Words converted = stack({0, 1, 2, 3});
    fs::copy(converted[0], _in + "/z copy");
    fs::create_hard_link(converted[1], _in + "/z hard link");
    fs::create_symlink(converted[2], _in + "/ link");
    std::ofstream(_in + "/z other pixels") << contentOf(converted[3]).replace(fs::file_size(converted[3]) - 2, 1, "x");
    const std::string scout = slice(
        0, {{DCM_SeriesInstanceUID, "1.2"},
            {DCM_ImageType, "ORIGINAL\\PRIMARY\\LOCALIZER"},
            {DCM_ImageOrientationPatient, "1\\0\\0\\0\\0\\-1"}});
    slice(0, {{DCM_SOPClassUID, UID_DigitalXRayImageStorageForPresentation}, {DCM_Modality, "DX"}});
    std::set<std::string> staying = {_in + "/z other pixels"};
    for (const char* askew : {"0\\1\\0", "0\\2\\1", "0\\5\\2"}) {
        staying.insert(slice(0, {{DCM_SeriesInstanceUID, "1.3"}, {DCM_ImagePositionPatient, askew}}));
    }
    staying.insert(slice(0, {{DCM_ImageType, "ORIGINAL\\PRIMARY\\LOCALIZER"}, {DCM_NumberOfFrames, "4"}}));
    staying.insert(slice(
        0, {{DCM_SeriesInstanceUID, "1.6"},
            {DCM_ImageOrientationPatient, "0\\1\\0\\0\\0\\-1"},
            {DCM_ImageType, "ORIGINAL\\PRIMARY\\M\\MOSAIC"}}));
    staying.insert(slice(
        0, {{DCM_SOPClassUID, UID_RTPlanStorage}}, [](DcmDataset& data) { data.findAndDeleteElement(DCM_PixelData); }));

    const Words before = namesIn(_in);
    EXPECT_EQ(feed({"-deleteall", "-dt", "100000"}).status, -4);
    EXPECT_EQ(namesIn(_in), before);

    const Ending ending = feed({"-deleteall", "-i", converted[0]});
    EXPECT_EQ(ending.status, 0);
    EXPECT_FALSE(ending.says("deletion failed"));
    EXPECT_TRUE(ending.says("# removing " + scout + " from disk!\n"));
    EXPECT_EQ(volumes(), (Volumes{{1, 2, 3, 4}}));
    std::set<std::string> left;
    for (const std::string& name : namesIn(_in)) {
        left.insert(_in + '/' + name);
    }
    EXPECT_EQ(left, staying);
}

TEST_F(Slicefeeder, ASliceOfATornStackIsNoSinglePicture)
{
    const auto own = [](const char* root, int i) { return root + std::to_string(i); };
    const std::pair<const char*, std::function<Tags(int)>> rows[] = {
        {"each has its own UIDs",
         [&](int i) { return Tags{{DCM_StudyInstanceUID, own("1.3.", i)}, {DCM_SeriesInstanceUID, own("1.4.", i)}}; }},
        {"and its own ID",
         [&](int i) { return Tags{{DCM_PatientID, own("", i)}, {DCM_SeriesInstanceUID, own("1.4.", i)}}; }},
        {"radial", [&](int i) { return Tags{{DCM_ImageOrientationPatient, own("1\\0\\0\\0\\1\\0.", i + 1)}}; }},
    };
    for (const auto& [what, tagsOf] : rows) {
        SCOPED_TRACE(what);
        startAnew();
        for (int i = 0; i < 5; ++i) {
            slice(i, tagsOf(i));
        }
        EXPECT_EQ(feed({"-deleteall"}).status, -4);
        EXPECT_EQ(namesIn(_in).size(), 5u);
    }
    // The others have become a volume, which lies elsewhere by now.
    startAnew();
    stack({0, 1, 2});
    EXPECT_EQ(feed({"-deleteall"}).status, 0);
    EXPECT_EQ(namesIn(_in), Words());
    fs::remove_all(_out);
    stack({3, 4}, {{DCM_PatientName, "Doering^Jane^^^"}});
    EXPECT_EQ(feed({"-deleteall"}).status, -4);
    EXPECT_EQ(namesIn(_in).size(), 2u);
}

TEST_F(Slicefeeder, AnImageWithoutPixelsIsMissed)
{
    const std::pair<const char*, std::function<void(const std::string&)>> rows[] = {
        {"cut off where they begin",
         [](const std::string& name) { fs::resize_file(name, contentOf(name).find("\xe0\x7f\x10")); }},
        {"the header's end and all behind it are zeros",
         [](const std::string& name) {
             const auto size = fs::file_size(name);
             fs::resize_file(name, contentOf(name).find(std::string("\x28\0\x10\0", 4)));
             fs::resize_file(name, size);
         }},
        {"nothing left", [](const std::string& name) { fs::resize_file(name, 0); }},
        {"hardly anything left", [](const std::string& name) { fs::resize_file(name, 100); }},
        {"zeros",
         [](const std::string& name) {
             fs::resize_file(name, 0);
             fs::resize_file(name, 5000);
         }},
    };
    for (const auto& [what, damage] : rows) {
        SCOPED_TRACE(what);
        startAnew();
        const std::string scout = slice(0, {{DCM_ImageType, "LOCALIZER"}});
        const Words names = stack({0, 1, 2, 3});
        damage(names[3]);
        const Ending ending = feed({"-deleteall"});
        EXPECT_EQ(ending.status, -1);
        EXPECT_TRUE(ending.says("unable to read <" + names[3] + ">"));
        EXPECT_EQ(volumes(), (Volumes{{2, 3, 4}}));
        EXPECT_EQ(namesIn(_in).size(), 2u); // the scout may belong to whatever cannot be read
    }
}

TEST_F(Slicefeeder, PaddingBehindTheLastElementIsNoDamage)
{
    for (const E_TransferSyntax syntax : {EXS_LittleEndianExplicit, EXS_LittleEndianImplicit}) {
        startAnew();
        for (const std::string& padding :
             {std::string("\n"), std::string("\r\n"), std::string(3, '\0'), std::string(512, '\0')}) {
            // Black pixels look like padding, too.
            const std::string name = slice(_count, {}, [](DcmDataset& data) {
                data.putAndInsertUint16Array(DCM_PixelData, std::vector<Uint16>(4000).data(), 4000);
            });
            DcmFileFormat file;
            ASSERT_TRUE(file.loadFile(name.c_str()).good() && file.loadAllDataIntoMemory().good());
            ASSERT_TRUE(file.saveFile(name.c_str(), syntax).good());
            std::ofstream(name, std::ios::app) << padding;
        }
        const Ending ending = feed();
        EXPECT_EQ(ending.status, 0) << ending.output;
        EXPECT_EQ(volumes(), (Volumes{{0, 0, 0, 0}}));
    }
}

TEST_F(Slicefeeder, OverlaysAmongThePixelsKeepTheirFiles)
{
    stack({0, 1, 2}, {{DCM_BitsStored, "12"}}, [](DcmDataset& data) {
        data.putAndInsertUint16(DcmTag(0x6002, 0x0010, EVR_US), 2);
        data.putAndInsertUint16(DcmTag(0x6002, 0x0102, EVR_US), 12);
    });
    EXPECT_EQ(feed({"-delete"}).status, -1);
    EXPECT_EQ(volumes(), (Volumes{{1, 2, 3}}));
    EXPECT_EQ(namesIn(_in).size(), 3u);
}

TEST_F(Slicefeeder, FilesThatCannotBeRemovedAreNoSuccess)
{
    stack({0, 1, 2});
    fs::permissions(_in, fs::perms(0555));
    Words words = command({"-delete"});
    if (geteuid() == 0) {
        words.insert(words.begin(), {"setpriv", "--inh-caps=-all", "--bounding-set=-all"});
    }
    const Ending ending = Running(words).finish();
    fs::permissions(_in, fs::perms(0755));
    EXPECT_EQ(ending.status, -1);
    EXPECT_TRUE(ending.says("# Error: deletion failed!\n")) << ending.output;
    EXPECT_EQ(namesIn(_in).size(), 3u);
}

TEST_F(Slicefeeder, InputsStayWhenTheirDataSetIsNotWhole)
{
    struct Row
    {
        const char* what;
        std::function<Ending()> run;
        Volumes volumes;
    };
    const Words deleting = command({"-deleteall"});
    const auto withSlice = [&](const Tags& tags, const Change& change = {}) {
        return [=] { return slice(3, tags, change), feed({"-deleteall", "-ignore", "(0028,0010)"}); };
    };
    const Row rows[] = {
        {"disk full in the TIFF file", [&] { return Running(deleting, 300).finish(); }, {}},
        {"disk full in the tag file", [&] { return Running(deleting, 1000).finish(); }, {}},
        {"no output folder", [&] { return Running(slicefeeder({"-deleteall", _in, _out + "/a/b"})).finish(); }, {}},
        {"deeper slice", withSlice({{DCM_BitsAllocated, "32"}}), {}},
        {"smaller slice", withSlice({{DCM_Rows, "1"}}), {}},
        {"undecodable slice", withSlice({}, spoilPixels), {{1, 2, 3, 0}}},
    };
    for (const Row& row : rows) {
        SCOPED_TRACE(row.what);
        startAnew();
        stack({0, 1, 2});
        const Ending ending = row.run();
        EXPECT_EQ(ending.status, -2) << ending.output;
        EXPECT_EQ(namesIn(_in).size(), size_t(_count));
        EXPECT_EQ(volumes(), row.volumes);
        EXPECT_EQ(namesIn(_out).size(), 2 * row.volumes.size());
    }
}

TEST_F(Slicefeeder, KilledRunLeavesItsInputsAndNoHalfTagFile)
{
    stack({0, 1, 2});
    for (const rlim_t limit : {300, 1000}) {
        EXPECT_EQ(Running(command({"-deleteall"}), limit, true).finish().status, 1000 + SIGXFSZ);
        EXPECT_EQ(namesIn(_in).size(), 3u);
        EXPECT_EQ(namesIn(_out, ".dcm"), Words());
        EXPECT_EQ(volumes(), Volumes{{}}); // the claim on the name
    }
}

TEST_F(Slicefeeder, NextRunRemovesWhatAKilledOneLeft)
{
    stack({0, 1, 2});
    EXPECT_EQ(Running(command({}), 300, true).finish().status, 1000 + SIGXFSZ);
    EXPECT_EQ(namesIn(_out).size(), 2u);
    std::ofstream(_out + "/Doering_Ja_42_0001.dcm") << "It comes before the image.";
    EXPECT_EQ(feed({"-t"}).status, 0);
    EXPECT_EQ(namesIn(_out), Words{"Doering_Ja_42_0001.tif"});
}

TEST_F(Slicefeeder, TruncatedSliceIsNoticedAndItsStackKept)
{
    const Words names = stack({0, 1, 2});
    fs::resize_file(names[2], fs::file_size(names[2]) - 100);
    EXPECT_EQ(feed({"-deleteall"}).status, -4);
    EXPECT_EQ(namesIn(_in).size(), 3u);
    EXPECT_TRUE(feed({"-2", "-i", "nowhere"}).says("Successfully terminated with 2 warnings.\n\n"));
}

TEST_F(Slicefeeder, FileThatChangesDuringTheRunStays)
{
    // So long a text in the key information stops the program until the test reads on.
    const std::string text(1 << 20, 'x');
    const Words names = stack({0, 1, 2}, {}, [&](DcmDataset& data) {
        data.putAndInsertString(DcmTag(DCM_ProtocolName, EVR_UT), text.c_str());
    });
    Running running(command({"-delete"}));
    running.waitFor("dicom base image");
    std::ofstream(names[1], std::ios::app) << "more";
    EXPECT_EQ(running.finish().status, 0);
    EXPECT_EQ(namesIn(_in), Words{fs::path(names[1]).filename()});
}

TEST_F(Slicefeeder, FilesThatTakeTheOldNamesDuringDeletionStay)
{
    const Words names =
        stack({0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 24});
    const std::string next = slice(0, {{DCM_PatientName, "Roe^Richard"}});
    fs::rename(next, scratchFile("run/next"));
    // Paths so long that their list fills the pipe, and the program stops until the test reads on.
    Words words = {"-v2", "-delete", "-od", _out};
    for (const std::string& name : names) {
        std::string path = _in;
        while (path.size() < 3900) {
            path += "/.";
        }
        words.insert(words.end(), {"-i", path + name.substr(_in.size())});
    }
    Running running(slicefeeder(words));
    running.waitFor("# removing 25 DICOM files");
    fs::rename(scratchFile("run/next"), names.back());
    EXPECT_EQ(running.finish().status, 0);
    EXPECT_EQ(namesIn(_in), Words{fs::path(names.back()).filename()});
}

TEST_F(Slicefeeder, PixelsOfAnotherFileAreNotTaken)
{
    const Words names = stack({0, 1, 2});
    const std::string other = slice(1, {{DCM_PatientName, "Roe^Richard"}});
    fs::rename(other, scratchFile("run/other"));
    // A list of all these copies fills the pipe, so that the program stops before it reads the pixels.
    Words words = command({"-v2", "-delete"});
    for (int i = 0; i < 2000; ++i) {
        words.insert(words.end(), {"-i", names[0]});
    }
    Running running(words);
    running.waitFor("# excluding");
    fs::rename(scratchFile("run/other"), names[1]);
    const Ending ending = running.finish();
    EXPECT_EQ(ending.status, -2);
    EXPECT_TRUE(ending.says("<" + names[1] + "> has changed since its tags were read"));
    EXPECT_EQ(volumes(), Volumes());
    EXPECT_EQ(namesIn(_in).size(), 3u);
}

TEST_F(Slicefeeder, OwnOutputIsNoInput)
{
    stack({0, 1, 2});
    const Words inPlace = slicefeeder({"-2", "-deleteall", _in, _in});
    EXPECT_EQ(Running(inPlace).finish().status, 0);
    EXPECT_EQ(Running(inPlace).finish().status, -4);
    EXPECT_EQ(namesIn(_in), (Words{"Doering_Ja_42_0001.dcm", "Doering_Ja_42_0001.tif"}));
}

TEST_F(Slicefeeder, NoFileIsReplacedAlsoByRunsSideBySide)
{
    for (int t = 0; t < 10; ++t) {
        stack({0, 1});
    }
    fs::create_directory(_out);
    std::ofstream(_out + "/Doering_Ja_42_0002.dcm") << "mine";
    std::vector<Running> runs;
    while (runs.size() < 4) {
        runs.emplace_back(command({"-3"}));
    }
    for (Running& run : runs) {
        EXPECT_EQ(run.finish().status, 0);
    }
    EXPECT_EQ(contentOf(_out + "/Doering_Ja_42_0002.dcm"), "mine");
    EXPECT_EQ(namesIn(_out).size(), 81u);
    const Volumes all = volumes();
    EXPECT_EQ(std::count(all.begin(), all.end(), Pages{19, 20}), 4);
}

TEST_F(Slicefeeder, HostileTagsDoNoHarm)
{
    const Tags tags = {
        {DCM_PatientName, "../../x"},
        {DCM_StudyDate, ".."},
        {DCM_StudyInstanceUID, "../../" + std::string(300, '1')},
        {DCM_WindowCenter, "1e999"},
        {DCM_WindowWidth, "1"}};
    for (const char* position : {"1e999\\0\\0", "1", ""}) {
        Tags own = tags;
        own[DCM_ImagePositionPatient] = position;
        slice(0, own);
    }
    const Ending ending = feed({"-fp", "-fs", "-fsi"});
    EXPECT_EQ(ending.status, 0) << ending.output;
    EXPECT_TRUE(ending.says("Corrupt file(s), some vector is NULL."));
    EXPECT_EQ(namesIn(_out, ".tif"), Words{"______x_42/_/.._.._" + std::string(122, '1') + "/______x_42_0001.tif"});
    EXPECT_EQ(volumes(), (Volumes{{1, 2, 3}}));
}
