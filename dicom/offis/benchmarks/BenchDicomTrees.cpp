// Tag trees against DCMTK: reading headers, normalising a layout, serialization.
//
//     tools/bench BenchDicomTrees FOLDER [NUMBER OF FILES]

#include "TagwoodException.h"
#include "TagwoodReader.h"
#include "TagwoodStructuredMF.h"

#include "dcmtk/config/osconfig.h"

#include "dcmtk/dcmdata/dcistrmf.h"
#include "dcmtk/dcmdata/dctk.h"

#include <boost/make_shared.hpp>

#include <cstdio>
#include <ctime>
#include <filesystem>

#include <malloc.h>
#include <sys/wait.h>
#include <unistd.h>

using namespace Tagwood;
namespace fs = std::filesystem;

namespace {

struct Cost
{
    double seconds = 0; // of the processor, since other programs run too
    double bytes = 0;
};

/// What the work takes, and what its result holds. Each in a process of its own, where the memory is as good as new.
template <typename Work> Cost costOf(const Work& work)
{
    int ends[2];
    if (pipe(ends) != 0) {
        return Cost();
    }
    const pid_t child = fork();
    if (child == 0) {
        const auto used = [] { return double(mallinfo2().uordblks + mallinfo2().hblkhd); };
        const double before = used();
        const clock_t start = clock();
        [[maybe_unused]] const auto result = work();
        const Cost cost{double(clock() - start) / CLOCKS_PER_SEC, used() - before};
        _exit(write(ends[1], &cost, sizeof cost) == sizeof cost ? 0 : 1);
    }
    Cost cost;
    close(ends[1]);
    if (read(ends[0], &cost, sizeof cost) != sizeof cost) {
        fprintf(stderr, "a measurement failed\n");
        exit(1);
    }
    close(ends[0]);
    waitpid(child, nullptr, 0);
    return cost;
}

template <typename Work> Cost bestOf(int rounds, const Work& work)
{
    Cost best = costOf(work);
    for (int i = 1; i < rounds; ++i) {
        best.seconds = std::min(best.seconds, costOf(work).seconds);
    }
    return best;
}

void compareHeaders(const std::vector<std::string>& files, size_t count)
{
    const auto load = [&](const std::string& file) {
        auto format = std::make_unique<DcmFileFormat>();
        format->loadFile(file.c_str());
        return format;
    };
    const auto readTags = [&](const std::string& file) {
        const auto parameters = IOParameter::create(file, false, true, true);
        return Reader::create(Dict::singleton(nullptr))->readMessage(parameters)->tags();
    };
    const auto forAll = [&](const auto& one) {
        return [&, count] {
            std::vector<decltype(one(files[0]))> all;
            for (size_t i = 0; i < count; ++i) {
                all.push_back(one(files[i % files.size()]));
            }
            return all;
        };
    };
    load(files[0]);
    readTags(files[0]);
    const Cost dcmtk = bestOf(5, forAll(load));
    const Cost tagwood = bestOf(5, forAll(readTags));
    printf(
        "headers of %zu files: DCMTK %.0f us and %.1f kB a file, trees %.0f us and %.1f kB; ratios %.2f and %.2f\n",
        count, dcmtk.seconds / double(count) * 1e6, dcmtk.bytes / double(count) / 1000,
        tagwood.seconds / double(count) * 1e6, tagwood.bytes / double(count) / 1000, tagwood.seconds / dcmtk.seconds,
        tagwood.bytes / dcmtk.bytes);
}

/// Frames with 150 tags each, of which 30 differ.
double normalizingSeconds(unsigned positions, unsigned times)
{
    const auto tree = boost::make_shared<Tree>();
    StructuredMF layout(tree, positions, times, 0);
    for (unsigned p = 0; p < positions; ++p) {
        for (unsigned t = 0; t < times; ++t) {
            const auto frame = boost::make_shared<Tree>();
            for (unsigned i = 0; i < 150; ++i) {
                const auto tag = boost::make_shared<Tag>(
                    TagInfo(TagId(uint16_t(0x0008 + i / 50 * 16), uint16_t(0x10 + i)), "Name", DS, Multiplicity(1, 3)));
                tag->addValue(i % 5 ? "1.5\\2\\3" : std::to_string(p * times + t) + "\\2");
                frame->addTag(tag);
            }
            layout.setGridPositionSpecificTags(frame, p, t, 0);
        }
    }
    const clock_t start = clock();
    layout.normalizeTagStructure(0, true);
    return double(clock() - start) / CLOCKS_PER_SEC;
}

void compareSerialization(const std::vector<std::string>& files)
{
    const std::string name = fs::temp_directory_path() / "BenchDicomTrees.bin";
    double treeBytes = 0;
    double dicomBytes = 0;
    Cost treeWriting, treeReading, dicomWriting, dicomReading;
    for (const std::string& file : files) {
        const auto message =
            Reader::create(Dict::singleton(nullptr))->readMessage(IOParameter::create(file, false, false, false));
        const auto add = [](Cost& sum, const Cost& cost) { sum.seconds += cost.seconds; };
        add(treeWriting, bestOf(3, [&] {
                Tagwood_Serialization::FileSink sink(name);
                message->serializeX(sink);
                return 0;
            }));
        treeBytes += double(fs::file_size(name));
        add(treeReading, bestOf(3, [&] {
                Tagwood_Serialization::FileSource source(name);
                const auto read = boost::make_shared<Message>();
                read->deserializeX(source);
                return read;
            }));

        DcmFileFormat format;
        format.loadFile(file.c_str());
        format.loadAllDataIntoMemory();
        add(dicomWriting, bestOf(3, [&] {
                format.saveFile(name.c_str());
                return 0;
            }));
        dicomBytes += double(fs::file_size(name));
        add(dicomReading, bestOf(3, [&] {
                auto read = std::make_unique<DcmFileFormat>();
                read->loadFile(name.c_str());
                read->loadAllDataIntoMemory();
                return read;
            }));
    }
    fs::remove(name);
    printf(
        "serialization: written %.0f MB/s (DCMTK %.0f), read %.0f MB/s (DCMTK %.0f); "
        "time against DCMTK %.2f and %.2f\n",
        treeBytes / treeWriting.seconds / 1e6, dicomBytes / dicomWriting.seconds / 1e6,
        treeBytes / treeReading.seconds / 1e6, dicomBytes / dicomReading.seconds / 1e6,
        treeWriting.seconds / dicomWriting.seconds, treeReading.seconds / dicomReading.seconds);
}
} // namespace

int main(int argc, char** argv)
{
    std::vector<std::string> files;
    for (const auto& entry : fs::recursive_directory_iterator(argc > 1 ? argv[1] : ".")) {
        if (entry.path().extension() == ".dcm") {
            files.push_back(entry.path());
        }
    }
    if (files.empty()) {
        fprintf(stderr, "no DICOM files there\n");
        return 1;
    }
    std::sort(files.begin(), files.end());
    compareHeaders(files, argc > 2 ? size_t(atoi(argv[2])) : 5000);
    compareSerialization(files);
    for (const unsigned positions : {500u, 1000u, 2000u}) {
        printf("normalising %u x 10 frames: %.2f s\n", positions, normalizingSeconds(positions, 10));
    }
}
