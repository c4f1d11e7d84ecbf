// The import tool against dcm2niix on series that are made here, and ImageLoad of its pair against that of the folder.
//
// Each argument names an image whose header a time series gets: those of scanners have hundreds of tags.

#include "BestTime.h"
#include "Feeding.h"
#include "KXHandles.h"

#include "dcmtk/config/osconfig.h"
#include "dcmtk/dcmdata/dctk.h"

#include <random>

namespace {

namespace fs = std::filesystem;

const int rounds = 3;

void put(DcmItem& data, const DcmTagKey& key, const std::string& text)
{
    data.putAndInsertString(key, text.c_str());
}

/// The private tags stay, so each file has the full header of a scanner.
std::string makeSeries(const std::string& name, const char* model, int size, int positions, int timePoints)
{
    const std::string folder = scratchFile(name);
    fs::create_directory(folder);
    DcmFileFormat file;
    if (file.loadFile(model).bad() || file.loadAllDataIntoMemory().bad()) {
        std::printf("%s cannot be read.\n", model);
        std::exit(1);
    }
    DcmDataset& data = *file.getDataset();
    put(data, DCM_Rows, std::to_string(size));
    put(data, DCM_Columns, std::to_string(size));
    put(data, DCM_ImageOrientationPatient, "1\\0\\0\\0\\1\\0");
    put(data, DCM_ImagesInAcquisition, std::to_string(positions * timePoints));
    put(data, DCM_NumberOfTemporalPositions, std::to_string(timePoints));
    data.putAndInsertSint16(DcmTag(0x0021, 0x104f, EVR_SS), Sint16(positions)); // locations in the acquisition
    std::minstd_rand random;
    std::vector<Uint16> pixels(size_t(size) * size_t(size));
    std::generate(pixels.begin(), pixels.end(), [&] { return Uint16(random() % 4096); });
    for (int i = 0; i < positions * timePoints; ++i) {
        const std::string number = std::to_string(i + 1);
        const std::string height = std::to_string(i % positions * 5);
        put(data, DCM_SOPInstanceUID, "1.2.3." + number);
        put(data, DCM_InstanceNumber, number);
        put(data, DCM_ImagePositionPatient, "-120\\-120\\" + height);
        put(data, DCM_SliceLocation, height);
        put(data, DCM_InStackPositionNumber, std::to_string(i % positions + 1));
        put(data, DCM_TemporalPositionIdentifier, std::to_string(i / positions + 1));
        put(data, DCM_TriggerTime, std::to_string(i * 50));
        put(data, DCM_WindowCenter, std::to_string(random() % 2000));
        put(data, DCM_WindowWidth, std::to_string(random() % 4000 + 1));
        // The scanner's histogram differs from slice to slice.
        data.putAndInsertUint8Array(
            DcmTag(0x0043, 0x1029, EVR_OB), reinterpret_cast<Uint8*>(pixels.data()) + i % 1000, 2068);
        pixels[0] = Uint16(i % 4096);
        data.putAndInsertUint16Array(DCM_PixelData, pixels.data(), pixels.size());
        file.saveFile((folder + '/' + std::to_string(random()) + '-' + number).c_str(), EXS_LittleEndianExplicit);
    }
    sync();
    return folder;
}

/// A program that converts a folder into an empty one.
struct Conversion
{
    void operator()()
    {
        fs::remove_all(output);
        fs::create_directory(output);
        const Ending ending = Running(command).finish();
        if (ending.status != 0 || fs::is_empty(output)) {
            std::printf("%s failed:\n%s", command[0].c_str(), ending.output.c_str());
            std::exit(1);
        }
        peakKilobytes = ending.peakKilobytes;
    }

    std::vector<std::string> command;
    std::string output;
    long peakKilobytes = 0;
};

Conversion ours(const std::string& folder)
{
    return {slicefeeder({folder, folder + ".pair"}), folder + ".pair"};
}

void compareWithPeer(const char* what, const std::string& folder, int files)
{
    Conversion feeder = ours(folder);
    Conversion peer{{"dcm2niix", "-z", "n", "-b", "n", "-o", folder + ".peer", folder}, folder + ".peer"};
    compareTimes(what, "dcm2niix", feeder, peer, rounds);
    std::printf(
        "    memory: Orvane %ld MB, %ld KB a file; dcm2niix %ld MB\n", feeder.peakKilobytes / 1024,
        feeder.peakKilobytes / files, peer.peakKilobytes / 1024);
    fs::remove_all(peer.output);
}

/// A time series of small images. What the tags of a file cost shows here.
void compareTimeSeries(const char* model)
{
    DcmFileFormat file;
    file.loadFile(model);
    std::printf("6000 files of 64 x 64, 30 x 200, with %lu tags\n", file.getDataset()->card());
    const std::string series = makeSeries("many", model, 64, 30, 200);
    compareWithPeer("  importing", series, 6000);
    compareTimes("  importing 12000", "6000 files", ours(makeSeries("more", model, 64, 30, 400)), ours(series), rounds);
    fs::remove_all(scratchFile("more"));
    fs::remove_all(scratchFile("more.pair"));

    KXModuleHandle module("ImageLoad");
    const auto load = [&module](const std::string& path) {
        module.set("filename", path);
        if (module.value("status").find("64 x 64 x 30 int16, 200 time points") != 0) {
            std::printf("%s: %s\n", path.c_str(), module.value("status").c_str());
            std::exit(1);
        }
    };
    Conversion feeder = ours(series);
    const auto importAndLoad = [&] {
        feeder();
        load(fs::directory_iterator(feeder.output)->path());
    };
    compareTimes("  ImageLoad of the folder", "import and pair", [&] { load(series); }, importAndLoad, rounds);
    fs::remove_all(series);
    fs::remove_all(feeder.output);
}

} // namespace

int main(int argc, char** argv)
{
    if (argc < 2) {
        std::printf("Usage: %s MR-OR-CT-IMAGE ...\n", argv[0]);
        return 1;
    }
    compareWithPeer("1000 slices of 512 x 512", makeSeries("large", argv[1], 512, 1000, 1), 1000);
    fs::remove_all(scratchFile("large"));
    fs::remove_all(scratchFile("large.pair"));

    KXLoadLibrary("KXImageLoad");
    for (int i = 1; i < argc; ++i) {
        if (fs::exists(argv[i])) {
            compareTimeSeries(argv[i]);
        } else {
            std::printf("There is no %s.\n", argv[i]);
        }
    }
}
