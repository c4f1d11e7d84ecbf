// Building and reading a volume of 512^3 16-bit noise in bricks of 29 + 3, against VTK, the disk and memcpy.
//
//     tools/bench BrixBuild [FOLDER for the files]

#include "BestTime.h"
#include "BrixFixtures.h"
#include "TestFiles.h"

#include <vtkImageData.h>
#include <vtkImageShrink3D.h>
#include <vtkNew.h>
#include <vtkSmartPointer.h>

#include <malloc.h>

namespace {

constexpr int edge = 512;
// 512 * 512 * 2 = 524,288 bytes, so the whole volume, edge * sliceBytes, takes 256 MiB.
constexpr size_t sliceBytes = size_t(edge) * edge * sizeof(uint16_t);
constexpr int rounds = 5;

// Makes the coarser levels as VTK would, from 512^3 down to 16^3. The pointer is passed by value,
// so moving it on to each result leaves the caller's image as it was.
void halveFiveTimes(vtkSmartPointer<vtkImageData> image, bool byMedian)
{
    for (int i = 0; i < 5; ++i) {
        vtkNew<vtkImageShrink3D> shrink;
        shrink->SetInputData(image);
        shrink->SetShrinkFactors(2, 2, 2);
        shrink->SetMean(!byMedian);
        shrink->SetMedian(byMedian);
        // With SMP on, VTK would split the work by its own backend and the thread count below
        // would not govern it.
        shrink->SetEnableSMP(false);
        shrink->SetNumberOfThreads(4);
        shrink->Update();
        // The smart pointer takes its own reference here, which keeps the output alive when the
        // filter goes at the end of the round.
        image = shrink->GetOutput();
    }
}

// Unlike assert, this also checks in release builds, so calls with side effects can stand inside
// it.
void require(bool condition)
{
    if (!condition) {
        std::puts("FAILED");
        std::exit(1);
    }
}

// Writes fileSize bytes by repeating data and cutting the last piece short: 256 MiB of data and a
// file of 300 give writes of 256 and 44. A dataSize of 0 would never finish. The sync makes the
// time include getting the bytes to the disk.
void writeAndSync(const std::string& name, const char* data, size_t dataSize, uint64_t fileSize)
{
    bxLargeFile file(name, bxLargeFile::Create);
    for (uint64_t done = 0; done < fileSize; done += dataSize) {
        const size_t size = std::min<uint64_t>(dataSize, fileSize - done);
        require(file.write(data, size) == size);
    }
    require(file.sync());
}

} // namespace

int main(int argc, char** argv)
{
    // Pages fresh from the system would cost more than the work, so freed memory is kept: for both sides.
    mallopt(M_ARENA_MAX, 1);
    // Large blocks would otherwise be mapped separately and handed back to the system on every
    // free; the next line stops the heap's top from being trimmed likewise.
    mallopt(M_MMAP_MAX, 0);
    mallopt(M_TRIM_THRESHOLD, -1);

    vtkNew<vtkImageData> image;
    image->SetDimensions(edge, edge, edge);
    image->AllocateScalars(VTK_UNSIGNED_SHORT, 1);
    uint16_t* next = static_cast<uint16_t*>(image->GetScalarPointer());
    forEachVoxel(bxInt3(edge), [&](const bxInt3& at) { *next++ = uint16_t(noiseAt(at.x, at.y, at.z)); });
    // The loader gets VTK's own buffer, so both sides start from the same noise.
    ArrayLoader loader(bxInt3(edge), image->GetScalarPointer());
    const auto build = [&](int method, const std::string& file = {}) {
        require(bool(buildVolume(loader, 29, 3, file, method)));
    };

    compareTimes(
        "build in memory, rank 4 (mark 0.5)", "VTK median", [&] { build(1); },
        [&] { halveFiveTimes(image.Get(), true); }, rounds);
    compareTimes(
        "build in memory, average (mark 4)", "VTK mean", [&] { build(0); }, [&] { halveFiveTimes(image.Get(), false); },
        rounds);

    const std::string file = argc > 1 ? std::string(argv[1]) + "/bench.brix" : scratchFile("bench.brix");
    const std::string plainFile = file + ".plain";
    // An untimed build tells the file's size, so that the plain write below puts out just as many
    // bytes.
    build(1, file);
    const uint64_t fileSize = std::filesystem::file_size(file);
    compareTimes(
        "build into a file (mark 1.3)", "memory+write", [&] { build(1, file); },
        [&] {
            build(1);
            writeAndSync(plainFile, reinterpret_cast<const char*>(loader.voxels), edge * sliceBytes, fileSize);
        },
        rounds);
    bxLargeFile::remove(file);
    bxLargeFile::remove(plainFile);

    const bxVolumeDataPointer volume = buildVolume(loader, 29, 3);
    std::vector<char> copy(edge * sliceBytes);
    const bxImagePointer slice = bxImage::alloc();
    const auto readSlices = [&] {
        for (int z = 0; z < edge; ++z) {
            // The image is set up on slice z's place in copy, so the reads fill the whole volume
            // in order; the box's upper corner is exclusive, as z + 1 shows.
            slice->setup(copy.data() + z * sliceBytes, 1, bxImage::UInt16, edge, edge, 1);
            require(volume->readSubImage(volume->getMaxDepth(), {0, 0, z, edge, edge, z + 1}, *slice));
        }
    };
    // One untimed pass proves that the deepest level returns the source voxels bit for bit, and
    // touches the pages of copy before the timing starts.
    readSlices();
    require(std::memcmp(copy.data(), loader.voxels, copy.size()) == 0);
    compareTimes("all slices by readSubImage (mark 5)", "memcpy", readSlices, [&] {
        std::memcpy(copy.data(), loader.voxels, copy.size());
    });
}
