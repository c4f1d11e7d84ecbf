// How fast the kernel moves voxels, each figure beside a plain loop over the same data in the same run, and a chain of
// three filters beside the same chain in VTK. A chain of filters that read neighbours stands beside plain loops.

#include "BestTime.h"
#include "kxBaseOp.h"
#include "kxCAPI.h"

#include <vtkImageData.h>
#include <vtkImageImport.h>
#include <vtkImageShiftScale.h>
#include <vtkNew.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <malloc.h>
#include <memory>
#include <string>
#include <thread>
#include <vector>

namespace {

using kx::ImageVector;

// The same 512, 512 and 400 stand as plain numbers in volumeSize, Volume, readVolume and the VTK
// extent, so a new size has to be changed in all of them. The volume has 104,857,600 voxels, about
// 210 MB as shorts.
const ImageVector volumeExtent(512, 512, 400, 1, 1, 1);
const size_t volumeSize = 512 * 512 * 400;

/// The best of some runs, in seconds.
template <class Work> double timeOf(Work work, int runs = 5)
{
    // A start that any real run beats. With no runs at all this value would be returned.
    double best = 1e9;
    for (int i = 0; i < runs; ++i) {
        const auto start = std::chrono::steady_clock::now();
        work();
        best = std::min(best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    }
    return best;
}

/// The filter: the same code by hand, and in the kernel's module.
__attribute__((noinline, optimize("O3"))) void
scale(const short* from, short* to, size_t count, float factor, float summand)
{
    for (size_t i = 0; i < count; ++i) {
        // The clamp comes before the cast, because converting a float that does not fit into a
        // short is undefined. The cast cuts off the fraction.
        to[i] = short(std::clamp(float(from[i]) * factor + summand, -32768.f, 32767.f));
    }
}

/// The mapping of a tile by hand.
__attribute__((noinline, optimize("O3"))) void
toBytes(const short* from, unsigned char* to, size_t count, double factor, double summand)
{
    for (size_t i = 0; i < count; ++i) {
        // With the factor 255.99 / 4095 used below, voxel 4095 becomes 255.99 and is cut to 255,
        // and 2048 becomes 128.03 and is cut to 128.
        to[i] = static_cast<unsigned char>(std::clamp(double(from[i]) * factor + summand, 0.0, 255.0));
    }
}

// A source without inputs that serves its pages from an array of the caller. It keeps the pointer
// only, so the array must outlive the module.
class Volume : public kx::BaseOp
{
public:
    Volume(const short* voxels, const ImageVector& pageExt) : BaseOp(0, 1), _voxels(voxels), _pageExt(pageExt)
    {
        setThreadSupport(64);
    }

protected:
    void calcOutImageProps(int output) override
    {
        kx::PagedImg& image = *getOutImg(output);
        image.setImgExt(volumeExtent);
        image.setPageExt(_pageExt);
        image.setDataType(2);
        // These bounds fit the voxels that main makes, which are masked to 0 to 4095.
        image.setMinVoxelValue(0);
        image.setMaxVoxelValue(4095);
    }
    void calcOutSubImage(kx::SubImg* out, int, kx::SubImg*) override
    {
        const kx::SubImgBox box = out->getBox();
        short* to = static_cast<short*>(out->getData());
        // The last corner belongs to the box, hence the + 1: x from 128 to 255 gives 128 voxels.
        const size_t length = size_t(box.last.x - box.first.x + 1);
        for (KXint64 z = box.first.z; z <= box.last.z; ++z) {
            for (KXint64 y = box.first.y; y <= box.last.y; ++y, to += length) {
                // Voxel (128, 2, 1) is found at (1 * 512 + 2) * 512 + 128 = 263296. The target
                // moves on by the bare line length, so the lines of the page must follow each
                // other without gaps.
                std::memcpy(to, _voxels + (z * 512 + y) * 512 + box.first.x, length * sizeof(short));
            }
        }
    }

private:
    const short* _voxels;
    const ImageVector _pageExt;
};

// Multiplies and adds voxel by voxel. It overrides the calculation alone and walks through input
// and output as two flat arrays, which works only while both have the same box and layout.
class Scale : public kx::BaseOp
{
public:
    Scale(kx::BaseOp& source, float factor, float summand) : BaseOp(1, 1), _factor(factor), _summand(summand)
    {
        setThreadSupport(64);
        getInputField(0)->getConnector().connect(&source.getOutputField(0)->getConnector());
    }

protected:
    void calcOutSubImage(kx::SubImg* out, int, kx::SubImg* in) override
    {
        scale(
            static_cast<const short*>(in->getData()), static_cast<short*>(out->getData()), size_t(out->getNumVoxels()),
            _factor, _summand);
    }

private:
    const float _factor, _summand;
};

/// The mean of 3 x 3 x 3 voxels for each voxel of a block. `from` points at the first one's first neighbour.
void smooth(
    const short* from, const ImageVector& fromStrides, short* to, const ImageVector& toStrides,
    const ImageVector& extent)
{
    // One sum for each column of nine voxels, with a column more on either side of the line, as
    // the first and last voxel need them.
    std::vector<int> sums(size_t(extent.x + 2));
    for (KXint64 z = 0; z < extent.z; ++z) {
        for (KXint64 y = 0; y < extent.y; ++y) {
            std::fill(sums.begin(), sums.end(), 0);
            for (KXint64 i = 0; i < 9; ++i) {
                // i runs through the 3 x 3 lines around the target line: i = 5 is the middle slice
                // (5 / 3 = 1) and its last line (5 % 3 = 2).
                const short* const row = from + (z + i / 3) * fromStrides.z + (y + i % 3) * fromStrides.y;
                for (size_t x = 0; x < sums.size(); ++x) {
                    sums[x] += row[x];
                }
            }
            short* const row = to + z * toStrides.z + y * toStrides.y;
            for (size_t x = 0; x + 2 < sums.size(); ++x) {
                // Three neighbouring column sums make up the 27 voxels, so that each column is
                // added up once per line and not three times. With 100 everywhere the columns hold
                // 900, and 2700 / 27 = 100. The division drops the remainder.
                row[x] = short((sums[x] + sums[x + 1] + sums[x + 2]) / 27);
            }
        }
    }
}

// Asks for an input box that is one voxel larger on each side than the output. The input's data
// therefore begins at the first neighbour of the first output voxel, which is where smooth() wants
// its `from`.
class Smooth : public kx::BaseOp
{
public:
    explicit Smooth(kx::BaseOp* source) : BaseOp(1, 1)
    {
        setThreadSupport(64);
        getInputField(0)->getConnector().connect(&source->getOutputField(0)->getConnector());
    }

protected:
    kx::SubImgBox calcInSubImageBox(int, const kx::SubImgBox& box, int) override
    {
        // Only x, y and z get a margin: a page from 0 to 127 asks for -1 to 128, also at the
        // border of the image. The other three dimensions stay as they are.
        const ImageVector margin(1, 1, 1, 0, 0, 0);
        return {box.first - margin, box.last + margin};
    }
    void calcOutSubImage(kx::SubImg* out, int, kx::SubImg* in) override
    {
        // The input has longer lines than the output, so both need strides of their own.
        smooth(
            static_cast<const short*>(in->getData()), in->getStrides(), static_cast<short*>(out->getData()),
            out->getStrides(), out->getImgExt());
    }
};

void* handleOf(kx::BaseOp& module)
{
    // The cast to Field has to come first: going to a base class can shift the address, and a void
    // pointer no longer knows its type.
    return static_cast<kx::Field*>(module.getOutputField(0));
}

// Reads the whole volume in 20 tiles of 20 slices, one behind the other in the target, which must
// hold volumeSize voxels.
void readVolume(void* output, short* target)
{
    const int slices = 20;
    for (int z = 0; z < 400; z += slices) {
        void* buffer = target + size_t(z) * 512 * 512;
        // After a failed read the time would mean nothing, so the program ends here.
        if (KXImageGetTile3D(output, &buffer, 0, 0, z, 512, 512, slices, 2)) {
            std::abort();
        }
    }
}

/// The target lies `offset` voxels behind the start of a line of the processor's cache.
void compareTiles(const std::vector<short>& voxels, const ImageVector& pageExt, int slices, size_t offset)
{
    Volume volume(voxels.data(), pageExt);
    const size_t count = size_t(slices) * 512 * 512;
    // An alignment of 64 bytes makes offset 0 the start of a cache line. The 64 bytes on top leave
    // room for an offset of up to 32 voxels and keep the size a multiple of the alignment.
    const std::unique_ptr<short, decltype(&std::free)> copy(
        static_cast<short*>(std::aligned_alloc(64, count * sizeof(short) + 64)), std::free);
    std::vector<unsigned char> bytes(count), byHand(count);
    void* target = copy.get() + offset;
    KXImageGetTile3D(handleOf(volume), &target, 0, 0, 0, 512, 512, slices, 2); // now the pages are there

    // Few slices get many runs: 2000 runs of 1 slice, 100 of 20 or 5 of 400, which is 2000 slices
    // each time.
    const int runs = 2000 / slices;
    const double tile =
        timeOf([&] { KXImageGetTile3D(handleOf(volume), &target, 0, 0, 0, 512, 512, slices, 2); }, runs);
    const double memcpyTime = timeOf([&] { std::memcpy(target, voxels.data(), count * sizeof(short)); }, runs);
    void* scaled = bytes.data();
    const double mapped = timeOf(
        [&] { KXImageGetScaledTile3D(handleOf(volume), &scaled, 0, 0, 0, 512, 512, slices, 1, 0, 4095, 0, 255.99); },
        runs);
    const double hand = timeOf([&] { toBytes(voxels.data(), byHand.data(), count, 255.99 / 4095, 0); }, runs);
    // The ratios are the time of the plain loop divided by that of the kernel: 0.50 means that the
    // kernel takes twice as long.
    std::printf(
        "%3d slices in pages of %3lld x %3lld, %9s target, million voxels/s: copied %5.0f (memcpy %5.0f, ratio %.2f), "
        "16 to 8 bit scaled %4.0f (by hand %4.0f, ratio %.2f)%s\n",
        slices, pageExt.x, pageExt.y, offset ? "unaligned" : "aligned", double(count) / tile / 1e6,
        double(count) / memcpyTime / 1e6, memcpyTime / tile, double(count) / mapped / 1e6, double(count) / hand / 1e6,
        hand / mapped, bytes == byHand ? "" : " BUT ANOTHER RESULT");
}

/// One way to compute the chain. All ways take turns, so that a busy machine slows them alike.
struct Way
{
    // More than a label: compareChains checks the result of those ways whose name begins with
    // "kernel".
    std::string name;
    std::function<void()> run;
    // Gives back what run() has left allocated, so that the next run counts as a first one.
    std::function<void()> freeMemory;
    double first = 1e9; ///< with memory that comes fresh from the system
    double again = 1e9; ///< everything anew, as after a change of the source
};

/// The three filters in the kernel.
struct Chain
{
    Chain(const std::vector<short>& voxels, const ImageVector& pageExt)
        : volume(voxels.data(), pageExt), a(volume, 2.f, 10.f), b(a, 0.5f, -3.f), c(b, 3.f, 1.f)
    {
    }
    Volume volume;
    // Members are built in the order of their declaration, and each filter connects to the one
    // before it, so volume, a, b and c must stay in this order.
    Scale a, b, c;
};

// Computes the expected result by hand, collects all ways of computing the chain, and first times
// the kernel's defaults against VTK. Unless that is all that was asked for, the ways then take
// turns. The voxels are not const because the VTK import wants a plain void pointer.
void compareChains(std::vector<short>& voxels, bool onlyDefaults)
{
    std::vector<short> result(volumeSize), expected;
    std::unique_ptr<short[]> steps[3];
    const int cores = int(std::thread::hardware_concurrency());
    const auto byHand = [&] {
        for (auto& step : steps) {
            if (!step) {
                // Allocated on demand and not set to zero, so that a run after freeMemory() pays
                // for the fresh memory inside the filter loop itself.
                step.reset(new short[volumeSize]);
            }
        }
        // Voxel v becomes 2v + 10, then v + 2, then 3v + 7: 4095 goes through 8200 and 4097 to
        // 12292. None of these is clamped or rounded, so the results can be compared bit by bit.
        scale(voxels.data(), steps[0].get(), volumeSize, 2.f, 10.f);
        scale(steps[0].get(), steps[1].get(), volumeSize, 0.5f, -3.f);
        scale(steps[1].get(), steps[2].get(), volumeSize, 3.f, 1.f);
    };
    byHand();
    // A copy, since freeMemory() of the first way deletes the steps.
    expected.assign(steps[2].get(), steps[2].get() + volumeSize);
    // The order matters: the first way is the one that the others are divided by, and the last
    // one, VTK with all cores, is run against the defaults.
    std::vector<Way> ways;
    ways.push_back({"by hand, whole volume", byHand, [&] {
                        for (auto& step : steps) {
                            step.reset();
                        }
                    }});

    // Held by pointer, so that a chain keeps its address while the vector grows; the functions
    // below hold on to that address.
    std::vector<std::unique_ptr<Chain>> chains;
    for (int threads : {1, cores}) {
        for (const ImageVector& pageExt : {ImageVector(128, 128, 1, 1, 1, 1), ImageVector(512, 64, 1, 1, 1, 1)}) {
            // In KB. The smaller limit cannot hold even one of the volumes of about 210 MB.
            for (int limit : {1000000, 50000}) {
                chains.push_back(std::make_unique<Chain>(voxels, pageExt));
                Chain* const chain = chains.back().get();
                ways.push_back(
                    {"kernel, " + std::to_string(threads) + " thread(s), pages of " + std::to_string(pageExt.x) +
                         " x " + std::to_string(pageExt.y) + ", cache of " + std::to_string(limit / 1000) + " MB",
                     [=, &result] {
                         // Threads and cache size hold for the whole process and the ways take
                         // turns, so each run sets both again.
                         KXSetMaxNumThreads(threads);
                         KXCacheSetMaxSizeKB(limit);
                         // Marks the source as changed; without it the pages of the previous run
                         // could answer from the cache.
                         KXFieldTouch(handleOf(chain->volume));
                         readVolume(handleOf(chain->c), result.data());
                     },
                     KXCacheClear});
            }
        }
    }

    vtkNew<vtkImageImport> import;
    import->SetImportVoidPointer(voxels.data());
    import->SetDataScalarTypeToShort();
    import->SetWholeExtent(0, 511, 0, 511, 0, 399);
    import->SetDataExtentToWholeExtent();
    vtkNew<vtkImageShiftScale> filters[3];
    const double factors[] = {2, 0.5, 3}, summands[] = {10, -3, 1};
    for (int i = 0; i < 3; ++i) {
        filters[i]->SetInputConnection(i ? filters[i - 1]->GetOutputPort() : import->GetOutputPort());
        filters[i]->SetScale(factors[i]);
        // This filter adds before it multiplies, so the summand is divided by the factor: -3 / 0.5
        // = -6, and (x - 6) * 0.5 = 0.5x - 3.
        filters[i]->SetShift(summands[i] / factors[i]);
        filters[i]->SetOutputScalarTypeToShort();
        filters[i]->ClampOverflowOn();
    }
    for (int threads : {1, cores}) {
        ways.push_back(
            {"VTK, " + std::to_string(threads) + " thread(s)",
             [&, threads] {
                 // Both VTK ways share these filters, so the number of threads is set in each run.
                 for (auto& filter : filters) {
                     filter->SetEnableSMP(threads > 1);
                     filter->SetNumberOfThreads(threads);
                 }
                 import->Modified();
                 // Modified() above makes the import newer than the outputs. Otherwise Update()
                 // would find everything up to date and compute nothing.
                 filters[2]->Update();
             },
             [&] {
                 for (auto& filter : filters) {
                     filter->GetOutput()->ReleaseData();
                 }
             }});
    }

    // Lets go of the three volumes by hand, about 630 MB, before anything is compared.
    ways[0].freeMemory();

    // Nothing has set the threads or the cache yet, and these are the pages of a module that names none.
    Chain usual(voxels, ImageVector(128, 128, 1, 1, 1, 1));
    const int rounds = 40;
    compareTimes(
        "three filters with the defaults", "VTK",
        [&] {
            KXFieldTouch(handleOf(usual.volume));
            readVolume(handleOf(usual.c), result.data());
        },
        ways.back().run, rounds);
    // Only the kernel writes into `result`; VTK keeps its output in the last filter.
    if (result != expected) {
        std::printf("  WITH A DIFFERENT RESULT\n");
    }
    if (onlyDefaults) {
        return;
    }
    // Both sides start the rounds without memory from the comparison above.
    KXCacheClear();
    ways.back().freeMemory();
    bool isSame = true;
    for (int round = 0; round < 4; ++round) {
        for (Way& way : ways) {
            // Returns free heap memory to the system, so that the next way does not inherit it
            // from the one before.
            malloc_trim(0);
            // One run, as only the first after freeMemory() meets fresh memory. The two runs of
            // the next line find that memory still in place.
            way.first = std::min(way.first, timeOf(way.run, 1));
            way.again = std::min(way.again, timeOf(way.run, 2));
            way.freeMemory();
            // rfind with position 0 gives 0 only if the name begins so. The other ways do not
            // write `result` and are passed over.
            isSame &= way.name.rfind("kernel", 0) != 0 || result == expected;
        }
    }
    std::printf("three filters over 512 x 512 x 400%s\n", isSame ? "" : " WITH DIFFERENT RESULTS");
    for (const Way& way : ways) {
        std::printf(
            "  %-58s first %.3f s, %.2f times by hand; again %.3f s, %.2f times\n", way.name.c_str(), way.first,
            way.first / ways[0].first, way.again, way.again / ways[0].again);
    }
}

// Compares four smoothing filters in a row, where each needs a margin from the one before. Slice
// 59 of d needs slice 60 of c, 61 of b, 62 of a and 63 of the volume, which is why 64 slices go in
// and 60 come out.
void compareNeighbours(const std::vector<short>& voxels)
{
    const ImageVector extent(512, 512, 60, 1, 1, 1);
    Volume volume(voxels.data(), ImageVector(128, 128, 1, 1, 1, 1));
    Smooth a(&volume), b(&a), c(&b), d(&c);
    std::vector<short> result(size_t(extent.componentProduct()));

    // By hand the volumes have a margin of 0. The last slices of the kernel's see what lies behind them.
    const ImageVector all(514, 514, 66, 1, 1, 1), allStrides = all.strides();
    // Where voxel (0, 0, 0) lies behind the margin of one voxel in x, y and z.
    const KXint64 first = allStrides.x + allStrides.y + allStrides.z;
    std::vector<short> steps[2];
    const auto byHand = [&] {
        for (std::vector<short>& step : steps) {
            step.assign(size_t(all.componentProduct()), 0);
        }
        for (KXint64 row = 0; row < 512 * 64; ++row) {
            std::copy_n(
                &voxels[size_t(row * 512)], 512, &steps[0][size_t(first + row / 512 * allStrides.z + row % 512 * 514)]);
        }
        for (int i = 0; i < 4; ++i) {
            // The two volumes swap roles, and after the fourth filter the result is back in
            // steps[0]. The slices shrink from 63 to 60, as each filter uses up one at the far
            // end.
            smooth(
                steps[i % 2].data(), allStrides, &steps[(i + 1) % 2][size_t(first)], allStrides,
                {512, 512, 63 - i, 1, 1, 1});
        }
    };
    compareTimes(
        "four filters of 3 x 3 x 3 voxels", "one thread",
        [&] {
            KXFieldTouch(handleOf(volume));
            void* buffer = result.data();
            KXImageGetTile3D(handleOf(d), &buffer, 0, 0, 0, 512, 512, 60, 2);
        },
        byHand);
    // Compares the lines without the margin, which the kernel's result does not have.
    for (KXint64 row = 0; row < 512 * 60; ++row) {
        if (!std::equal(
                &result[size_t(row * 512)], &result[size_t(row * 512)] + 512,
                &steps[0][size_t(first + row / 512 * allStrides.z + row % 512 * 514)])) {
            std::printf("  WITH A DIFFERENT RESULT\n");
            return;
        }
    }
}

} // namespace

/// The argument "defaults" leaves out all but the first comparison.
int main(int argc, char** argv)
{
    KXInit(1, 8, 23);
    std::vector<short> voxels(volumeSize);
    for (size_t i = 0; i < volumeSize; ++i) {
        // Bits 20 to 31 of the product give scattered values from 0 to 4095 that are the same in
        // each run: i = 1 gives 2531, i = 2 gives 966.
        voxels[i] = short(i * 2654435761u >> 20 & 4095);
    }
    const bool onlyDefaults = argc > 1 && std::string(argv[1]) == "defaults";
    // Has to come first: its opening comparison wants threads and cache as they are by default,
    // and everything later changes them.
    compareChains(voxels, onlyDefaults);
    if (onlyDefaults) {
        return 0;
    }
    // The last way of compareChains has left the small cache limit behind.
    KXCacheSetMaxSizeKB(1000000);
    compareNeighbours(voxels);
    // Beside plain loops, one thread is what compares.
    KXSetMaxNumThreads(1);
    for (int slices : {1, 20, 400}) {
        for (const ImageVector& pageExt : {ImageVector(128, 128, 1, 1, 1, 1), ImageVector(512, 64, 1, 1, 1, 1)}) {
            // 8 voxels are 16 bytes, a quarter of a cache line.
            for (size_t offset : {0, 8}) {
                compareTiles(voxels, pageExt, slices, offset);
            }
        }
    }
}
