#include "Feeding.h"
#include "kxDicomTree.h"
#include "kxFileNames.h"
#include "KXHandles.h"
#include "kxHost.h"
#include "kxMath.h"
#include "TestFolders.h"

#include "dcmtk/config/osconfig.h"
#include "dcmtk/dcmdata/dctk.h"

#include <gtest/gtest.h>
#include <sys/fsuid.h>
#include <thread>
#include <tiffio.h>

#include <array>
#include <clocale>
#include <filesystem>
#include <fstream>
#include <functional>
#include <map>
#include <set>
#include <sys/stat.h>

namespace {

using Tags = std::map<DcmTagKey, std::string>;
using Values = std::vector<double>;

void putTags(DcmItem& item, const Tags& tags)
{
    for (const auto& [key, text] : tags) {
        ASSERT_TRUE(item.putAndInsertString(key, text.c_str()).good()) << key.toString();
    }
}

/// An item of a sequence in an item of another one.
void putGroup(DcmItem& item, const DcmTagKey& groups, int number, const DcmTagKey& sequence, const Tags& tags)
{
    DcmItem *group = nullptr, *inner = nullptr;
    item.findOrCreateSequenceItem(groups, group, number);
    group->findOrCreateSequenceItem(sequence, inner);
    putTags(*inner, tags);
}

class KXImageLoad : public testing::Test
{
protected:
    static void SetUpTestSuite()
    {
        std::setlocale(LC_ALL, "");
        KXSendMessagesToCout(0);
        ASSERT_EQ(KXLoadLibrary("KXImageLoad"), 0);
    }
    KXImageLoad()
    {
        _folder = std::filesystem::temp_directory_path() / "imageload-XXXXXX";
        _folder = mkdtemp(_folder.data()) + std::string("/");
    }
    ~KXImageLoad() override { std::filesystem::remove_all(_folder); }

    /// Two columns and one row, both with the value of their frame.
    std::string writeDicom(
        const std::string& name, const std::vector<Uint16>& frames, const Tags& tags,
        const std::function<void(DcmItem&)>& more = {})
    {
        DcmFileFormat file;
        DcmDataset& data = *file.getDataset();
        putTags(
            data, {{DCM_SOPClassUID, UID_CTImageStorage},
                   {DCM_SOPInstanceUID, "1.2." + std::to_string(++_numFiles)},
                   {DCM_SeriesInstanceUID, "1.1"},
                   {DCM_Rows, "1"},
                   {DCM_Columns, "2"},
                   {DCM_BitsAllocated, "16"},
                   {DCM_PhotometricInterpretation, "MONOCHROME2"},
                   {DCM_SamplesPerPixel, "1"},
                   {DCM_NumberOfFrames, std::to_string(frames.size())}});
        putTags(data, tags);
        if (more) {
            more(data);
        }
        std::vector<Uint16> pixels;
        for (const Uint16 value : frames) {
            pixels.insert(pixels.end(), 2, value);
        }
        data.putAndInsertUint16Array(DCM_PixelData, pixels.data(), pixels.size());
        EXPECT_TRUE(file.saveFile((_folder + name).c_str(), EXS_LittleEndianExplicit).good());
        return _folder + name;
    }

    /// Of two columns, in a TIFF file with two pixels a millimetre. Where these are microns, tints and inches mean
    /// nothing.
    std::string writePages(const std::string& description, int orientation, const std::vector<std::string>& pages)
    {
        const std::string name = _folder + "microscope.tif";
        TIFF* const tiff = TIFFOpen(name.c_str(), "w");
        for (std::string page : pages) {
            TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, 2);
            TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, int(page.size() / 2));
            TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 8);
            const bool isMicron = description.find("u00B5m") != description.npos;
            uint16_t tints[256] = {};
            TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, isMicron ? PHOTOMETRIC_PALETTE : PHOTOMETRIC_MINISBLACK);
            if (isMicron) {
                TIFFSetField(tiff, TIFFTAG_COLORMAP, tints, tints, tints);
            }
            TIFFSetField(tiff, TIFFTAG_ORIENTATION, orientation);
            TIFFSetField(tiff, TIFFTAG_IMAGEDESCRIPTION, description.c_str());
            TIFFSetField(tiff, TIFFTAG_RESOLUTIONUNIT, isMicron ? RESUNIT_INCH : RESUNIT_NONE);
            const double perUnit = isMicron ? 0.002 : 2;
            TIFFSetField(tiff, TIFFTAG_XRESOLUTION, perUnit);
            TIFFSetField(tiff, TIFFTAG_YRESOLUTION, perUnit);
            TIFFWriteEncodedStrip(tiff, 0, page.data(), tmsize_t(page.size()));
            TIFFWriteDirectory(tiff);
        }
        TIFFClose(tiff);
        return name;
    }

    std::string load(const std::string& path)
    {
        _module.set("filename", path);
        return _module.value("status");
    }
    /// What the import tool makes of the folder: the path of its two files, without their extensions.
    std::string makePair(std::vector<std::string> options = {})
    {
        std::filesystem::remove_all(_folder + "pair");
        options.insert(options.end(), {"-2", _folder, _folder + "pair"});
        const Ending ending = Running(slicefeeder(options)).finish();
        EXPECT_GE(ending.status, -1) << ending.output;
        return _folder + "pair/PAT_000_0001";
    }
    void* output() const { return _module.field("output0"); }

    /// Of the first `width` columns and `height` rows; nothing when there is no image.
    Values voxels(int width = 1, int height = 1) const
    {
        int x, y, z, c, t, u;
        KXImageGetSize6D(output(), &x, &y, &z, &c, &t, &u);
        Values values(size_t(width * height * z * c * t));
        void* buffer = values.data();
        return KXImageGetTile6D(output(), &buffer, 0, 0, 0, 0, 0, 0, width, height, z, c, t, 1, 7) ? Values() : values;
    }
    Values range() const
    {
        Values limits(2);
        KXImageGetMinValue(output(), &limits[0]);
        KXImageGetMaxValue(output(), &limits[1]);
        return limits;
    }
    void expectMiddleAt(const kx::Tvec3& voxel, const kx::Tvec3& expected) const
    {
        float world[3];
        ASSERT_EQ(
            KXImageMapVoxelToWorld(
                output(), float(voxel[0] + 0.5), float(voxel[1] + 0.5), float(voxel[2] + 0.5), &world[0], &world[1],
                &world[2]),
            0);
        for (size_t i = 0; i < 3; ++i) {
            EXPECT_NEAR(world[i], expected[i], 0.002) << "axis " << i << " in slice " << voxel[2];
        }
    }
    /// "none" when the image has no such tag.
    std::string tag(const char* keyword) const
    {
        const void* extension = nullptr;
        KXImageGetFirstImagePropertyExtensionByType(output(), "DicomTreeImagePropertyExtension", &extension);
        const auto tree =
            kx::getDicomTreeFromImagePropertyExtension(static_cast<const kx::ImagePropertyExtension*>(extension));
        const auto found = tree ? tree->getTag(keyword, Tagwood::ALL_TAGS) : nullptr;
        return found ? found->toString() : "none";
    }

    std::string _folder;
    KXModuleHandle _module{"ImageLoad"};
    int _numFiles = 0;
};

} // namespace

TEST_F(KXImageLoad, eitherFileOfAPairGivesTheVolumeAtItsPlace)
{
    // Oblique and tilted, the fourth position missing. The last has no second time point.
    const auto positionOf = [](int p) { return kx::Tvec3(100 + 3 * p, -20 - p, 5 + p); };
    for (const int number : {10, 11, 12, 14, 20, 21, 22}) {
        const kx::Tvec3 at = positionOf(number % 10);
        writeDicom(
            std::to_string(number), {Uint16(number)},
            {{DCM_InstanceNumber, std::to_string(number)},
             {DCM_PhotometricInterpretation, "MONOCHROME1"},
             {DCM_RescaleSlope, number % 2 ? "2" : "2.0"},
             {DCM_RescaleIntercept, "-5"},
             {DCM_PixelSpacing, "3\\0.5"},
             {DCM_ImageOrientationPatient, "0.6\\0.8\\0\\0\\0\\1"},
             {DCM_ImagePositionPatient, (std::ostringstream() << at[0] << '\\' << at[1] << '\\' << at[2]).str()}});
    }
    const std::string pair = makePair();
    for (const char* extension : {".dcm", ".tif"}) {
        const std::string status = load(pair + extension);
        EXPECT_EQ(status.find("2 x 1 x 5 unsigned int16, 2 time points"), 0u) << status;
        EXPECT_NE(status.find("empty frames in the place of missing slices: 3"), std::string::npos) << status;
        EXPECT_EQ(voxels(), (Values{10, 11, 12, 0, 14, 20, 21, 22, 0, 0}));
        expectMiddleAt({0, 0, 0}, positionOf(0));
        expectMiddleAt({0, 0, 4}, positionOf(4));
        expectMiddleAt({1, 1, 0}, {100.3, -19.6, 8});
        EXPECT_EQ(tag("RescaleSlope"), "2.0");
        EXPECT_EQ(tag("NumberOfTemporalPositions"), "2");
    }
}

TEST_F(KXImageLoad, aPairWithoutItsFirstSliceKeepsItsPlace)
{
    // Three time points of four slices.
    for (const int number : {2, 3, 5, 6, 7, 8, 9, 10, 11, 12}) {
        writeDicom(
            std::to_string(number), {Uint16(number)},
            {{DCM_InstanceNumber, std::to_string(number)},
             {DCM_AcquisitionNumber, std::to_string((number + 3) / 4)},
             {DCM_ImageOrientationPatient, "1\\0\\0\\0\\1\\0"},
             {DCM_ImagePositionPatient, "-100\\50\\" + std::to_string((number + 3) % 4 * 4)}});
    }
    load(makePair() + ".dcm");
    EXPECT_EQ(voxels(), (Values{0, 2, 3, 0, 5, 6, 7, 8, 9, 10, 11, 12}));
    expectMiddleAt({0, 0, 0}, {-100, 50, 0});
    expectMiddleAt({0, 0, 3}, {-100, 50, 12});
}

TEST_F(KXImageLoad, aPairWhoseSlicesDifferInRescaleGivesWhatTheyMean)
{
    for (const std::string number : {"1", "2"}) {
        writeDicom(
            number, {10},
            {{DCM_RescaleSlope, number},
             {DCM_RescaleIntercept, "1"},
             {DCM_ImageOrientationPatient, "1\\0\\0\\0\\1\\0"},
             {DCM_ImagePositionPatient, "0\\0\\" + number}});
    }
    load(makePair({"-m"}) + ".dcm");
    EXPECT_EQ(voxels(), (Values{11, 21}));
    EXPECT_EQ(tag("RescaleIntercept"), "none");
    load(makePair() + ".dcm");
    EXPECT_EQ(voxels(), (Values{10, 20}));
    EXPECT_EQ(tag("RescaleIntercept"), "1");
}

TEST_F(KXImageLoad, aPairOfOneMultiFrameFileLoadsLikeThatFile)
{
    const std::string source = writeDicom("frames", {1, 2, 3, 4}, {}, [](DcmItem& data) {
        for (int frame = 0; frame < 4; ++frame) {
            putGroup(
                data, DCM_PerFrameFunctionalGroupsSequence, frame, DCM_PlanePositionSequence,
                {{DCM_ImagePositionPatient, frame % 2 ? "1\\2\\3" : "1\\2\\7"}});
        }
    });
    const std::string status = load(source);
    EXPECT_EQ(load(makePair() + ".tif"), status);
    EXPECT_EQ(voxels(), (Values{2, 1, 4, 3}));
    expectMiddleAt({0, 0, 1}, {1, 2, 7});
}

TEST_F(KXImageLoad, whatIsWrongWithAPairIsSaid)
{
    namespace fs = std::filesystem;
    const auto expectStatus = [&](const std::string& path, const char* text) {
        const std::string status = load(path);
        EXPECT_NE(status.find(text), std::string::npos) << status;
    };
    writeDicom("1", {1}, {});
    fs::rename(makePair() + ".tif", _folder + "thin.tif");
    writeDicom("2", {2}, {});
    const std::string pair = makePair();
    fs::rename(_folder + "thin.tif", pair + ".tif");
    expectStatus(pair + ".tif", "the tags describe 2 x 1 x 2 voxels, the TIFF file has 2 x 1 x 1");
    EXPECT_EQ(voxels(), Values());

    fs::rename(pair + ".tif", _folder + "thin.tif");
    expectStatus(pair + ".dcm", "the TIFF file with its voxels is missing");

    fs::resize_file(pair + ".dcm", 501);
    fs::rename(_folder + "thin.tif", pair + ".tif");
    expectStatus(pair + ".tif", "the tag file beside it cannot be read");
}

TEST_F(KXImageLoad, everySliceOfARealSeriesHasItsPixelsAndItsPlace)
{
    const std::string folder = std::string(sourceFolder()) + "/modules/std/examples/HeadCT/";
    ASSERT_EQ(load(folder + "05.dcm"), "256 x 256 x 14 int16");
    EXPECT_EQ(tag("Modality"), "CT");
    const Values all = voxels(256, 256);
    ASSERT_EQ(all.size(), 256u * 256 * 14);
    EXPECT_EQ(range(), (Values{*std::min_element(all.begin(), all.end()), *std::max_element(all.begin(), all.end())}));
    for (int z = 0; z < 14; ++z) {
        DcmFileFormat file;
        ASSERT_TRUE(file.loadFile((folder + std::to_string(101 + z).substr(1) + ".dcm").c_str()).good());
        DcmDataset& data = *file.getDataset();
        const Uint16* pixels = nullptr;
        data.chooseRepresentation(EXS_LittleEndianExplicit, nullptr); // with the codecs that the module has loaded
        ASSERT_TRUE(data.findAndGetUint16Array(DCM_PixelData, pixels).good());
        EXPECT_TRUE(std::equal(pixels, pixels + 256 * 256, all.begin() + z * 256 * 256, [](Uint16 pixel, double voxel) {
            return Sint16(pixel) == voxel;
        })) << z;

        // The gantry was tilted: columns are not at right angles to the way from slice to slice.
        kx::Tvec3 corner;
        for (unsigned i = 0; i < 3; ++i) {
            double cosine = 0, spacing = 0;
            data.findAndGetFloat64(DCM_ImagePositionPatient, corner[i], i);
            data.findAndGetFloat64(DCM_ImageOrientationPatient, cosine, i + 3);
            data.findAndGetFloat64(DCM_PixelSpacing, spacing);
            corner[i] += 255 * spacing * cosine;
        }
        expectMiddleAt({0, 255, z}, corner);
    }
}

TEST_F(KXImageLoad, slicesAreOrderedByPlaceAndTimeWhateverTheirNames)
{
    // Sagittal, so the normal is -x. The scanner's last digits differ from slice to slice.
    const auto write = [&](const char* name, Uint16 value, const char* x, int instance, const char* cosine = "0.0004") {
        return writeDicom(
            name, {value},
            {{DCM_ImagePositionPatient, x + std::string("\\10\\20")},
             {DCM_ImageOrientationPatient, cosine + std::string("\\1\\0\\0\\0\\-1")},
             {DCM_PixelSpacing, "0.5\\0.25"},
             {DCM_InstanceNumber, std::to_string(instance)}});
    };
    write("a", 12, "3.5", 11, "0.0006");
    write("b", 3, "1", 2);
    write("c", 11, "6.001", 9);
    write("d", 1, "6", 1);
    write("e", 13, "1.002", 10);
    const std::string one = write("f", 2, "3.5", 3);
    std::filesystem::copy(one, _folder + "copy of f");
    const std::string scout = writeDicom("scout", {70}, {{DCM_ImageOrientationPatient, "1\\0\\0\\0\\0\\-1"}});
    const std::string other = writeDicom("other", {80}, {{DCM_SeriesInstanceUID, "1.3"}});
    std::ofstream(_folder + "notes.txt") << "no image";

    EXPECT_EQ(load(one), "2 x 1 x 3 unsigned int16, 2 time points");
    EXPECT_EQ(voxels(), (Values{1, 2, 3, 11, 12, 13}));
    expectMiddleAt({0, 0, 0}, {6, 10, 20});
    expectMiddleAt({1, 1, 2}, {1, 10.25, 19.5});
    EXPECT_EQ(tag("InstanceNumber"), "1");
    load(scout);
    EXPECT_EQ(voxels(), Values{70});
    load(other);
    EXPECT_EQ(voxels(), Values{80});
    EXPECT_EQ(load(_folder), "2 x 1 x 3 unsigned int16, 2 time points; the largest of 3 series in the folder");

    write("g", 21, "6", 20);
    EXPECT_EQ(
        load(one),
        "2 x 1 x 3 unsigned int16, 2 time points; images are missing, so of 3 time points these are left out: 3; no "
        "tag tells which images belong to one time point, so these may be mixed");
}

TEST_F(KXImageLoad, everyVoxelStandsAtItsPlaceAndTime)
{
    const int places = 4, times = 3;
    struct Row
    {
        const char* what;
        double distance; ///< of slices and pixels, in mm
        std::function<Tags(int z, int t)> tags;
        std::set<std::array<int, 2>> missing;
        std::vector<int> timesLeft;
    };
    const auto ofPhase = [](int z, int t) {
        return Tags{{DCM_AcquisitionTime, std::to_string(93015 - 100 * t)}, {DCM_InstanceNumber, std::to_string(z)}};
    };
    const auto numbered = [](int z, int t) {
        const int number = t * places + z + 1;
        return Tags{
            {DCM_AcquisitionTime, std::to_string(90000 + number)}, {DCM_InstanceNumber, std::to_string(number)}};
    };
    const auto withOneId = [&](int z, int t) {
        Tags tags = ofPhase(z, t);
        tags[DCM_SOPInstanceUID] = "1.2";
        return tags;
    };
    const auto ofVoltage = [](int z, int t) {
        return Tags{{DCM_KVP, std::to_string(80 + 20 * t)}, {DCM_InstanceNumber, std::to_string(z)}};
    };
    const auto ofAnyAcquisition = [](int z, int t) {
        return Tags{
            {DCM_AcquisitionNumber, std::to_string(22 - z * t % 2 * 3)},
            {DCM_InstanceNumber, std::to_string(17 + 34 * z + t)}};
    };
    const auto numberedBackwards = [](int z, int t) {
        return Tags{
            {DCM_ContentTime, std::to_string(93000 + (z + t) / 2)},
            {DCM_DiffusionBValue, std::to_string(500 * t)},
            {DCM_InstanceNumber, std::to_string(12 - 4 * t - z)}};
    };
    const auto ofBeats = [](int z, int t) {
        return Tags{
            {DCM_AcquisitionTime, std::to_string(90000 + z / 2 * 10 + (t + z / 2) % 3)},
            {DCM_InstanceNumber, std::to_string(20 + 4 * t + z)}};
    };
    const Row rows[] = {
        {"numbers start anew", 1, ofPhase, {}, {2, 1, 0}},
        {"acquisitions at random", 1, ofAnyAcquisition, {}, {0, 1, 2}},
        {"whole seconds, numbered backwards", 1, numberedBackwards, {}, {0, 1, 2}},
        {"phases of several heartbeats, numbered from 20", 1, ofBeats, {}, {0, 1, 2}},
        {"voltages of one moment", 1, ofVoltage, {}, {0, 1, 2}},
        {"one id", 1, withOneId, {}, {2, 1, 0}},
        {"a file is missing", 1, ofPhase, {{2, 1}}, {2, 0}},
        {"the first file is missing", 1, numbered, {{0, 0}}, {1, 2}},
        {"each time point lacks a file", 1, ofPhase, {{0, 0}, {1, 1}, {1, 2}, {2, 2}}, {1}},
        {"micro-CT", 0.009, numbered, {}, {0, 1, 2}},
        {"smaller still", 0.0005, numbered, {}, {0, 1, 2}},
    };
    for (const Row& row : rows) {
        SCOPED_TRACE(row.what);
        std::filesystem::remove_all(_folder);
        std::filesystem::create_directory(_folder);
        std::string file;
        double ofFile = 0;
        Values expected;
        for (const int t : row.timesLeft) {
            for (int z = 0; z < places; ++z) {
                if (!row.missing.count({z, t})) {
                    expected.push_back(10 * t + z);
                }
            }
        }
        for (int i = 0; i < places * times; ++i) {
            const int shuffled = i * 5 % (places * times), z = shuffled % places, t = shuffled / places;
            if (!row.missing.count({z, t})) {
                Tags tags = row.tags(z, t);
                const std::string distance = (std::ostringstream() << row.distance).str();
                tags[DCM_PixelSpacing] = distance + '\\' + distance;
                tags[DCM_ImagePositionPatient] = (std::ostringstream() << "0\\0\\" << z * row.distance).str();
                ofFile = 10 * t + z;
                file = writeDicom(std::to_string(i), {Uint16(ofFile)}, tags);
            }
        }
        const std::string status = load(file);
        EXPECT_EQ(voxels(), expected) << status;
        EXPECT_EQ(status.find("may be mixed"), std::string::npos) << status;
        const size_t slices = expected.size() / row.timesLeft.size();
        expectMiddleAt({0, 0, double(slices - 1)}, {0, 0, (places - 1) * row.distance});
        const int slice = std::stoi(_module.value("slice")), timePoint = std::stoi(_module.value("timePoint"));
        if (slice < 0) {
            EXPECT_EQ(std::count(expected.begin(), expected.end(), ofFile), 0);
        } else {
            EXPECT_EQ(voxels().at(size_t(timePoint) * slices + size_t(slice)), ofFile);
        }
    }
}

TEST_F(KXImageLoad, aGapAndADamagedFileAreNotPassedOver)
{
    for (const Uint16 z : {0, 1, 2, 3}) {
        writeDicom(std::to_string(z), {z}, {{DCM_ImagePositionPatient, "0\\0\\" + std::to_string(z)}});
    }
    std::filesystem::resize_file(_folder + "1", std::filesystem::file_size(_folder + "1") - 1);
    EXPECT_EQ(
        load(_folder),
        "2 x 1 x 3 unsigned int16; left out: 1 (cut off before its end); slice distances vary from 1.00 to "
        "2.00 mm, so positions are up to 0.50 mm off");

    // Its tags are fine, but it has too few pixels.
    writeDicom("1", {}, {{DCM_ImagePositionPatient, "0\\0\\1"}});
    EXPECT_EQ(load(_folder + "2").rfind("2 x 1 unsigned int16; this file alone", 0), 0u) << _module.value("status");
    EXPECT_EQ(voxels(), Values{2});
}

TEST_F(KXImageLoad, stacksBesideEachOtherAndPicturesWithoutAPlaceAreNotPassedOver)
{
    for (const Uint16 z : {0, 1, 2}) {
        for (const Uint16 x : {0, 90}) {
            writeDicom(
                std::to_string(x + z), {Uint16(x + z)},
                {{DCM_ImagePositionPatient, std::to_string(x) + "\\0\\" + std::to_string(z)},
                 {DCM_InstanceNumber, std::to_string(x - z)}}); // downwards
        }
    }
    writeDicom("dose", {7}, {});
    EXPECT_EQ(
        load(_folder),
        "2 x 1 x 3 unsigned int16, 2 time points; the largest of 2 series in the folder; slices lie beside one "
        "another, so positions are up to 90.00 mm off");
    EXPECT_EQ(voxels(), (Values{0, 1, 2, 90, 91, 92}));
}

TEST_F(KXImageLoad, theStatusSaysWhatIsLeftOutAndWhy)
{
    namespace fs = std::filesystem;
    const auto loadAsUser = [this](const std::string& path) {
        const int before = setfsuid(65534); // for root, who may read everything
        const std::string status = load(path);
        setfsuid(uid_t(before));
        return status;
    };
    const std::string first =
        writeDicom("first", {1}, {{DCM_SpecificCharacterSet, "ISO_IR 192"}, {DCM_PatientName, "\xe9"}});
    EXPECT_EQ(load(first), "2 x 1 unsigned int16; characters that cannot be read in PatientName");
    writeDicom("first", {1}, {});
    fs::permissions(first, fs::perms(0644));
    fs::permissions(writeDicom("locked", {2}, {}), fs::perms::none);
    fs::permissions(_folder, fs::perms(0755));
    EXPECT_EQ(loadAsUser(first), "2 x 1 unsigned int16; left out: locked (no permission to read it)");
    fs::permissions(_folder, fs::perms(0111));
    EXPECT_NE(loadAsUser(_folder).find("the folder cannot be read"), std::string::npos);
    EXPECT_NE(loadAsUser(first).find("this file alone"), std::string::npos);
    fs::permissions(_folder, fs::perms(0700));

    // A film: the last digits of its transfer syntax make it one.
    std::ifstream packed(std::string(sourceFolder()) + "/dicom/offis/tests/data/liver_rle.dcm");
    std::string bytes(std::istreambuf_iterator<char>(packed), {});
    const std::string runLength(
        "UI\x14\0"
        "1.2.840.10008.1.2.5\0",
        24),
        mpeg(
            "UI\x18\0"
            "1.2.840.10008.1.2.4.100\0",
            28);
    bytes.replace(bytes.find(runLength), runLength.size(), mpeg)[140] += 4; // the length of its group
    std::ofstream(_folder + "film") << bytes;
    EXPECT_EQ(load(_folder + "film"), _folder + "film: compressed in a way that is not supported");
}

TEST_F(KXImageLoad, aLongReadingCanBeStopped)
{
    writeDicom("a", {1}, {});
    writeDicom("b", {2}, {});
    KXHostSetBreakCheckCB(nullptr, [](void*, void**) { return 1; });
    {
        // The host is let in when the outermost request is half a second old.
        const kx::Host::Request longAgo(false);
        std::this_thread::sleep_for(std::chrono::milliseconds(600));
        EXPECT_EQ(load(_folder), _folder + ": reading was stopped");
        EXPECT_NE(KXGetImageState(output()), 0);
    }
    KXHostSetBreakCheckCB(nullptr, nullptr);
    load(_folder);
    EXPECT_EQ(voxels(), (Values{1, 2}));
}

TEST_F(KXImageLoad, theRescaleTagsHoldForEveryVoxel)
{
    const auto write = [&](int z, const char* slope, const char* intercept = "-1024") {
        writeDicom(
            std::to_string(z), {100},
            {{DCM_InstanceNumber, std::to_string(z)}, {DCM_RescaleSlope, slope}, {DCM_RescaleIntercept, intercept}});
    };
    write(0, "2");
    write(1, "2");
    EXPECT_EQ(load(_folder), "2 x 1 x 2 unsigned int16; voxels are stored values, which mean value * 2 - 1024");
    EXPECT_EQ(voxels(), (Values{100, 100}));
    EXPECT_EQ(tag("RescaleSlope"), "2");

    write(2, "2", "0");
    load(_folder);
    EXPECT_EQ(voxels(), (Values{-824, -824, 200}));

    write(2, "0.125");
    EXPECT_EQ(load(_folder), "2 x 1 x 3 float");
    EXPECT_EQ(voxels(), (Values{-824, -824, -1011.5}));
    EXPECT_EQ(range(), (Values{-1011.5, -824}));
    EXPECT_EQ(tag("RescaleSlope"), "none");
    EXPECT_EQ(tag("RescaleIntercept"), "none");

    write(3, "0"); // counts as none
    load(_folder);
    EXPECT_EQ(voxels(), (Values{-824, -824, -1011.5, -924}));
}

TEST_F(KXImageLoad, theWindowSuitsMostSlices)
{
    const char* const windows[][2] = {{"40", "20"}, {"500", "1000"}, {"50.5", "100"}};
    for (int z = 0; z < 3; ++z) {
        writeDicom(
            std::to_string(z), {100},
            {{DCM_InstanceNumber, std::to_string(z)},
             {DCM_WindowCenter, windows[z][0]},
             {DCM_WindowWidth, windows[z][1]}});
    }
    load(_folder);
    EXPECT_EQ(tag("WindowCenter"), "50.5");
    EXPECT_EQ(tag("WindowWidth"), "100");
    load(makePair() + ".tif");
    EXPECT_EQ(tag("WindowWidth"), "100");
}

TEST_F(KXImageLoad, standardTagsOfUnknownRepresentationAreRead)
{
    const std::string file = writeDicom("archived", {100}, {}, [](DcmItem& data) {
        for (const auto& [key, text] : Tags{{DCM_RescaleSlope, "2 "}, {DCM_PixelSpacing, "0.5\\0.25"}}) {
            auto* const element = new DcmOtherByteOtherWord(DcmTag(key, EVR_UN));
            element->putUint8Array(reinterpret_cast<const Uint8*>(text.data()), text.size());
            data.insert(element);
        }
    });
    EXPECT_EQ(load(file), "2 x 1 unsigned int16; voxels are stored values, which mean value * 2");
    EXPECT_EQ(tag("RescaleSlope"), "2");
    float width, height, depth;
    KXImageGetVoxelSize(output(), &width, &height, &depth);
    EXPECT_EQ(height, 0.5f);
}

TEST_F(KXImageLoad, framesOfOneFileFindTheirPlaces)
{
    load(writeDicom("enhanced", {1, 2, 3}, {}, [](DcmItem& data) {
        putGroup(data, DCM_SharedFunctionalGroupsSequence, 0, DCM_PixelMeasuresSequence, {{DCM_PixelSpacing, "2\\3"}});
        putGroup(
            data, DCM_SharedFunctionalGroupsSequence, 0, DCM_PixelValueTransformationSequence,
            {{DCM_RescaleSlope, "10"}});
        for (int frame = 0; frame < 3; ++frame) {
            putGroup(
                data, DCM_PerFrameFunctionalGroupsSequence, frame, DCM_PlanePositionSequence,
                {{DCM_ImagePositionPatient, "1\\1\\" + std::to_string(-4 * frame)}});
        }
    }));
    EXPECT_EQ(voxels(), (Values{30, 20, 10}));
    expectMiddleAt({1, 1, 0}, {4, 3, -8});

    const std::vector<Uint16> frames{1, 2, 3, 4, 5, 6, 7, 8};
    EXPECT_EQ(
        load(writeDicom(
            "dose", frames,
            {{DCM_ImagePositionPatient, "1\\2\\3"}, {DCM_GridFrameOffsetVector, "3\\1\\-1\\-3\\-5\\-7\\-9\\-11"}})),
        "2 x 1 x 8 unsigned int16");
    EXPECT_EQ(voxels(), Values(frames.rbegin(), frames.rend()));
    expectMiddleAt({0, 0, 0}, {1, 2, -11});

    // A heart of nuclear medicine in two phases.
    const auto putDetector = [](DcmItem& data, const DcmTagKey& key, const std::string& text) {
        DcmItem* detector = nullptr;
        data.findOrCreateSequenceItem(DCM_DetectorInformationSequence, detector);
        putTags(*detector, {{key, text}});
    };
    EXPECT_EQ(
        load(writeDicom(
            "gated", {1, 2, 3, 4, 5, 6}, {{DCM_SpacingBetweenSlices, "4"}},
            [&](DcmItem& data) {
                const Uint16 slices[] = {1, 2, 3, 1, 2, 3};
                data.putAndInsertUint16Array(DCM_SliceVector, slices, 6);
                putDetector(data, DCM_ImagePositionPatient, "1\\2\\3");
            })),
        "2 x 1 x 3 unsigned int16, 2 time points");
    EXPECT_EQ(voxels(), (Values{1, 2, 3, 4, 5, 6}));
    expectMiddleAt({0, 0, 2}, {1, 2, 11});
    // Views from in front and behind, each in a file, stay together.
    for (const std::string side : {"", "-"}) {
        load(writeDicom("view" + side, {Uint16(side.size())}, {}, [&](DcmItem& data) {
            putDetector(data, DCM_ImageOrientationPatient, side + "1\\0\\0\\0\\0\\-1");
        }));
    }
    EXPECT_EQ(voxels(), (Values{0, 1}));

    // Two phases, or two echoes, not in their order.
    for (const bool isOfTime : {true, false}) {
        load(writeDicom("phases", {12, 1, 11, 2}, {}, [&](DcmItem& data) {
            for (int frame = 0; frame < 4; ++frame) {
                const auto put = [&](const DcmTagKey& sequence, const Tags& tags) {
                    putGroup(data, DCM_PerFrameFunctionalGroupsSequence, frame, sequence, tags);
                };
                put(DCM_PlanePositionSequence,
                    {{DCM_ImagePositionPatient, frame == 0 || frame == 3 ? "0\\0\\2" : "0\\0\\1"}});
                if (isOfTime) {
                    put(DCM_TemporalPositionSequence, {{DCM_TemporalPositionTimeOffset, frame % 2 ? "0" : "5"}});
                } else {
                    put(DCM_FrameContentSequence, {{DCM_DimensionIndexValues, frame % 2 ? "1\\9" : "1\\10"}});
                }
            }
        }));
        EXPECT_EQ(voxels(), (Values{1, 2, 11, 12}));
    }

    // A liver in the first two places, a kidney in the second and the fourth. Nobody has a slice in the third.
    EXPECT_EQ(
        load(writeDicom(
            "organs", {1, 2, 12, 13}, {},
            [](DcmItem& data) {
                for (int frame = 0; frame < 4; ++frame) {
                    const auto put = [&](const DcmTagKey& sequence, const Tags& tags) {
                        putGroup(data, DCM_PerFrameFunctionalGroupsSequence, frame, sequence, tags);
                    };
                    const int place = frame - frame / 2 + frame / 3;
                    put(DCM_PlanePositionSequence, {{DCM_ImagePositionPatient, "0\\0\\" + std::to_string(place)}});
                    put(DCM_SegmentIdentificationSequence, {{DCM_ReferencedSegmentNumber, frame < 2 ? "1" : "2"}});
                }
                DcmItem* segment = nullptr;
                data.findOrCreateSequenceItem(DCM_SegmentSequence, segment, 0);
                putTags(*segment, {{DCM_SegmentLabel, "Liver"}});
            })),
        "2 x 1 x 4 unsigned int16, 2 time points; each time point is a segment: Liver, 2");
    EXPECT_EQ(voxels(), (Values{1, 2, 0, 0, 0, 12, 0, 13}));

    // A film of three planes that cross. None of them is a time point of another.
    EXPECT_EQ(
        load(writeDicom(
            "planes", {1, 2, 3, 11, 12, 13}, {},
            [](DcmItem& data) {
                const char* const planes[] = {"1\\0\\0\\0\\1\\0", "1\\0\\0\\0\\0\\-1", "0\\1\\0\\0\\0\\-1"};
                for (int frame = 0; frame < 6; ++frame) {
                    const auto put = [&](const DcmTagKey& sequence, const Tags& tags) {
                        putGroup(data, DCM_PerFrameFunctionalGroupsSequence, frame, sequence, tags);
                    };
                    put(DCM_PlaneOrientationSequence, {{DCM_ImageOrientationPatient, planes[frame % 3]}});
                    put(DCM_PlanePositionSequence, {{DCM_ImagePositionPatient, "0\\0\\0"}});
                    put(DCM_TemporalPositionSequence, {{DCM_TemporalPositionTimeOffset, frame < 3 ? "0" : "5"}});
                }
            })),
        "2 x 1 x 3 unsigned int16, 2 time points; slices lie beside one another, so positions are up to 2.00 mm off");
    EXPECT_EQ(voxels(), (Values{1, 2, 3, 11, 12, 13}));

    // Slices along two discs of a spine, from head to foot.
    load(writeDicom("spine", {4, 3, 2, 1}, {}, [](DcmItem& data) {
        for (int frame = 0; frame < 4; ++frame) {
            const auto put = [&](const DcmTagKey& sequence, const Tags& tags) {
                putGroup(data, DCM_PerFrameFunctionalGroupsSequence, frame, sequence, tags);
            };
            put(DCM_PlaneOrientationSequence,
                {{DCM_ImageOrientationPatient, frame < 2 ? "1\\0\\0\\0\\1\\0" : "1\\0\\0\\0\\0.8\\0.6"}});
            put(DCM_PlanePositionSequence, {{DCM_ImagePositionPatient, "0\\0\\" + std::to_string(30 - 10 * frame)}});
        }
    }));
    EXPECT_EQ(voxels(), (Values{1, 2, 3, 4}));

    load(writeDicom("stack", {1, 2}, {{DCM_ImagePositionPatient, "1\\2\\3"}, {DCM_SliceThickness, "2.5"}}));
    expectMiddleAt({0, 0, 1}, {1, 2, 5.5});
}

TEST_F(KXImageLoad, pagesOfATiffFileAreAVolume)
{
    const float nan = NAN, infinity = INFINITY;
    const auto bytesOf = [](auto... samples) {
        const std::array all{samples...};
        return std::string(reinterpret_cast<const char*>(all.data()), sizeof all);
    };
    const struct
    {
        int bits, format, photometric;
        std::string pages; ///< two, of two pixels each
        const char* status;
        Values voxels, range;
    } cases[] = {
        {16,
         SAMPLEFORMAT_INT,
         PHOTOMETRIC_MINISBLACK,
         bytesOf(short(-5), short(6), short(700), short(8)),
         "2 x 1 x 2 int16",
         {-5, 6, 700, 8},
         {-5, 700}},
        {8,
         SAMPLEFORMAT_UINT,
         PHOTOMETRIC_RGB,
         "\1\2\3\4\5\6\7\10\11\12\13\14",
         "2 x 1 x 2 unsigned int8, 3 channels",
         {1, 4, 7, 10, 2, 5, 8, 11, 3, 6, 9, 12},
         {1, 12}},
        {8,
         SAMPLEFORMAT_UINT,
         PHOTOMETRIC_MINISWHITE,
         "\1\2\3\4",
         "2 x 1 x 2 unsigned int8",
         {254, 253, 252, 251},
         {251, 254}},
        {1, SAMPLEFORMAT_UINT, PHOTOMETRIC_MINISBLACK, "\x80\x40", "2 x 1 x 2 unsigned int8", {1, 0, 0, 1}, {0, 1}},
        {1, SAMPLEFORMAT_UINT, PHOTOMETRIC_MINISWHITE, "\x80\x40", "2 x 1 x 2 unsigned int8", {0, 1, 1, 0}, {0, 1}},
        {32,
         SAMPLEFORMAT_IEEEFP,
         PHOTOMETRIC_MINISBLACK,
         bytesOf(nan, 1.5f, infinity, -2.f),
         "2 x 1 x 2 float",
         {},
         {-2, 1.5}},
        {32, SAMPLEFORMAT_IEEEFP, PHOTOMETRIC_MINISBLACK, bytesOf(nan, nan, nan, nan), "2 x 1 x 2 float", {}, {0, 0}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        const std::string name = _folder + "volume.tif";
        TIFF* const tiff = TIFFOpen(name.c_str(), "w");
        for (size_t page = 0; page < 2; ++page) {
            TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, 2);
            TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, 1);
            TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, c.bits);
            TIFFSetField(tiff, TIFFTAG_SAMPLEFORMAT, c.format);
            TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, c.photometric);
            TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, c.photometric == PHOTOMETRIC_RGB ? 3 : 1);
            TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
            TIFFSetField(tiff, TIFFTAG_RESOLUTIONUNIT, RESUNIT_CENTIMETER);
            TIFFSetField(tiff, TIFFTAG_XRESOLUTION, 20.0);
            TIFFSetField(tiff, TIFFTAG_YRESOLUTION, 5.0);
            std::string row = c.pages.substr(page * c.pages.size() / 2, c.pages.size() / 2);
            TIFFWriteScanline(tiff, row.data(), 0, 0);
            TIFFWriteDirectory(tiff);
        }
        TIFFClose(tiff);

        EXPECT_EQ(load(name), c.status + std::string("; the distance of its slices is a guess: that of its pixels"));
        EXPECT_TRUE(c.voxels.empty() || voxels(2) == c.voxels) << testing::PrintToString(voxels(2));
        EXPECT_EQ(range(), c.range);
        expectMiddleAt({1, 0, 1}, {0.75, 1, 0.75});
        EXPECT_EQ(tag("Modality"), "none");
    }
}

TEST_F(KXImageLoad, microscopyStacksHaveTheStatedSizeAndOrientation)
{
    const struct
    {
        const char* description;
        const char* status;
        int orientation;
        Values firstPage;
        double secondSlice = 4.5;
    } cases[] = {
        {"ImageJ=1.53t\nimages=2\nchannels=2\nunit=mm\nspacing=3.0\n",
         "2 x 2 unsigned int8, 2 time points; each time point is a channel",
         ORIENTATION_BOTLEFT,
         {3, 4, 1, 2}},
        {"<OME><Pixels SizeC=\"1\" SizeT=\"2\" PhysicalSizeX=\"500\" PhysicalSizeY=\"0.5\" PhysicalSizeYUnit=\"mm\" "
         "PhysicalSizeZ=\"3000\"/></OME>",
         "2 x 2 unsigned int8, 2 time points",
         ORIENTATION_TOPRIGHT,
         {2, 1, 4, 3}},
        {"ImageJ=1.53t\nimages=2\nslices=2\nunit=\\u00B5m\nspacing=3000\n",
         "2 x 2 x 2 unsigned int8",
         ORIENTATION_BOTRIGHT,
         {4, 3, 2, 1}},
        {"ImageJ=1.53t\nimages=2\nslices=2\nunit=mm\n",
         "2 x 2 x 2 unsigned int8",
         ORIENTATION_RIGHTTOP,
         {3, 1, 4, 2},
         1.5},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(load(writePages(c.description, c.orientation, {"\1\2\3\4", "\1\2\3\4"})), c.status);
        const Values all = voxels(2, 2);
        ASSERT_EQ(all.size(), 8u);
        EXPECT_EQ(Values(all.begin(), all.begin() + 4), c.firstPage);
        expectMiddleAt({1, 0, 1}, {0.75, 0.25, c.secondSlice});
    }
}

TEST_F(KXImageLoad, microscopyPagesFindTheirSliceTimeAndChannel)
{
    // Two slices at three times in two channels: the digits of a voxel are its channel, time and slice.
    const std::string sizes = "SizeZ=\"2\" SizeT=\"3\" SizeC=\"2\" ";
    const auto listed = [](const char* z, const char* t, const char* c, int page, const char* more = "") {
        return std::string("<TiffData FirstZ=\"") + z + "\" FirstT=\"" + t + "\" FirstC=\"" + c + "\" IFD=\"" +
               std::to_string(page) + "\"" + more + "/>";
    };
    const std::pair<std::string, std::vector<int>> cases[] = {
        {"ImageJ=1.53t\nimages=12\nchannels=2\nslices=2\nframes=3\n",
         {0, 100, 1, 101, 10, 110, 11, 111, 20, 120, 21, 121}},
        {"<Pixels DimensionOrder=\"XYZCT\" " + sizes + "><TiffData/></Pixels><Pixels SizeT=\"7\">",
         {0, 1, 100, 101, 10, 11, 110, 111, 20, 21, 120, 121}},
        {"<Pixels " + sizes + "DimensionOrder=\"XYTZC\">" + listed("0", "0", "1", 0, " PlaneCount=\"6\"") +
             listed("0", "0", "0", 7, " PlaneCount=\"5\"") + listed("1", "2", "0", 6),
         {100, 110, 120, 101, 111, 121, 21, 0, 10, 20, 1, 11}},
    };
    for (const auto& [description, places] : cases) {
        std::vector<std::string> pages;
        for (const int place : places) {
            pages.push_back({char(place), char(place + 2)});
        }
        EXPECT_EQ(
            load(writePages(description, ORIENTATION_LEFTTOP, pages)),
            "1 x 2 x 2 unsigned int8, 6 time points; one channel after another, each with 3 time points; the distance "
            "of its slices is a guess: that of its pixels");
        EXPECT_EQ(voxels(), (Values{0, 1, 10, 11, 20, 21, 100, 101, 110, 111, 120, 121}));

        pages.pop_back();
        const std::string status = load(writePages(description, ORIENTATION_LEFTTOP, pages));
        EXPECT_EQ(status.rfind("1 x 2 x 11 unsigned int8; not one whole stack: ", 0), 0u) << status;
    }
}

TEST_F(KXImageLoad, aRestoredFileNameIsLoaded)
{
    KXBeginLoadFields(_module.get());
    _module.set("filename", writeDicom("one", {7}, {}));
    KXEndLoadFields(_module.get());
    EXPECT_EQ(voxels(), Values{7});
    load(kx::textOfFileName(writeDicom("M\xfcller", {8}, {{DCM_SeriesInstanceUID, "1.3"}})));
    EXPECT_EQ(voxels(), Values{8});
}

TEST_F(KXImageLoad, whoHearsOfTheSliceFindsTheNewImage)
{
    load(writeDicom("small", {7}, {}));
    EXPECT_EQ(voxels(), Values{7});
    Values found;
    const KXSensor listener(_module.field("slice"), [&](void*) { found = voxels(); });
    load(writeDicom("large", {8, 9}, {{DCM_SeriesInstanceUID, "1.3"}}));
    EXPECT_EQ(found, (Values{8, 9}));
}

TEST_F(KXImageLoad, anOpenFileIsReadOnFromAnyFolder)
{
    // Of two slices none is kept from the search for their range.
    std::filesystem::create_directory(_folder + "series");
    for (const Uint16 z : {0, 1}) {
        writeDicom("series/" + std::to_string(z), {z}, {{DCM_ImagePositionPatient, "0\\0\\" + std::to_string(z)}});
    }
    const std::string page = writePages("", ORIENTATION_TOPLEFT, {"ab"});
    const std::filesystem::path before = std::filesystem::current_path();
    for (const char* name : {"series", "series/1", "microscope.tif"}) {
        std::filesystem::current_path(_folder);
        const std::string status = load(name);
        const Values expected = name == std::string("microscope.tif") ? Values{'a'} : Values{0, 1};
        std::filesystem::current_path("/");
        EXPECT_EQ(voxels(), expected) << name;
        EXPECT_EQ(_module.value("filename"), name);
        EXPECT_EQ(load(name), status) << "read again";
        EXPECT_EQ(voxels(), expected) << name;
    }
    std::filesystem::current_path(before);
}

TEST_F(KXImageLoad, whatIsNoImageLeavesNoneAndSaysSo)
{
    std::filesystem::create_directory(_folder + "empty");
    std::ofstream(_folder + "text") << "no image at all";
    const std::string good = writeDicom("good", {7}, {});
    ASSERT_EQ(mkfifo((_folder + "pipe").c_str(), 0600), 0);
    for (const char* name : {"missing", "empty", "text", "pipe"}) {
        load(good);
        EXPECT_EQ(load(_folder + name).rfind(_folder + name + ": ", 0), 0u) << _module.value("status");
        EXPECT_NE(KXGetImageState(output()), 0) << name;
    }
    ASSERT_TRUE(DcmFileFormat().saveFile((_folder + "dicomdir").c_str(), EXS_LittleEndianExplicit).good());
    const std::string status = load(_folder + "dicomdir");
    EXPECT_NE(status.find("a list of contents"), std::string::npos) << status;

    writeDicom("next", {8}, {});
    load(good);
    writeDicom("good", {9}, {});
    EXPECT_EQ(voxels(), Values()) << "no other patient's slice stands beside the first one's name";
    EXPECT_EQ(_module.value("status"), good + ": the file has changed");
}
