// Whole images between the layout of a format and that of a caller, against one memcpy of as many bytes.
// The times include the format's own copy of each block, which stands for reading the file.

#include "MemoryFormat.h"
#include "Timing.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>

namespace {

const int width = 2048, height = 2048, planes = 3;

/// Copies whole rows, where the module of the tests takes one sample at a time.
class RowModule : public MemoryModule
{
public:
    explicit RowModule(MemoryImage*& image) : MemoryModule(image), _image(*image) {}

    int readBlock(void* data, const int* position, const int* size, const int* strides) override
    {
        const bool isPlanar = _image.strides[2] > _image.strides[0];
        for (int64_t y = 0; y < size[1]; ++y)
            for (int64_t plane = 0; plane < (isPlanar ? planes : 1); ++plane)
                std::memcpy(static_cast<char*>(data) + y * strides[1] + plane * strides[2],
                            &_image.data[size_t((position[1] + y) * _image.strides[1] + plane * _image.strides[2])],
                            size_t(_image.strides[1]));
        return 0;
    }

private:
    const MemoryImage& _image;
};

struct RowFormat : MemoryFormat
{
    BasaltmoduleBase* createModule() override { return new RowModule(image); }
};

enum class Layout { Pixels, PaddedRows, Planes };

std::vector<int> stridesOf(Layout layout, int sample)
{
    if (layout == Layout::Planes)
        return {sample, sample * width, sample * width * height};
    return {sample * planes, sample * planes * width + (layout == Layout::PaddedRows ? 64 : 0), sample};
}

void measure(const char* title, int sample, Layout stored, Layout wanted)
{
    const std::vector<int> own = stridesOf(stored, sample), strides = stridesOf(wanted, sample);
    MemoryImage memory;
    memory.extents = {width, height, planes};
    memory.bits = sample * 8;
    memory.strides.assign(own.begin(), own.end());
    memory.data.assign(size_t(width) * height * planes * size_t(sample), 7);
    memory.unit = {width, 0, planes};
    memory.unitStrides = stored == Layout::Planes ? std::vector<int>{sample, own[1] * planes, own[1]} : own;
    RowFormat format;
    format.image = &memory;
    std::vector<unsigned char> buffer(memory.data.size() + 64 * height);

    const auto read = [&] {
        const MemoryFile file(kBasaltaccessRead);
        Basalthandle image = nullptr;
        if (BasaltnewImageRead(&image, file.file, file.set, file.format)
            || BasaltreadImage(image, buffer.data(), memory.extents.data(), strides.data()) || BasaltendImageRead(image))
            std::abort();
    };
    const auto [ours, copy] =
        secondsOf(30, read, [&] { std::memcpy(buffer.data(), memory.data.data(), memory.data.size()); });
    const double megabytes = double(memory.data.size()) / 1e6;
    std::printf("%-24s %2d bits: %6.0f MB/s, memcpy %6.0f MB/s, ratio %.2f\n", title, sample * 8, megabytes / ours,
                megabytes / copy, copy / ours);
}
} // namespace

int main()
{
    Basaltinit(kBasaltverLibrary);
    for (const int sample : {1, 2, 4}) {
        measure("same layout", sample, Layout::Pixels, Layout::Pixels);
        measure("padded rows", sample, Layout::Pixels, Layout::PaddedRows);
        measure("planar to interleaved", sample, Layout::Planes, Layout::Pixels);
        measure("interleaved to planar", sample, Layout::Pixels, Layout::Planes);
    }
}
